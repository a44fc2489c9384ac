// A stored cash item in which anything is changed, and changed back, says and settles what it did before.

#include "cash/months.h"
#include "support/agreeing_user.h"

namespace {

// One random cash item with its invoices, and the means to change it. It is made by hand, not by
// TEST_F, so that one test can go through many seeds; the same seed draws the same story again.
struct AnyCorrection : Months {
    explicit AnyCorrection(unsigned seed)
    {
        // Seeding has to come before the first number(), or the story would not follow from the
        // seed.
        m_random.seed(seed);
        const int euros = addDesk("KASA EUR");
        storeUncounted(R"(UPDATE firm."DOCTYPE" SET "@IWaluta"=?1 WHERE "@I"=?2)", {euro, euros});
        // The currency of the desk was changed behind the table's back, so the table has to read
        // it again.
        cash.tblKasy.refresh();
        // Indexed by inEuro: the first report is in złoty, the second in euro.
        const int desks[]{m_report, report(1, 31, euros)};
        const bool inEuro = number(4) == 0;
        // A euro desk settles in euro; a złoty desk does so now and then, which brings in a rate.
        const int buyer = contractor("ANNA"), currency = inEuro || number(3) == 0 ? euro : zloty;
        const EntryKind kind = number(2) ? EntryKind::Sale : EntryKind::Purchase;
        std::vector<CashPayment> paid;
        // One to three invoices are made, but at most two are paid, so a third stays open beside
        // them.
        for (int i = number(3); i >= 0; --i) {
            const Currency gross = (2 + number(50)) * 10;
            const int asked = invoice(kind, "FV " + QString::number(i), "ANNA", gross, currency,
                                      currency == euro ? 4.2_zl : Currency(1));
            if (i < 2)
                paid.push_back({.payment = asked, .amount = number(2) ? gross : gross.share(1, 2, 2)});
        }
        // A payment without an invoice is added only when the desk and the settlement have the
        // same currency.
        const bool isOfReport = inEuro == (currency == euro);
        if (isOfReport && (number(2) || paid.empty()))
            paid.push_back({.amount = 30, .side = int(kind == EntryKind::Purchase), .text = "zaliczka"});
        m_item = item({.report = desks[inEuro],
                       .kind = kind == EntryKind::Sale ? CashItemKind::Receipt : CashItemKind::Payment,
                       .date = day(16),
                       .contractor = buyer,
                       .settlementCurrency = currency,
                       .payments = paid,
                       .more = !inEuro && number(3) == 0 ? ColumnValues{{"@F7", ReadFromStatement}} : ColumnValues()});
    }
    // Pure virtual in testing::Test, so the class can't be created without it.
    void TestBody() override { }

    /// Answers what the books say after a value was typed, and the one that stood there before.
    std::string corrected()
    {
        // This text can't equal the state of the books, so the caller's comparison fails and shows
        // it.
        if (!goToItem(m_item))
            return "the item is gone";
        struct Typed {
            QzTable *table;
            const char *column;
            QVariant value;
        };
        QzTable &item = cash.tblKP, &rows = cash.tblKPPoz;
        rows.setRecNo(1 + number(rows.recordCount()));
        const Typed typed[]{
            {&item, "Data", day(15 + number(3))},
            {&item, "@IKontrah", contractor("BASIA")},
            {&item, "@IWalutaR", number(2) ? euro : zloty},
            {&item, "Kurs", 4.5},
            {&item, "Rodzaj", number(3)},
            {&item, "Opis2", "poprawka"},
            {&rows, "Paid", 7},
            {&rows, "PaidWaluta", 3},
            {&rows, "Nr_faktury", "inny opis"},
            {&rows, "Kompensata", true},
        };
        const auto &[table, column, value] = typed[number(std::size(typed))];
        if (QString(column) == "Kurs" && item["Kurs"].asCurrency() == 1) // its window has none
            return everything();
        // The cursor may move while the item is posted, so the row is found again by its key.
        const int row = rows["@I"].asInteger();
        told += std::string(column) + (number(2) ? " " : " stored ");
        // The note just added to the story also carries the choice, read back here.
        const bool isStored = told.ends_with("stored ");
        // Both are taken before anything is typed, because a new currency or date may bring
        // another rate with it.
        const QVariant own = (*table)[column].value(), rate = item["Kurs"].value();
        // Typing what is already there does nothing. A row is edited and posted on its own, while
        // the item must already be in editing.
        const auto type = [&](const QVariant &typedNow) {
            if (table == &rows)
                rows.Locate("@I", {row});
            if ((*table)[column].value() == typedNow)
                return;
            if (table == &rows)
                rows.edit();
            (*table)[column].setValue(typedNow);
            if (table == &rows)
                rows.post();
        };
        // A refusal is a fair answer: an unfinished row is dropped, and the old value is typed
        // again all the same.
        try {
            item.edit();
            type(value);
            // Stored, the change is taken back by a second correction; otherwise both happen
            // within one edit and only the final state is posted.
            if (isStored) {
                item.post();
                item.edit();
            }
        } catch (const Error &refused) {
            told += "refused ";
            if (rows.isEditing())
                rows.cancel();
        }
        if (!item.isEditing())
            item.edit();
        type(own);
        // Typing the old value back need not bring back the old rate, so that is restored last.
        if (item["Kurs"].value() != rate) // it is seen to be another one
            item["Kurs"].setValue(rate);
        item.post();
        return everything();
    }

    std::string told;

private:
    int m_item = 0;
    const AgreeingUser m_agreeing;
};

} // namespace

TEST(AnyCorrectionOfACashItem, LeavesNoTraceOnceItIsTakenBack)
{
    for (int seed = 1; seed <= stories(); ++seed) {
        AnyCorrection story{unsigned(seed)};
        const std::string before = AnyCorrection::everything();
        // All three rounds go over the same item and are held against the first state, so a trace
        // left by one isn't taken for the starting point of the next.
        for (int i = 0; i < 3; ++i)
            ASSERT_EQ(story.corrected(), before) << "seed " << seed << ": " << story.told;
    }
}
