#include "contractors/dtmplatnosc.h"
#include "support/open_database.h"
#include <gtest/gtest.h>

namespace {

struct StoredPayments : testing::Test {
    /// "100.00 open, 60.00 paid", in the order of their keys
    QString shown() const
    {
        QStringList rows;
        for (const Payment &p : module.PaymentsOf(document))
            rows << p.toPay.foreign.toString() + (p.isPaid() ? " paid" : " open");
        return rows.join(", ");
    }
    void align(Currency toPay)
    {
        const Payment added{
            .currency = 1, .rate = {1}, .due = QDate(2024, 3, 14), .paid = {.form = module.TransferFormId()}};
        module.ChangePayments(document, [&](const Payments &rows) -> Settlement {
            return {AlignInstalments(rows, {toPay, toPay}, added), {}};
        });
    }
    void pay(Currency amount)
    {
        module.ChangePayments(document, [&](const Payments &rows) {
            return payInstalment(rows, rows.front().id, amount, {1}, QDate(2024, 3, 20), module.CashFormId());
        });
    }

    OpenDatabase db;
    TdtmPlatnosc &module = dataModule<TdtmPlatnosc>();
    const PayingDocument document{
        .id = 5, .contractor = 3, .number = "1/2024", .issued = QDate(2024, 3, 1), .currency = 1};
};

} // namespace

TEST_F(StoredPayments, FollowTheirDocument)
{
    module.tblForma.open();
    align(100);
    pay(60);
    EXPECT_EQ(shown(), "60.00 paid, 40.00 open");
    module.ChangePayments(document, [](const Payments &rows) -> Settlement {
        return {takeBackPayment(rows, rows.front().id), {}};
    });
    EXPECT_EQ(shown(), "100.00 open");

    pay(130);
    EXPECT_EQ(shown(), "100.00 paid");
    EXPECT_EQ(database().select(R"(SELECT "Paid","@IKontrah","@IDoc" FROM firm."PLATNOSC" WHERE "@IDoc" IS NULL)"),
              QList<QVariantList>({{30.0, 3, QVariant()}}));
    EXPECT_EQ(module.PaymentsOf(document).front().due, QDate(2024, 3, 14));
}

TEST_F(StoredPayments, AreSummedUpInTheirEntry)
{
    database().exec(R"(INSERT INTO firm."KSIEGA" ("@I","Rodzaj","@PB","@PBWal","Data wystawienia")
                       VALUES (5,1,100,100,'2024-03-01'))");
    const auto summary = [] {
        return database().select(R"(SELECT "Do zaplaty","DniZwloki","Terminowy" FROM firm."KSIEGA")")[0];
    };
    align(100);
    EXPECT_EQ(summary(), QVariantList({100.0, QVariant(), 1}));
    pay(60);
    EXPECT_EQ(summary(), QVariantList({40.0, 6, 1}));
}

TEST_F(StoredPayments, StayWhenTheirDocumentIsNotWritten)
{
    align(100);
    {
        const Transaction document(database(), database().firmFolder());
        align(50);
        EXPECT_EQ(shown(), "50.00 open");
    }
    EXPECT_EQ(shown(), "100.00 open");
}

TEST_F(StoredPayments, InterestFollowsTheTableOfRates)
{
    const auto interest = [&](InterestKind kind) {
        return CalcLateInterest(module.InterestRulesOf(kind), 1000, QDate(2014, 11, 25), QDate(2014, 12, 5)).toString();
    };
    QzTable &rates = module.tblOdsetki;
    rates.open();
    EXPECT_EQ(interest(InterestKind::Statutory), "0.00");
    const auto add = [&](QDate from, QDate to, int percent) {
        rates.append();
        rates["Od"] = from;
        rates["Do"] = to;
        rates["Wartość %"] = Currency(percent);
        rates.post();
    };
    add(QDate(2008, 12, 15), QDate(2014, 11, 30), 13);
    EXPECT_EQ(interest(InterestKind::Statutory), "1.78");
    add(QDate(2014, 12, 1), {}, 8);
    EXPECT_EQ(interest(InterestKind::Statutory), "2.88");
    EXPECT_EQ(interest(InterestKind::Tax), "0.00");

    Database elsewhere(database().root());
    elsewhere.exec(R"(UPDATE bin."ODSETKI" SET "Wartość %"=13)");
    EXPECT_EQ(interest(InterestKind::Statutory), "3.56");
}

TEST_F(StoredPayments, CashAndTransferAreAlwaysThere)
{
    QzTable &forms = module.tblForma;
    forms.open();
    EXPECT_EQ(forms.recordCount(), 2);
    forms.close();
    forms.open();
    EXPECT_EQ(forms.recordCount(), 2);
    EXPECT_NE(module.CashFormId(), module.TransferFormId());
    EXPECT_EQ(module.CompensationFormId(), 0);
}
