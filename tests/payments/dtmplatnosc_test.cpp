#include "core/session.h"
#include "core/settings.h"
#include "payments/dtmplatnosc.h"
#include "support/open_database.h"
#include "support/payinstalment.h"
#include <gtest/gtest.h>

namespace {

struct StoredPayments : testing::Test {
    /// "100.00 open, 60.00 paid", in the order of their keys
    QString shown() const
    {
        QStringList rows;
        for (const Payment &p : module.paymentsOf(document))
            rows << p.toPay.foreign.toString() + (p.isPaid() ? " paid" : " open");
        return rows.join(", ");
    }
    void align(Currency toPay) { module.AlignInstalments(document, {toPay, toPay}); }
    void pay(Currency amount)
    {
        module.ChangePayments(document, [&](const Payments &rows) {
            return payInstalment(rows, rows.front().id, amount, {1}, QDate(2024, 3, 20), module.CashFormId());
        });
    }

    OpenDatabase db;
    TdtmPlatnosc &module = dataModule<TdtmPlatnosc>();
    const PayingDocument document{.id = 5,
                                  .contractor = 3,
                                  .number = "1/2024",
                                  .issued = QDate(2024, 3, 1),
                                  .currency = 1,
                                  .due = QDate(2024, 3, 14),
                                  .form = module.TransferFormId()};
};

/// A ledger whose entries are paid.
struct Ledger : DataModule {
    Ledger() : DataModule("dtmLedger")
    {
        payments.registerDocuments(
            {.column = "@IDoc", .read = [this](const QList<int> &) { return std::vector{document()}; }, .paid = {}});
        payments.bindTo(tblKsiega);
        tblKsiega.open();
        payments.tblPlatnosc.open();
    }
    ~Ledger() override { payments.tblPlatnosc.close(); }
    PayingDocument document() const
    {
        return {.id = tblKsiega["@I"].asInteger(),
                .issued = tblKsiega["Data wystawienia"].asDate(),
                .currency = currency,
                .rate = rate,
                .due = QDate(2024, 3, 14),
                .form = payments.TransferFormId()};
    }
    void add(Currency gross)
    {
        tblKsiega.append();
        tblKsiega["Rodzaj"] = 1;
        tblKsiega["Data wystawienia"] = QDate(2024, 3, 1);
        tblKsiega["@PB"] = tblKsiega["@PBWal"] = gross;
        payments.AlignInstalments(document(), {gross, gross});
    }
    QStringList rows()
    {
        QStringList rows;
        QzTable &row = payments.tblPlatnosc;
        for (row.first(); !row.eof(); row.next())
            rows << row["ToPay"].asString() + (row["Paid"].isNull() ? " open" : " paid");
        row.first();
        return rows;
    }

