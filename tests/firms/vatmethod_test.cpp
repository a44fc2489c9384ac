// Documents that were typed before their firm's card told by which method their VAT is settled.

#include "contractors/kdm.h"
#include "firms/dtmfirms.h"
#include "support/agreeing_user.h"
#include "support/booksfixture.h"
#include <gmock/gmock.h>
#include <random>

using enum EntryKind;
using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

namespace {

// Starts every test with a firm on the cash method in 2014. The firm's table is bound as a member,
// after the base class is constructed, and opened at the end of the constructor.
struct VatMethodTest : BooksTest {
    VatMethodTest()
    {
        OpenDatabase::setUser(1, true);
        for (const char *number : {"Pierwsza strona", "Pierwszy wpis"})
            setFirm(number, 1);
        setFirm("W roku", 2014);
        for (const char *kind : {"Ksiegowosc", "RodzajPodatnika"})
            setFirm(kind, 0);
        setFirm("MetodaKasowaNew", Books::Cash);
        dataModule<TdtmFirms>();
        firm.BeforePostConfirmation = false;
        firm.EnsureOpen();
    }

    /// What the user is told and asked then.
    std::string choose(Books::Method method, QDate from, const std::vector<Answer> &answers)
    {
        // Drops earlier messages, so that the returned text belongs to this change alone. The
        // answers must be queued before post(), which asks the questions.
        user.take();
        for (const Answer answer : answers)
            user.answer(answer);
        firm.edit();
        firm["MetodaKasowaNew"] = int(method);
        firm["MetodaKasowaOd"] = from;
        firm.post();
        return user.take().toStdString();
    }
    static std::string vatDays()
    {
        // One line for each VAT row, as entry number and day; "-" stands for a row without a day.
        return stored(R"(SELECT "@IKsiega","Data Vat" FROM firm."KSIEGVAT" ORDER BY "@IKsiega","@I")");
    }

    QzTable &firm = DM().FirmT;
};

} // namespace

TEST_F(VatMethodTest, DocumentsOfItsTimeFollowAnotherOne)
{
    add(Sale, {2014, 3, 5}, 100);
    add(Sale, {2014, 4, 8}, 100);
    add(Purchase, {2014, 4, 9}, 100);
    begin(Sale, {2014, 4, 10});
    addPosition("Netto", 100);
    // 10 April plus 180 days is 7 October 2014. A mode set by hand must survive all the changes
    // below.
    entries["Sposob rozlicz. vat"] = 14; // by hand: 180 days after the sale at the latest
    entries.post();
    ASSERT_EQ(vatDays(), "1 -\n2 -\n3 -\n4 2014-10-07");

    const auto all = {Answer::Yes, Answer::Yes};
    // Entries 2 and 3 are dated on or after 1 April and are listed; 1 is older and 4 was set by
    // hand. The No leaves every day as it was.
    EXPECT_THAT(choose(Books::Accrual, {2014, 4, 1}, {Answer::Yes, Answer::No}),
                AllOf(HasSubstr("- FV 2 z 08-04-2014: "), HasSubstr("- FV 3 z 09-04-2014: "), Not(HasSubstr("FV 1 z")),
                      Not(HasSubstr("FV 4 z"))));
    EXPECT_EQ(vatDays(), "1 -\n2 -\n3 -\n4 2014-10-07");
    // Back to cash, so that the next call makes the same change again, now with both answers Yes.
    choose(Books::Cash, {2014, 4, 1}, {});
    choose(Books::Accrual, {2014, 4, 1}, all);
    EXPECT_EQ(vatDays(), "1 -\n2 2014-04-08\n3 2014-04-09\n4 2014-10-07");

    // An earlier start adds only entry 1, which gets 5 March. Entry 2 has its day already and is
    // not listed.
    EXPECT_THAT(choose(Books::Accrual, {2014, 3, 1}, {Answer::Yes}), Not(HasSubstr("FV 2 z")))
        << "the day is corrected";
    EXPECT_EQ(vatDays(), "1 2014-03-05\n2 2014-04-08\n3 2014-04-09\n4 2014-10-07");
    // The start day itself counts: entry 3 of 9 April keeps its day, while 1 and 2 fall before it
    // and lose theirs.
    choose(Books::Accrual, {2014, 4, 9}, {Answer::Yes});
    EXPECT_EQ(vatDays(), "1 -\n2 -\n3 2014-04-09\n4 2014-10-07");

    database().exec(R"(INSERT INTO firm."VAT7"("@I","@Data","Closed") VALUES(1,'2014-04-01',1))");
    // April is closed now. Entry 1 of March gets its day, but entry 2 of 8 April is only named in
    // the message and stays without one.
    EXPECT_THAT(choose(Books::Accrual, {2014, 3, 1}, {Answer::Yes}),
                AllOf(HasSubstr("należy do zamkniętego okresu"), HasSubstr("- FV 2 z"), HasSubstr("- FV 1 z")));
    EXPECT_EQ(vatDays(), "1 2014-03-05\n2 -\n3 2014-04-09\n4 2014-10-07");
}

