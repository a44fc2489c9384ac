#include "app/mainwindow.h"

#include "app/configuration.h"
#include "app/databasedialog.h"
#include "app/defaults.h"
#include "app/environment.h"
#include "app/firmchoice.h"
#include "app/logon.h"
#include "app/memorymonitor.h"
#include "app/newdatabase.h"
#include "app/officedialog.h"
#include "app/openwindows.h"
#include "app/sessionchoices.h"
#include "app/sessionstatus.h"
#include "app/splash.h"
#include "app/workplace.h"
#include "base/errors.h"
#include "base/polish.h"
#include "core/datamodule.h"
#include "core/exceptions.h"
#include "core/leftundone.h"
#include "core/messages.h"
#include "core/opendatabase.h"
#include "core/program.h"
#include "core/progress.h"
#include "core/settings.h"
#include "core/sharedfiles.h"
#include "core/workdates.h"
#include "data/closingdates.h"
#include "data/windows/parameters.h"
#include "engine/foldertables.h"
#include "engine/othercomputers.h"
#include "engine/server/serverlogins.h"
#include "engine/server/serverwait.h"
#include "firms/localities.h"
#include "firms/windows/firmcard.h"
#include "import/sqlserver/vendorserver.h"
#include "maintenance/archiving.h"
#include "maintenance/descriptions.h"
#include "network/windows/newversion.h"
#include "ui/controls/controllooks.h"
#include "ui/controls/guarded.h"
#include "ui/windows/gridmenus.h"
#include "ui/windows/layout.h"
#include "ui/windows/registry.h"
#include "ui/windows/tlform.h"
#include "ui/windows/windowroom.h"
#include "users/otherstarts.h"
#include "users/users.h"
#include <QApplication>
#include <QCloseEvent>
#include <QDir>
#include <QLabel>
#include <QMenu>
#include <QMenuBar>
#include <QMessageBox>
#include <QScopedValueRollback>
#include <QScreen>
#include <QThread>
#include <QToolBar>

static const QString section = "PMainF";

static bool isRowTyped()
{
    bool typing = false;
    DataModules::forEachTable([&](const QzTable &table) { typing |= table.isEditing(); });
    return typing;
}

bool TPMainF::isAway() const
{
    return m_sinceInput.hasExpired(awayAfter);
}

/// Nothing is asked, and nobody is typing a row: the administrator's order can end the program.
bool TPMainF::isIdle() const
{
    return !QApplication::activeModalWidget() && (!isRowTyped() || isAway());
}

/// A list that is open as a dialog shows what colleagues store, as the others do. The administrator's order also
/// reaches a desk on which a dialog was left open. It closes as by Esc, and the next time the one behind it, so that
/// whatever waits for them ends in order.
void TPMainF::followInDialog() const
{
    const QCursor *cursor = QApplication::overrideCursor();
    const bool isWorking = !progressCaption().isEmpty() || (cursor && cursor->shape() != Qt::ArrowCursor);
    QWidget *dialog = QApplication::activeModalWidget();
    if (!dialog || isWorking)
        return;
    if (auto *list = dynamic_cast<GridWindow *>(dialog); list && !isRowTyped())
        list->followColleagues();
    if (!isAway() || !isSentAway())
        return;
    if (const auto *list = dynamic_cast<TLForm *>(dialog); list && list->Table && list->Table->isEditing()) {
        QzTable &row = *list->Table;
        const QScopedValueRollback cancelUnasked(row.BeforeCancelConfirmation, false);
        const QScopedValueRollback postUnasked(row.BeforePostConfirmation, false);
        row.mayCancel() ? row.cancel() : row.post();
    }
    QMetaObject::invokeMethod(dialog, &QWidget::close, Qt::QueuedConnection); // this timer rests until it returns
}

/// Does what can wait until the user is idle. A key waits for the present piece at most, and ends it for a while.
void TPMainF::readAhead()
{
    constexpr int pause = 1000, between = 5; // milliseconds
    const bool isFree = !m_workingAlone && !hasDatabaseFailed() && isDatabaseOpen()
        && QThread::currentThread()->loopLevel() == 1 && progressCaption().isEmpty()
        && !QApplication::activeModalWidget();
    bool isMore = false;
    const auto quiet = askNoPassword();
    try {
        if (isFree)
            finishGivenUp();
        isMore = isFree && m_sinceInput.hasExpired(pause) && (tidyUp(database()) || fillLocalitiesAhead());
    } catch (const Error &) { // somebody writes, or the disk is full: a click reads them
    }
    m_readingAhead.start(isMore ? between : pause);
}

