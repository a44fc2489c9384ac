// An entry in a foreign currency whose VAT is paid in zł, from its position to the last payment: in this order the
// rules of a document call each other.

#include "entries/totals.h"
#include "entries/vatrows.h"
#include "payments/summary.h"
#include "support/payinstalment.h"
#include <gtest/gtest.h>
#include <numeric>

using enum EntryKind;

// Ids as the payment functions take them: two currencies and a form of payment.
static constexpr int zloty = 1, euro = 2, transfer = 7;
static constexpr ExchangeRate one{1};
static const QDate issued(2013, 3, 1), netPaid(2013, 3, 10), vatPaid(2013, 4, 2);

// Adds up net and VAT, so that rows split by payment can be compared with the unsplit ones.
static VatAmounts sumOf(const std::vector<VatRow> &rows)
{
    return std::accumulate(rows.begin(), rows.end(), VatAmounts(),
                           [](const VatAmounts &sum, const VatRow &row) { return sum + row.amounts; });
}

TEST(ForeignEntry, IsSettledWhenNetAndVatArePaid)
{
    struct Case {
        EntryKind kind;
        int column, vatMode;
        Currency net;
    };
    // A sale, a purchase and a negative sale take the same path; they differ in the sign of what
    // is due.
    for (const auto [kind, column, vatMode, net] :
         {Case{Sale, 7, 13, 100}, {Purchase, 13, 2, 100}, {Sale, 7, 13, -100}}) {
        // Three different rates keep the results apart: 4.1 values the net, 4.2 the VAT, and 4.3
        // is that of the day of payment.
        const ExchangeRate rate{4.1_zl}, rateOfVat{4.2_zl}, rateOfPayment{4.3_zl};
        const std::array positions{changeAmount({.column = column, .rate = VatRate::R23, .purpose = Purpose::So},
                                                Typed::NetForeign, net, rate)};
        const EntryTotals totals = entryTotals(positions, {kind});
        VatEntry entry{.kind = kind, .mode = vatMode, .exchange = rateOfVat};
        const VatAmounts vat = sumOf(buildVatRows(entry, positions, {}).rows);
        // 100 euro at 4.2 is 420 zł, and 23% of that is 96.60, or 966/1000 of the net.
        EXPECT_EQ(vat.vat, net.share(966, 1000));

        const Currency vatDue = kind == Purchase ? -vat.vat : vat.vat;
        Payments payments = AlignInstalments(
            {}, amountDue(totals, true), {.currency = euro, .rate = rate, .due = netPaid, .paid = {.form = transfer}});
        // The VAT in zł is aligned on top of the euro instalment, which must survive it.
        payments = AlignInstalments(payments, {vatDue, vatDue},
                                    {.currency = zloty, .rate = one, .due = netPaid, .paid = {.form = transfer}});
        ASSERT_EQ(payments.size(), 2u);
        // payInstalment finds an instalment by its id, so they are numbered first: 1 is the euro
        // net, 2 the VAT in zł.
        payments[0].id = 1;
        payments[1].id = 2;
        // The amounts paid are given without a sign, also for the purchase and the negative sale.
        payments = payInstalment(payments, 1, 100, rateOfPayment, netPaid, transfer).payments;
        payments = payInstalment(payments, 2, 96.60_zl, one, vatPaid, transfer).payments;

        const PaidDocument document{{totals.PB - totals.RB, totals.PBWal - totals.RBWal}, issued, zloty};
        const PaymentSummary summary = summarizePayments(document, payments, {});
        EXPECT_EQ(summary.doZaplaty, DualAmount());
        // 100 euro times (4.3 - 4.1) is 20 zł; the sign depends on the direction of the payment.
        EXPECT_EQ(summary.roznicaKurs.abs(), 20);

        entry.toPay = sumToPay(payments, euro).pln + sumToPay(payments, zloty).pln;
        std::vector<VatPayment> paid;
        for (const Payment &payment : payments)
            paid.push_back({payment.paid.date, payment.toPay.pln, payment.side});
        // Built again with payments, the VAT falls into two rows with an unchanged sum, and it is
        // settled on the day of the last payment.
        const EntryVat settled = buildVatRows(entry, positions, paid);
        EXPECT_EQ(settled.rows.size(), 2u);
        EXPECT_EQ(sumOf(settled.rows), vat);
        EXPECT_EQ(settled.settled, vatPaid);
    }
}
