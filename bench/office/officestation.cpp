/*
 * Does the work of three kinds of processes: one sets up the database with its users and firms,
 * one runs the program and types until it is killed, one compares the books with the journals.
 * They need this order, since each builds on what the one before has stored. Each begins with a
 * Computer, which gives the process its own home, a fixed date and the application. Within a
 * process openBooks() changes the user and the firm, and what follows works on the session it
 * leaves behind.
 */
#include "officestation.h"

#include "app/application.h"
#include "app/commandline.h"
#include "app/mainwindow.h"
#include "app/modules.h"
#include "app/serverwaitbox.h"
#include "app/services.h"
#include "app/splash.h"
#include "app/workplace.h"
#include "base/clock.h"
#include "cash/dtmkasa.h"
#include "core/settings.h"
#include "core/sharedfiles.h"
#include "data/dm.h"
#include "data/prefilled.h"
#include "database/databasefolder.h"
#include "engine/server/serverlogins.h"
#include "payments/dtmplatnosc.h"
#include "support/agreeing_user.h"
#include "support/uncounted.h"
#include "typist.h"
#include "users/rdm.h"
#include "users/users.h"
#include "verdict.h"
#include <QDir>
#include <array>
#include <optional>
#include <thread>

const QString everybodysPassword = "ZIMA 2014";

// Station 0 is S1. The name serves for the logon, for the connection and as the name of the
// journal's file.
QString userOf(int station)
{
    return "S" + QString::number(station + 1);
}

namespace {

// Answers as AgreeingUser does, but first puts the text into the journal, which is on the disk
// before the program goes on.
class NotingUser : public AgreeingUser {
public:
    explicit NotingUser(Journal &journal) : m_journal(journal) { }
    void error(const QString &text, const QString &) override { m_journal.told("Error: " + text); }
    void warning(const QString &text, const QString &) override { m_journal.told("Warning: " + text); }
    void detailError(const QString &text, const QString &details, bool) override
    {
        m_journal.told("Error: " + text + ' ' + details);
    }
    Answer confirm(const QString &text, Buttons buttons, Answer byDefault) override
    {
        // Noted before the second of reading, so that a kill during it still leaves the question
        // in the journal.
        m_journal.told("Question: " + text);
        std::this_thread::sleep_for(std::chrono::seconds(1)); // he reads it
        return AgreeingUser::confirm(text, buttons, byDefault);
    }

private:
    Journal &m_journal;
};

/// The day on which everybody works.
void beInMarch()
{
    // Computer calls this before the services are installed, so they find this date from the
    // beginning.
    Clock::set(QDateTime({2014, 3, 31}, {9, 0}));
}

void workInMarch()
{
    WorkDates dates;
    dates.date = QDate(2014, 3, 31);
    // The whole of March 2014, the same days that the cash report of makeFirm() covers.
    dates.periodBegin = QDate(2014, 3, 1);
    dates.periodEnd = dates.date;
    dates.periodKind = 3;
    dates.year = 2014;
    dates.useSystemDate = false;
    session().setDates(dates);
}

/// As that user, on that firm.
void openBooks(const QString &root, const QString &user, int firm)
{
    // The old session ends while its database is still open; only then is the database closed and
    // the session emptied.
    endUserSession();
    closeDatabase();
    session().clear();
    hasSharedFile({}); // lets the server go
    // Comes before openDatabase(), which needs a user on the server.
    logOnToServer(root, user, everybodysPassword);
    openDatabase(root);
    session().databaseFolder = root;
    StartUserSession(userNamed(serverUser()));
    const QString folder = root + "/DANE." + QString::number(firm);
    openFirm(folder);
    session().setFirm({firm, "FIRMA " + QString::number(firm), folder});
    // session().clear() above took the dates too, so they are set again before the modules are
    // made.
    workInMarch();
    DataModules::makeKept();
}

/// With 50 contractors, a cash desk and internal invoices.
void makeFirm(const QString &root, int number)
{
    // The firm's row in the common table comes first, then openBooks() goes into its folder:
    // number 2 gets DANE.2.
    database().exec(R"(INSERT INTO bin."FIRM"("@I","Nazwa","Katalog","EnableVat","Vat7","VS","VZ","CZ","Waluty",
                                              "Transakcje zagraniczne","KasaWlaczona")
                       VALUES(?1,?2,?3,1,1,10,10,1,1,1,1))",
                    {number, "FIRMA " + QString::number(number), "DANE." + QString::number(number)});
    openBooks(root, "ADMIN", number);
    // The recursion counts from 1 to 50, which gives KONTRAHENT 1 to KONTRAHENT 50, each with a
    // key from next_key().
    storeUncounted(R"(WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i+1 FROM n WHERE i<50)
                      INSERT INTO firm."KONTRAH"("@I","Skrot","Termin","@IWaluta","UE")
                      SELECT next_key('firm','KONTRAH'),'KONTRAHENT '||i,14,1,1 FROM n)");
    auto &ledger = dataModule<TdtmKsiega>();
    ledger.tblFWewType.EnsureOpen();
    // Stored just as append() leaves it, with no field filled in here.
    ledger.tblFWewType.append();
    ledger.tblFWewType.post();
    auto &payments = dataModule<TdtmPlatnosc>();
    payments.tblForma.EnsureOpen();
    QzTable desks("DOCTYPE");
    desks.open();
    desks.append();
    const std::pair<const char *, QVariant> values[]{
        {"Nazwa", "KASA"},   {"Rodzaj", 7},     {"@IWaluta", 1},   {"@IForma", payments.CashFormId()},
        {"Uklad", "RK/#"},   {"Pierwszy", 1},   {"Wroku", 2014},   {"Wmiesiacu", 1},
        {"UkladKP", "KP #"}, {"PierwszyKP", 1}, {"WrokuKP", 2014}, {"WmiesiacuKP", 1},
        {"UkladKW", "KW #"}, {"PierwszyKW", 1}, {"WrokuKW", 2014}, {"WmiesiacuKW", 1}};
    for (const auto &[field, value] : values)
        desks[field].setValue(value);
    desks.post();
    auto &cash = dataModule<TdtmKasa>();
    cash.open();
    cash.tblKasa.append();
    cash.tblKasa["Od"] = QDate(2014, 3, 1).startOfDay();
    cash.tblKasa["Do"] = QDateTime(QDate(2014, 3, 31), QTime(23, 59));
    cash.tblKasa.post();
    // The tables still belong to this firm, and the next openBooks() goes to another one.
    DataModules::closeAllTables();
}

