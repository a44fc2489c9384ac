#include "../limits.h"
#include "beside_bare.h"
#include "engine/table.h"
#include "support/books.h"
#include "support/database.h"
#include "support/process.h"
#include <QCoreApplication>
#include <malloc.h>
#include <random>

// What a window with 200,000 ledger entries does, beside bare SQLite statements that do the same job.

namespace {

constexpr int entriesCount = 200'000;
const IndexDef byNumber{"wg numeru", {"Nr dowodu"}};

/// The books, and another computer that changes one entry whenever it is told to.
class Books {
public:
    Books()
        : other([this](const OtherProcess::Line &line) {
              line.await();
              Database database(folder.path());
              database.setFirmFolder(folder.path() + "/DANE.1");
              database.setDurable(false);
              for (int lp = 0;; ++lp) {
                  line.tell();
                  line.await();
                  database.exec("UPDATE firm.\"KSIEGA\" SET \"Lp\"=?1 WHERE \"@I\"=77", {lp});
              }
          })
    {
        makeDatabase(folder.path());
        db = std::make_unique<Database>(folder.path());
        db->setDurable(false);
        makeBooks(*db, {.contractors = 2'000, .documents = entriesCount});
        Table(*db, "KSIEGA").addIndex(byNumber);
        db->exec("ANALYZE firm");
        other.tell();
        other.await();
    }
    void changeElsewhere() const
    {
        other.tell();
        other.await();
    }

    QTemporaryDir folder;
    OtherProcess other;
    std::unique_ptr<Database> db;
};

Books &books()
{
    static Books books;
    return books;
}

/// An open cursor on the ledger, by an index.
std::unique_ptr<Table> openEntries(const QString &index = {})
{
    auto entries = std::make_unique<Table>(*books().db, "KSIEGA");
    entries->setIndexName(index);
    entries->open();
    return entries;
}

int anyKey()
{
    static std::mt19937 random(1);
    return int(random() % entriesCount) + 1;
}

const char *const fiveColumns = "\"Nr dowodu\",\"Data wpisu\",\"Przychod\",\"Rozchod\",\"Lp\"";

void readFive(BareStatement &row, QVariantList &values)
{
    const auto text = [&](int column) {
        return QString::fromUtf8(reinterpret_cast<const char *>(sqlite3_column_text(row.handle(), column)));
    };
    values = {text(0), text(1), sqlite3_column_double(row.handle(), 2), sqlite3_column_double(row.handle(), 3),
              sqlite3_column_int(row.handle(), 4)};
    benchmark::DoNotOptimize(values);
}

void readFive(const std::array<Field *, 5> &fields, QVariantList &values)
{
    values = {fields[0]->value(), fields[1]->value(), fields[2]->value(), fields[3]->value(), fields[4]->value()};
    benchmark::DoNotOptimize(values);
}

std::array<Field *, 5> fiveOf(Table &entries)
{
    return {&entries["Nr dowodu"], &entries["Data wpisu"], &entries["Przychod"], &entries["Rozchod"], &entries["Lp"]};
}

/// `SELECT …` of the keys in their order, as a window needs them for its scroll bar.
std::vector<int> keysOf(BareStatement &select)
{
    std::vector<int> keys;
    while (select.step())
        keys.push_back(sqlite3_column_int(select.handle(), 0));
    return keys;
}

void openFiltered(benchmark::State &state)
{
    Database &db = *books().db;
    // SQLite may walk the order's index and test each row, or find the rows and sort them: the quicker counts.
    const QByteArray where = " FROM firm.\"KSIEGA\" WHERE \"Przychod\">100 AND \"KasaBank\" IS NULL ORDER BY ";
    BareStatement walking(db, "SELECT \"@I\"" + where + "\"Nr dowodu\",\"@I\"");
    BareStatement sorting(db, "SELECT \"@I\"" + where + "+\"Nr dowodu\",+\"@I\"");
    BareStatement row(db, QByteArray("SELECT ") + fiveColumns + " FROM firm.\"KSIEGA\" WHERE \"@I\"=?");
    BareStatement &select = state.range(0) == 0 ? walking : sorting;
    QVariantList values;
    besideBare(
        state, 1.5,
        [&] {
            Table entries(db, "KSIEGA");
            entries.setIndexName(byNumber.name);
            entries.setFilter("[Przychod]>100 AND [KasaBank]=NULL");
            entries.setFiltered(true);
            entries.open();
            const auto fields = fiveOf(entries);
            for (int i = 0; i < 50; ++i) {
                const RowPeek peek(entries, i);
                readFive(fields, values);
            }
        },
        [&] {
            const std::vector<int> keys = keysOf(select);
            for (size_t i = 0; i < 50; ++i) {
                row.bind(1, qint64(keys[i]));
                while (row.step())
                    readFive(row, values);
            }
        });
}
BENCHMARK(openFiltered)->ArgName("sorting")->Arg(0)->Arg(1)->UseManualTime()->Unit(benchmark::kMillisecond);

void walkAll(benchmark::State &state)
{
    const auto entries = openEntries(byNumber.name);
    const auto fields = fiveOf(*entries);
    BareStatement rows(*books().db,
                       QByteArray("SELECT ") + fiveColumns + " FROM firm.\"KSIEGA\" ORDER BY \"Nr dowodu\",\"@I\"");
    QVariantList values;
    besideBare(
        state, 2.5,
        [&] {
            for (entries->first(); !entries->eof(); entries->next())
                readFive(fields, values);
        },
        [&] {
            while (rows.step())
                readFive(rows, values);
        });
}
BENCHMARK(walkAll)->UseManualTime()->Unit(benchmark::kMillisecond);

/// A thousand rows found by chance, each time with the place it has in the order.
void locate(benchmark::State &state, const QString &fields, const char *condition)
{
    constexpr int times = 1'000;
    Database &db = *books().db;
    const auto entries = openEntries();
    std::vector<QVariantList> wanted;
    for (int i = 0; i < times; ++i) {
        const int key = anyKey();
        wanted.push_back(entries->lookupKnown("@I", {key}, fields));
    }
    BareStatement select(db, QByteArray("SELECT \"@I\" FROM firm.\"KSIEGA\" WHERE ") + condition);
    besideBare(
        state, 2,
        [&] {
            for (const QVariantList &values : wanted)
                benchmark::DoNotOptimize(entries->locateKnown(fields, values));
        },
        [&] {
            for (const QVariantList &values : wanted) {
                for (int i = 0; i < values.size(); ++i) {
                    if (values[i].typeId() == QMetaType::Int)
                        select.bind(i + 1, values[i].toLongLong());
                    else
                        select.bind(i + 1, values[i].toString().toUtf8().constData());
                }
                while (select.step())
                    benchmark::DoNotOptimize(sqlite3_column_int(select.handle(), 0));
            }
        });
}
BENCHMARK_CAPTURE(locate, by key, "@I", "\"@I\"=?")->UseManualTime()->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(locate, by indexed text, "Nr dowodu", "\"Nr dowodu\"=?")
    ->UseManualTime()
    ->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(locate, by two columns, "Nr dowodu;Lp", "\"Nr dowodu\"=? AND \"Lp\"=?")
    ->UseManualTime()
    ->Unit(benchmark::kMicrosecond);

void editEach(benchmark::State &state)
{
    Database &db = *books().db;
    const auto entries = openEntries();
    Field &number = (*entries)["Lp"];
    BareStatement begin(db, "BEGIN");
    BareStatement commit(db, "COMMIT");
    BareStatement row(db, "SELECT \"Lp\" FROM firm.\"KSIEGA\" WHERE \"@I\"=?");
    BareStatement update(db, "UPDATE firm.\"KSIEGA\" SET \"Lp\"=? WHERE \"@I\"=?");
    besideBare(
        state, 2,
        [&] {
            Transaction together(db, db.firmFolder());
            for (int key = 1; key <= entriesCount; ++key) {
                entries->locateKnown("@I", {key});
                entries->edit();
                number = number.asInteger() + 1;
                entries->post();
            }
            together.commit();
        },
        [&] {
            begin.run();
            for (qint64 key = 1; key <= entriesCount; ++key) {
                row.bind(1, key).step();
                const qint64 next = sqlite3_column_int64(row.handle(), 0) + 1;
                row.run();
                update.bind(1, next).bind(2, key).run();
            }
            commit.run();
        });
}
BENCHMARK(editEach)->Iterations(5)->UseManualTime()->Unit(benchmark::kMillisecond);

void postOneDurably(benchmark::State &state)
{
    Database &db = *books().db;
    const auto entries = openEntries();
    Field &number = (*entries)["Lp"];
    BareStatement update(db, "UPDATE firm.\"KSIEGA\" SET \"Lp\"=\"Lp\"+1 WHERE \"@I\"=?");
    db.setDurable(true);
    int key = 0;
    besideBare(
        state, 1.2,
        [&] {
            entries->edit();
            number = number.asInteger() + 1;
            entries->post();
        },
        [&] { update.bind(1, qint64(key)).run(); },
        [&] {
            key = anyKey();
            entries->locateKnown("@I", {key});
        });
    db.setDurable(false);
}
BENCHMARK(postOneDurably)->UseManualTime()->Unit(benchmark::kMicrosecond);

void postManyTogether(benchmark::State &state)
{
    constexpr int rows = 10'000;
    Database &db = *books().db;
    const auto entries = openEntries();
    const auto fields = fiveOf(*entries);
    const QDate day(2024, 3, 5);
    BareStatement begin(db, "BEGIN");
    BareStatement commit(db, "COMMIT");
    BareStatement insert(db, QByteArray("INSERT INTO firm.\"KSIEGA\"(") + fiveColumns + ",\"@I\") VALUES(?,?,?,?,?,?)");
    qint64 key = 0;
    besideBare(
        state, 2,
        [&] {
            Transaction together(db, db.firmFolder());
            for (int i = 0; i < rows; ++i) {
                entries->append();
                *fields[0] = "PK " + QString::number(i);
                *fields[1] = day;
                *fields[2] = 12.34_zl;
                *fields[3] = 56.78_zl;
                *fields[4] = i;
                entries->post();
            }
            together.commit();
        },
        [&] {
            begin.run();
            for (int i = 0; i < rows; ++i)
                insert.bind(1, ("PK " + QByteArray::number(i)).constData())
                    .bind(2, "2024-03-05")
                    .bind(3, 12.34)
                    .bind(4, 56.78)
                    .bind(5, qint64(i))
                    .bind(6, key + i)
                    .run();
            commit.run();
        },
        [&] { key = db.nextKey(db.firmFolder(), "KSIEGA", rows); });
    const UsesCountedByHand uncounted(db);
    db.exec("DELETE FROM firm.\"KSIEGA\" WHERE \"@I\">?1", {entriesCount});
}
BENCHMARK(postManyTogether)->Iterations(25)->UseManualTime()->Unit(benchmark::kMillisecond);

void refreshAfterAnothersChange(benchmark::State &state)
{
    const auto entries = openEntries(byNumber.name);
    BareStatement keys(*books().db, "SELECT \"@I\" FROM firm.\"KSIEGA\" ORDER BY \"Nr dowodu\",\"@I\"");
    besideBare(
        state, 1.2, [&] { entries->refresh(); }, [&] { benchmark::DoNotOptimize(keysOf(keys)); },
        [] { books().changeElsewhere(); });
}
BENCHMARK(refreshAfterAnothersChange)->UseManualTime()->Unit(benchmark::kMillisecond);

/// At most 20 µs.
void refreshWhenNothingChanged(benchmark::State &state)
{
    const auto entries = openEntries();
    for (auto _ : state)
        entries->refresh();
}
BENCHMARK(refreshWhenNothingChanged)->Unit(benchmark::kMicrosecond);

/// At most 10 bytes a row, beside the pages that were read.
void memoryOfACursor(benchmark::State &state)
{
    const auto used = [] { return double(mallinfo2().uordblks + mallinfo2().hblkhd); };
    openEntries(); // what SQLite and the statements keep is there now
    double bytes = 0;
    for (auto _ : state) {
        const double before = used();
        const auto entries = openEntries();
        bytes = used() - before;
    }
    state.counters["bytes_a_row"] = bytes / entriesCount;
}
BENCHMARK(memoryOfACursor)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char **argv)
{
    const QCoreApplication app(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    return Limits::result();
}
