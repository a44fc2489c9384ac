#include "storm.h"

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
#include "contractors/dtmplatnosc.h"
#include "core/fieldhelpers.h"
#include "core/settings.h"
#include "core/sharedfiles.h"
#include "data/databasefolder.h"
#include "data/dm.h"
#include "data/prefilled.h"
#include "data/rdm.h"
#include "data/users.h"
#include "engine/server/serverconnection.h"
#include "engine/server/serverlogins.h"
#include "support/agreeing_user.h"
#include "support/cable.h"
#include "support/server.h"
#include "support/uncounted.h"
#include "typist.h"
#include "verdict.h"
#include <QDir>
#include <QProcess>
#include <QRegularExpression>
#include <QTemporaryDir>
#include <array>
#include <csignal>
#include <map>
#include <optional>
#include <thread>

namespace {

constexpr int stations = 8, firms = 3;
constexpr double longestWait = 10; ///< seconds
const QString password = "ZIMA 2014";

struct Span {
    double begun, ended;
};

/// Seconds of a wait that lie in none of these; they may overlap.
double outside(std::vector<Span> spans, const Span &wait)
{
    std::ranges::sort(spans, {}, &Span::begun);
    double left = 0, from = wait.begun;
    for (const Span &span : spans) {
        left += std::max(0.0, std::min(span.begun, wait.ended) - from);
        from = std::max(from, span.ended);
    }
    return left + std::max(0.0, wait.ended - from);
}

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
    Clock::set(QDateTime({2014, 3, 31}, {9, 0}));
}

void workInMarch()
{
    WorkDates dates;
    dates.date = QDate(2014, 3, 31);
    dates.periodBegin = QDate(2014, 3, 1);
    dates.periodEnd = dates.date;
    dates.periodKind = 3;
    dates.year = 2014;
    dates.useSystemDate = false;
    session().setDates(dates);
}

void logOn(const QString &root, const QString &user, const QString &itsPassword)
{
    EndUserSession();
    closeDatabase();
    session().clear();
    hasSharedFile({}); // lets the server go
    LogOnToServer(root, user, itsPassword);
    if (!Database::isValid(root))
        CreateDatabase(root);
    openDatabase(root);
    session().databaseFolder = root;
    StartUserSession(UserNamed(serverUser()));
}

void openFirmNumber(int number)
{
    const QString folder = session().databaseFolder + "/DANE." + QString::number(number);
    openFirm(folder);
    session().setFirm({number, "FIRMA " + QString::number(number), folder});
    workInMarch();
}

QString userOf(int station)
{
    return "S" + QString::number(station + 1);
}

/// With 50 contractors, a cash desk and internal invoices.
void makeFirm(int number)
{
    database().exec(R"(INSERT INTO bin."FIRM"("@I","Nazwa","Katalog","EnableVat","Vat7","VS","VZ","CZ","Waluty",
                                              "Transakcje zagraniczne","KasaWlaczona")
                       VALUES(?1,?2,?3,1,1,10,10,1,1,1,1))",
                    {number, "FIRMA " + QString::number(number), "DANE." + QString::number(number)});
    openFirmNumber(number);
    storeUncounted(R"(WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i+1 FROM n WHERE i<50)
                      INSERT INTO firm."KONTRAH"("@I","Skrot","Termin","@IWaluta","UE")
                      SELECT next_key('firm','KONTRAH'),'KONTRAHENT '||i,14,1,1 FROM n)");
    auto &ledger = dataModule<TdtmKsiega>();
    ledger.tblFWewType.EnsureOpen();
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
    DataModules::closeAllTables();
}

/// What the office's administrator does on the first day.
void prepare(const QString &root)
{
    const AgreeingUser agreeing;
    logOn(root, "ADMIN", password);
    QzTable &groups = dataModule<TRDM>().RightsT, &users = DM().UserT;
    for (QzTable *table : {&groups, &users}) {
        table->EnsureOpen();
        table->BeforePostConfirmation = false;
    }
    groups.append();
    groups["NAZWA"] = "Księgowe";
    groups.post();
    for (int station = 0; station < stations; ++station) {
        users.append();
        users["Nazwa"] = userOf(station);
        users["Haslo"].setText(password);
        users["@IRights"] = groups["@I"].asInteger();
        users.post();
    }
    for (int firm = 1; firm <= firms; ++firm)
        makeFirm(firm);
    FillDictionaries();
    for (int station = 0; station < stations; ++station) {
        logOn(root, userOf(station), password);
        IniWriteInteger(u"PMainF", u"FirmaIde", 1, 1 + station % firms);
        EndUserSession();
    }
}

