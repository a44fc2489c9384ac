#pragma once

#include "import/installations.h"
#include "import/windows/konwerter.h"
#include <QDialog>

class FolderEdit;
class Konwerter;
class QCheckBox;
class QLabel;
class QLineEdit;
class QProgressBar;
class QStackedWidget;
class QTableWidget;

/// One step of the wizard. An error of `next` leaves it where it is.
class KonwerterPage : public QWidget {
public:
    explicit KonwerterPage(Konwerter &owner) : wizard(owner) { }

    virtual void enter(); ///< it is shown now, with all three buttons there and enabled
    virtual void next() { }
    /// The user wants the wizard closed; false keeps it for now.
    virtual bool mayClose() { return true; }

    Konwerter &wizard;
    KonwerterPage *previous = nullptr; ///< where "Cofnij" leads
    bool asksAlways = true; ///< else the window's own button asks about closing only at the first showing
    int showings = 0;
};

class TKonwert0F : public KonwerterPage { // what the converter does
public:
    explicit TKonwert0F(Konwerter &owner);
    void next() override;
};

class TKonwert1F : public KonwerterPage { // from which program
public:
    explicit TKonwert1F(Konwerter &owner);
    void next() override;
};

class TKonwert2F : public KonwerterPage { // from which folder
public:
    explicit TKonwert2F(Konwerter &owner);
    void enter() override;
    void next() override;

private:
    FolderEdit *m_folder;
};

class TKonwert3F : public KonwerterPage { // the search of a disk
public:
    explicit TKonwert3F(Konwerter &owner);
    void beginAt(const QString &folder); ///< forgets what was found
    void enter() override;
    void next() override;
    bool mayClose() override;

private:
    void SearchBtnClick();
    bool Szukaj(); ///< false when it was broken off
    void addRow(const Installation &found);
    void showState();
    QString chosen() const;

    QString m_start;
    QList<Installation> m_found; ///< as the grid lists them, the latest first
    bool m_searching = false;
    bool m_broken = false;
    QPushButton *m_search;
    QPushButton *m_break;
    QLineEdit *m_status;
    QLabel *m_choose;
    QTableWidget *m_grid;
};

class TKonwert6F : public KonwerterPage { // the conversion
public:
    explicit TKonwert6F(Konwerter &owner);
    void enter() override;
    bool mayClose() override { return !m_running; }

    QString source;

private:
    void StartBtnClick();
    void convert();
    void setRunning(bool running);

    bool m_running = false;
    QLabel *m_status;
    QCheckBox *m_settings;
    QPushButton *m_start;
    QLabel *m_file;
    QProgressBar *m_bar;
};

/// The window of the wizard: one page at a time above its three buttons. It is accepted by a conversion that was done.
class Konwerter : public QDialog {
public:
    Konwerter(const ConverterParameters &given, QWidget *owner);

    void goOn(KonwerterPage &page); ///< "Cofnij" there comes back to the present one
    void convertFrom(const QString &source);
    void enableButtons(bool enabled);
    void reject() override;

    const ConverterParameters parameters;
    QPushButton *backButton;
    QPushButton *nextButton;
    QPushButton *endButton;
    TKonwert1F *programPage;
    TKonwert2F *folderPage;
    TKonwert3F *searchPage;

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    KonwerterPage &page() const;
    void showPage(KonwerterPage &page);
    void end(bool ask);

    QStackedWidget *m_pages;
    TKonwert6F *m_conversionPage;
};
