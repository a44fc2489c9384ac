/*
 * Puts a test server under a small office of station processes, breaks stations and server on a
 * random plan, and then judges what is left. The constructor prepares the office and starts the
 * stations, blow() works through m_plan in one thread, and judge() reads the journals that the
 * stations wrote into m_folder. An action in the plan may put further ones there: a trouble plans
 * its own end, and each series plans its next turn. What was broken is kept as spans of time, by
 * which judge() shortens the waits of the stations. The three steps have to come in this order.
 */
#include "storm.h"

#include "engine/server/serverconnection.h"
#include "engine/server/serverlogins.h"
#include "journal.h"
#include "officestation.h"
#include "support/cable.h"
#include "support/server.h"
#include <QProcess>
#include <QRegularExpression>
#include <QTemporaryDir>
#include <csignal>
#include <map>
#include <random>
#include <thread>

namespace {

// For one click, after outages and starvation are taken off. Also how far back tellsWaits() looks
// for troubles that may explain a wait.
constexpr double longestWait = 10; ///< seconds

// Both in seconds of now(). Spans taken here are compared with those from the stations' journals,
// so all processes need the same clock.
struct Span {
    double begun, ended;
};

/// Seconds of a wait that lie in none of these; they may overlap.
double outside(std::vector<Span> spans, const Span &wait)
{
    // The sweep below needs them by their begin, since it counts a gap only in front of the next
    // span.
    std::ranges::sort(spans, {}, &Span::begun);
    double left = 0, from = wait.begun;
    for (const Span &span : spans) {
        // A wait from 10 to 20 with outages 12 to 14 and 13 to 17: the first adds 12-10=2, the
        // second begins before 14 and adds 0, and the end adds 20-17=3, so 5 in all.
        left += std::max(0.0, std::min(span.begun, wait.ended) - from);
        // The max keeps a short span inside a longer one from moving the sweep back.
        from = std::max(from, span.ended);
    }
    return left + std::max(0.0, wait.ended - from);
}

class Storm {
public:
    Storm();
    void blow(std::chrono::seconds duration);
    bool judge();

private:
    // Held by pointer, so that planned actions can keep a reference to it. The program is declared
    // after the cable and so is destroyed before it.
    struct Station {
        explicit Station(int serverPort) : cable(serverPort, ::geteuid() == 0 ? Cable::Real : Cable::Relay) { }
        Cable cable;
        std::unique_ptr<OtherProcess> program;
        // From the begin of a trouble until it is mended. Keeps a second trouble off, and keeps
        // startAgainWhoEnded() from taking a killed program for one that ended by itself.
        bool isInTrouble = false;
        std::vector<Span> outages{}; ///< that nobody can bridge: of its own, and of the server
    };
    struct Trouble {
        QString who, what;
        Span when;
    };

    // From 0 to end-1; end must be above 0, because it divides.
    int below(int end) { return int(m_random() % unsigned(end)); }
    // A multimap, as two actions may fall on the same moment. One whose time has passed runs as
    // soon as the loop is free.
    void later(double seconds, std::function<void()> action) { m_plan.emplace(now() + seconds, std::move(action)); }
    void start(int number);
    void startAgainWhoEnded();
    void troubleStation();
    void troubleServer();
    bool tellsWaits() const;
    void tellMessages() const;