/// The program on a computer of its own, without a display.
class Computer {
public:
    explicit Computer(const QString &home)
    {
        QDir().mkpath(home);
        for (const char *place : {"HOME", "XDG_CONFIG_HOME", "XDG_RUNTIME_DIR"})
            qputenv(place, home.toUtf8());
        qputenv("QT_QPA_PLATFORM", "offscreen");
        qInstallMessageHandler(
            [](QtMsgType, const QMessageLogContext &, const QString &) {}); // on what such a one lacks
        m_application.emplace(m_count, m_names.data());
        beInMarch();
        installServices();
        registerModules();
    }

private:
    int m_count = 1;
    std::array<char *, 2> m_names{const_cast<char *>("lidvar"), nullptr};
    std::optional<Application> m_application;
};

/// The whole program, until it is killed.
[[noreturn]] void keepBooks(const QString &root, int station, const QString &folder, unsigned seed)
{
    const Computer computer(folder + "/home" + QString::number(station));
    Journal journal(folder + '/' + userOf(station));
    const NotingUser user(journal);
    const ServerWaitBox serverWaits;
    session().connectionId = userOf(station);
    const double begun = now();
    TSplashF splash;
    TPMainF window({.userName = userOf(station), .password = password, .databaseFolder = root}, splash);
    window.start();
    QApplication::processEvents();
    if (HasDatabaseFailed())
        ::_exit(1);
    workInMarch();
    journal.waited("start of the program", begun, now());
    for (Typist typist(journal, userOf(station), seed);;)
        typist.work();
}

class Storm {
public:
    Storm();
    void blow(std::chrono::seconds duration);
    bool judge();

private:
    struct Station {
        explicit Station(int serverPort) : cable(serverPort, ::geteuid() == 0 ? Cable::Real : Cable::Relay) { }
        Cable cable;
        std::unique_ptr<OtherProcess> program;
        bool isInTrouble = false;
        std::vector<Span> outages{}; ///< that nobody can bridge: of its own, and of the server
    };
    struct Trouble {
        QString who, what;
        Span when;
    };

    int below(int end) { return int(m_random() % unsigned(end)); }
    void later(double seconds, std::function<void()> action) { m_plan.emplace(now() + seconds, std::move(action)); }
    void start(int number);
    void startAgainWhoEnded();
    void troubleStation();
    void troubleServer();
    bool tellsWaits() const;
    void tellMessages() const;

    const TestServer m_server = TestServer::own();
    const QString m_socket = m_server.newOffice(password, TestServer::Empty);
    const QString m_database = m_socket.section('/', -1);
    QTemporaryDir m_folder;
    std::mt19937 m_random{2014};
    std::vector<std::unique_ptr<Station>> m_stations;
    std::multimap<double, std::function<void()>> m_plan; ///< what happens when
    std::vector<Trouble> m_troubles;
    int m_endedByThemselves = 0;
};

Storm::Storm()
{
    {
        ServerConnection line(*ServerAddress::fromRoot(m_socket), {"lidvar", {}});
        line.execute("SET ROLE NONE");
        line.execute("ALTER SYSTEM SET autovacuum=on"); // it has to live for longer than a test's
    }
    m_server.listenEverywhere();
    const QString root = QString("server:127.0.0.1:%1/%2").arg(m_server.port).arg(m_database);
    OtherProcess administrator([&](const OtherProcess::Line &) {
        const Computer computer(m_folder.path() + "/home");
        prepare(root);
        ::_exit(0);
    });
    if (!administrator.finished())
        throw std::runtime_error("The office could not be prepared.");
    for (int i = 0; i < stations; ++i)
        m_stations.push_back(std::make_unique<Station>(m_server.port));
    for (int i = 0; i < stations; ++i) {
        start(i);
        std::this_thread::sleep_for(std::chrono::seconds(2)); // they share this computer's processors
    }
}

