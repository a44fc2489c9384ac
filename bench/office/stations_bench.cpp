// An office: eight stations keep books of 100,000 entries on a server, with 1 ms between the computers. What does a
// click cost that somebody makes there, while each of them stores an entry a second? How many can they store?

#include "../limits.h"
#include "app/modules.h"
#include "app/services.h"
#include "core/session.h"
#include "engine/database_p.h"
#include "engine/server/serverstore.h"
#include "ledger/dtmksiega.h"
#include "relay.h"
#include "storm.h"
#include "support/agreeing_user.h"
#include "support/books.h"
#include "support/open_database.h"
#include "ui/dialogs/finddialog.h"
#include "ui/windows/registry.h"
#include "ui/windows/tlform.h"
#include <QApplication>
#include <QDir>
#include <QKeyEvent>
#include <array>
#include <chrono>
#include <sys/mman.h>
#include <sys/resource.h>
#include <thread>

namespace {

using Clock = std::chrono::steady_clock;

constexpr int stations = 8;
// Different names, not clicks. There are 35: 6 of a sale, 5 for each of the 5 windows and 4 of
// useLedger(). Report::add() counts on a free place for each new one.
constexpr int clicksAtMost = 40;

/// What a kind of click cost, in memory that all stations share.
struct Cost {
    // An array, because the memory of a std::string would belong to one process alone. Names have
    // to be shorter than this, since add() compares the whole name with what was stored.
    char name[40];
    int count;
    double longest, sum; ///< milliseconds
    int waits; ///< for the server, at most
    int allWaits;
};

// All zeros is an empty report, which is how the shared memory begins. The costs fill up from the
// front without gaps, so the first one without a name ends them.
struct Report {
    int entries;
    double processorTime; ///< milliseconds
    Cost costs[clicksAtMost];

    void add(const char *name, double milliseconds, int waits)
    {
        // Finds the cost of this name or, if there is none yet, the first free one, which then
        // takes the name.
        Cost *cost = std::ranges::find_if(
            costs, [&](const Cost &one) { return one.name[0] == 0 || std::strcmp(one.name, name) == 0; });
        // The last byte stays 0 and ends the name.
        std::strncpy(cost->name, name, sizeof cost->name - 1);
        ++cost->count;
        cost->longest = std::max(cost->longest, milliseconds);
        cost->sum += milliseconds;
        cost->waits = std::max(cost->waits, waits);
        cost->allWaits += waits;
    }
};

double processorTime()
{
    rusage used{};
    ::getrusage(RUSAGE_SELF, &used);
    // 1 s and 500,000 µs give 1500 ms.
    const auto milliseconds = [](const timeval &time) {
        return double(time.tv_sec) * 1e3 + double(time.tv_usec) / 1e3;
    };
    return milliseconds(used.ru_utime) + milliseconds(used.ru_stime);
}

/// Of a server's processes, those that have ended left out.
double processorTime(const TestServer &server)
{
    // The first line of this file is the number of the server's main process. The others are its
    // children, found below by their parent; the main one itself isn't counted.
    QFile file(server.folder + "/data/postmaster.pid");
    if (!file.open(QIODevice::ReadOnly))
        return 0;
    const QByteArray parent = file.readLine().trimmed();
    qint64 ticks = 0;
    for (const QString &process : QDir("/proc").entryList({"[0-9]*"}, QDir::Dirs)) {
        QFile state("/proc/" + process + "/stat");
        // A process may end between the listing and this.
        if (!state.open(QIODevice::ReadOnly))
            continue;
        const QByteArray line = state.readAll();
        // The name in parentheses may itself contain spaces, so counting begins after the last
        // ')'. From there value 0 is the state, 1 the parent, 11 and 12 the ticks in user and in
        // system mode.
        const QList<QByteArray> values = line.mid(line.lastIndexOf(')') + 2).split(' ');
        if (values.value(1) == parent)
            ticks += values.value(11).toLongLong() + values.value(12).toLongLong();
    }
    // With 100 ticks a second, one tick is 10 ms.
    return double(ticks) * 1e3 / double(::sysconf(_SC_CLK_TCK));
}

// Counts from the connection's beginning, so click() takes the difference. The cast throws if the
// database isn't on a server.
int waits()
{
    return dynamic_cast<ServerStore &>(*database().d().store).line().waits();
}

/// One computer with its windows.
class Station {
public:
    Station(const QString &root, int firm, int number, Report &report)
        : m_report(report), m_number(number), m_ledger(openLedger(root, firm, number))
    {
        // With these on, post() and cancel would ask first, and the question would be part of the
        // click.
        m_ledger.tblKsiega.BeforePostConfirmation = m_ledger.tblKsiega.BeforeCancelConfirmation = false;
    }