/// The program on a computer of its own, without a display.
class Computer {
public:
    explicit Computer(const QString &home)
    {
        QDir().mkpath(home);
        for (const char *place : {"HOME", "XDG_CONFIG_HOME", "XDG_RUNTIME_DIR"})
            qputenv(place, home.toUtf8());
        // QApplication reads this when it is constructed, so the environment has to be complete
        // before m_application.emplace().
        qputenv("QT_QPA_PLATFORM", "offscreen");
        qInstallMessageHandler(
            [](QtMsgType, const QMessageLogContext &, const QString &) {}); // on what such a one lacks
        m_application.emplace(m_count, m_names.data());
        beInMarch();
        installServices();
        registerModules();
    }

private:
    // QApplication keeps a reference to the count and a pointer to the names. Both are declared
    // before m_application so that they outlive it.
    int m_count = 1;
    std::array<char *, 2> m_names{const_cast<char *>("lidvar"), nullptr};
    std::optional<Application> m_application;
};

} // namespace

void prepareOffice(const QString &root, const QString &home)
{
    const Computer computer(home);
    const AgreeingUser agreeing;
    logOnToServer(root, "ADMIN", everybodysPassword);
    createDatabase(root);
    openBooks(root, "ADMIN", 1);
    fillDictionaries();
    // Taken only after openBooks(), since that makes the modules anew.
    QzTable &groups = dataModule<TRDM>().RightsT, &users = DM().UserT;
    for (QzTable *table : {&groups, &users}) {
        table->EnsureOpen();
        // Otherwise each post() below would ask first.
        table->BeforePostConfirmation = false;
    }
    groups.append();
    groups["NAZWA"] = "Księgowe";
    groups.post();
    for (int station = 0; station < stations; ++station) {
        users.append();
        users["Nazwa"] = userOf(station);
        users["Haslo"].setText(everybodysPassword);
        // The group has been posted by now, so its key can be read.
        users["@IRights"] = groups["@I"].asInteger();
        users.post();
    }
    for (int firm = 1; firm <= firms; ++firm)
        makeFirm(root, firm);
    // Needs the firms made above. The setting is written in each user's own session; the eight
    // stations begin in firms 1, 2, 3, 1, 2, 3, 1, 2.
    for (int station = 0; station < stations; ++station) {
        openBooks(root, userOf(station), firmOf(station));
        IniWriteInteger(u"PMainF", u"FirmaIde", 1, firmOf(station)); // where his program begins
        endUserSession();
    }
}

void keepBooks(const QString &root, const QString &folder, int station, unsigned seed)
{
    const Computer computer(folder + "/home" + QString::number(station));
    Journal journal(folder + '/' + userOf(station));
    const NotingUser user(journal);
    const ServerWaitBox serverWaits;
    session().connectionId = userOf(station);
    // Taken before the splash and the window, so that the first wait in the journal covers the
    // whole start.
    const double begun = now();
    TSplashF splash;
    TPMainF window({.userName = userOf(station), .password = everybodysPassword, .databaseFolder = root}, splash);
    window.start();
    QApplication::processEvents();
    // _exit() runs no destructors, so neither the window nor the modules try to use the failed
    // database on the way out.
    if (hasDatabaseFailed())
        ::_exit(1);
    workInMarch();
    journal.waited("start of the program", begun, now());
    // There is no condition, so only a kill or an exit from within ends it. The typist is made
    // once, and his state goes on from one work() to the next.
    for (Typist typist(journal, userOf(station), seed);;)
        typist.work();
}

bool judgeBooks(const QString &root, const QString &home, const QString &folder)
{
    const Computer computer(home);
    const AgreeingUser agreeing;
    std::vector<StationsStory> stories;
    for (int station = 0; station < stations; ++station) {
        stories.emplace_back(folder + '/' + userOf(station));
        // The same user and firm as while he worked, so that what was put off is finished in his
        // own session.
        openBooks(root, userOf(station), firmOf(station));
        dataModule<TdtmKsiega>().tblKsiega.EnsureOpen();
        DataModules::finishPutOff();
    }
    bool isSound = true;
    for (int firm = 1; firm <= firms; ++firm) {
        openBooks(root, "ADMIN", firm);
        // The stories are those of all stations; the firm to be judged is the one just opened.
        for (const QString &fault : faultsOfBooks(stories)) {
            // Goes on after a fault, so that one run prints those of all firms.
            isSound = false;
            std::printf("FAULT in firm %d: %s\n", firm, qPrintable(fault));
        }
    }
    return isSound;
}