    int currency = 1;
    ExchangeRate rate{1};
    QzTable tblKsiega{*this, "tblKsiega", "KSIEGA"};
    TdtmPlatnosc &payments = dataModule<TdtmPlatnosc>();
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
    EXPECT_EQ(module.paymentsOf(document).front().due, QDate(2024, 3, 14));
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

/// A cash item pays what it finds, whatever asks for it.
TEST_F(StoredPayments, AreEnoughToPayAnyDocument)
{
    QStringList told;
    for (const char *column : {"@IDoc", "@IDocPZ"})
        module.registerDocuments({.column = column,
                                  .read =
                                      [=](const QList<int> &ids) {
                                          std::vector<PayingDocument> documents(size_t(ids.size()));
                                          for (size_t i = 0; i < documents.size(); ++i)
                                              if (const int id = ids[qsizetype(i)]; id != 404)
                                                  documents[i] = {
                                                      .id = id, .contractor = 3, .number = column, .column = column};
                                          return documents;
                                      },
                                  .paid =
                                      [&](const std::vector<PayingDocument> &documents) {
                                          for (const PayingDocument &paid : documents)
                                              told << paid.number + QString::number(paid.id);
                                      }});
    database().exec(R"(INSERT INTO firm."PLATNOSC" ("@I","@IDoc","@IDocPZ","@IDocT","ToPay","ToPayWaluta","Nr_faktury")
                       VALUES (1,5,0,0,100,100,'old'),(2,0,5,0,100,100,'old'),(3,0,0,5,100,100,'other'),
                              (4,404,0,0,100,100,'gone'),(5,0,0,0,0,0,'none'))");
    {
        Transaction together(database(), database().firmFolder());
        for (const int payment : {1, 2, 3, 4})
            module.ChangePayments(module.documentOf(payment), [&](const Payments &rows) {
                return payInstalment(rows, payment, 60, {1}, QDate(2024, 3, 20), 1);
            });
        together.commit();
    }
    EXPECT_EQ(told, QStringList({"@IDoc5", "@IDocPZ5", "gone404"}));
    EXPECT_EQ(
        database().select(
            R"(SELECT "@IDoc","@IDocPZ","@IDocT","ToPay","Nr_faktury" FROM firm."PLATNOSC" WHERE "@I">5 ORDER BY "@I")"),
        QList<QVariantList>({{5, {}, {}, 40.0, "@IDoc"},
                             {{}, 5, {}, 40.0, "@IDocPZ"},
                             {{}, {}, 5, 40.0, "other"},
                             {404, {}, {}, 40.0, "gone"}}));
    EXPECT_EQ(module.documentOf(5).id, 0);
    EXPECT_THROW(module.documentOf(99), Error);
}

TEST_F(StoredPayments, InterestFollowsTheTableOfRates)
{
    const auto interest = [&](InterestKind kind) {
        return CalcLateInterest(module.interestRulesOf(kind), 1000, QDate(2014, 11, 25), QDate(2014, 12, 5)).toString();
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
    rates.edit();
    rates["@Rodzaj"] = int(InterestKind::Tax);
    rates.post();
    rates.storeBuffer();
    rates.FillFromBuffer = true;
    rates.append();
    rates.FillFromBuffer = false;
    EXPECT_EQ(rates["@Rodzaj"].asInteger(), int(InterestKind::Tax));
    rates["@Rodzaj"] = int(InterestKind::Statutory);
    rates.post();

    Database elsewhere(database().root());
    elsewhere.exec(R"(UPDATE bin."ODSETKI" SET "Wartość %"=13)");
    EXPECT_EQ(interest(InterestKind::Statutory), "3.56");
}

TEST_F(StoredPayments, FormsThatTheProgramKnowsAreAlwaysThere)
{
    QzTable &forms = module.tblForma;
    forms.open();
    EXPECT_EQ(forms.recordCount(), 3);
    forms.close();
    forms.open();
    EXPECT_EQ(forms.recordCount(), 3);
    EXPECT_NE(module.CashFormId(), module.TransferFormId());
    EXPECT_NE(module.CompensationFormId(), 0);
}

TEST_F(StoredPayments, CashOfOlderBooksIsNotAddedAgain)
{
    database().exec(R"(DELETE FROM bin."FORMA")");
    database().exec(R"(INSERT INTO bin."FORMA" ("@I","Forma") VALUES (7,'GOTOWKA'))");
    QzTable &forms = module.tblForma;
    forms.open();
    EXPECT_EQ(forms.recordCount(), 3) << "transfer and compensation were missing";
    EXPECT_EQ(module.CashFormId(), 7);
}

TEST_F(StoredPayments, TypedOnesSettleTheirEntryWhileItIsTyped)
{
    Ledger ledger;
    QzTable &entry = ledger.tblKsiega, &row = module.tblPlatnosc;
    ledger.add(100);
    EXPECT_EQ(ledger.rows(), QStringList("100 open"));

    row.edit();
    row["PaidWaluta"] = 60;
    EXPECT_EQ(row["Paid"].asCurrency(), 60);
    EXPECT_EQ(row["Data"].asDate(), WorkingDate());
    EXPECT_GT(row["Dni"].asInteger(), 0);
    row.post();
    EXPECT_EQ(ledger.rows(), QStringList({"60 paid", "40 open"}));
    entry.post();

    row.edit();
    EXPECT_EQ(entry.state(), DatasetState::Edit) << "who changes a payment changes its document";
    row["Paid"].clear();
    row.post();
    EXPECT_EQ(ledger.rows(), QStringList("100 open"));
    row.remove();
    EXPECT_EQ(ledger.rows(), QStringList("100 open")) << "the document still asks for it";
    entry.post();
    entry.remove();
    EXPECT_EQ(database().value(R"(SELECT count(*) FROM firm."PLATNOSC")"), 0);
}

TEST_F(StoredPayments, InstalmentsAskTogetherForWhatTheirDocumentSays)
{
    Ledger ledger;
    ledger.add(1230);
    QzTable &row = module.tblPlatnosc;
    const auto ask = [&row](Currency amount) {
        row.edit();
        row["ToPay"] = amount;
        row.post();
    };
    try {
        ask(1530);
        ADD_FAILURE() << "it would go back without a word";
    } catch (const Error &error) {
        EXPECT_TRUE(
            error.message.startsWith("Raty tego dokumentu mają dać razem 1 230,00, więc ta nie może wynosić 1 530,00."))
            << error.message;
    }
    row.cancel();
    ask(1000);
    EXPECT_EQ(ledger.rows().size(), 2);
    ledger.tblKsiega.cancel();
}

TEST_F(StoredPayments, BookedOnesStay)
{
    Ledger ledger;
    ledger.add(100);
    ledger.tblKsiega.post();
    for (const char *link : {"@IKP", "@IKomp"}) {
        database().exec(R"(UPDATE firm."PLATNOSC" SET "@IKP"=NULL,"@IKomp"=NULL)");
        database().exec(QString(R"(UPDATE firm."PLATNOSC" SET "%1"=7)").arg(link));
        module.tblPlatnosc.refresh();
        EXPECT_THROW(module.tblPlatnosc.edit(), Error) << link;
        EXPECT_THROW(module.tblPlatnosc.remove(), Error) << link;
    }
    EXPECT_EQ(ledger.rows(), QStringList("100 open"));
}

TEST_F(StoredPayments, EditWithChangedPaymentsIsKnown)
{
    Ledger ledger;
    QzTable &entry = ledger.tblKsiega;
    ledger.add(100);
    entry.post();
    entry.edit();
    module.SetAllDueDates(ledger.document(), QDate(2024, 3, 14));
    EXPECT_FALSE(entry.detailsChanged()) << "they are due on that day already";
    module.SetAllDueDates(ledger.document(), QDate(2024, 4, 1));
    EXPECT_TRUE(entry.detailsChanged());
    entry.post();

    int edits = 0;
    module.editDocument = [&] {
        ++edits;
        entry.edit();
    };
    module.tblPlatnosc.edit();
    EXPECT_EQ(edits, 1) << "the ledger decides how";
    EXPECT_FALSE(entry.detailsChanged());
    module.tblPlatnosc["Paid"] = 1000;
    module.tblPlatnosc.post();
    EXPECT_TRUE(entry.detailsChanged());
    EXPECT_EQ(database().value(R"(SELECT count(*) FROM firm."PLATNOSC")"), 1) << "no advance yet";
}

TEST_F(StoredPayments, VatInZlotyIsPaidInZloty)
{
    database().exec(R"(INSERT INTO bin."WALUTY"("@I","NAZWA_NUM") VALUES(1,0))");
    Ledger ledger;
    ledger.add(100);
    ledger.currency = 9;
    ledger.rate = {1.3950_zl, 100};
    QzTable &row = module.tblPlatnosc;
    row.edit();
    row["PaidWaluta"] = 23;
    row["Kurs"] = 4;
    EXPECT_EQ(row["Paid"].asCurrency(), 23) << "there is no rate in zł";
    row["@IWalutaToPay"] = 9;
    row["Kurs"] = 1.3950_zl;
    row["PaidWaluta"] = 1000;
    EXPECT_EQ(row["Paid"].asCurrency(), 13.95_zl);
}

TEST_F(StoredPayments, PaidAtAnotherRate)
{
    Ledger ledger;
    ledger.add(100);
    QzTable &row = module.tblPlatnosc;
    row.edit();
    row["@IWalutaToPay"] = 2;
    row["Kurs"] = 4.1_zl;
    row["PaidWaluta"] = 100;
    for (const auto &[rate, paid] : {std::pair{4.1001_zl, 410.01_zl}, {4.2_zl, 420_zl}}) {
        row["Kurs"] = rate;
        EXPECT_EQ(row["Paid"].asCurrency(), paid);
    }
    EXPECT_THROW(row["Kurs"] = 0, Error);
    row["Data"].clear();
    row["Kurs"].clear();
    row.post();
    EXPECT_EQ(row["Data"].asDate(), WorkingDate()) << "a payment has a day";
    EXPECT_EQ(row["Paid"].asCurrency(), 100) << "and the rate of its document, where none is typed";
}

TEST_F(StoredPayments, ImportedCompensationsFindEachOther)
{
    database().exec(R"(INSERT INTO firm."PLATNOSC" ("@I","@ImportI","@ImportIKomp")
                       VALUES (1,11,12),(2,12,11),(3,13,14),(4,14,NULL),(5,15,NULL))");
    const auto partners = [] { return database().select(R"(SELECT "@IKomp" FROM firm."PLATNOSC" ORDER BY "@I")"); };
    module.LinkImportedCompensations({11, 12});
    EXPECT_EQ(partners(), QList<QVariantList>({{2}, {1}, {{}}, {{}}, {{}}}));
    module.LinkImportedCompensations();
    EXPECT_EQ(partners(), QList<QVariantList>({{2}, {1}, {4}, {3}, {{}}}));
    database().exec(R"(INSERT INTO firm."PLATNOSC" ("@I","@ImportI","@ImportIKomp") VALUES (6,21,12))");
    module.LinkImportedCompensations(); // another import has the same numbers
    EXPECT_EQ(partners(), QList<QVariantList>({{2}, {1}, {4}, {3}, {{}}, {{}}}));
}

TEST_F(StoredPayments, ContractorsPayAsAgreedWithThem)
{
    const int transfer = module.TransferFormId(), cash = module.CashFormId();
    database().exec(R"(INSERT INTO firm."KONTRAH" ("@I","Skrot","Termin","@IForma")
                       VALUES (1,'A',30,?1),(2,'B',7,NULL),(3,'C',NULL,?1))",
                    {cash});
    const auto terms = [&](int contractor) {
        const PaymentTerms terms = module.paymentTermsOf(contractor);
        return std::pair(terms.days, terms.form);
    };
    EXPECT_EQ(terms(1), std::pair(30, cash));
    EXPECT_EQ(terms(2), std::pair(7, transfer));
    EXPECT_EQ(terms(3), std::pair(14, transfer));
    ProgIniWriteInteger(u"Ksiega", u"Przelew", 0);
    EXPECT_EQ(terms(2), std::pair(7, cash));
    EXPECT_EQ(terms(0), std::pair(0, cash));
}

TEST_F(StoredPayments, CashAndTransferKeepTheirNames)
{
    QzTable &forms = module.tblForma;
    forms.open();
    ASSERT_TRUE(forms.Locate("Forma", {"Przelew"}));
    EXPECT_THROW(forms.remove(), Error);
    forms.edit();
    EXPECT_THROW(forms["Forma"] = "Bank", Error);
    forms["Forma"] = "PRZELEW";
    forms.post();
    EXPECT_EQ(forms["@I"].asInteger(), module.TransferFormId());
}