bool TPMainF::eventFilter(QObject *watched, QEvent *event)
{
    if (watched == m_logo && event->type() == QEvent::MouseButtonDblClick)
        guarded([] { WindowRegistry::instance().open("actFirmy"); });
    if (event->type() == QEvent::KeyPress || event->type() == QEvent::MouseButtonPress)
        m_sinceInput.start();
    return false;
}

TPMainF::TPMainF(const CommandLine &line, TSplashF &splash) : dueArchives(::dueArchives), m_line(line), m_splash(splash)
{
    setObjectName("PMainF");
    setWindowFlag(Qt::WindowMaximizeButtonHint, false);
    m_bars = std::make_unique<CommandBars>(*this, ownCommands());
    m_bars->closeMenuUnless("&Zbiory/&Narzędzia", [] {
        return hasDatabaseFailed() || CurrentUserNumber() == 0 || IsAdministrator() || hasRight("NA_NA");
    });
    addOwnDocuments();
    m_choices = new SessionChoices(*m_bars->toolbar("Firmy / Użytkownicy"));
    m_choices->changeFirm = [this](int firm) { guarded([&] { changeFirm(firm); }); };
    m_choices->changeUser = [this](const QString &name) { guarded([&] { changeUser(name); }); };
    m_logo = new QLabel;
    m_logo->setObjectName("LogoImage");
    m_bars->toolbar("Logo firmy")->addWidget(m_logo);
    m_status = new SessionStatus;
    m_status->datesClicked = [this] { showDates(); };
    setStatusBar(m_status);
    arrangeToolbars();

    WindowRegistry::instance().onChange = [this] { update(); };
    program().mainWindow = [this] { // the first windows open before the desktop has drawn its frame
        return isVisible() && !isMinimized() ? QRect(pos(), size().grownBy(frameOf(*this))) : QRect();
    };
    connect(&session(), &Session::userChanged, this, &TPMainF::update);
    connect(&session(), &Session::firmChanged, this, &TPMainF::update);
    connect(&session(), &Session::datesChanged, m_status, &SessionStatus::UpdateStatusBar);
    program().showBackground = [this] { setBackground(true); };
    connect(&m_splash, &TSplashF::closeWindowsAsked, this, [] { guarded([] { CloseAllWindows(); }); });
    connect(&m_splash, &TSplashF::quitAsked, this, &QWidget::close);
    connect(&m_splash, &TSplashF::hideAsked, this, [this] { setBackground(false); });
    connect(&m_splash, &TSplashF::settingsAsked, this,
            [] { guarded([] { WindowRegistry::instance().open("actTlo"); }); });
    m_sinceInput.start();
    qApp->installEventFilter(this);
    m_readingAhead.setSingleShot(true);
    connect(&m_readingAhead, &QTimer::timeout, this, &TPMainF::readAhead);
    connect(&m_sessionCheck, &QTimer::timeout, this, [this] {
        if (m_workingAlone) // the users in the database may be replaced under this one
            return;
        const bool isThere = isServerThere();
        const auto quiet = askNoPassword();
        try {
            keepSharedLocks(); // by which others see that this user works here
            if (!isThere)
                return;
            followClosingDates();
            if (!isIdle())
                return followInDialog();
            followSystemDate();
            CheckSessionAlive();
            if (isRowTyped())
                return;
            followWorkingYear();
            followColleagues();
        } catch (const Error &) { // a database out of reach is told when the user wants something of it
        }
    });
}

TPMainF::~TPMainF()
{
    WindowRegistry::instance().onChange = nullptr;
    program().mainWindow = nullptr;
}

// --- What the window shows

/// All in one row, or in two on a small screen. The firm's logo is for those who want it.
void TPMainF::arrangeToolbars()
{
    m_bars->toolbar("Logo firmy")->hide();
    m_bars->update(false); // their texts
    breakLongRow();
    m_defaultToolbars = saveState();
}

void TPMainF::breakLongRow()
{
    QToolBar *last = m_bars->toolbar("Firmy / Użytkownicy");
    if (sizeHint().width() > screen()->availableSize().width() && !toolBarBreak(last)) {
        insertToolBarBreak(last);
        m_isRowBroken = true;
    }
}

