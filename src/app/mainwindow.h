#pragma once

#include "app/commandbars.h"
#include "app/commandline.h"
#include "core/session.h"
#include <QMainWindow>
#include <QTimer>

class QComboBox;
class QLabel;
class TSplashF;

/// The main window: menus and toolbars of the modules, the choice of firm and user, and the status of the session. It
/// knows no module by name.
class TPMainF : public QMainWindow {
    Q_OBJECT

public:
    TPMainF(const CommandLine &line, TSplashF &splash);

    /// Opens the database and logs on, then shows the window. A database that can't be opened leaves the window with
    /// little more than the choice of another one. Throws when the program can't go on.
    void start();

protected:
    void closeEvent(QCloseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void changeEvent(QEvent *event) override;
    bool event(QEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QList<Command> ownCommands();
    void makeChoices();
    void makeStatusBar();

    void open(const QString &folder);
    void openTables(); ///< at the first quiet moment, and the windows that stood open
    void askForNewPassword();
    void leave();
    void changeDatabase();
    void chooseFirm();
    void fitToToolbars();
    void readWindowSettings();
    void writeWindowSettings();
    void setBackground(bool on);

    void update();
    void UpdateCaption();
    void UpdateStatusBar();
    void fillUsers();
    void fillFirms();
    void showLogo();
    void showDates();

    CommandLine m_line;
    TSplashF &m_splash;
    std::unique_ptr<CommandBars> m_bars;
    bool m_databaseError = false;
    QComboBox *m_users;
    QComboBox *m_firms;
    QLabel *m_logo;
    QLabel *m_userPanel;
    QLabel *m_firmPanel;
    QLabel *m_periodPanel;
    QLabel *m_datePanel;
    QTimer m_sessionCheck;
};

/// The working period as the status bar shows it.
QString periodText(const WorkDates &dates);
