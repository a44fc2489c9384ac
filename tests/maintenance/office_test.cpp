// An office: several computers keep one ledger on a server while some of them stop, hang or lose their cable, and the
// server is restarted. LIDVAR_TRIAL="8 600" has eight of them work for ten minutes, and tells how long they waited; it
// needs root, for cables that lose what they carry.

#include "engine/server/serverlogins.h"
#include "engine/server/serverwait.h"
#include "support/agreeing_user.h"
#include "support/bookkeeper.h"
#include "support/booksfixture.h"
#include "support/cable.h"
#include "support/process.h"
#include "support/server.h"
#include <QElapsedTimer>
#include <csignal>
#include <map>
#include <new>
#include <sys/mman.h>
#include <thread>

namespace {

/// Seconds, the same for all processes.
double now()
{
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

/// What a station wanted to store, and when it was told that this is done.
struct Change {
    int entry;
    int number; ///< 0: the entry is to be deleted
    double begun;
    double ended; ///< 0: it never heard
};

// Either a wait of the user or the time a trouble lasted; expectNobodyWaitsLong() compares the
// two.
struct Pause {
    double begun;
    double ended;
};

/// What all processes see, also of one that was killed.
struct Report {
    // Counters say how many places of the arrays are filled. They live in shared memory, so a
    // station started again goes on counting where the killed one stopped.
    std::atomic<int> changeCount, pauseCount, errors;
    Change changes[50'000];
    Pause pauses[5'000]; ///< for longer than half a second
};

// Answers true whenever it is asked, since nobody sits at a station to decide.
class PatientUser : public ServerWaitView {
    bool waits(const ServerWait &) override { return true; }
};

// Notes in shared memory what its bookkeeper does. storing() writes a change down before it is
// stored and stored() adds the time when it is confirmed. A program killed between the two leaves
// `ended` at 0, which later counts as "may or may not be in the books".
class Reporter : public Bookkeeper {
public:
    Reporter(Report &report, unsigned seed, int station) : Bookkeeper(seed), m_report(report), m_station(station) { }

    void workOnce()
    {
        m_begun = now();
        try {
            work();
        } catch (const Error &error) { // told to the user, who goes on
            refused(error);
        }
        // Ends the last wait of this round, also after an error.
        done();
    }

protected:
    void storing(QzTable &entry) override
    {
        // An entry that isn't being edited when it is about to be stored is one to be deleted.
        const bool isDeleted = !entry.isEditing();
        const int change = m_report.changeCount;
        // Unique among all stations, so the number found in an entry tells whose change won: the
        // first change of station 2 is 200001. Stations count from 1, so a number is never 0,
        // which means deleted.
        const int number = m_station * 100'000 + change + 1;
        if (!isDeleted)
            entry["Zdarzenie2"] = QString::number(number);
        // The place is filled before the counter is raised. A program killed in between leaves a
        // place that nobody reads, rather than a half written change.
        m_report.changes[change] = {entry["@I"].asInteger(), isDeleted ? 0 : number, now(), 0};
        ++m_report.changeCount;
    }
    void done() override
    {
        // Takes the begin of the wait that ends now and lets the next one begin at the same
        // moment, so no time between two waits is missed.
        const double begun = std::exchange(m_begun, now());
        if (m_begun - begun > 0.5)
            m_report.pauses[m_report.pauseCount++] = {begun, m_begun};
    }
    // Belongs to the change noted last, so each storing() has to be followed by its own stored()
    // before the next one.
    void stored() override { m_report.changes[m_report.changeCount - 1].ended = now(); }
    void refused(const Error &error) override
    {
        ++m_report.errors;
        if (qEnvironmentVariableIsSet("LIDVAR_TRIAL"))
            std::fprintf(stderr, "%d: %s\n", m_station, error.message.simplified().toUtf8().constData());
    }

private:
    Report &m_report;
    int m_station;
    double m_begun = 0; ///< what the user waits for now
};

class Office : public testing::Test {
protected:
    Office()
    {
        // Number of stations and seconds: by default 3 stations for 12 seconds.
        const QStringList wanted = qEnvironmentVariable("LIDVAR_TRIAL", "3 12").split(' ');
        seconds = wanted.value(1).toInt();
        if (isLong)
            server.listenEverywhere();
        workOnServerAs(socket, "ADMIN");
        openBooks(socket);
        makeBookkeepersFirm();
        database().exec(R"(INSERT INTO bin."RIGHTS"("@I","NAZWA") VALUES(1,'Administratorzy'))");
        storeUncounted(R"(INSERT INTO bin."USERS"("@I","Nazwa","@IRights") VALUES(1,'ADMIN',1))");
        // Closed before the stations start, because they are forked from this process and mustn't
        // share its connection.
        closeDatabase();
        for (int i = 0; i < wanted.value(0).toInt(); ++i)
            stations.push_back(std::make_unique<Station>(server.port, isLong ? Cable::Real : Cable::Relay));
        for (size_t i = 0; i < stations.size(); ++i)
            start(i);
    }
    ~Office() override
    {
        // The programs end first, while the server and its database are still there.
        stations.clear();
        closeDatabase();
        workOnServerAs(socket, "");
        session().clear();
    }

    struct Station {
        Station(int serverPort, Cable::Kind kind) : cable(serverPort, kind) { }
        Cable cable;
        std::unique_ptr<OtherProcess> program;
        // An anonymous shared mapping is seen by this process and by the forked one alike, and
        // what was written stays readable after the program is killed.
        Report *report =
            new (::mmap(nullptr, sizeof(Report), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0)) Report;
        std::vector<Pause> troubles; ///< of its own
    };

    /// As that user: he settles what programs of his left half done.
    static void openBooks(const QString &root, const QString &user = "ADMIN")
    {
        // All stations use number 1; they differ by name alone.
        session().setUser({.number = 1, .name = user, .administrator = true});
        openDatabase(root);
        const QString firm = root + "/DANE.1";
        openFirm(firm);
        session().setFirm({1, "FIRMA", firm});
        workInMarch();
    }
    static QString userOf(size_t station) { return 'S' + QString::number(station); }
    void start(size_t number)
    {
        Station &station = *stations[number];
        // The last part of the socket's path names the office, and host and port are those of the
        // cable, so a station reaches the server only through its own cable.
        const QString root =
            QString("server:%1:%2/%3").arg(station.cable.host()).arg(station.cable.port()).arg(socket.section('/', -1));
        // The seed is drawn here, in the test's process, so the order of draws stays that of the
        // one generator. Stations are held by pointer, which keeps the captured reference valid.
        station.program =
            std::make_unique<OtherProcess>([=, this, &station, seed = unsigned(random())](const OtherProcess::Line &) {
                // Has to come before the first connection, so that this goes through the cable.
                station.cable.enter();
                PatientUser patient;
                setServerWaitView(&patient);
                workOnServerAs(root, "ADMIN", "PIERWSZE1");
                for (;;) { // started again when the server is away just then
                    try {
                        openBooks(root, userOf(number));
                        // Runs until the program is killed. workOnce() deals with errors of the
                        // work itself, so the catch below is for those of getting started; it
                        // closes the database and tries again after 0.2 s.
                        for (Reporter reporter(*station.report, seed, int(number) + 1);;)
                            reporter.workOnce();
                    } catch (const Error &) {
                        closeDatabase();
                        ::usleep(200'000);
                    }
                }
            });
    }
    /// Something happens to a station, or to the server and so to all.
    void trouble()
    {
        const size_t number = random() % stations.size();
        Station &station = *stations[number];
        const double begun = now();
        // From 0.5 to just under 9.5 seconds. It is drawn even where it isn't used, which keeps
        // the number of draws before the switch the same for all troubles.
        const auto lasting = std::chrono::milliseconds(500 + random() % 9'000);
        const auto tell = [&](const QString &what) { told.push_back({{begun, now()}, what}); };
        const QString name = userOf(number);
        // Of eight draws three mean a kill, two a stopped program, two a pulled cable and one a
        // restart of the server.
        switch (random() % 8) {
        case 0:
        case 1:
        case 2:
            // Asked before the kill, which would otherwise hide that the program had already
            // ended.
            EXPECT_TRUE(station.program->isRunning()) << "ended by itself";
            station.program->kill();
            start(number);
            tell(name + " killed");
            break;
        case 3:
        case 4:
            // A stopped program keeps its connections and whatever it holds on the server, but
            // does nothing until it is continued.
            station.program->signal(SIGSTOP);
            std::this_thread::sleep_for(lasting);
            station.program->signal(SIGCONT);
            tell(name + " stopped");
            break;
        case 5:
        case 6:
            station.cable.pull();
            std::this_thread::sleep_for(lasting);
            station.cable.plugIn();
            tell(name + " cut off");
            break;
        default:
            server.restart(random() % 2 ? "fast" : "immediate");
            // A restart hits everybody, so it is noted for all stations; the return keeps it from
            // being noted twice for the one drawn above.
            for (const auto &each : stations)
                each->troubles.push_back({begun, now()});
            tell("server restarted");
            return;
        }
        station.troubles.push_back({begun, now()});
    }

    /// Every entry is as the last one left it who was told that it is stored, or somebody after him.
    void expectNothingLost()
    {
        std::map<int, std::vector<Change>> changes; // by entry
        // Changes are gathered station by station, so their order in the list says nothing about
        // time; only `begun` and `ended` do.
        for (const auto &station : stations)
            for (int i = 0; i < station->report->changeCount; ++i)
                changes[station->report->changes[i].entry].push_back(station->report->changes[i]);
        std::map<int, int> found;
        for (const auto &[entry, number] : rowsOf<int, QString>(R"(SELECT "@I","Zdarzenie2" FROM firm."KSIEGA")"))
            found[entry] = number.toInt();
        int told = 0;
        for (const auto &[entry, all] : changes) {
            // An entry that isn't found counts as 0, the number of a deletion.
            const int number = found.contains(entry) ? found[entry] : 0;
            double latest = 0; // begin of a change that was told to be stored
            for (const Change &change : all)
                if (change.ended > 0)
                    latest = std::max(latest, change.begun), ++told;
            // A change may have won if it was never confirmed, or was confirmed no earlier than
            // the latest confirmed one began. With A from 1 to 2 and B from 3 to 4, `latest` is 3:
            // A's number would mean that B is lost. C from 2.5 to 3.5 overlaps B, so either may be
            // last. Without a confirmed change nothing can be said, and anything passes.
            const bool isRight = latest == 0 || std::ranges::any_of(all, [&](const Change &change) {
                                     return change.number == number && (change.ended == 0 || change.ended >= latest);
                                 });
            EXPECT_TRUE(isRight) << "entry " << entry << " is " << number;
        }
        // Without a confirmed change the loop above would prove nothing.
        EXPECT_GT(told, 0);
        std::printf("%d changes stored\n", told);
    }
    /// Of those that had no trouble themselves, and hadn't just had one.
    void expectNobodyWaitsLong() const
    {
        // Not a limit: longer waits are printed in the long trial, with the troubles from up to 4
        // seconds before they began until their end.
        constexpr double seldom = 4; // seconds
        double longest = 0, afterTrouble = 0;
        int errors = 0;
        for (const auto &station : stations) {
            errors += station->report->errors;
            for (int i = 0; i < station->report->pauseCount; ++i) {
                const Pause &pause = station->report->pauses[i];
                double end = pause.ended;
                bool isOwn = false;
                // A wait that overlaps a trouble of the station itself counts only from the end of
                // that trouble; of several, the last one decides. Waiting from 10 to 30 with the
                // cable out from 12 to 20 gives 10 seconds. A wait that ended before the trouble
                // did gives a negative number, which the maximum ignores.
                for (const Pause &trouble : station->troubles)
                    if (pause.begun < trouble.ended && pause.ended > trouble.begun) {
                        isOwn = true;
                        end = pause.ended - trouble.ended;
                    }
                if (pause.ended - pause.begun > seldom && isLong) {
                    // The place in the vector is the number in the station's name, as userOf()
                    // makes it.
                    std::printf("S%d waited %.1f s\n", int(&station - stations.data()), pause.ended - pause.begun);
                    for (const auto &[when, what] : told)
                        if (when.ended > pause.begun - seldom && when.begun < pause.ended)
                            std::printf("    %s from %.1f to %.1f s\n", qPrintable(what), when.begun - pause.begun,
                                        when.ended - pause.begun);
                }
                (isOwn ? afterTrouble : longest) =
                    isOwn ? std::max(afterTrouble, end) : std::max(longest, pause.ended - pause.begun);
            }
        }
        std::printf("longest wait %.1f s, after a trouble of one's own %.1f s, %d errors told\n", longest, afterTrouble,
                    errors);
        EXPECT_LT(longest, 10);
        EXPECT_LT(afterTrouble, 20);
    }

    // Declared first, so it is there before the stations take its port and goes after them.
    const TestServer server = TestServer::own();
    const QString socket = server.newOffice("PIERWSZE1");
    const AgreeingUser agreeing;
    // A fixed seed gives the same sequence of draws each time, though how many troubles fit in
    // depends on the time they take.
    std::mt19937 random{2014};
    std::vector<std::unique_ptr<Station>> stations;
    std::vector<std::pair<Pause, QString>> told; ///< what happened
    const bool isLong = qEnvironmentVariableIsSet("LIDVAR_TRIAL");
    int seconds = 0;
};

} // namespace

TEST_F(Office, NothingIsLostWhateverHappens)
{
    for (const double end = now() + seconds; now() < end;) {
        trouble();
        std::this_thread::sleep_for(std::chrono::milliseconds(300 + random() % 1'000));
    }
    // Gives the stations a moment to work after the last trouble; then they are ended wherever
    // they happen to be, perhaps in the middle of a change.
    std::this_thread::sleep_for(std::chrono::seconds(1));
    for (const auto &station : stations) {
        EXPECT_TRUE(station->program->isRunning()) << "ended by itself";
        station->program.reset();
    }
    workOnServerAs(socket, "ADMIN");
    for (size_t i = 0; i < stations.size(); ++i) { // else what they typed waits for them
        openBooks(socket, userOf(i));
        closeDatabase();
    }
    // Opened again as the administrator, since the expectations below read the books through this
    // connection.
    openBooks(socket);
    expectNothingLost();
    expectNobodyWaitsLong();
    expectAgreement();
}
