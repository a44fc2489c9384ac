// A partnership's year: two owners, lump sum on revenue, a cash desk, and a bank account whose statements are read.

#include "app/bookkeeping.h"
#include "cash/dtmkasa.h"
#include "cash/importcontractor.h"
#include "cash/statements/statementimport.h"
#include "firms/dtmowners.h"
#include "pit/annual.h"
#include "pit/dtmpit.h"
#include "pit/windows/pit28.h"
#include "pit/zusregister.h"
#include "print/books/books.h"
#include "print/forms/declarations.h"
#include "settlements/receivables.h"

namespace {

constexpr const char *ownAccount = "93116022020000000012345678";
const std::map<QString, const char *> accounts{{"JEŻ", "34102055581111112222333344"},
                                               {"ŻÓŁW", "96116022020000000077112233"},
                                               {"MÜLLER", "97114020170000400230001199"}};

QList<TypedDocument> documentsOf(int month)
{
    const QString m = QString::number(month);
    const auto position = [month](const char *column, int first, int more) {
        return QString(column) + ' ' + QString::number(first + more * month);
    };
    QList<TypedDocument> all{
        {"S", "FS/" + m + "/1", "JEŻ", 5, "", {position("H 23", 30000, 413), position("P 8", 8000, 117)}},
        {"S", "FS/" + m + "/2", "LIS", 12, "", {position("U85 23", 9000, 129)}},
        {"S", "RF/" + m, "", 28, "", {position("H 23", 1500, 1)}},
        {"Z", "ZT/" + m, "ŻÓŁW", 7, "", {position("Zh 23", 14000, 153)}},
        {"Z", "GAZ/" + m, "GAZOWNIA", 9, "", {position("Pz 23", 150, 1)}}};
    if (month == 3)
        all << TypedDocument{"D", "WDT/1", "MÜLLER", 11, "", {"H 0 1000"}};
    if (month == 5)
        all << TypedDocument{"S", "FS/5/K", "JEŻ", 19, "", {"H 23 -300"}};
    if (month == 7)
        all << TypedDocument{"S", "FS/7/3", "LIS", 16, "", {"U170 23 800"}};
    return all;
}

class PartnersYear : public Bookkeeping, private StatementUser {
protected:
    PartnersYear() : Bookkeeping({2014, 1, 2})
    {
        set(DM().FirmT,
            {{"Nazwa", "ŻBIK I RYŚ"},
             {"NazwaPelna", "Żbik i Ryś s.c."},
             {"NIP", "526-025-02-74"},
             {"RodzajPodatnika", 1},
             {"Ksiegowosc", int(Books::LumpSum)},
             {"Data rozp. działalności", QDate(2010, 1, 1)},
             {"@IUrzad", 1}});
        CloseAllWindows();
        addOwner("Żbik", "Jan", 60, 0);
        addOwner("Ryś", "Ewa", 40, 1);
        openAccount(ownAccount, "Multibank (MT940)");
        storeUncounted(
            R"(INSERT INTO bin."WALPOZ"("@I","@I_WALUTY","DATA","KURS") VALUES(100000,?1,'2014-03-10',4.231))", {euro});
        for (const char *name : {"JEŻ", "LIS", "ŻÓŁW", "GAZOWNIA", "MÜLLER"}) {
            QzTable &contractors = dataModule<TKDM>().KontrT;
            const bool abroad = name == QString("MÜLLER");
            contractors.append();
            set(contractors, {{"Skrot", name}, {"Termin", 14}, {"@IWaluta", abroad ? euro : 1}, {"UE", abroad}});
            if (accounts.contains(name))
                dataModule<TKDM>().replaceAccount(contractor(name), accounts.at(name));
        }
    }

    static void addOwner(const char *surname, const char *name, int share, int method)
    {
        QzTable &owner = DM().OwnerT, &taxed = dataModule<TdtmOwners>().tblPit28Type;
        owner.append();
        set(owner,
            {{"Nazwisko", surname},
             {"Imię", name},
             {"@IUrządSkarbowy", 1},
             {"EwidencjaSkladekZUS", true},
             {"DataStartZus", QDate(2014, 1, 1)}});
        owner.edit();
        taxed.append();
        set(taxed, {{"Od", QDate(2014, 1, 1)}, {"Ryczalt", method}, {"Udzial", method}});
        owner.post();
        QzTable &holder = dataModule<TdtmOwners>().tblUdzialowcy, &shares = dataModule<TdtmOwners>().tblUdzialy;
        holder.append();
        holder["@IOwner"] = owner["@I"].asInteger();
        if (shares.isEmpty())
            shares.append();
        set(shares, {{"Od", QDate(2010, 1, 1)}, {"Udzial", share}});
        holder.post();
    }

