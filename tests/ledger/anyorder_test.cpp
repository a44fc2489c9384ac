// Whatever is typed in whatever order: the positions, VAT rows, instalments and numbers of the books agree to the
// grosz.

#include "currencies/currencylist.h"
#include "support/agreeing_user.h"
#include "support/booksfixture.h"
#include <random>

namespace {

// Adds, changes, deletes and pays random entries and asks the database after each step whether the
// books still agree with themselves. addEntry() and change() work on the same tables, so each step
// builds on what the earlier ones left behind. contradictions() compares the totals kept in an
// entry with the sums of its rows and returns an empty text when all is well. The seed is fixed,
// so a failing step can be repeated.
struct AnyOrder : BooksTest {
    // From 0 to below - 1; zero is not allowed, so lists and tables must be known to have rows
    // before one is drawn from them.
    int number(int below) { return int(m_random() % unsigned(below)); }
    // From -1000.00 to 8999.99, so about one amount in ten is negative.
    Currency amount() { return Currency::fromGrosze(number(1'000'000) - 100'000); }

    void addEntry()
    {
        static constexpr EntryKind kinds[]{
            EntryKind::Sale,          EntryKind::Purchase,        EntryKind::EuSupply, EntryKind::EuAcquisition,
            EntryKind::ServiceImport, EntryKind::InternalInvoice, EntryKind::Payroll,  EntryKind::InternalDocument};
        // Any day of 2014, so a new entry often comes before existing ones, whose numbers then
        // have to move.
        begin(kinds[number(std::size(kinds))], QDate(2014, 1, 1).addDays(number(365)));
        if (ledger.IsSaleOrPurchase() && number(2)) {
            entries["@IWaluta"] = euro;
            entries["NBP"] = false;
            entries["Kurs"] = Currency::fromRaw(40'000 + number(9'999));
        }
        // One to three positions.
        for (int i = number(3); i >= 0; --i)
            typePosition();
        entries.post();
    }
    void typePosition()
    {
        positions.append();
        // What may be chosen depends on the current entry, so its kind must be set before a
        // position is typed.
        const Choices columns = ledger.current.columns();
        Choices rates = ledger.current.rates();
        positions["Kolumna"] = columns[number(int(columns.size()))].code;
        // Np stays if it is the only rate, so that there is still one to choose.
        if (rates.size() > 1)
            rates.removeIf([](const Choice &rate) { return rate.code == int(VatRate::Np); }); // not in the registers
        if (!rates.isEmpty())
            positions["Vat%"] = rates[number(int(rates.size()))].code;
        if (const Choices purposes = ledger.current.purposes(); !purposes.isEmpty()) // some add their VAT to the costs
            positions["Cel"] = purposes[number(int(purposes.size()))].code;
        // Either amount may be typed; the checks on the sums then hold for both ways.
        positions[number(2) ? "Netto" : "Brutto"] = amount();
        positions.post();
    }
    void change()
    {
        // Record numbers start at 1, and there must be at least one entry.
        entries.setRecNo(number(entries.recordCount()) + 1);
        switch (number(5)) {
        case 0:
            entries.remove();
            return;
        case 1:
            entries.edit();
            entries["Data wpisu"] = QDate(2014, 1, 1).addDays(number(365));
            break;
        case 2:
            entries.edit();
            typePosition();
            break;
        case 3:
            if (positions.isEmpty())
                return;
            positions.edit();
            positions["Netto"] = amount();
            positions.post();
            break;
        // Posts nothing here, as pay() books its change itself.
        case 4:
            if (!isForeign()) // there the day's rate makes a difference
                pay();
            return;
        }
        entries.post();
    }
    void pay()
    {
        auto &payments = dataModule<TdtmPlatnosc>();
        payments.ChangePayments(payments.currentDocument(), [&](const Payments &rows) -> Settlement {
            // Without an open instalment the rows go back as they came.
            const auto open = std::ranges::find_if(rows, &Payment::isOpen);
            if (open == rows.end())
                return {rows, {}};
            // Pays a third and leaves the rest open: 33.33 of 100.
            return payInstalment(rows, open->id, open->toPay.foreign.share(1, 3, 2), {1}, QDate(2014, 6, 1), 1);
        });
        // The payment was not typed into entries, so it is read again before the next step uses
        // it.
        entries.refresh();
    }
    bool isForeign() const { return entries["@IWaluta"].asInteger() == euro; }

    /// Everything that contradicts itself in the books.
    static std::string contradictions()
    {
        // A subquery summing %1 over the rows of table %2 whose column %3 points to the entry "k"
        // of the outer query.
        const QString sum = R"((SELECT coalesce(sum(%1),0) FROM firm."%2" WHERE "%3"="k"."@I"))";
        // "Rodzaj" is here the instalment's own column, because the inner table hides the entry's.
        // In the rules below it is the entry's.
        const QString signedToPay = R"(CASE "Rodzaj" WHEN 0 THEN "%1" ELSE -"%1" END)";
        // An empty amount counts as 0. The limit lies below a grosz, so a difference of 0.01 is
        // found.
        const auto differs = [](const QString &a, const QString &b) {
            return "abs(coalesce(" + a + ",0)-coalesce(" + b + ",0))>0.001";
        };
        const QString asked = sum.arg(signedToPay.arg("ToPay"), "PLATNOSC", "@IDoc");
        const QString paid = sum.arg(signedToPay.arg("Paid"), "PLATNOSC", "@IDoc");
        // Each rule is true for an entry that is wrong. The three kinds excluded from the
        // comparisons of payments must have instalments that add up to 0.
        const QStringList rules{
            differs(R"("VatToPay")", sum.arg(R"("Vat")", "KSIEGVAT", "@IKsiega")),
            differs(R"("VatSumaNetto")", sum.arg(R"("Netto")", "KSIEGVAT", "@IKsiega")),
            differs(R"("PozSumaNetto")", sum.arg(R"("Netto")", "KSIEGPOZ", "@IKsiega")),
            R"("Rodzaj" NOT IN (9,10,11) AND )" + differs(R"((coalesce("@PB",0)-coalesce("@RB",0)))", asked),
            R"("Rodzaj" NOT IN (9,10,11) AND )" + differs(R"("Do zaplaty")", "(" + asked + "-" + paid + ")"),
            R"("Rodzaj" IN (9,10,11) AND )" + asked + "<>0",
        };
        std::string found;
        for (const QString &rule : rules)
            if (const std::string rows = stored(R"(SELECT "@I","Rodzaj" FROM firm."KSIEGA" AS "k" WHERE )" + rule);
                !rows.empty())
                found += rule.toStdString() + ": " + rows + "\n";
        // The numbers must run 1, 2, 3 without gaps by day and then by id, leaving out entries
        // that are only in the VAT register. IS DISTINCT FROM also reports a missing number, which
        // <> would pass over.
        found += stored(R"(SELECT "@I","Lp","place" FROM (SELECT "@I","Lp",row_number() OVER
                             (ORDER BY "Data wpisu","@I") AS "place" FROM firm."KSIEGA" WHERE NOT "Tylko rejestr VAT")
                           WHERE "Lp" IS DISTINCT FROM "place")");
        return found;
    }