void Storm::start(int number)
{
    Station &station = *m_stations[size_t(number)];
    const QString root = QString("server:%1:%2/%3").arg(station.cable.host()).arg(station.cable.port()).arg(m_database);
    const unsigned seed = unsigned(m_random());
    station.program = std::make_unique<OtherProcess>([&, seed](const OtherProcess::Line &) {
        station.cable.enter();
        keepBooks(root, number, m_folder.path(), seed);
    });
}

/// Something happens to one of the stations that are well.
void Storm::troubleStation()
{
    const int number = below(stations);
    Station &station = *m_stations[size_t(number)];
    if (station.isInTrouble)
        return;
    station.isInTrouble = true;
    const double begun = now(), lasts = 0.5 + below(100) / 10.0;
    const auto overAfter = [&](double seconds, const char *what, const std::function<void()> &mend) {
        later(seconds, [=, this, &station] {
            mend();
            station.outages.push_back({begun, now()});
            m_troubles.push_back({userOf(number), what, {begun, now()}});
            station.isInTrouble = false;
        });
    };
    switch (below(3)) {
    case 0:
        station.program->kill();
        return overAfter(lasts, "killed", [=, this] { start(number); });
    case 1:
        station.program->signal(SIGSTOP);
        return overAfter(lasts, "hung", [&station] { station.program->signal(SIGCONT); });
    default:
        station.cable.pull();
        return overAfter(2 * lasts, "cable out", [&station] { station.cable.plugIn(); });
    }
}

void Storm::troubleServer()
{
    const double begun = now();
    const auto isBack = [=, this](const char *what) {
        while (!isServerThere(m_socket))
            m_server.restart("immediate");
        for (const auto &station : m_stations)
            station->outages.push_back({begun, now()});
        m_troubles.push_back({"server", what, {begun, now()}});
    };
    const int what = below(3);
    if (what < 2) {
        m_server.restart(what == 0 ? "fast" : "immediate");
        return isBack(what == 0 ? "restarted" : "stopped at once and restarted");
    }
    QFile process(m_server.folder + "/data/postmaster.pid");
    if (process.open(QIODevice::ReadOnly))
        ::kill(process.readLine().trimmed().toInt(), SIGKILL);
    later(1 + below(15), [=] { isBack("killed"); });
}

void Storm::startAgainWhoEnded()
{
    for (int i = 0; i < stations; ++i)
        if (Station &station = *m_stations[size_t(i)]; !station.isInTrouble && !station.program->isRunning()) {
            ++m_endedByThemselves;
            start(i);
        }
}

void Storm::blow(std::chrono::seconds duration)
{
    const double end = now() + double(duration.count());
    const auto again = [this](auto &self, double from, double to, void (Storm::*trouble)()) -> void {
        later(from + (to - from) * below(100) / 100, [=, this] {
            (this->*trouble)();
            self(self, from, to, trouble);
        });
    };
    again(again, 4, 12, &Storm::troubleStation);
    again(again, 40, 240, &Storm::troubleServer);
    again(again, 1, 1, &Storm::startAgainWhoEnded);
    while (now() < end) {
        const auto next = m_plan.begin();
        if (next->first > now()) {
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
            continue;
        }
        const auto action = std::move(next->second);
        m_plan.erase(next);
        action();
    }
    std::map<QString, int> counts;
    for (const Trouble &trouble : m_troubles)
        ++counts[(trouble.who == "server" ? "server " : "station ") + trouble.what];
    for (const auto &[what, count] : counts)
        std::printf("%4d x %s\n", count, qPrintable(what));
    for (const auto &station : m_stations)
        station->program->kill();
    while (!isServerThere(m_socket))
        m_server.restart("immediate");
    std::this_thread::sleep_for(std::chrono::seconds(12)); // until it has noticed whose cable was out
}