    // --- Money
    /// What is paid at the desk, the day it is sold or bought.
    void payAtDesk(QDate first)
    {
        newReport(false, first);
        auto &cash = dataModule<TdtmKasa>();
        for (const TypedDocument &document : documentsOf(first.month())) {
            if (accounts.contains(document.contractor))
                continue;
            cash.NewKind = document.kind == "S" ? CashItemKind::Receipt : CashItemKind::Payment;
            cash.tblKP.append();
            cash.tblKP["Data"] = first.addDays(document.day - 1).startOfDay();
            if (!document.contractor.isEmpty())
                cash.tblKP["@IKontrah"] = contractor(document.contractor);
            cash.pay(instalmentsOf({document.number}));
            cash.tblKP.post();
        }
    }

    struct Transfer {
        int day;
        Currency amount;
        QString contractor;
        QStringList documents;
    };
    QList<Transfer> transfersOf(int month) const
    {
        const auto gross = [](const QString &document) {
            return Currency::fromDouble(
                database()
                    .value(R"(SELECT sum(p."Brutto") FROM firm."KSIEGPOZ" p JOIN firm."KSIEGA" k ON k."@I"=p."@IKsiega"
                              WHERE k."Nr dowodu"=?1)",
                           {document})
                    .toDouble());
        };
        const QString m = QString::number(month), before = QString::number(month - 1);
        QList<Transfer> all;
        if (month > 1) {
            QStringList documents{"FS/" + before + "/1"};
            Currency rest = gross(documents[0]) - 20000;
            if (month == 6)
                documents << "FS/5/K", rest -= 369;
            all << Transfer{3, rest, "JEŻ", documents};
        }
        if (month == 4)
            all << Transfer{10, 4150, "MÜLLER", {"WDT/1"}};
        all << Transfer{17, -gross("ZT/" + m), "ŻÓŁW", {"ZT/" + m}} << Transfer{19, 20000, "JEŻ", {"FS/" + m + "/1"}}
            << Transfer{28, -12.5_zl, "", {}};
        return all;
    }
    void readStatement(QDate first)
    {
        const int report = newReport(true, first);
        const QList<Transfer> transfers = transfersOf(first.month());
        const QString end = first.addMonths(1).addDays(-1).toString("yyMMdd");
        QString text = ":20:" + end + "\r\n:25:PL" + ownAccount + "\r\n:28C:" + QString::number(first.month())
            + "\r\n:60F:C" + end + "PLN0,00\r\n";
        Currency balance;
        for (const Transfer &transfer : transfers) {
            balance += transfer.amount;
            const QString day = first.addDays(transfer.day - 1).toString("yyMMdd");
            text += ":61:" + day + day.mid(2) + (transfer.amount < 0 ? "DN" : "CN")
                + transfer.amount.abs().toString().replace('.', ',') + "NTRFNONREF//" + day + "\r\n:86:020<00Przelew<20"
                + (transfer.documents.isEmpty() ? QString("OPLATA") : transfer.documents.join(' '));
            if (!transfer.contractor.isEmpty())
                text += QString("<38") + accounts.at(transfer.contractor);
            text += "\r\n";
        }
        const QString file = home.filePath("wyciag.sta");
        replaceFile(file,
                    (text + ":62F:" + (balance < 0 ? 'D' : 'C') + end + "PLN"
                     + balance.abs().toString().replace('.', ',') + "\r\n-\r\n")
                        .toLatin1());
        const ImportedPayments counts = importStatement(file, "Multibank (MT940)", statementReport(report), *this);
        EXPECT_EQ(counts.read, transfers.size());

        auto &cash = dataModule<TdtmKasa>();
        cash.showStored();
        cash.tblKP.first();
        for (const Transfer &transfer : transfers) {
            if (!transfer.documents.isEmpty()) {
                cash.tblKP.edit();
                if (transfer.contractor == "MÜLLER")
                    cash.tblKP["@IWalutaR"] = euro, cash.tblKP["Kurs"] = 4.15_zl;
                cash.pay(instalmentsOf(transfer.documents));
                cash.tblKP.post();
            }
            cash.tblKP.next();
        }
    }
    std::string declareIncome()
    {
        QString amounts;
        inDialog<TfrmPIT28>([&](TfrmPIT28 &window) {
            amounts = declare(window, {"R_razem", "T_do_zaplaty"},
                              [&window] { payIncomeTax(*window.Table, IncomeTax::LumpSum, &window); });
        });
        TfrmPIT28().OpenForOwner();
        return amounts.toStdString();
    }

    bool agree(const StatementPlan &) override { return true; }
    Choice contractorOf(const StatementEntry &) override { return {}; }
    int unidentifiedContractor() override { return newImportContractor(); }
};

} // namespace