void TPMainF::takeDescriptions()
{
    TBazaDanF dialog(session().databaseFolder, this);
    if (dialog.exec() != QDialog::Accepted)
        return;
    if (isServerPlace(dialog.folder()))
        throw Error("Wybierz katalog na tym komputerze.");
    const QString copy = QDir::cleanPath(dialog.folder());
    if (PolishUpperCase(copy) == PolishUpperCase(QDir::cleanPath(session().databaseFolder)))
        throw Error("Katalog musi byc inny od aktualnego");
    if (!confirmed(
            "Czy chcesz skopiowac pola Opis zdarzenia, Notatki, Uwagi z bazy znajdującej się w podanym katalogu ?"))
        return;
    const bool everywhere = confirmed("Czy chcesz wykonac naprawe WSZYSTKICH firm ?");
    const QStringList folders = everywhere ? firmFolders() : QStringList{session().firm().folder};
    {
        const WarningsTogether together;
        Progress progress(1, int(folders.size()), "Naprawa danych", {}, Progress::NoBreak);
        for (const QString &folder : folders) {
            progress.step();
            for (const QString &refused : restoreDescriptions(firmOfFolder(folder), copy))
                WarningMsg(refused);
        }
    }
    InfoMsg("Operacja zakonczona poprawnie");
}