/// By kind of click; what an outage itself took is no waiting for others.
bool Storm::tellsWaits() const
{
    struct Longest {
        int count = 0;
        double others = 0, afterOwn = 0, whole = 0;
    };
    std::map<QString, Longest> kinds;
    bool isQuick = true;
    for (int i = 0; i < stations; ++i)
        for (const auto &[click, begun, ended] : StationsStory(m_folder.path() + '/' + userOf(i)).waits) {
            const double whole = ended - begun, waited = outside(m_stations[size_t(i)]->outages, {begun, ended});
            Longest &kind = kinds[click];
            ++kind.count;
            kind.whole = std::max(kind.whole, whole);
            double &rest = waited < whole ? kind.afterOwn : kind.others;
            rest = std::max(rest, waited);
            if (waited <= longestWait)
                continue;
            isQuick = false;
            std::printf("%s waited %.1f s: %s\n", qPrintable(userOf(i)), waited, qPrintable(click));
            for (const auto &[who, what, when] : m_troubles)
                if (when.ended > begun - longestWait && when.begun < ended)
                    std::printf("    %s %s from %.1f to %.1f s\n", qPrintable(who), qPrintable(what),
                                when.begun - begun, when.ended - begun);
        }
    std::printf("%-24s %7s %10s %18s %14s\n", "longest waits, seconds", "clicks", "usually", "around an outage",
                "outage included");
    for (const auto &[click, wait] : kinds)
        std::printf("%-24s %7d %10.1f %18.1f %14.1f\n", qPrintable(click), wait.count, wait.others, wait.afterOwn,
                    wait.whole);
    return isQuick;
}

void Storm::tellMessages() const
{
    std::map<QString, int> texts;
    for (int i = 0; i < stations; ++i)
        for (const auto &[text, when] : StationsStory(m_folder.path() + '/' + userOf(i)).texts)
            ++texts[QString(text).replace(QRegularExpression("[0-9]+"), "#")];
    std::printf("\nWhat users were told:\n");
    for (const auto &[text, count] : texts)
        std::printf("%5d  %s\n", count, qPrintable(text));
}

/// In each firm. What a killed station left half done waits for its user, so everybody comes once more.
bool Storm::judge()
{
    std::vector<StationsStory> stories;
    int stored = 0;
    for (int i = 0; i < stations; ++i) {
        stories.emplace_back(m_folder.path() + '/' + userOf(i));
        stored += int(std::ranges::count(stories.back().attempts, StationsStory::Attempt::Stored,
                                         &StationsStory::Attempt::outcome));
    }
    std::printf("%d changes were told to be stored, %d programs ended by themselves\n", stored, m_endedByThemselves);
    std::fflush(nullptr);
    OtherProcess judge([&](const OtherProcess::Line &) {
        const QString root = QString("server:127.0.0.1:%1/%2").arg(m_server.port).arg(m_database);
        const Computer computer(m_folder.path() + "/home");
        const AgreeingUser agreeing;
        for (int i = 0; i < stations; ++i) {
            logOn(root, userOf(i), password);
            openFirmNumber(1 + i % firms);
            DataModules::makeKept();
            dataModule<TdtmKsiega>().tblKsiega.EnsureOpen();
            DataModules::finishPutOff();
        }
        bool isSound = true;
        logOn(root, "ADMIN", password);
        for (int firm = 1; firm <= firms; ++firm) {
            DataModules::closeAllTables();
            openFirmNumber(firm);
            DataModules::makeKept();
            for (const QString &fault : faultsOfBooks(stories)) {
                isSound = false;
                std::printf("FAULT in firm %d: %s\n", firm, qPrintable(fault));
            }
        }
        std::fflush(nullptr);
        ::_exit(isSound ? 0 : 1);
    });
    const bool isSound = judge.finished();
    const bool isQuick = tellsWaits();
    tellMessages();
    if (!isSound) { // to look into
        m_folder.setAutoRemove(false);
        QProcess::execute("pg_dump",
                          {"-Fc", "-h", m_server.folder, "-p", QString::number(m_server.port), "-U", "lidvar", "-f",
                           m_folder.path() + "/books", m_database});
        std::printf("\nJournals and books are in %s\n", qPrintable(m_folder.path()));
    }
    return isSound && isQuick && m_endedByThemselves == 0;
}

} // namespace

int storm(std::chrono::seconds duration)
{
    Storm office;
    office.blow(duration);
    return office.judge() ? 0 : 1;
}
