// Several computers keep one ledger, and any of them may stop at any moment.

#include "maintenance/coherence.h"
#include "support/agreeing_user.h"
#include "support/booksfixture.h"
#include "support/process.h"
#include <random>
#include <thread>

using enum EntryKind;
using namespace std::chrono_literals;

namespace {

/// Types, corrects and deletes entries as they come.
class Bookkeeper {
public:
    explicit Bookkeeper(unsigned seed) : m_random(seed)
    {
        m_entries.EnsureOpen();
        m_entries.BeforePostConfirmation = m_entries.BeforeCancelConfirmation = false;
        m_positions.BeforeDeleteConfirmation = false;
    }

    void work()
    {
        try {
            const int what = below(10);
            if (what < 3 || m_entries.isEmpty())
                begin();
            else if (!choose())
                return;
            else if (what == 3 && m_entries.recordCount() > 20)
                return m_entries.remove();
            else
                m_entries.edit();
            for (int changes = 1 + below(4); changes > 0; --changes)
                change();
            below(4) == 0 ? m_entries.cancel() : store();
        } catch (const Error &) { // somebody else has the entry
            m_entries.cancel();
        }
    }

private:
    int below(int end) { return int(m_random() % unsigned(end)); }
    QDate day() { return {2014, 1 + below(3), 1 + below(28)}; }
    Currency amount() { return Currency::fromGrosze(1 + below(1'000'000)); }

    void begin()
    {
        m_entries.append();
        m_entries["Rodzaj"] = int(below(2) == 0 ? Sale : Purchase);
        m_entries["Data wpisu"] = day();
        m_entries["@IKontrah"] = 7;
        addPosition();
    }
    bool choose()
    {
        m_entries.refresh();
        m_entries.first();
        m_entries.moveBy(below(std::max(m_entries.recordCount(), 1)));
        return !m_entries.isEmpty();
    }
    void addPosition()
    {
        m_positions.append();
        m_positions["Netto"] = amount();
        m_positions.post();
    }
    void change()
    {
        QzTable &payments = dataModule<TdtmPlatnosc>().tblPlatnosc;
        switch (below(5)) {
        case 0:
            return addPosition();
        case 1:
            m_positions.edit();
            m_positions["Brutto"] = amount();
            return m_positions.post();
        case 2:
            if (m_positions.recordCount() > 1)
                m_positions.remove();
            return;
        case 3:
            m_entries["Data wpisu"] = day();
            return;
        default:
            payments.edit();
            payments["Paid"] = amount();
            return payments.post();
        }
    }
    /// With a sum that the entry alone has: it tells whether its details are of the same time.
    void store()
    {
        m_entries["Uwagi"] = database()
                                 .value(R"(SELECT round(100*sum("Netto")) FROM firm."KSIEGPOZ" WHERE "@IKsiega"=?1)",
                                        {m_entries["@I"].value()})
                                 .toString();
        m_entries.post();
    }

    std::mt19937 m_random;
    TdtmKsiega &m_ledger = dataModule<TdtmKsiega>();
    QzTable &m_entries = m_ledger.tblKsiega, &m_positions = m_ledger.tblKsgPoz;
};

class Stations : public BooksTest { };

} // namespace

TEST_F(Stations, TheBooksAgreeWhoeverStops)
{
    const AgreeingUser agreeing;
    const QString folder = db.folder(), firm = database().firmFolder();
    closeDatabase();
    const auto openBooks = [&] {
        openDatabase(folder);
        database().setDurable(false);
        openFirm(firm);
    };
    std::mt19937 random(2014);
    std::unique_ptr<OtherProcess> stations[4];
    for (int stops = 0; stops < 30; ++stops) {
        std::unique_ptr<OtherProcess> &station = stations[random() % std::size(stations)];
        station.reset(); // killed, whatever it does
        station = std::make_unique<OtherProcess>([&, seed = unsigned(random())](const OtherProcess::Line &) {
            openBooks();
            for (Bookkeeper bookkeeper(seed);;)
                bookkeeper.work();
        });
        std::this_thread::sleep_for(std::chrono::milliseconds(20 + random() % 200));
    }
    for (auto &station : stations)
        station.reset();

    openBooks();
    auto &books = dataModule<TdtmKsiega>();
    books.tblKsiega.EnsureOpen();
    books.finishPutOff();
    for (const CoherenceCheck &check : coherenceChecks())
        EXPECT_EQ(check.count(), 0) << check.name.toStdString();
    EXPECT_EQ(stored(R"(SELECT "@I" FROM firm."KSIEGA" k WHERE CAST("Uwagi" AS REAL) IS DISTINCT FROM
                        (SELECT round(100*sum("Netto")) FROM firm."KSIEGPOZ" WHERE "@IKsiega"=k."@I"))"),
              "");
    EXPECT_EQ(stored(R"(SELECT "@I" FROM (SELECT "@I","Lp",row_number() OVER (ORDER BY "Data wpisu","@I") AS "rank"
                        FROM firm."KSIEGA") WHERE "Lp" IS DISTINCT FROM "rank")"),
              "");
}
