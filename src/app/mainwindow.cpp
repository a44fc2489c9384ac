#include "app/mainwindow.h"

#include "app/databasedialog.h"
#include "app/firmchoice.h"
#include "app/logon.h"
#include "app/openwindows.h"
#include "app/splash.h"
#include "app/workplace.h"
#include "base/polish.h"
#include "core/datamodule.h"
#include "core/messages.h"
#include "core/program.h"
#include "core/settings.h"
#include "data/databasefolder.h"
#include "data/users.h"
#include "data/windows/newversion.h"
#include "firms/currentfirm.h"
#include "ui/controllooks.h"
#include "ui/icons.h"
#include "ui/registry.h"
#include <QApplication>
#include <QCloseEvent>
#include <QComboBox>
#include <QLabel>
#include <QScreen>
#include <QStatusBar>
#include <QToolBar>

static const QString section = "PMainF";

TPMainF::TPMainF(const CommandLine &line, TSplashF &splash) : m_line(line), m_splash(splash)
{
    setObjectName("PMainF");
    setWindowIcon(themeIcon("office-chart-bar"));
    m_bars = std::make_unique<CommandBars>(*this, ownCommands());
    makeChoices();
    makeStatusBar();

    WindowRegistry::instance().onChange = [this] { update(); };
    connect(&session(), &Session::userChanged, this, &TPMainF::update);
    connect(&session(), &Session::firmChanged, this, &TPMainF::update);
    connect(&session(), &Session::datesChanged, this, &TPMainF::UpdateStatusBar);
    program().showBackground = [this] { setBackground(true); };
    connect(&m_splash, &TSplashF::closeWindowsAsked, this, [] { CloseAllWindows(); });
    connect(&m_splash, &TSplashF::quitAsked, this, &QWidget::close);
    connect(&m_splash, &TSplashF::hideAsked, this, [this] { setBackground(false); });
    connect(&m_sessionCheck, &QTimer::timeout, this, [] {
        bool typing = QApplication::activeModalWidget();
        DataModules::forEachTable([&](const QzTable &table) { typing |= table.isEditing(); });
        if (!typing) // unfinished rows are the user's: the order waits for them
            CheckSessionAlive();
    });
}

// --- What the window shows

QList<Command> TPMainF::ownCommands()
{
    const auto ready = [this] { return !m_databaseError; };
    const auto mayChangeDatabase = [this] {
        return m_line.databaseFolder.isEmpty() && (m_databaseError || CurrentUserNumber() == 1);
    };
    QList<Command> commands{
        {"&Zbiory", 100, "Wybór &firmy", [this] { chooseFirm(); }, [=] { return ready() && hasRight("GO_FI"); }},
        {"&Zbiory", 110, "Wybór &użytkownika", [this] { m_users->setFocus(), m_users->showPopup(); }, ready},
        {"&Zbiory/&Narzędzia", 300, "Zmiana &bazy danych", [this] { changeDatabase(); }, mayChangeDatabase},
        {"&Zbiory", 900, "&Zamknij", [this] { close(); }, {}, QKeySequence("Ctrl+Q")},
        {"&Ustawienia", 900, "Zamknij wszystkie okna", [] { CloseAllWindows(); }, ready},
    };
    if (program().showDatesDialog)
        commands.append({"&Ustawienia", 100, "Bieżąca data i okres", [this] { showDates(); }, ready});
    return commands;
}

static QComboBox *choice(QToolBar &bar, const QString &label, const QString &hint)
{
    auto *combo = new QComboBox;
    combo->setToolTip(hint);
    combo->setMinimumContentsLength(18);
    combo->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    combo->setMaxVisibleItems(25);
    auto *title = new QLabel(" " + label + " ");
    title->setBuddy(combo);
    bar.addWidget(title);
    bar.addWidget(combo);
    return combo;
}

