// A farmer's invoice, its credit notes and payments, typed in any order: what is deducted of its VAT.

#include "core/typedrows.h"
#include "data/vatmodes.h"
#include "payments/dtmplatnosc.h"
#include "support/booksfixture.h"
#include <random>

namespace {

// Tells a random story of one farmer's invoice. The constructor types the invoice and remembers
// its id and gross amount, to which the credit notes and payments typed later refer. The test
// mixes these in any order, pays an open instalment in full and compares the VAT deducted in the
// register with deductible(), which works it out from the payments alone.
struct AnyFarmer : BooksTest {
    explicit AnyFarmer(unsigned seed)
    {
        m_random.seed(seed);
        // Set for all contractors, so it doesn't matter which one the entry gets.
        database().exec(R"(UPDATE firm."KONTRAH" SET "Kiedy vat"=?1)", {farmerInvoiceMode});
        payments.tblForma.EnsureOpen();
        // Net 1000 to 3900. What is kept is the gross amount: 1070 for a net of 1000 at 7%.
        m_owed = buy(QDate(2014, 3, 5), 1000 + below(30) * 100);
        m_invoice = entries["@I"].asInteger();
    }
    void TestBody() override { }

    int below(int limit) { return int(m_random() % unsigned(limit)); }

    Currency buy(QDate day, Currency net)
    {
        begin(EntryKind::Purchase, day);
        positions.append();
        positions["Vat%"] = int(VatRate::R7);
        positions["Netto"] = net;
        positions.post();
        // A negative amount makes it a credit note to the invoice, so m_invoice must be known by
        // then. The first call, from the constructor, has a positive one.
        if (net < 0)
            entries["@KorektaDoI"] = m_invoice;
        entries.post();
        return positions["Brutto"].asCurrency();
    }
    void correct()
    {
        buy(QDate(2014, 3, 6 + below(20)), -100 - below(4) * 50);
        m_told += " note";
    }

    /// By transfer or in cash, in time or late.
    void typePayment()
    {
        // The caller must have the payment in edit mode and post it afterwards.
        QzTable &payment = payments.tblPlatnosc;
        const bool isLate = below(3) == 0, isCash = below(4) == 0;
        // The 5th to the 19th is in time and the 20th to the 29th is late, which must match the
        // last day in deductible(), 14 days after the invoice.
        payment["Data"] = QDate(2014, 3, isLate ? 20 + below(10) : 5 + below(15));
        payment["@IForma"] = isCash ? payments.CashFormId() : payments.TransferFormId();
    }
    void pay(bool isWhole)
    {
        entries.Locate("@I", {m_invoice});
        entries.edit();
        QzTable &payment = payments.tblPlatnosc;
        // Stops at the first instalment with nothing paid. If there is none, the entry is posted
        // without a change to its payments.
        for (payment.first(); !payment.eof() && !payment["Paid"].asCurrency().isZero();)
            payment.next();
        if (!payment.eof()) {
            payment.edit();
            // One to three quarters or the whole: of 1070 that is 267.50, 535, 802.50 or 1070.
            payment["Paid"] = payment["ToPay"].asCurrency().share(isWhole ? 4 : 1 + below(3), 4, 2);
            typePayment();
            payment.post();
        }
        entries.post();
        m_told += isWhole ? " all" : " part";
    }
    void putPaymentRight()
    {
        entries.Locate("@I", {m_invoice});
        entries.edit();
        QzTable &payment = payments.tblPlatnosc;
        payment.first();
        if (!payment["Paid"].asCurrency().isZero()) {
            payment.edit();
            typePayment();
            payment.post();
        }
        entries.post();
        m_told += " other";
    }

    /// What he got in time and by transfer. The credit notes wait for their own money.
    Currency deductible()
    {
        Currency inTime;
        for (const auto &[paid] : rowsOf<Currency>(
                 R"(SELECT "Paid" FROM firm."PLATNOSC" WHERE "@IDoc"=?1 AND "Data"<='2014-03-19' AND "@IForma"<>?2)",
                 {m_invoice, payments.CashFormId()}))
            inTime += paid;
        // Takes the VAT out of a gross amount: 535 paid in time contains 35. Payments beyond the
        // original gross don't count.
        return std::min(inTime, m_owed).share(7, 107, 2);
    }

    TdtmPlatnosc &payments = dataModule<TdtmPlatnosc>();
    std::string m_told;

private:
    std::mt19937 m_random;
    int m_invoice = 0;
    Currency m_owed;
};

} // namespace

TEST(AnyFarmer, IsDeductedAsFarAsHeWasPaidInTime)
{
    for (unsigned seed = 0; seed < 25; ++seed) {
        AnyFarmer story(seed);
        for (int i = 3 + story.below(4); i > 0; --i)
            switch (story.below(4)) {
            case 0:
                story.correct();
                break;
            case 1:
                story.putPaymentRight();
                break;
            // Two of the four numbers lead here, so about half of the steps are payments.
            default:
                story.pay(false);
            }
        story.pay(true);
        // Rows without a day are not deducted yet and stay out of the sum; with no rows at all it
        // is 0.
        const auto deducted = rowOf<Currency>(
            R"(SELECT coalesce(sum("Vat"),0) FROM firm."KSIEGVAT" WHERE "Cel"<>0 AND "Data Vat" IS NOT NULL)");
        ASSERT_TRUE(deducted);
        const Currency vat = std::get<0>(*deducted), right = story.deductible();
        // VAT rounded for each payment can differ by some grosze from the VAT of their sum.
        EXPECT_LE((vat - right).abs(), 0.05_zl) << "seed " << seed << story.m_told << ": "
                                                << qPrintable(vat.toString() + " instead of " + right.toString());
        EXPECT_EQ(story.user.take(), "");
    }
}