QList<Command> TPMainF::ownCommands()
{
    const auto ready = [] { return !hasDatabaseFailed() && CurrentUserNumber() > 0; }; // else it is being left
    const auto mayChangeDatabase = [this] {
        return m_line.databaseFolder.isEmpty() && (hasDatabaseFailed() || CurrentUserNumber() == 1);
    };
    // On a server an archive takes the place of what all work with, and only administrators may do that.
    const auto mayRestore = [] { return mayVerifyDatabase() && (IsAdministrator() || !isDatabaseOnServer()); };
    const auto mayMakeDatabase = [=] { return ready() && mayChangeDatabase(); };
    const auto mayConvert = [] { return CurrentUserNumber() == 1; };
    const auto chooseDatabase = [this] {
        TBazaDanF dialog(m_folder, this);
        if (dialog.exec() == QDialog::Accepted)
            changeDatabase(dialog.folder());
    };
    const auto newDatabase = [this] {
        if (const QString folder = makeNewDatabase(this); !folder.isEmpty())
            changeDatabase(folder);
    };
    const auto shareDatabase = [this] {
        const User user = session().user();
        QString root;
        writeWindowSettings(); // they are copied, and tell which firm is open there
        workAlone([&] { root = moveToServer(this); });
        if (!root.isEmpty())
            changeDatabase(root, user);
    };
    const auto environment = [this] {
        TParamSysF().Execute(this);
        UpdateCaption();
    };
    QList<Command> commands{
        {"&Zbiory", 100, "Wybór &firmy", "go-home", [this] { chooseFirm(); },
         [=] { return ready() && hasRight("GO_FI"); }},
        {"&Zbiory", 110, "Wybór &użytkownika", "system-switch-user", [this] { m_choices->openUsers(); }, ready},
        {"&Zbiory", 200, "&Archiwizacja", "document-save-as", [this] { archive(); },
         [=] { return ready() && hasRight("NA_AR"); }},
        {"&Zbiory/&Narzędzia", 300, "&Nowa baza danych", "folder-new", newDatabase, mayMakeDatabase},
        {"&Zbiory/&Narzędzia", 310, "Zmiana &bazy danych", "folder-open", chooseDatabase, mayChangeDatabase},
        {"&Zbiory/&Narzędzia", 320, "&Odtwarzanie z archiwum", "document-revert", [this] { restoreArchive(); },
         mayRestore},
        {"&Zbiory/&Narzędzia", 325, "Weryfikacja spójności danych", "task-complete", [this] { verifyCoherence(); },
         [=] { return ready() && session().firm().number > 0; }, QKeySequence("Ctrl+Alt+W")},
        {"&Zbiory/&Narzędzia", 330, "&Weryfikacja bazy danych", "tools-wizard", [this] { verifyDatabase(); },
         mayVerifyDatabase},
        {"&Zbiory/&Narzędzia", 340, "&Konwersja danych z wcześniejszej wersji", "document-import",
         [this] { miKonwerterWINClick(); }, mayConvert},
        {"&Zbiory/&Narzędzia/&Inicjalizacja bazy danych", 345, "Inicjalizacja na podstawie pliku &buforowego",
         "document-import", [this] { miKonwerterHVClick(); }, mayConvert},
        {"&Zbiory/&Narzędzia/&Inicjalizacja bazy danych", 346, "&Eksport danych do pliku buforowego", "document-export",
         [this] { miEksportDanychClick(); }, [=] { return ready() && hasRight("NA_AR"); }},
        {"&Zbiory/&Narzędzia/&Inicjalizacja bazy danych", 400, "Inicjalizacja na podstawie programu &Rachmistrz",
         "network-server", [this] { takeFromServer(VendorProgram::Rachmistrz); }, mayConvert},
        {"&Zbiory/&Narzędzia/&Inicjalizacja bazy danych", 401, "Inicjalizacja na podstawie programu Re&wizor",
         "network-server", [this] { takeFromServer(VendorProgram::Rewizor); }, mayConvert},
        {"&Zbiory/&Narzędzia/&Serwisowanie danych", 350, "&Wysyłanie danych do serwisu", "mail-send",
         [this] { sendToService(); }, [=] { return ready() && mayVerifyDatabase(); }},
        {"&Zbiory/&Narzędzia/&Serwisowanie danych", 351, "&Pobieranie danych z serwisu", "mail-receive",
         [this] { receiveFromService(); }, mayRestore},
        {"&Zbiory/&Narzędzia/&Serwisowanie danych/&Kodowanie danych", 352, "&Dane ogólne", "document-encrypt",
         [this] { codeData({}); }, [=] { return ready() && mayVerifyDatabase(); }},
        {"&Zbiory/&Narzędzia/&Serwisowanie danych/&Kodowanie danych", 353, "&Aktualna firma", "document-encrypt",
         [this] { codeData(session().firm()); },
         [=] { return ready() && mayVerifyDatabase() && session().firm().number > 0; }},
        {"&Zbiory/&Narzędzia/&Serwisowanie danych", 354, "&Dekodowanie danych", "document-decrypt",
         [this] { decodeData(); }, mayRestore},
        {"&Zbiory/&Narzędzia", 410, "&Monitor pamięci", "dialog-memory", [this] { showMemory(); }},
        {"&Zbiory", 800, "Nap&rawa", "edit-redo", [this] { takeDescriptions(); }, ready},
        {"&Zbiory", 900, "&Zamknij", "application-exit", [this] { close(); }, {}, QKeySequence("Ctrl+Q")},
        {"&Ustawienia", 400, "Środowisko", "document-properties", environment,
         [=] { return ready() && hasRight("NA_PS"); }},
        {"&Ustawienia", 410, "Konfiguracja", "configure", [this] { showConfiguration(this); }, ready},
        {"&Ustawienia", 900, "&Domyślne konfiguracje okien", "edit-reset", [this] { restoreDefaults(); }, ready},
        {"&Ustawienia", 910, "Zamknij wszystkie okna", "window-close", [] { CloseAllWindows(); }, ready},
    };
    commands.append({"&Zbiory/&Narzędzia", 341, "Konwersja danych z programów HARVO... dla &DOS", "document-import",
                     [this] { miKonwerterDOSClick(); }, mayConvert});
    commands.last().hidden = true;
    commands.append({"&Zbiory/&Narzędzia", 315, "&Udostępnij innym komputerom", "network-server", shareDatabase,
                     [=] { return mayMakeDatabase() && !isDatabaseOnServer(); }});
    if (program().showDatesDialog)
        commands.append({"&Ustawienia", 100, "&Bieżąca data i okres", "view-calendar", [this] { showDates(); }, ready});
    return commands;
}

/// They are read whenever the menu opens: any user may have changed them meanwhile.
void TPMainF::addOwnDocuments()
{
    QMenu *reports = m_bars->menu("Rapor&ty");
    reports->addSeparator(); // shows only with something behind it
    QMenu *documents = reports->addMenu("&Dokumenty własne");
    documents->menuAction()->setVisible(false);
    connect(reports, &QMenu::aboutToShow, this, [documents] {
        documents->menuAction()->setVisible(false);
        if (isDatabaseOpen() && !hasDatabaseFailed())
            guarded([=] { fillOwnDocuments(*documents, "MEN", nullptr); });
    });
}

