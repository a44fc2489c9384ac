// An internal document has the exchange differences of January. It doesn't follow what is corrected afterwards, so
// whoever does that is asked first: once, however he does it. Who corrects something else is asked nothing.

#include "cash/bookable.h"
#include "cash/cashfixture.h"
#include "internal/generators.h"
#include "settlements/operations.h"
#include "support/agreeing_user.h"

using enum EntryKind;

namespace {

/// Agrees to everything else.
class AskedUser : public AgreeingUser {
public:
    explicit AskedUser(Answer answer) : m_answer(answer) { }

    Answer confirm(const QString &text, Buttons, Answer) override
    {
        const bool isIt = text.startsWith("Różnice kursowe od zapłaty zostały już ujęte w dowodzie wewnętrznym nr 1/");
        count += isIt;
        return isIt ? m_answer : Answer::Yes;
    }
    int count = 0;

private:
    const Answer m_answer;
};

struct BookedDifferences : CashTest {
    BookedDifferences()
    {
        storeUncounted(R"(UPDATE firm."DOCTYPE" SET "@IWaluta"=?1)", {euro});
        inReport = invoice(Sale, "FV 1", "HANS", 100, euro, 4);
        byHand = invoice(Sale, "FV 2", "HANS", 100, euro, 4);
        partly = invoice(Sale, "FV 3", "HANS", 100, euro, 4);
        setOff = invoice(Sale, "FV 4", "HANS", 100, euro, 4);
        const int owed = invoice(Purchase, "FZ 5", "HANS", 100, euro, 4.1_zl);
        inZloty = invoice(Sale, "FV 6", "ŻÓŁW", 100);
        report(1, 31);
        cash.tblKP.append();
        cash.tblKP["@IKontrah"] = contractor("HANS");
        cash.tblKP["Kurs"] = 4.2_zl;
        cash.pay({inReport});
        cash.tblKP.post();
        for (const auto &[payment, amount] : {std::pair{byHand, 100}, {partly, 40}, {inZloty, 100}})
            payments.ChangePayments(payments.documentOf(payment), [&](const Payments &rows) {
                return payInstalment(rows, payment, amount, {payment == inZloty ? Currency(1) : 4.3_zl}, {2013, 1, 8},
                                     payments.CashFormId());
            });
        associateItems({setOff, owed}, {2013, 1, 16});
        makeExchangeDifferences({{2013, 1, 31}, {2013, 1, 1}, {2013, 1, 31}});
        entries.refresh();
        entries.BeforeDeleteConfirmation = cash.tblKPPoz.BeforeDeleteConfirmation = false;
    }

    void TestBody() override { }
    void show(int payment) { ASSERT_TRUE(entries.Locate("@I", {payments.documentOf(payment).id})); }
    void edit(int payment)
    {
        show(payment);
        entries.edit();
    }
    static std::string books()
    {
        return stored(R"(SELECT "@I","@IDoc","@IKP","@IKomp","ToPay","Paid","Kurs","Data","RoznicaKurs"
                         FROM firm."PLATNOSC" ORDER BY "@I")")
            + stored(R"(SELECT "@I","Kurs","Data wpisu","Nr dowodu" FROM firm."KSIEGA" ORDER BY "@I")")
            + stored(R"(SELECT "@I","Kurs","Data","Opis2" FROM firm."KP" ORDER BY "@I")");
    }
    void giveUp()
    {
        for (QzTable *table : {&entries, &cash.tblKP})
            if (table->isEditing())
                table->cancel();
    }