void TPMainF::makeChoices()
{
    QToolBar *bar = m_bars->toolbar("Firmy / Użytkownicy");
    m_firms = choice(*bar, "Firma", "Wybór firmy");
    m_users = choice(*bar, "Użytkownik", "Wybór użytkownika");
    connect(m_firms, &QComboBox::activated, this, [this] {
        CheckSessionAlive();
        ChangeFirm(m_firms->currentData().toInt());
        update(); // shows who and what is current, whether it changed or not
    });
    connect(m_users, &QComboBox::activated, this, [this] {
        CheckSessionAlive();
        ChangeUser(m_users->currentText());
        update();
        askForNewPassword();
    });
    m_logo = new QLabel;
    m_bars->toolbar("Logo firmy")->addWidget(m_logo);
}

void TPMainF::makeStatusBar()
{
    for (QLabel **panel : {&m_userPanel, &m_firmPanel, &m_periodPanel, &m_datePanel}) {
        *panel = new QLabel;
        (*panel)->setContentsMargins(6, 0, 6, 0);
        statusBar()->addWidget(*panel, panel == &m_firmPanel);
    }
    for (QLabel *panel : {m_periodPanel, m_datePanel})
        panel->installEventFilter(this);
}

QString periodText(const WorkDates &dates)
{
    if (dates.onlyCurrentDay)
        return "Bieżący dzień";
    switch (dates.periodKind) {
    case WholeYear:
        return "Cały rok " + QString::number(dates.year);
    case FromTo:
        return "Od-Do";
    default:
        return MonthName(dates.periodKind).isEmpty() ? "Wszystko"
                                                     : MonthName(dates.periodKind) + ' ' + QString::number(dates.year);
    }
}

void TPMainF::UpdateStatusBar()
{
    m_userPanel->setText(session().user().name);
    m_firmPanel->setText(session().firm().name);
    m_periodPanel->setText(periodText(session().dates()));
    m_datePanel->setText(dateToDMY(session().dates().date));
}

void TPMainF::UpdateCaption()
{
    QString caption = ProgramName + " w." + ProgramVersion;
    if (session().serviceMode)
        caption += " !TRYB SERWISOWY!";
    else if (session().diagnostics)
        caption += " !TRYB DIAGNOSTYCZNY!";
    if (ProgIniReadBool(u"Zaawansowane", u"Database"))
        caption += " (" + PolishUpperCase(session().databaseFolder) + ")";
    if (m_databaseError)
        caption += " - BŁĄD BAZY DANYCH!";
    setWindowTitle(caption);
}

void TPMainF::update()
{
    const bool ready = isDatabaseOpen() && !m_databaseError && session().firm().number > 0;
    m_bars->update(ready);
    UpdateCaption();
    UpdateStatusBar();
    m_firms->setEnabled(ready);
    m_users->setEnabled(ready);
    fillFirms();
    fillUsers();
    showLogo();
}

void TPMainF::fillFirms()
{
    m_firms->clear();
    if (!isDatabaseOpen())
        return;
    for (const Firm &firm : FirmsToChoose())
        m_firms->addItem(firm.name, firm.number);
    m_firms->setCurrentIndex(m_firms->findData(session().firm().number));
}

void TPMainF::fillUsers()
{
    m_users->clear();
    if (!isDatabaseOpen())
        return;
    for (const QVariantList &user : database().select(R"(SELECT "@I", "Nazwa" FROM bin."USERS" ORDER BY "Nazwa")"))
        m_users->addItem(user[1].toString(), user[0]);
    m_users->setCurrentIndex(m_users->findData(CurrentUserNumber()));
}

void TPMainF::showLogo()
{
    QPixmap logo;
    if (isDatabaseOpen())
        logo.loadFromData(database()
                              .value(R"(SELECT "Logo" FROM bin."FIRM" WHERE "@I"=?1)", {session().firm().number})
                              .toByteArray());
    m_logo->setPixmap({});
    if (!logo.isNull())
        FitImageToBox(*m_logo, logo, 130, 55);
    m_bars->toolbar("Logo firmy")->setVisible(!logo.isNull());
}

// --- Opening and leaving

void TPMainF::start()
{
    const QString folder = FindDatabaseFolder(m_line);
    try {
        if (ValidateDatabaseDir(folder, Report::ToUser))
            open(folder);
        else
            m_databaseError = true;
    } catch (const AbortError &) {
        throw;
    } catch (const Error &error) {
        if (session().connectionId.isEmpty())
            throw;
        ErrorMsg(error.message);
        m_databaseError = true;
    }
    update();
    show();
    QTimer::singleShot(0, this, &TPMainF::openTables);
}

