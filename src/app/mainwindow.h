#pragma once

#include "app/commandbars.h"
#include "app/commandline.h"
#include "base/inifile.h"
#include "core/session.h"
#include "database/databasefolder.h"
#include <QElapsedTimer>
#include <QMainWindow>
#include <QTimer>

struct ConverterParameters;
enum class VendorProgram;
class QLabel;
class SessionChoices;
class SessionStatus;
class TfrmMemory;
class TSplashF;

/// The main window: menus and toolbars of the modules, the choice of firm and user, and the status of the session. It
/// knows no module by name.
class TPMainF : public QMainWindow {
    Q_OBJECT

public:
    TPMainF(const CommandLine &line, TSplashF &splash);
    ~TPMainF() override;

    /// Opens the database and logs on, then shows the window. A database that can't be opened leaves the window with
    /// little more than the choice of another one. Throws when the program can't go on.
    void start();
    void setBackground(bool on); ///< the desktop behind the program's windows, as the user's settings have it now

    enum class Converter { Inside, Outside };
    /// Takes the database for this program alone, closes all windows and tables and runs the converter; answers whether
    /// the data are replaced. The tables stay closed, and after a whole installation the database must be opened anew.
    /// An archive that was not converted is an error.
    bool RunConverter(Converter mode, const ConverterParameters &parameters);

    QMenu *createPopupMenu() override; ///< of the toolbars

    std::function<QString()> dueArchives; ///< what is asked when the program is closed; "" for nothing
    int awayAfter = 5000; ///< milliseconds without a key or a click: the user has left his desk

protected:
    void closeEvent(QCloseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void changeEvent(QEvent *event) override;
    bool event(QEvent *event) override;
    /// Of the whole program: when the user last did something. A double click on the firm's logo opens the firms.
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QList<Command> ownCommands();
    void addOwnDocuments();
    void arrangeToolbars();
    void breakLongRow(); ///< of toolbars, when the screen is too narrow for it

    void open(const QString &folder, Report report, const User &known = {});
    void openTables(); ///< with the windows that stood open, and what is due after a logon
    bool putWindowsAway(); ///< false when a window with unfinished work refused to close
    void bringWindowsBack(); ///< with the tables
    bool leave(); ///< puts the windows away and closes the database; false as above
    bool openUntilItWorks(const QString &folder, const User &known); ///< false when the user gives up
    void changeDatabase(const QString &folder, const User &known = {});
    void askForNewPassword();
    bool isAway() const;
    bool isIdle() const;
    void followInDialog() const;
    void readAhead(); ///< a little at a time, while the user does nothing
    void chooseFirm();
    void changeFirm(int number);
    void changeUser(const QString &name);
    void restoreDefaults();
    void showDates();
    void showMemory();

    /// Runs it with the database for this program alone, every window but `except` away and every table closed.
    void workAlone(const std::function<void()> &work, const QWidget *except = nullptr);
    static bool mayVerifyDatabase();
    void verifyCoherence();
    void verifyDatabase(int firm = 0);
    void takeDescriptions(); ///< of the ledgers' entries, from another copy of the database
    void archive();
    bool offerArchive(); ///< when one is due; false when the user wants to stay
    void restoreArchive(const QString &file = {});
    void sendToService();
    void receiveFromService();
    void codeData(const Firm &firm); ///< number 0: the general data
    void decodeData();
    void miKonwerterWINClick();
    void miKonwerterDOSClick();
    void miKonwerterHVClick();
    void miEksportDanychClick();
    void takeFromServer(VendorProgram program);
    /// Ends the program: the data that its modules knew are others now.
    void quitAfterReplacement(int newFirm);

    void fitToToolbars();
    void showBlocked(bool blocked);
    void moveToStored(const IniFile &place);
    void readWindowSettings();
    void writeWindowSettings();
    void storeDefaultPosition();

    void update();
    void showState();
    bool isServerThere();
    void leaveWithoutServer();
    void UpdateCaption();
    void showLogo(bool ready);

    CommandLine m_line;
    QString m_folder; ///< the database that is open, or that could not be opened
    TSplashF &m_splash;
    std::unique_ptr<CommandBars> m_bars;
    SessionChoices *m_choices;
    SessionStatus *m_status;
    QLabel *m_logo;
    QByteArray m_defaultToolbars;
    bool m_isRowBroken = false; ///< by `breakLongRow`, not by the user
    QTimer m_sessionCheck;
    bool m_isServerAway = false; ///< and the status bar says so
    QElapsedTimer m_sinceInput;
    QTimer m_readingAhead;
    bool m_workingAlone = false; ///< the program can't be closed meanwhile
    TfrmMemory *m_memory = nullptr; ///< made when it is asked for
};