    void click(const char *name, const std::function<void()> &action)
    {
        const auto begin = Clock::now();
        const int before = waits();
        action();
        // What the action has only queued, such as repainting, belongs to the cost too.
        QApplication::processEvents();
        m_report.add(name, std::chrono::duration<double, std::milli>(Clock::now() - begin).count(), waits() - before);
    }

    void storeSale()
    {
        QzTable &entry = m_ledger.tblKsiega;
        QzTable &position = m_ledger.tblKsgPoz;
        // Raised first, so numbers begin at 1: the first sale of station 3 is "FV 3/1", for
        // contractor 1 + (111 + 1) % 400 = 113.
        ++m_stored;
        click("sale: new", [&] {
            entry.append();
            entry["Rodzaj"] = int(EntryKind::Sale);
        });
        click("sale: date, number", [&] {
            entry["Data wpisu"] = QDate(2024, 12, 31);
            entry["Nr dowodu"] = QString("FV %1/%2").arg(m_number).arg(m_stored);
        });
        click("sale: contractor", [&] { entry["@IKontrah"] = 1 + (m_number * 37 + m_stored) % 400; });
        // Five positions of 10 to 50, 150 net together. A whole sale is 14 clicks: 3 before the
        // positions, 10 for them and OK.
        for (int i = 1; i <= 5; ++i) {
            click("sale: new position", [&] { position.append(); });
            click("sale: position", [&] {
                position["Netto"] = 10 * i;
                position.post();
            });
        }
        click("sale: OK", [&] { entry.post(); });
        // Counts after OK alone, so an entry still being typed isn't in the result.
        ++m_report.entries;
    }

    void useWindows()
    {
        for (const char *name : {"actKsiega", "actKontrahenci", "actKasaBank", "actPrzelewy", "actVat7"}) {
            const std::string command(name);
            TLForm *window = nullptr;
            // The window is opened twice, and the first time has a name of its own, since it may
            // cost more than a later one.
            for (const char *time : {", first", ""}) {
                click((command + time).c_str(), [&] {
                    window = dynamic_cast<TLForm *>(WindowRegistry::instance().find(name)->window());
                    window->ShowWindow();
                    // Draws the window at once, so that the click includes the painting although
                    // there is no display.
                    window->grab();
                });
                click((command + ": End").c_str(), [&] { press(*window, Qt::Key_End); });
                // Begins at the end of the table, where the key before has led, and goes back five
                // pages.
                for (int page = 0; page < 5; ++page)
                    click((command + ": PgUp").c_str(), [&] { press(*window, Qt::Key_PageUp); });
                click((command + ": refresh").c_str(), [&] { window->RefreshTable(); });
                // Done while the ledger's window is open, so that it follows each change of the
                // period.
                if (command == "actKsiega")
                    useLedger();
                window->close();
            }
        }
    }

private:
    // Static, because it runs in the constructor's initializers, before the object is complete.
    // The services and modules come first, then the database, the firm and the period, and only
    // then the modules' tables are opened.
    static TdtmKsiega &openLedger(const QString &root, int number, int user)
    {
        installServices();
        registerModules();
        openDatabase(root);
        const QString firm = root + "/DANE." + QString::number(number);
        openFirm(firm);
        session().setFirm({number, "FIRMA", firm});
        session().databaseFolder = root;
        OpenDatabase::setUser(user, true);
        showPeriod(QDate(2024, 12, 1), QDate(2024, 12, 31));
        DataModules::makeKept();
        auto &ledger = dataModule<TdtmKsiega>();
        for (QzTable *table : ledger.tables())
            table->EnsureOpen();
        return ledger;
    }
    static void press(const TLForm &window, Qt::Key key)
    {
        QKeyEvent event(QEvent::KeyPress, key, Qt::NoModifier);
        // Delivers the key before it returns, so its work falls within the measured click.
        QApplication::sendEvent(window.LGrid, &event);
    }
    static void showPeriod(QDate from, QDate to)
    {
        WorkDates dates;
        dates.date = dates.periodBegin = from;
        dates.periodEnd = to;
        session().setDates(dates);
    }
    void useLedger()
    {
        QzTable &entries = m_ledger.tblKsiega;
        // November, October and September. The last day is the day before the next month's first:
        // for 11 that is 1 December less one day, 30 November.
        for (int month = 11; month > 8; --month)
            click("F12: another month",
                  [&] { showPeriod(QDate(2024, month, 1), QDate(2024, month + 1, 1).addDays(-1)); });
        click("F12: the whole year", [&] { showPeriod(QDate(2024, 1, 1), QDate(2024, 12, 31)); });
        // Neither the entries inserted by booksOnServer() nor the sales have QX in their numbers,
        // so the search can't end early at one of them.
        click("search: a number",
              [&] { entries.locateKnown("Nr dowodu", {"QX"}, LocateOption::Partial | LocateOption::CaseInsensitive); });
        // The next round, and the window opened again, start from December as openLedger() left
        // it.
        click("F12: back", [&] { showPeriod(QDate(2024, 12, 1), QDate(2024, 12, 31)); });
    }