QMenu *TPMainF::createPopupMenu()
{
    QMenu *menu = QMainWindow::createPopupMenu(); // the toolbars
    menu->addSeparator();
    QAction *background = menu->addAction("Tło", this, &TPMainF::setBackground);
    background->setCheckable(true);
    background->setChecked(m_splash.isVisible());
    menu->addAction("Przywróć wszystkie paski", this, [this] { restoreState(m_defaultToolbars); });
    return menu;
}

void TPMainF::UpdateCaption()
{
    QString caption = ProgramName + " w." + ProgramVersion;
    if (session().serviceMode)
        caption += " !TRYB SERWISOWY!";
    else if (session().diagnostics)
        caption += " !TRYB DIAGNOSTYCZNY!";
    if (ProgIniReadBool(u"Zaawansowane", u"Database"))
        caption += " (" + session().databaseFolder + ")";
    if (hasDatabaseFailed() && !isWorkplaceOpening())
        caption += " - BŁĄD BAZY DANYCH!";
    else if (isDatabaseOpen() && session().firm().number > 0) // two sessions differ in the taskbar
        caption += " - " + session().firm().name + " - " + session().user().name;
    setWindowTitle(caption);
}

/// Never throws: it also comes after an error. What can't be read now is shown the next time.
void TPMainF::update()
{
    try {
        showState();
    } catch (const Error &) {
    }
}

void TPMainF::showState()
{
    // Nothing is read of a damaged database, nor of one that is being left: the error would keep it from closing.
    const bool ready =
        isDatabaseOpen() && !hasDatabaseFailed() && CurrentUserNumber() > 0 && session().firm().number > 0;
    m_bars->update(ready);
    m_choices->update(ready);
    m_status->UpdateStatusBar();
    UpdateCaption();
    showLogo(ready);
    // "Ewidencja" is longer than "Księga": the toolbars know their new size a little later.
    QMetaObject::invokeMethod(this, &TPMainF::breakLongRow, Qt::QueuedConnection);
}

void TPMainF::showLogo(bool ready)
{
    QPixmap logo;
    if (ready)
        logo.loadFromData(database()
                              .value(R"(SELECT "Logo" FROM bin."FIRM" WHERE "@I"=?1)", {session().firm().number})
                              .toByteArray());
    FitImageToBox(*m_logo, logo, 130, 55);
}

// --- Opening and leaving

void TPMainF::start()
{
    open(findDatabaseFolder(m_line), Report::ToUser);
    update();
    ensurePolished();
    fitToToolbars();
    show();
    answerOtherStarts([this] { bringToFront(*this); });
    QTimer::singleShot(0, this, [this] { guarded([this] { openTables(); }); });
}

void TPMainF::open(const QString &folder, Report report, const User &known)
{
    m_folder = folder;
    openWorkplace(folder, m_line, report, known);
    if (hasDatabaseFailed())
        return;
    saveDatabaseFolder(m_line);
    readWindowSettings();
    m_sessionCheck.start(2000);
    m_readingAhead.start(2000);
}

void TPMainF::openTables()
{
    bringWindowsBack();
    askForNewPassword();
    if (!hasDatabaseFailed() && isFirmNew())
        editCurrentFirm();
    warnAboutCopies();
    CheckForUpdates();
    checkForNewParameters();
}

/// The user's settings are stored with them.
bool TPMainF::putWindowsAway()
{
    rememberWindows();
    if (!CloseAllWindows())
        return false;
    rememberLastUser();
    writeWindowSettings();
    if (!hasDatabaseFailed())
        WriteDatabaseKind();
    return true;
}

void TPMainF::bringWindowsBack()
{
    OpenAllTables();
    m_splash.becomeBackground();
    setBackground(IniReadBool(section, u"Tlo", 1, false));
    if (!hasDatabaseFailed())
        ReopenRememberedWindows();
    update();
}

/// The user chooses one as soon as he is at work.
void TPMainF::askForNewPassword()
{
    if (!hasDatabaseFailed() && isPasswordChangeDue())
        WindowRegistry::instance().open("actHaslo");
}

