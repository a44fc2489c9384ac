// A purchase that its seller corrects up and down, and that is paid bit by bit or not at all. At the end of each month
// VAT-7 and the costs hold what its buyer owes too long, reckoned here as a judge would: what it costs by now, less
// what was paid for it, less what may still be paid in time.

#include "core/typedrows.h"
#include "internal/generators.h"
#include "payments/dtmplatnosc.h"
#include "support/agreeing_user.h"
#include "support/booksfixture.h"
#include "support/stories.h"
#include "vat/vatdeclarations.h"
#include <random>

namespace {

/// All of it in net amounts: VAT is 23 % of them.
struct Invoice {
    int entry;
    int net; ///< below 0: a credit note
    QDate entered, due;
    int paid = 0;

    int open() const { return net - paid; }
};

/// Below 0: to the buyer.
int owed(const std::vector<Invoice> &documents)
{
    int sum = 0;
    for (const Invoice &document : documents)
        sum += document.open();
    return sum;
}

int paid(const std::vector<Invoice> &documents)
{
    int sum = 0;
    for (const Invoice &document : documents)
        sum += document.paid;
    return sum;
}

int owedTooLong(const std::vector<Invoice> &documents, QDate to, int grace)
{
    int price = 0, inTime = 0;
    for (const Invoice &document : documents) {
        price += document.net;
        if (document.net > 0 && document.due.addDays(grace) > to)
            inTime += document.open();
    }
    return std::clamp(owed(documents) - inTime, 0, std::max(price, 0));
}

struct AnyDebt : BooksTest, testing::WithParamInterface<int> {
    AnyDebt()
    {
        database().exec(R"(INSERT INTO bin."VATTYPE"("@I","@IFirma","Od","EnableVat") VALUES(1,1,'2000-01-01',1))");
        setFirm("AutoVatDebt", true);
    }
    int number(int below) { return int(m_random() % unsigned(below)); }

    void type(int net, QDate day)
    {
        begin(EntryKind::Purchase, day);
        if (!documents.empty())
            entries["@KorektaDoI"] = documents.front().entry;
        entries["Termin"] = day.addDays(7 * number(8));
        addPosition("Netto", net);
        entries.post();
        documents.push_back({entries["@I"].asInteger(), net, day, entries["Termin"].asDate()});
        said += day.toString(u"d.M. ").toStdString() + std::to_string(net) + "; ";
    }
    /// Or is given back, where it is a credit note.
    void pay(Invoice &document, int net, QDate day)
    {
        open();
        ASSERT_TRUE(entries.Locate("@I", {document.entry}));
        auto &payments = dataModule<TdtmPlatnosc>();
        payments.ChangePayments(payments.currentDocument(), [&](const Payments &rows) -> Settlement {
            const auto open = std::ranges::find_if(rows, &Payment::isOpen);
            return payInstalment(rows, open->id, Currency(std::abs(net)).share(123, 100, 2), {1}, day, 2);
        });
        entries.refresh();
        document.paid += net;
        said += day.toString(u"d.M. ").toStdString() + "paid " + std::to_string(net) + " of "
            + std::to_string(document.net) + "; ";
    }
    /// What VAT-7 and the costs have of it by then.
    std::pair<Currency, Currency> takenBack(QDate to)
    {
        WorkDates dates = session().dates();
        dates.date = to;
        dates.periodBegin = QDate(to.year(), 1, 1);
        dates.periodEnd = QDate(to.year(), 12, 31);
        session().setDates(dates);
        vat.openVat7Year(to.year());
        const DocumentPeriod month{to, QDate(to.year(), to.month(), 1), to};
        refusal([&] { CorrectCostsForBadDebts(month); }); // there may be none
        const auto sumOf = [](const char *sql) { return -std::get<0>(rowsOf<Currency>(sql).at(0)); };
        return {sumOf(R"(SELECT sum("Vat") FROM firm."KSIEGVAT" WHERE "Debt"=1)"),
                sumOf(R"(SELECT sum("Kwota") FROM firm."DWPOZ" WHERE "@IKsiegaPitDebt">0)")};
    }

    std::vector<Invoice> documents;
    std::string said;
    VatDeclarations &vat = dataModule<VatDeclarations>();

private:
    const AgreeingUser m_agreeing;
    std::mt19937 m_random{unsigned(GetParam())};
};

} // namespace

TEST_P(AnyDebt, IsTakenBackAsLongAsItIsOwed)
{
    type(100 * (1 + number(10)), QDate(2014, 1, 1).addDays(number(60)));
    for (QDate first(2014, 1, 1); first.year() < 2015; first = first.addMonths(1)) {
        const QDate last = first.addMonths(1).addDays(-1);
        const auto day = [&] { return first.addDays(number(28)); };
        const auto dayOrBefore = [&](QDate since) { return since.addDays(number(int(since.daysTo(last)) + 1)); };
        if (documents.front().entered < first && documents.size() < 6 && number(3) == 0)
            type(100 * (number(2) ? 1 + number(6) : -1 - number(12)), day());
        for (Invoice &document : documents) {
            const int part = number(2) ? document.open() : document.open() / 100 * 50;
            const bool isOwed = part > 0 || (part < 0 && part >= std::max(owed(documents), -paid(documents)));
            if (isOwed && document.entered < first && number(5) == 0)
                pay(document, part, dayOrBefore(document.entered)); // many are typed late
        }
        const auto [vatBack, costsBack] = takenBack(last);
        said += last.toString(u"[d.M.] ").toStdString();
        ASSERT_EQ(vatBack, Currency(owedTooLong(documents, last, 150)).share(23, 100)) << said;
        ASSERT_EQ(costsBack, Currency(owedTooLong(documents, last, 30))) << said;
        if (number(2))
            database().exec(R"(UPDATE firm."VAT7" SET "Closed"=1)");
    }
}

INSTANTIATE_TEST_SUITE_P(Seeds, AnyDebt, testing::Range(1, 1 + stories()));
