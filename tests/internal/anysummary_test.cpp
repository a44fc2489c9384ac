// Sales that come into the ledger by summaries, and are corrected, moved, deleted and marked otherwise before and after
// that: in the end each month has the revenue that was sold in it.

#include "core/typedrows.h"
#include "entries/columns.h"
#include "internal/internalfixture.h"
#include "ledger/booking.h"
#include "support/agreeing_user.h"
#include <map>
#include <random>

namespace {

struct AnySummary : InternalTest {
    explicit AnySummary(unsigned seed) : m_random(seed)
    {
        open();
        entries.BeforeDeleteConfirmation = documents.tblDowWew.BeforeDeleteConfirmation = false;
        documents.tblDowWew.EnsureOpen();
    }
    void TestBody() override { }

    int below(int limit) { return int(m_random() % unsigned(limit)); }

    struct SoldThen {
        int month;
        Currency net;
        bool isInLedger; ///< by itself, and in no summary
    };

    void sell()
    {
        const SoldThen sale{1 + below(3), (1 + below(40)) * 10, below(5) == 0};
        begin(EntryKind::Sale, {2014, sale.month, 1 + below(28)});
        if (!sale.isInLedger) {
            entries["Tylko rejestr VAT"] = true;
            entries["Sprzedaz_okresowa"] = true;
        }
        positions.append();
        positions["Kolumna"] = sale.isInLedger ? int(m_ledgerColumn) : int(salesRegisterColumn);
        positions["Netto"] = sale.net;
        positions.post();
        entries.post();
        m_sales[entries["@I"].asInteger()] = sale;
        tell("sold", sale);
    }
    void tell(const char *what, const SoldThen &sale)
    {
        m_told += QString(" %1 %2/%3%4;")
                      .arg(what)
                      .arg(sale.net.toString())
                      .arg(sale.month)
                      .arg(sale.isInLedger ? " l" : "")
                      .toStdString();
    }

    void correct()
    {
        if (m_sales.empty())
            return;
        const auto chosen = std::next(m_sales.begin(), below(int(m_sales.size())));
        SoldThen &sale = chosen->second;
        ASSERT_TRUE(entries.Locate("@I", {chosen->first}));
        if (below(6) == 0) {
            tell("deleted", sale);
            entries.remove();
            m_sales.erase(chosen);
            return;
        }
        entries.edit();
        switch (below(3)) {
        case 0:
            sale.month = 1 + below(3);
            entries["Data wpisu"] = QDate(2014, sale.month, 1 + below(28));
            break;
        case 1:
            sale.isInLedger = !sale.isInLedger;
            entries["Tylko rejestr VAT"] = !sale.isInLedger;
            entries["Sprzedaz_okresowa"] = !sale.isInLedger;
            positions.first();
            positions.edit();
            positions["Kolumna"] = sale.isInLedger ? int(m_ledgerColumn) : int(salesRegisterColumn);
            positions.post();
            break;
        default:
            sale.net = (1 + below(40)) * 10;
            positions.first();
            positions.edit();
            positions["Netto"] = sale.net;
            positions.post();
        }
        entries.post();
        tell("corrected", sale);
    }

    static bool isWaiting(const DocumentPeriod &period)
    {
        return hasRows(R"(firm."KSIEGA" WHERE "Sprzedaz_okresowa"=1 AND "Tylko rejestr VAT"=1
                          AND coalesce("@IDowod",0)=0 AND "Data wpisu" BETWEEN ?1 AND ?2)",
                       {period.from, period.to});
    }
    static Currency summedUp(const DocumentPeriod &period)
    {
        return std::get<0>(*rowOf<Currency>(R"(SELECT sum("Kwota") FROM firm."DOWWEW" WHERE "Data" BETWEEN ?1 AND ?2)",
                                            {period.from, period.to}));
    }
    Currency sold(int inMonth) const
    {
        Currency sum;
        for (const auto &[id, sale] : m_sales)
            if (sale.month == inMonth && !sale.isInLedger)
                sum += sale.net;
        return sum;
    }
    /// A summary that lacks something, or has too much, is made anew.
    void sumUp(int inMonth)
    {
        const DocumentPeriod period = month(2014, inMonth);
        if (isWaiting(period) || summedUp(period) != sold(inMonth))
            for (const auto &[document] :
                 rowsOf<int>(R"(SELECT "@I" FROM firm."DOWWEW" WHERE "Data" BETWEEN ?1 AND ?2 OR "@I" IN
                                (SELECT "@IDowod" FROM firm."KSIEGA" WHERE "Data wpisu" BETWEEN ?1 AND ?2))",
                             {period.from, period.to}))
                remove(document);
        if (isWaiting(period))
            makeSalesSummary(period);
        for (const auto &[document] : rowsOf<int>(R"(SELECT "@I" FROM firm."DOWWEW" WHERE coalesce("@I_KSIEGI",0)=0)"))
            if (below(2) || m_isEnd)
                bookInternalDocument(document);
        m_told += " summed up " + std::to_string(inMonth) + ";";
    }
    void remove(int document)
    {
        if (const int entry = storedRows("DOWWEW", R"("@I"=?1)", {document})[0]["@I_KSIEGI"].asInteger(); entry > 0)
            removeEntry(entry);
        documents.tblDowWew.refresh();
        ASSERT_TRUE(documents.tblDowWew.Locate("@I", {document}));
        documents.tblDowWew.remove();
    }

    std::string story()
    {
        AgreeingUser user;
        for (int i = 0; i < 3; ++i)
            sell();
        for (int i = 4 + below(12); i > 0; --i)
            switch (below(4)) {
            case 0:
                sell();
                break;
            case 1:
                sumUp(1 + below(3));
                break;
            default:
                correct();
            }
        m_isEnd = true;
        std::map<int, Currency> expected, found;
        for (const int inMonth : {1, 2, 3, 1, 2, 3}) // a summary that is made anew may leave a sale to another month
            sumUp(inMonth);
        for (const auto &[id, sale] : m_sales)
            expected[sale.month] += sale.net;
        for (const auto &[day, revenue] :
             rowsOf<QDate, Currency>(R"(SELECT "Data wpisu","Przychod" FROM firm."KSIEGA" WHERE "Przychod"<>0)"))
            found[day.month()] += revenue;
        return expected == found ? "" : m_told;
    }

private:
    static constexpr int m_ledgerColumn = 6;
    std::mt19937 m_random;
    std::map<int, SoldThen> m_sales;
    std::string m_told;
    bool m_isEnd = false;
};

} // namespace

TEST(AnySummary, HasWhatWasSoldInItsMonth)
{
    for (unsigned seed = 0; seed < 40; ++seed)
        EXPECT_EQ(AnySummary(seed).story(), "") << "seed " << seed;
}