/// While it isn't, the status bar says so, and the program asks nothing by itself.
bool TPMainF::isServerThere()
{
    const bool isThere = !isDatabaseOpen() || isAnswering(database());
    if (!isThere)
        m_status->showMessage("Brak połączenia z komputerem " + PolishUpperCase(computerOf(database().root())));
    else if (m_isServerAway)
        m_status->clearMessage();
    m_isServerAway = !isThere;
    return isThere;
}

/// Nothing can be stored there, not even where the windows stood.
void TPMainF::leaveWithoutServer()
{
    if (!userAgrees(
            "Brak połączenia z komputerem " + PolishUpperCase(computerOf(database().root()))
            + ".\r\n\r\nZamknąć program? Zapisane dane są bezpieczne, ale przepadnie to, co nie zostało jeszcze "
              "zapisane."))
        return;
    giveUpServers();
    m_sessionCheck.stop();
    m_readingAhead.stop();
    QApplication::exit();
}

void TPMainF::closeEvent(QCloseEvent *event)
{
    event->ignore(); // also when a row that is being typed can't be stored: the error is shown, and the user goes on
    guarded([&] {
        if (!isServerThere() && !logsOnAgain(database()))
            return leaveWithoutServer();
        if (m_workingAlone || !offerArchive() || !leave())
            return;
        event->accept();
        QApplication::exit();
    });
}

bool TPMainF::leave()
{
    if (!isDatabaseOpen())
        return true;
    if (!putWindowsAway())
        return false;
    m_sessionCheck.stop();
    m_readingAhead.stop();
    closeWorkplace();
    return true;
}

/// What keeps it closed may pass: a full disk, a server out of reach, a colleague who has the database for himself.
bool TPMainF::openUntilItWorks(const QString &folder, const User &known)
{
    for (;;) {
        try {
            open(folder, Report::Quietly, known); // what is unusual about it was asked when it was chosen
            return true;
        } catch (const AbortError &) {
            ErrorMsg("Nieokreślony użytkownik");
            QApplication::exit();
            throw;
        } catch (const Error &error) {
            if (!userAgrees("Nie udało się otworzyć bazy danych " + folder + ":\r\n\r\n" + reasonOf(error)
                            + "\r\n\r\nSpróbować ponownie?"))
                return false;
        }
    }
}

void TPMainF::changeDatabase(const QString &folder, const User &known)
{
    if (!leave())
        return;
    const auto shown = qScopeGuard([this] { update(); });
    if (openUntilItWorks(folder, known))
        openTables();
}

void TPMainF::chooseFirm()
{
    CheckSessionAlive();
    if (const int firm = pickFirm(); firm > 0)
        changeFirm(firm);
}

void TPMainF::changeFirm(int number)
{
    const auto shown = qScopeGuard([this] { update(); }); // what is current, whether it changed or not
    CheckSessionAlive();
    try {
        switchFirm(number);
    } catch (const DamagedFirm &damage) {
        if (!mayVerifyDatabase())
            throw Error(damage.message + "\r\n\r\nZweryfikować je może administrator.");
        if (userAgrees(damage.message + "\r\n\r\nZweryfikować i naprawić teraz dane tej firmy?"))
            verifyDatabase(damage.firm);
    }
}

void TPMainF::changeUser(const QString &name)
{
    const auto shown = qScopeGuard([this] { update(); });
    CheckSessionAlive();
    writeWindowSettings();
    if (!switchUser(name))
        return;
    readWindowSettings();
    setBackground(IniReadBool(section, u"Tlo", 1, false));
    askForNewPassword();
}

void TPMainF::restoreDefaults()
{
    const WindowDefaults what = askWindowDefaults(this);
    if (!what.layouts && !what.parameters)
        return;
    rememberWindows();
    if (!CloseAllWindows())
        return;
    deleteWindows(); // they read their settings when they are made
    ApplyDefaultConfigurations(what, *this);
    if (what.layouts) {
        restoreState(m_defaultToolbars);
        moveToStored(defaultLayouts(1, *this).read());
    }
    ReopenRememberedWindows();
}

void TPMainF::moveToStored(const IniFile &place)
{
    const QRect room = screen()->availableGeometry();
    const int margin = 50; // of the window stays on the screen
    const int title = style()->pixelMetric(QStyle::PM_TitleBarHeight);
    // Without its frame, whose size isn't known yet where a floating toolbar has the window made before it shows.
    setGeometry(qBound(room.left(), place.readInteger(section, u"Left"), room.right() - margin),
                qBound(room.top() + title, place.readInteger(section, u"Top"), room.bottom() - margin), width(),
                height());
}