    // The next three are made from one another in this order, so they have to stay declared in it.
    const TestServer m_server = TestServer::own();
    const QString m_socket = m_server.newOffice(everybodysPassword, TestServer::Empty);
    const QString m_database = m_socket.section('/', -1);
    const QString m_root = QString("server:127.0.0.1:%1/%2").arg(m_server.port).arg(m_database);
    QTemporaryDir m_folder;
    // A fixed seed: the draws come in the same sequence in each run, though the timing of the
    // processes differs.
    std::mt19937 m_random{2014};
    std::vector<std::unique_ptr<Station>> m_stations;
    std::multimap<double, std::function<void()>> m_plan; ///< what happens when
    std::vector<Trouble> m_troubles;
    int m_endedByThemselves = 0;
};

Storm::Storm()
{
    {
        // ALTER SYSTEM needs the rights of the login itself, hence no role. It only writes the
        // configuration, which counts from the next reload or restart.
        ServerConnection line(*ServerAddress::fromRoot(m_socket), {"lidvar", {}});
        line.execute("SET ROLE NONE");
        line.execute("ALTER SYSTEM SET autovacuum=on"); // it has to live for longer than a test's
    }
    m_server.listenEverywhere();
    OtherProcess administrator([&](const OtherProcess::Line &) { prepareOffice(m_root, m_folder.path() + "/home"); });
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
    // Drawn here and not in the new process: this generator moves on, so a station that is started
    // again doesn't repeat its earlier choices.
    const unsigned seed = unsigned(m_random());
    station.program = std::make_unique<OtherProcess>([&, seed](const OtherProcess::Line &) {
        station.cable.enter();
        keepBooks(root, m_folder.path(), number, seed);
    });
}

/// Something happens to one of the stations that are well.
void Storm::troubleStation()
{
    const int number = below(stations);
    Station &station = *m_stations[size_t(number)];
    // A draw that hits a station in trouble is lost, so faults get rarer while many are down.
    if (station.isInTrouble)
        return;
    station.isInTrouble = true;
    // From 0.5 to 10.4 seconds; a cable is out for twice that, 1 to 20.8.
    const double begun = now(), lasts = 0.5 + below(100) / 10.0;
    const auto overAfter = [&](double seconds, const char *what, const std::function<void()> &mend) {
        // Runs long after this method has returned, hence the copies. Mending comes first, so that
        // the outage includes it; the flag falls last.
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
        // A stopped process keeps its connections, and with them whatever the server holds for it,
        // until SIGCONT.
        station.program->signal(SIGSTOP);
        return overAfter(lasts, "hung", [&station] { station.program->signal(SIGCONT); });
    default:
        station.cable.pull();
        return overAfter(2 * lasts, "cable out", [&station] { station.cable.plugIn(); });
    }
}

void Storm::troubleServer()
{
    // Whatever happens to the server is an outage of every station, in trouble or not.
    const double begun = now();
    const auto isBack = [=, this](const char *what) {
        // Holds up the whole plan until the server answers; actions that fall due meanwhile run
        // late.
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
    // The first line of this file is the process number of PostgreSQL's main process. SIGKILL
    // leaves it no time to shut down, so the next start has to recover from its log.
    QFile process(m_server.folder + "/data/postmaster.pid");
    if (process.open(QIODevice::ReadOnly))
        ::kill(process.readLine().trimmed().toInt(), SIGKILL);
    // Down for 1 to 15 seconds, while the stations' troubles go on.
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
    // Plans itself anew after each turn. A lambda can't name itself, so it gets itself as an
    // argument and keeps a copy in the plan.
    const auto again = [this](auto &self, double from, double to, void (Storm::*trouble)()) -> void {
        later(from + (to - from) * below(100) / 100, [=, this] {
            (this->*trouble)();
            self(self, from, to, trouble);
        });
    };
    // Pauses of 4 to just under 12 seconds for stations and 40 to just under 240 for the server;
    // the programs are looked after every second.
    again(again, 4, 12, &Storm::troubleStation);
    again(again, 40, 240, &Storm::troubleServer);
    again(again, 1, 1, &Storm::startAgainWhoEnded);
    while (now() < end) {
        // The plan is never empty here, because each of the three series has put its next turn
        // into it before its action returns.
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
    // The end may come between a kill of the server and its planned return, which then no longer
    // runs.
    while (!isServerThere(m_socket))
        m_server.restart("immediate");
    std::this_thread::sleep_for(std::chrono::seconds(12)); // until it has noticed whose cable was out
}

/// By kind of click. What an outage itself took is no waiting for others; nor is what a station waited for a processor,
/// because in an office each has its own.
bool Storm::tellsWaits() const
{
    // The count of clicks and the longest wait of three sorts: untouched by an outage, touched by
    // one, and with nothing taken off.
    struct Longest {
        int count = 0;
        double others = 0, afterOwn = 0, whole = 0;
    };
    std::map<QString, Longest> kinds;
    bool isQuick = true;
    for (int i = 0; i < stations; ++i)
        for (const auto &[click, begun, ended, starved] : StationsStory(m_folder.path() + '/' + userOf(i)).waits) {
            // Of 30 seconds with 18 in an outage, 12 are sound; with 1 of starvation 11 are left.
            // That is above 10 and counts as around an outage, since 12 is less than 30.
            const double whole = ended - begun, sound = outside(m_stations[size_t(i)]->outages, {begun, ended});
            // Starvation may lie within the outage and so exceed what is left, hence the max.
            const double waited = std::max(0.0, sound - starved);
            Longest &kind = kinds[click];
            ++kind.count;
            kind.whole = std::max(kind.whole, whole);
            double &rest = sound < whole ? kind.afterOwn : kind.others;
            rest = std::max(rest, waited);
            if (waited <= longestWait)
                continue;
            isQuick = false;
            std::printf("%s waited %.1f s: %s\n", qPrintable(userOf(i)), waited, qPrintable(click));
            // Those that touch the time from 10 seconds before the click to its end. A negative
            // time is before the click.
            for (const auto &[who, what, when] : m_troubles)
                if (when.ended > begun - longestWait && when.begun < ended)
                    std::printf("    %s %s from %.1f to %.1f s\n", qPrintable(who), qPrintable(what),
                                when.begun - begun, when.ended - begun);
        }
    std::printf("%-24s %7s %10s %18s %14s\n", "longest waits, seconds", "clicks", "usually", "around an outage",
                "everything");
    for (const auto &[click, wait] : kinds)
        std::printf("%-24s %7d %10.1f %18.1f %14.1f\n", qPrintable(click), wait.count, wait.others, wait.afterOwn,
                    wait.whole);
    return isQuick;
}

void Storm::tellMessages() const
{
    std::map<QString, int> texts;
    // Numbers become #, so "entry 17" and "entry 204" are counted as one message.
    for (int i = 0; i < stations; ++i)
        for (const auto &[text, when] : StationsStory(m_folder.path() + '/' + userOf(i)).texts)
            ++texts[QString(text).replace(QRegularExpression("[0-9]+"), "#")];
    std::printf("\nWhat users were told:\n");
    for (const auto &[text, count] : texts)
        std::printf("%5d  %s\n", count, qPrintable(text));
}

bool Storm::judge()
{
    int stored = 0;
    for (int i = 0; i < stations; ++i)
        stored += int(std::ranges::count(StationsStory(m_folder.path() + '/' + userOf(i)).attempts,
                                         StationsStory::Attempt::Stored, &StationsStory::Attempt::outcome));
    std::printf("%d changes were told to be stored, %d programs ended by themselves\n", stored, m_endedByThemselves);
    // The next process starts with this one's memory; text still in a buffer could be printed by
    // both.
    std::fflush(nullptr);
    // An exception is how the process tells its failure: finished() then answers false.
    const bool isSound = OtherProcess([&](const OtherProcess::Line &) {
                             if (!judgeBooks(m_root, m_folder.path() + "/home", m_folder.path()))
                                 throw std::runtime_error("The books don't agree.");
                         }).finished();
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