    static constexpr int euro = 2;

private:
    std::mt19937 m_random{7};
};

} // namespace

TEST_F(AnyOrder, TheBooksAgreeWithThemselves)
{
    const AgreeingUser agreeing;
    database().exec(R"(INSERT INTO firm."DOCTYPE"("@I","Nazwa","Rodzaj","Uklad","Pierwszy","Wroku")
                       VALUES(1,'FW',5,'#/RRRR',1,2014))");
    database().exec(R"(INSERT INTO bin."WALUTY"("@I","NAZWA_NUM") VALUES(?1,?2))", {euro, currencyPlace("EUR")});
    open();
    for (int step = 0; step < 120; ++step) {
        // The first twelve steps all add an entry, and later about a third do. change() thus finds
        // at least twelve to choose from.
        if (entries.recordCount() < 12 || number(3) == 0)
            addEntry();
        else
            change();
        const std::string found = contradictions();
        // Stops at the first contradiction, since all further steps would build on it.
        ASSERT_EQ(found, "") << "after step " << step;
    }
    // Changes a position behind the program's back. The sum kept in its entry is then 0.01 off,
    // which proves that the rules can fail at all.
    database().exec(
        R"(UPDATE firm."KSIEGPOZ" SET "Netto"="Netto"+0.01 WHERE "@I"=(SELECT max("@I") FROM firm."KSIEGPOZ"))");
    EXPECT_NE(contradictions(), "") << "a grosz would be noticed";
}