    Report &m_report;
    const int m_number;
    int m_stored = 0;
    TdtmKsiega &m_ledger;
};

/// `pause` between two entries of a station; 0: as fast as it can. The last one uses its windows in place of storing.
void work(const QString &root, int firm, int number, Clock::duration pause, std::chrono::seconds duration,
          Report &report, const OtherProcess::Line &office)
{
    // Has to stand before the application is constructed, which reads it.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    int count = 1;
    std::array<char *, 2> names{const_cast<char *>("station"), nullptr};
    const QApplication application(count, names.data());
    const AgreeingUser user;
    const QTemporaryDir home;
    qputenv("HOME", home.path().toUtf8());
    setServerLogon({"lidvar", {}});
    Station station(root, firm, number, report);
    station.storeSale(); // reads what all need
    // Forgets the first sale, whose cost includes reading what later ones find ready. The numbers
    // of the documents go on from it.
    report = {};
    office.tell();
    // office() lets all go on together once the last one has told that it is ready, so the
    // measured times coincide.
    office.await(); // until everybody is here
    const double before = processorTime();
    const auto begin = Clock::now();
    if (pause > Clock::duration() && number == stations) {
        while (Clock::now() < begin + duration)
            station.useWindows();
    } else {
        // Spreads the stations over the pause: with 1000 ms the first begins after 125 ms, the
        // seventh after 875. `next` follows the plan and not the clock, so a late station catches
        // up; with a pause of 0 it never sleeps.
        for (auto next = begin + pause * number / stations; Clock::now() < begin + duration; next += pause) {
            std::this_thread::sleep_until(next);
            station.storeSale();
        }
    }
    report.processorTime = processorTime() - before;
    // The work is done, but the process stays until it is told to go. If it left now, its server
    // process would end too, and processorTime(server) would miss its ticks.
    office.tell();
    office.await();
    ::_exit(0); // as when the computer is switched off
}

/// In each firm a month of whole documents, and so many entries of other months.
QString booksOnServer(const TestServer &server, int firms, int entries)
{
    const QString root = server.newBooks();
    Database office(root);
    const UsesCountedByHand uncounted(office);
    // The filling needn't wait for the disk at each commit.
    office.setDurable(false);
    makeBooks(office, {.firms = firms, .contractors = 2'000, .documents = 1'000});
    for (int firm = firms; firm >= 1; --firm) {
        office.setFirmFolder(root + "/DANE." + QString::number(firm));
        // 101 + i % 12 without its first digit is a month from 01 to 12, and the day is made
        // likewise from 01 to 28, which exists in each month. Entry 5 gets 2024-06-06 and
        // contractor 6.
        office.exec(R"(WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i+1 FROM n WHERE i<?1)
                   INSERT INTO firm."KSIEGA"("@I","Data wpisu","Nr dowodu","@IKontrah","Rodzaj","Lp","Kwota brutto")
                   SELECT next_key('firm','KSIEGA'), '2024-'||substr(''||(101+i%12),2)||'-'||substr(''||(101+i%28),2),
                          'FV '||i, 1+i%400, 1, i, i%1000 FROM n)",
                    {entries});
    }
    // Gives the server's planner fresh statistics after so many new rows, so that the measurement
    // doesn't depend on when it would collect them by itself.
    dynamic_cast<ServerStore &>(*office.d().store).line().execute("ANALYZE");
    return root;
}