TEST_F(PartnersYear, KeepsAYearOnLumpSum)
{
    struct Expected {
        const char *vat; ///< sales, VAT on them, VAT deducted, to pay
        const char *first, *second; ///< of each owner: revenue of the year, to pay
    };
    constexpr Expected year[]{
        {"49160.00 10089.00 3290.00 6799.00", "29496.00 1308.00", "19664.00 872.00"},
        {"49820.00 10224.00 3325.00 6899.00", "59388.00 1061.00", "39592.00 619.00"},
        {"54711.00 10358.00 3361.00 6997.00", "92214.60 1156.00", "61476.40 683.00"},
        {"51140.00 10492.00 3396.00 7096.00", "122898.60 1097.00", "81932.40 643.00"},
        {"51500.00 10557.00 3432.00 7125.00", "153798.60 1109.00", "102532.40 651.00"},
        {"52460.00 10760.00 3467.00 7293.00", "185274.60 1133.00", "123516.40 667.00"},
        {"53920.00 11079.00 3502.00 7577.00", "217626.60 1231.00", "145084.40 732.00"},
        {"53780.00 11029.00 3538.00 7491.00", "249894.60 1168.00", "166596.40 691.00"},
        {"54440.00 11163.00 3573.00 7590.00", "282558.60 1186.00", "188372.40 702.00"},
        {"55100.00 11298.00 3609.00 7689.00", "315618.60 1204.00", "210412.40 715.00"},
        {"55760.00 11432.00 3644.00 7788.00", "349074.60 1222.00", "232716.40 727.00"},
        {"56420.00 11566.00 3680.00 7886.00", "382926.60 1241.00", "255284.40 738.00"},
    };
    for (int month = 1; month <= 12; ++month) {
        const QDate first(2014, month, 1);
        SCOPED_TRACE(month);
        workIn(first);
        for (const TypedDocument &document : documentsOf(month))
            store(document, first.addDays(document.day - 1));
        payAtDesk(first);
        readStatement(first);
        EXPECT_EQ(declareVat(), year[month - 1].vat);
        for (const auto &[owner, expected] :
             {std::pair{"Żbik", year[month - 1].first}, {"Ryś", year[month - 1].second}}) {
            ASSERT_TRUE(DM().OwnerT.Locate("Nazwisko", {owner}));
            payInsurance(first);
            EXPECT_EQ(declareIncome(), expected) << owner;
        }
    }
    for (const char *command : {"actKsiega", "actKasaBank"}) {
        TLForm &list = open(command);
        picture(list, "partners-" + QString(command));
        EXPECT_TRUE(list.close());
    }

    const auto balance = [](bool ofBank) {
        return Currency::fromDouble(
            database()
                .value(R"(SELECT "Stan" FROM firm."KASA" WHERE "Rodzaj"=?1 ORDER BY "Od" DESC)", {ofBank})
                .toDouble());
    };
    EXPECT_EQ(balance(false), 166126.26_zl) << "what was sold and bought at the desk";
    EXPECT_EQ(balance(true), 345119.28_zl);
    const auto transfers = [](int kind) {
        return Currency::fromDouble(
            database().value(R"(SELECT sum("Kwota") FROM firm."NPRZELEW" WHERE "Rodzaj"=?1)", {kind}).toDouble());
    };
    EXPECT_EQ(transfers(1), 88230 + 14116 + 8440) << "VAT, and the lump sum of both owners";
    EXPECT_EQ(transfers(2), 23697.36_zl) << "twelve months of 716.99 and 270.40 for both";
    Currency open;
    for (const OpenInstalment &row :
         OpenInstalments({.sides = ReceivablesOptions::Both, .day = QDate(2014, 12, 31)}).all())
        open += row.amount;
    EXPECT_EQ(open, 33152.20_zl) << "what JEŻ pays in January";
    EXPECT_EQ(sum("Do zaplaty", "KSIEGA"), open);

    expectOn(lastPage(makeBook(Book::Revenue, {{2014, 1, 1}, {2014, 12, 31}}, {})), {"638 211,00"});
    struct Return {
        const char *owner;
        QStringList amounts; ///< revenue, contributions, lump sum, health insurance, what is left
    };
    for (const auto &[owner, amounts] :
         {Return{"Żbik", {"382 926,60", "7 886,89", "16 677,22", "2 561,35", "14 116,00"}},
          {"Ryś", {"255 284,40", "7 886,89", "11 001,25", "2 561,35", "8 440,00"}}}) {
        ASSERT_TRUE(DM().OwnerT.Locate("Nazwisko", {owner}));
        Printout yearsReturn(PrintKind::Pit28);
        PrintDeclaration(yearsReturn, annualDeclaration(TaxYear(currentOwner(), TaxKind::Pit28, 2014).rows().last()));
        expectOn(allPages(yearsReturn), amounts);
    }

    const QDate next(2015, 1, 1);
    workIn(next);
    store({"S", "FS/1", "JEŻ", 5, "", {"H 23 1000"}}, next);
    EXPECT_EQ(declareVat(), "1000.00 230.00 0.00 230.00");
    for (const auto &[owner, expected] : {std::pair{"Żbik", "600.00 18.00"}, {"Ryś", "400.00 12.00"}}) {
        ASSERT_TRUE(DM().OwnerT.Locate("Nazwisko", {owner}));
        EXPECT_EQ(declareIncome(), expected) << owner;
    }
    EXPECT_FALSE(him.take().contains("\nE ")) << "something was refused";
    CloseAllWindows();
    EXPECT_TRUE(window->close());
}