    int inReport, byHand, partly, setOff, inZloty; ///< payments

private:
    const AgreeingUser m_agreeing;
};

struct Change {
    const char *what;
    int questions;
    void (*make)(BookedDifferences &);
};

const Change changes[]{
    {"the rate of its cash item", 1,
     [](BookedDifferences &t) {
         t.cash.tblKP.edit();
         t.cash.tblKP["Kurs"] = 4.5_zl;
         t.cash.tblKP.post();
     }},
    {"the day of its cash item", 1,
     [](BookedDifferences &t) {
         t.cash.tblKP.edit();
         t.cash.tblKP["Data"] = t.day(17);
         t.cash.tblKP.post();
     }},
    {"another text of its cash item", 0,
     [](BookedDifferences &t) {
         t.cash.tblKP.edit();
         t.cash.tblKP["Opis2"] = "zapłata";
         t.cash.tblKP.post();
     }},
    {"it is taken off its cash item", 1,
     [](BookedDifferences &t) {
         EXPECT_THROW(t.cash.tblKPPoz.remove(), AbortError); // it was released in its own way
         t.cash.tblKP.post();
     }},
    {"its cash item goes", 1, [](BookedDifferences &t) { t.cash.tblKP.remove(); }},
    {"its report goes", 1, [](BookedDifferences &t) { t.cash.tblKasa.remove(); }},
    {"the rate of its invoice", 1,
     [](BookedDifferences &t) {
         t.edit(t.byHand);
         t.entries["Kurs"] = 4.1_zl;
         t.entries.post();
     }},
    {"the number of its invoice", 0,
     [](BookedDifferences &t) {
         t.edit(t.byHand);
         t.entries["Nr dowodu"] = "FV 2/A";
         t.entries.post();
     }},
    {"the amount of its invoice", 0,
     [](BookedDifferences &t) {
         t.show(t.byHand);
         t.positions.edit();
         t.positions["BruttoWaluta"] = 80;
         t.positions.post();
         t.entries.post();
     }},
    {"its invoice goes", 1,
     [](BookedDifferences &t) {
         t.show(t.byHand);
         t.entries.remove();
     }},
    {"its rate is typed in the invoice", 1,
     [](BookedDifferences &t) {
         t.show(t.byHand);
         t.payments.tblPlatnosc.edit();
         t.payments.tblPlatnosc["Kurs"] = 4.5_zl;
         t.payments.tblPlatnosc.post();
         t.entries.post();
     }},
    {"the rest of its invoice is paid in the invoice", 0,
     [](BookedDifferences &t) {
         t.show(t.partly);
         ASSERT_TRUE(t.payments.tblPlatnosc.locateKnown("Paid", {QVariant()}));
         t.payments.tblPlatnosc.edit();
         t.payments.tblPlatnosc["PaidWaluta"] = 60;
         t.payments.tblPlatnosc["Data"] = QDate(2013, 3, 1);
         t.payments.tblPlatnosc.post();
         t.entries.post();
     }},
    {"it is taken back in the invoice", 1,
     [](BookedDifferences &t) {
         t.show(t.byHand);
         t.payments.tblPlatnosc.remove();
         t.entries.post();
     }},
    {"it is taken off in the settlements", 1, [](BookedDifferences &t) { dissociateItems({t.inReport}); }},
    {"… while its invoice is typed", 1,
     [](BookedDifferences &t) {
         t.edit(t.inReport);
         dissociateItems({t.inReport});
         t.entries.post();
     }},
    {"a set-off is taken back", 1, [](BookedDifferences &t) { dissociateItems({t.setOff}); }},
    {"what was typed gets into a report on another day", 1,
     [](BookedDifferences &t) {
         t.cash.tblKP.append();
         t.cash.pay({t.byHand});
         t.cash.tblKP.post();
     }},
    {"… on its day", 0, [](BookedDifferences &t) { bookAutomatically(t.cash.currentReport(), 0, {t.byHand}); }},
    {"the rest of its invoice is divided, and paid", 0,
     [](BookedDifferences &t) {
         const int rest = database()
                              .value(R"(SELECT "@I" FROM firm."PLATNOSC" WHERE "@IDoc"=?1 AND "Paid" IS NULL)",
                                     {t.payments.documentOf(t.partly).id})
                              .toInt();
         divideItem(rest, 20, {2013, 3, 1});
         t.cash.tblKP.append();
         t.cash.pay({rest});
         t.cash.tblKP.post();
     }},
    {"an invoice in zł", 0,
     [](BookedDifferences &t) {
         t.show(t.inZloty);
         t.payments.tblPlatnosc.edit();
         t.payments.tblPlatnosc["Data"] = QDate(2013, 1, 9);
         t.payments.tblPlatnosc.post();
         t.entries.post();
     }},
};

} // namespace

TEST(ABookedDifference, IsAskedAboutOnceBeforeItsPaymentChanges)
{
    for (const auto &[what, questions, make] : changes) {
        SCOPED_TRACE(what);
        {
            BookedDifferences books;
            const std::string before = books.books();
            const AskedUser user(Answer::Yes);
            try {
                make(books);
            } catch (const AbortError &) { // the table did it in its own way
            } catch (const Error &error) {
                ADD_FAILURE() << error.message.toStdString();
            }
            EXPECT_EQ(user.count, questions);
            EXPECT_NE(books.books(), before) << "it tests a change";
        }
        if (questions == 0)
            continue;
        BookedDifferences books;
        const std::string before = books.books();
        const AskedUser user(Answer::No);
        EXPECT_THROW(make(books), AbortError);
        EXPECT_EQ(user.count, 1);
        books.giveUp();
        EXPECT_EQ(books.books(), before);
    }
}