/// "firms": the stations keep the books of one, or each its own; "entries": in each of them; "pause": milliseconds
/// between two sales of a station; "seconds" it takes.
void office(benchmark::State &state)
{
    const TestServer &server = TestServer::instance();
    const int firms = int(state.range(0));
    const QString root = booksOnServer(server, firms, int(state.range(1)));
    const Relay network(server, 1);
    const Clock::duration pause = std::chrono::milliseconds(state.range(2));
    const std::chrono::seconds duration(state.range(3));
    constexpr size_t size = sizeof(Report) * stations;
    // Mapped before the stations start, so that they inherit the same pages and their reports can
    // be read here after they have ended.
    auto *reports =
        static_cast<Report *>(::mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
    double serverTime = 0;
    for (auto _ : state) {
        std::vector<std::unique_ptr<OtherProcess>> others;
        // `i` is captured by value, because it changes while the processes are being made. With
        // one firm all stations get firm 1, with eight each gets its own.
        for (int i = 0; i < stations; ++i)
            others.push_back(std::make_unique<OtherProcess>([&, i](const OtherProcess::Line &line) {
                work(network.through(root), 1 + i % firms, i + 1, pause, duration, reports[i], line);
            }));
        for (const auto &other : others)
            other->await();
        // Everybody is ready and waits, so what the start cost the server is left out.
        const double before = processorTime(server);
        for (const auto &other : others)
            other->tell();
        for (const auto &other : others)
            other->await();
        // Read while the stations are still connected; only the last tell() lets them go.
        serverTime = processorTime(server) - before;
        for (const auto &other : others)
            other->tell();
    }
    Report all{};
    for (int i = 0; i < stations; ++i) {
        all.entries += reports[i].entries;
        all.processorTime += reports[i].processorTime;
        for (const Cost &cost : reports[i].costs) {
            if (cost.name[0] == 0)
                break;
            // Adds the worst click as one, which carries over the longest time and the most waits;
            // the rest is added below. Of 3 clicks with 60 ms together and 30 at most, this brings
            // 1 and 30 ms, the lines below 2 and 30 ms.
            all.add(cost.name, cost.longest, cost.waits);
            Cost &sum =
                *std::ranges::find_if(all.costs, [&](const Cost &one) { return !std::strcmp(one.name, cost.name); });
            sum.count += cost.count - 1;
            sum.sum += cost.sum - cost.longest;
            sum.allWaits += cost.allWaits - cost.waits;
        }
    }
    ::munmap(reports, size);
    // "waits" is the mean for a click, "most" the greatest number in a single one.
    std::printf("%-32s %6s %9s %9s %6s %6s\n", "click", "times", "mean ms", "worst ms", "waits", "most");
    for (const Cost &cost : all.costs)
        if (cost.count > 0)
            std::printf("%-32s %6d %9.1f %9.1f %6.1f %6d\n", cost.name, cost.count, cost.sum / cost.count, cost.longest,
                        double(cost.allWaits) / cost.count, cost.waits);
    state.counters["entries_a_second"] = double(all.entries) / double(duration.count());
    // With a pause this includes the station that only uses its windows, although it stores no
    // entry.
    state.counters["stations_ms_an_entry"] = all.processorTime / all.entries;
    state.counters["server_ms_an_entry"] = serverTime / all.entries;
    server.drop(root);
}
// The first case has pauses, the second none; in the third each station has its own firm with
// 12,500 entries, again 100,000 together. Real time is used because the work is done in other
// processes.
BENCHMARK(office)
    ->ArgNames({"firms", "entries", "pause", "seconds"})
    ->Args({1, 100'000, 1'000, 30})
    ->Args({1, 100'000, 0, 20})
    ->Args({stations, 100'000 / stations, 0, 20})
    ->Iterations(1)
    ->UseRealTime()
    ->Unit(benchmark::kSecond);

} // namespace

/// "bench_office storm 3600" is an hour of it.
int main(int argc, char **argv)
{
    // Looked at before the benchmark library gets the arguments, as the storm is no benchmark and
    // its result is the exit code.
    if (argc == 3 && std::strcmp(argv[1], "storm") == 0)
        return storm(std::chrono::seconds(std::atoi(argv[2])));
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    return Limits::result();
}