TEST_F(VatMethodTest, CreditNotesOfSuppliersFollowTheirInvoice)
{
    const auto addNote = [this](int invoice) {
        begin(Purchase, {2014, 4, 10});
        addPosition("Netto", -10);
        entries["@KorektaDoI"] = invoice;
        entries.post();
    };
    // Entries are numbered as they are added: invoice 1 with note 2, then invoice 3 with note 4.
    // Both notes are dated 10 April.
    addNote(add(Purchase, {2014, 3, 5}, 100));
    addNote(add(Purchase, {2014, 4, 7}, 100));
    ASSERT_EQ(vatDays(), "1 -\n2 -\n3 -\n4 -");
    choose(Books::Accrual, {2014, 4, 1}, {Answer::Yes, Answer::Yes});
    // Note 2 is later than the start, yet stays without a day because its invoice is from March.
    // Note 4 follows invoice 3, but gets its own date and not that of the invoice.
    EXPECT_EQ(vatDays(), "1 -\n2 -\n3 2014-04-07\n4 2014-04-10");
}

TEST_F(VatMethodTest, TheDocumentBeingTypedFollowsUnasked)
{
    add(Sale, {2014, 4, 8}, 100);
    // Left in edit with an unsaved change while the firm's card is posted; the new day is looked
    // for only after the entry's own post().
    entries.edit();
    entries["Uwagi"] = "x";
    choose(Books::Accrual, {2014, 4, 1}, {Answer::Yes});
    entries.post();
    EXPECT_EQ(vatDays(), "1 2014-04-08");
}

/// Whatever was wrong on the cards, and in whichever order it is put right.
TEST_F(VatMethodTest, DocumentsFollowAnyCorrectionOfTheCards)
{
    const AgreeingUser agreeing;
    // The fixed seed gives the same sequence on each run, so a failing step can be repeated. An
    // added or dropped draw shifts all later ones.
    std::mt19937 random{7};
    const auto number = [&random](int below) { return int(random() % unsigned(below)); };
    // From 1 January to 26 December, so that no date leaves 2014.
    const auto day = [&] { return QDate(2014, 1, 1).addDays(number(360)); };
    storeUncounted(R"(INSERT INTO firm."ZDARZEN"("@I","Zdarzenie","Kiedy vat") VALUES(1,'A',16),(2,'B',4))");
    storeUncounted(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Termin","@IWaluta","Kiedy vat","PlatnikVat")
                      VALUES(1,'A',14,1,NULL,1),(2,'B',7,1,2,1),(3,'C',14,1,NULL,0),(4,'D',30,1,13,1))");
    for (int i = 0; i < 30; ++i) {
        begin(number(2) ? Sale : Purchase, day());
        entries["@IKontrah"] = 1 + number(4);
        if (number(3) == 0)
            entries["@IZdarzenie1"] = 1 + number(2);
        addPosition("Netto", 100);
        entries.post();
    }
    QzTable &cards = dataModule<TKDM>().KontrT;
    cards.BeforePostConfirmation = false;
    cards.EnsureOpen();
    for (int step = 0; step < 20; ++step) {
        // Two steps in three change the firm's card, the others one of the four contractors.
        QzTable &card = number(3) ? firm : cards;
        if (&card == &cards) {
            ASSERT_TRUE(cards.Locate("@I", {1 + number(4)}));
        }
        card.edit();
        if (&card == &firm) {
            firm["MetodaKasowaNew"] = number(3);
            // One time in four the start date is cleared, so a method without a date is covered
            // too.
            firm["MetodaKasowaOd"].setValue(number(4) ? QVariant(day()) : QVariant());
        } else if (number(2)) {
            cards["PlatnikVat"] = number(2) == 1;
        } else {
            cards["Kiedy vat"].setValue(QVariantList{QVariant(), 2, 13, 0, 15}[number(5)]);
        }
        card.post();
        for (entries.first(); !entries.eof(); entries.next()) {
            entries.edit();
            // Each stored mode must equal the one worked out afresh from the cards. It is compared
            // while the entry is in edit, and cancel() then leaves the row as stored.
            ASSERT_EQ(entries["Sposob rozlicz. vat"].asInteger(), ledger.typed.UsualVatMode()) << "in step " << step;
            entries.cancel();
        }
    }
}