void TPMainF::open(const QString &folder)
{
    OpenWorkplace(folder, m_line);
    m_databaseError = false;
    SaveDatabaseFolder();
    readWindowSettings();
    m_sessionCheck.start(2000);
}

void TPMainF::openTables()
{
    if (m_databaseError)
        return m_splash.hide();
    m_databaseError = !OpenAllTables();
    m_splash.becomeBackground();
    setBackground(IniReadBool(section, u"Tlo", 1, false));
    if (!m_databaseError)
        ReopenRememberedWindows();
    update();
    askForNewPassword();
    CheckForUpdates();
}

/// The user chooses one as soon as he is at work.
void TPMainF::askForNewPassword()
{
    if (!m_databaseError && IsPasswordChangeDue())
        WindowRegistry::instance().open("actHaslo");
}

void TPMainF::closeEvent(QCloseEvent *event)
{
    event->ignore(); // also when a row that is being typed can't be stored: the error is shown, and the user goes on
    if (isDatabaseOpen()) {
        RememberWindows();
        if (!CloseAllWindows())
            return;
        leave();
    }
    event->accept();
    QApplication::exit();
}

void TPMainF::leave()
{
    m_sessionCheck.stop();
    RememberLastUser();
    writeWindowSettings();
    if (!m_databaseError)
        WriteDatabaseKind();
    CloseWorkplace();
}

void TPMainF::changeDatabase()
{
    TBazaDanF dialog(session().databaseFolder, this);
    if (dialog.exec() != QDialog::Accepted)
        return;
    if (isDatabaseOpen()) {
        RememberWindows();
        if (!CloseAllWindows())
            return;
        leave();
    }
    open(dialog.folder());
    openTables();
}

void TPMainF::chooseFirm()
{
    CheckSessionAlive();
    if (const int firm = ChooseFirm(); firm > 0)
        ChangeFirm(firm);
    update();
}

void TPMainF::readWindowSettings()
{
    move(IniReadInteger(section, u"Left", 1, 0), IniReadInteger(section, u"Top", 1, 0));
    restoreState(QByteArray::fromBase64(IniReadString(section, u"Toolbars", 1, {}).toLatin1()));
}

void TPMainF::writeWindowSettings()
{
    userIni(1).update([this](IniFile &ini) {
        ini.write(section, u"Left", x());
        ini.write(section, u"Top", y());
        ini.write(section, u"Toolbars", QString::fromLatin1(saveState().toBase64()));
        ini.write(section, u"Tlo", m_splash.isVisible());
        ini.write(section, u"FirmaIde", session().firm().number);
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
    const QSize needed = sizeHint().boundedTo(screen()->availableSize());
    if (needed != size())
        setFixedSize(needed);
}

bool TPMainF::event(QEvent *event)
{
    const bool done = QMainWindow::event(event);
    if (event->type() == QEvent::LayoutRequest)
        fitToToolbars();
    return done;
}

// --- Keys and clicks

bool TPMainF::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::MouseButtonPress)
        showDates(); // on the period or the date
    return QMainWindow::eventFilter(watched, event);
}

void TPMainF::showDates()
{
    CheckSessionAlive();
    if (program().showDatesDialog && !m_databaseError)
        program().showDatesDialog();
}

void TPMainF::keyPressEvent(QKeyEvent *event)
{
    const Qt::KeyboardModifiers keys = event->modifiers();
    if (event->key() == Qt::Key_F1 && program().showHelp)
        program().showHelp("301");
    else if (event->key() == Qt::Key_F3 && keys == Qt::ControlModifier && program().runCalculator)
        program().runCalculator();
    else if (event->key() == Qt::Key_F12 && keys != Qt::AltModifier)
        showDates();
    else if (event->text().isEmpty() || keys != Qt::NoModifier || !m_bars->press(event->text().front()))
        QMainWindow::keyPressEvent(event);
}

void TPMainF::changeEvent(QEvent *event)
{
    if (event->type() == QEvent::ActivationChange && isActiveWindow() && isVisible())
        m_bars->update(isDatabaseOpen() && !m_databaseError);
    QMainWindow::changeEvent(event);
}