void TPMainF::readWindowSettings()
{
    const IniFile &own = userIni(1).read();
    moveToStored(own.value(section, u"Left") ? own : defaultLayouts(1, *this).read());
    if (!restoreState(QByteArray::fromBase64(IniReadString(section, u"Toolbars", 1, {}).toLatin1())))
        restoreState(m_defaultToolbars);
}

/// For users who have not moved the window yet.
void TPMainF::storeDefaultPosition()
{
    defaultLayouts(1, *this).update([this](IniFile &ini) {
        ini.write(section, u"Left", geometry().x());
        ini.write(section, u"Top", geometry().y());
    });
    InfoMsg(defaultLayoutStored({}, *this));
}

void TPMainF::writeWindowSettings()
{
    QToolBar *last = m_bars->toolbar("Firmy / Użytkownicy");
    if (m_isRowBroken) // the next screen may have room for it
        removeToolBarBreak(last);
    const QByteArray toolbars = saveState();
    if (m_isRowBroken)
        insertToolBarBreak(last);
    rememberOfUser([&](IniFile &ini) {
        ini.write(section, u"Left", geometry().x());
        ini.write(section, u"Top", geometry().y());
        ini.write(section, u"Toolbars", QString::fromLatin1(toolbars.toBase64()));
        ini.write(section, u"Tlo", m_splash.isVisible());
        // After damage the next start asks: the other firms may be sound.
        ini.write(section, u"FirmaIde", hasDatabaseFailed() ? 0 : session().firm().number);
    });
}

void TPMainF::setBackground(bool on)
{
    if (on)
        m_splash.ApplyBackgroundSettings();
    m_splash.setVisible(on);
}

/// The window is as large as its toolbars need, in the rows where the user put them.
void TPMainF::fitToToolbars()
{
    setFixedSize(sizeHint().boundedTo(screen()->availableSize()));
}

/// While a modal window is open, no click gets here.
void TPMainF::showBlocked(bool blocked)
{
    menuBar()->setDisabled(blocked);
    for (QToolBar *bar : findChildren<QToolBar *>())
        bar->setDisabled(blocked);
}

bool TPMainF::event(QEvent *event)
{
    const bool done = QMainWindow::event(event);
    if (event->type() == QEvent::LayoutRequest)
        fitToToolbars();
    if (event->type() == QEvent::WindowBlocked)
        showBlocked(!qobject_cast<QMessageBox *>(QApplication::activeModalWidget())); // which is gone in a moment
    if (event->type() == QEvent::WindowUnblocked)
        showBlocked(false);
    return done;
}

// --- Keys

void TPMainF::showMemory()
{
    if (!m_memory)
        m_memory = new TfrmMemory(this);
    m_memory->show();
    m_memory->activateWindow();
}

void TPMainF::showDates()
{
    CheckSessionAlive();
    if (program().showDatesDialog && !hasDatabaseFailed())
        program().showDatesDialog();
}

void TPMainF::keyPressEvent(QKeyEvent *event)
{
    const Qt::KeyboardModifiers keys = event->modifiers();
    if (event->key() == Qt::Key_F1 && program().showHelp)
        program().showHelp({}); // its contents
    else if (event->key() == Qt::Key_F3 && keys == Qt::ControlModifier && program().runCalculator)
        program().runCalculator();
    else if (event->key() == Qt::Key_F12 && keys == (Qt::ControlModifier | Qt::AltModifier))
        storeDefaultPosition();
    else if (event->key() == Qt::Key_F12 && keys != Qt::AltModifier)
        showDates();
    else if (event->text().isEmpty() || (keys & ~Qt::AltModifier) || !m_bars->press(event->text().front()))
        QMainWindow::keyPressEvent(event);
}

void TPMainF::changeEvent(QEvent *event)
{
    if (event->type() == QEvent::ActivationChange && isActiveWindow() && isVisible()) {
        if (QWidget *control = focusWidget())
            control->clearFocus(); // so that letters press the toolbars' buttons
        m_bars->update(isDatabaseOpen() && !hasDatabaseFailed());
    }
    QMainWindow::changeEvent(event);
}
