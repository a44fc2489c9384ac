// A sole trader's year, kept through the program's windows from the first stocktaking to the yearly return. The figures
// were reckoned apart from the program, from documents and law.

#include "app/bookkeeping.h"
#include "assets/windows/writeoffdialogs.h"
#include "cash/dtmkasa.h"
#include "firms/dtmowners.h"
#include "pit/annual.h"
#include "pit/dtmpit.h"
#include "pit/windows/pit5.h"
#include "pit/zusregister.h"
#include "print/books/books.h"
#include "print/forms/declarations.h"
#include "settlements/receivables.h"
#include <QRadioButton>

namespace {

QString number(int value)
{
    return QString::number(value);
}

// Each pair is a net amount and its VAT rate in per cent. The tax is reckoned and rounded pair by
// pair before it is added, so {2011, 8} and {500, 23} give 2011 + 160.88 + 500 + 115 = 2786.88.
QString gross(std::initializer_list<std::pair<int, int>> parts)
{
    Currency sum;
    for (const auto &[net, rate] : parts)
        sum += Currency(net) + Currency(net).share(rate, 100).rounded();
    return sum.toString();
}

/// What each month brings, and what only some do.
QList<TypedDocument> documentsOf(int month)
{
    const QString m = number(month);
    // The amounts grow with the month, so no two months bring the same ones and a document booked
    // in the wrong month shows in the figures. January has goods for 10137, food for 2011 and
    // stock for 4053.
    const int goods = 10000 + 137 * month, food = 2000 + 11 * month, takings = 3000 + month, stock = 4000 + 53 * month;
    QList<TypedDocument> all{
        {"S", "FS/" + m + "/1", "JEŻ", 5, gross({{goods, 23}}), {"7 23 " + number(goods)}},
        {"S", "FS/" + m + "/2", "LIS", 12, gross({{food, 8}, {500, 23}}), {"7 8 " + number(food), "- 23 500"}},
        {"Z", "ZT/" + m, "ŻÓŁW", 7, gross({{stock, 23}}), {"10 23 " + number(stock) + " -"}}};
    // Takings name no contractor, so pay() never finds them and they stay open until the year
    // ends.
    if (month % 3 == 0)
        all << TypedDocument{"S", "RF/" + m, "", 28, gross({{takings, 23}}), {"7 23 " + number(takings)}}
            << TypedDocument{"Z",
                             "TEL/" + m,
                             "TELEKOM",
                             20,
                             gross({{100 + month, 23}}),
                             {"13 23 " + number(100 + month) + " -"}}
            << TypedDocument{"L", "LP/" + m, "", 28, "2500", {"12 2500"}};
    // The VAT on fuel isn't deducted at all, from April on half of it is.
    all << TypedDocument{
        "Z", "PAL/" + m, "PALIWA",
        15,  "369",      month < 4 ? QStringList{"13 23 300 bp"} : QStringList{"13 23 150 so", "13 23 150 bl"}};
    // This has to run before the rare documents are added. enterAll() stores the marked ones
    // directly from February on, and the rare ones must still go through the window.
    for (TypedDocument &document : all)
        document.recurs = true;
    // A multimap, because February and March have two such documents each. A month without any,
    // such as October, gets an empty range below and adds nothing.
    const std::multimap<int, TypedDocument> rare{{1, {"R", "SPIS/1", "", 1, "5000", {"- 5000"}}},
                                                 {2, {"D", "WDT/1", "MÜLLER", 10, "1000", {"7 0 1000 -"}}},
                                                 {2, {"Z", "KOMP", "ŻÓŁW", 11, "5904", {"ST 23 4800 -"}}},
                                                 {3, {"N", "WNT/1", "MÜLLER", 11, "500", {"10 23 500 - - -"}}},
                                                 {3, {"Z", "ZD/1", "DŁUG", 3, "1230", {"10 23 1000 -"}}},
                                                 {4, {"I", "USL/1", "IRIS", 14, "100", {"13 23 100 - -"}}},
                                                 {5, {"E", "EXP/1", "YORK", 13, "800", {"7 0 800"}}},
                                                 {6, {"S", "ZAL/1", "JEŻ", 16, "246", {"S 23 200"}, "Zaliczka"}},
                                                 {7, {"S", "FS/7/3", "JEŻ", 16, "984", {"7 23 800", "advance 200"}}},
                                                 {8, {"S", "FS/8/K", "JEŻ", 18, "-369", {"7 23 -300"}}},
                                                 {9, {"Z", "ZT/9/K", "ŻÓŁW", 18, "-246", {"10 23 -200 -"}}},
                                                 {12, {"R", "SPIS/2", "", 31, "8000", {"- 8000"}}}};
    const auto [first, last] = rare.equal_range(month);
    for (auto one = first; one != last; ++one)
        all << one->second;
    return all;
}

class SoleTrader : public Bookkeeping {
protected:
    SoleTrader() : Bookkeeping({2014, 1, 2})
    {
        set(DM().FirmT,
            {{"Nazwa", "ŻAK"},
             {"NazwaPelna", "Anna Żak, Handel i usługi"},
             {"NIP", "526-025-02-74"},
             {"Data rozp. działalności", QDate(2010, 1, 1)},
             {"@IUrzad", 1}});
        CloseAllWindows();
        QzTable &owner = DM().OwnerT, &taxed = dataModule<TdtmOwners>().tblPitType;
        owner.append();
        set(owner,
            {{"Nazwisko", "Żak"},
             {"Imię", "Anna"},
             {"NIP", "526-025-02-74"},
             {"@IUrządSkarbowy", 1},
             {"EwidencjaSkladekZUS", true},
             {"DataStartZus", QDate(2014, 1, 1)}});
        owner.edit();
        taxed.append();
        set(taxed, {{"Od", QDate(2014, 1, 1)}, {"Pit5L", true}});
        owner.post();
        // The shareholder's row refers to the owner by "@I", so the owner has to be there first.
        QzTable &holder = dataModule<TdtmOwners>().tblUdzialowcy;
        holder.append();
        set(holder, {{"@IOwner", owner["@I"].asInteger()}});

        openAccount("45 1111 2222 0000 0000 1234 5678");
        // The documents in euro fall in February, March and April. WDT/1 is worth 1000 × 4.12 =
        // 4120 on 10 February and 4220 when it is paid on the 20th at 4.22; the 100 between them
        // is in February's revenue: 29664 − 12648 − 16916.
        for (int month = 1; month <= 4; ++month) // 10 grosz more when they are paid than when they are issued
            for (const int day : {1, 18})
                storeUncounted(R"(INSERT INTO bin."WALPOZ"("@I","@I_WALUTY","DATA","KURS") VALUES(?1,?2,?3,?4))",
                               {100'000 + month * 100 + day, euro, QDate(2014, month, day),
                                4.1 + month * 0.01 + (day > 1 ? 0.1 : 0)});
        for (const char *name : {"JEŻ", "LIS", "ŻÓŁW", "PALIWA", "TELEKOM", "DŁUG", "YORK", "MÜLLER", "IRIS"}) {
            // YORK is an export customer but counts as neither abroad nor UE here, so its invoice
            // is settled in currency 1, which is the default of pay().
            QzTable &contractors = dataModule<TKDM>().KontrT;
            const bool abroad = QStringList{"MÜLLER", "IRIS"}.contains(name);
            contractors.append();
            set(contractors, {{"Skrot", name}, {"Termin", 14}, {"@IWaluta", abroad ? euro : 1}, {"UE", abroad}});
        }
    }
    // The month must be given as its first day, since the date of a document is reckoned by adding
    // its day less one. In January everything is typed into the window; later only what doesn't
    // recur is typed, and the rest is stored without it.
    void enterAll(QDate month, const QList<TypedDocument> &documents)
    {
        auto &books = dynamic_cast<TfrmKsiega &>(open("actKsiega"));
        for (const TypedDocument &document : documents)
            if (const QDate date = month.addDays(document.day - 1); document.recurs && month.month() > 1)
                store(document, date);
            else
                enter(books, document, date.toString("dd-MM-yyyy"));
        picture(books, "year-ledger-" + month.toString("yyyyMM"));
        EXPECT_TRUE(books.close());
    }

    // --- Money
    /// All that a contractor's documents of a month ask for.
    void pay(const char *name, int month, QDate day, bool received, int currency = 1)
    {
        QList<int> payments;
        for (const QVariantList &row : database().select(
                 R"(SELECT p."@I" FROM firm."PLATNOSC" p JOIN firm."KSIEGA" k ON k."@I"=p."@IDoc"
                    JOIN firm."KONTRAH" c ON c."@I"=k."@IKontrah"
                    WHERE c."Skrot"=?1 AND k."@Miesiac"=?2 AND p."@IWalutaToPay"=?3 ORDER BY p."@I")",
                 {name, month, currency}))
            payments << row[0].toInt();
        // Nothing to settle means no cash document. payAll() relies on it: in January it asks for
        // LIS's month 0, and in most months MÜLLER, IRIS and YORK have nothing.
        if (payments.isEmpty())
            return;
        auto &cash = dataModule<TdtmKasa>();
        // The kind is chosen before the row is appended, and the date, contractor and currency are
        // filled in before the payments are handed over.
        cash.NewKind = received ? CashItemKind::Receipt : CashItemKind::Payment;
        cash.tblKP.append();
        cash.tblKP["Data"] = day.startOfDay();
        cash.tblKP["@IKontrah"] = contractor(name);
        if (currency != 1)
            cash.tblKP["@IWalutaR"] = currency;
        cash.pay(payments);
        cash.tblKP.post();
    }
    void payAll(QDate first)
    {
        const int month = first.month();
        newReport(true, first);
        // The 20th comes after the second rate of the month, that of the 18th, so each payment in
        // euro is reckoned at a rate other than its document's.
        const QDate late = first.addDays(19);
        // LIS pays a month late, so its December invoice is still open at the end of the year.
        pay("LIS", month - 1, late, true);
        for (const char *customer : {"JEŻ", "YORK"})
            pay(customer, month, late, true);
        for (const char *supplier : {"ŻÓŁW", "PALIWA", "TELEKOM"})
            pay(supplier, month, late, false);
        // MÜLLER is a customer in February, when WDT/1 is sold to it, and a supplier in March,
        // when WNT/1 is bought; the direction of the money follows from that.
        pay("MÜLLER", month, late, month == 2, euro);
        pay("IRIS", month, late, false, euro);
        // The invoice of 1230 from March waits until November. Meanwhile its 1000 leaves the costs
        // in April and its 230 of VAT leaves the deduction in August; both come back in November.
        if (month == 11)
            pay("DŁUG", 3, late, false);
    }

    // --- What the program makes
    static void makeInternalDocuments(int month)
    {
        // The computer is entered in February and written off from March: 4800 × 30% / 12 = 120 a
        // month.
        if (month == 2) {
            QzTable &assets = dataModule<TSrDM>().tblST;
            assets.append();
            set(assets,
                {{"Nazwa", "Komputer"},
                 {"@I_KST", database().value(R"(SELECT "@I" FROM bin."RKST" WHERE "KST" LIKE '491%')").toInt()},
                 {"Wartosc poczatkowa", 4800}});
        } else if (month > 2) {
            // The answer is prepared before the call that brings up the dialog.
            inDialog<QDialog>([](QDialog &) { press(Qt::Key_Return); });
            writeOffAllAssets({2014, month}, nullptr);
        }
        // Exchange differences arise only in the months when euro is paid. The debt command has
        // work twice: April's costs are 4212 + 334.50 + 414 + 10 + 120 − 1000 = 4090.50, which is
        // 23353.50 − 19263, and November's get the 1000 back.
        for (const auto &[command, months] :
             {std::pair{"actRozniceKurs", QList{2, 3, 4}}, {"actPitDebtDW", QList{4, 11}}}) {
            if (!months.contains(month))
                continue;
            inDialog([](QWidget &) { press(Qt::Key_PageDown); });
            WindowRegistry::instance().open(command);
        }
        TLForm &documents = open("actDW");
        // With no internal documents there is nothing to book, and no dialog handler is set up for
        // a window that wouldn't come.
        if (!documents.Table->isEmpty()) {
            inDialog([](QWidget &dialog) {
                if (QRadioButton *all = dialog.findChildren<QRadioButton *>().last(); all->isEnabled())
                    all->click();
                press(Qt::Key_PageDown);
            });
            documents.findChild<QAction *>("Księguj")->trigger();
        }
        EXPECT_TRUE(documents.close());
    }
    // The amounts are read inside the dialog by the handler, so it is set up before the window
    // opens and its result is used only after OpenForOwner() returns. The order of the field names
    // is the order in Expected::income.
    static std::string declareIncome()
    {
        QString amounts;
        inDialog<TfrmPIT5>([&](TfrmPIT5 &window) {
            amounts = declare(window, {"D_przychod", "D_koszty", "P_podstawa", "T_do_zaplaty"});
        });
        TfrmPIT5(TaxKind::Pit5L).OpenForOwner();
        return amounts.toStdString();
    }
};

} // namespace

TEST_F(SoleTrader, KeepsAYearThatLosesNothing)
{
    struct Expected {
        const char *vat; ///< sales, VAT on them, VAT deducted, to pay
        const char *income; ///< revenue and costs of the year, base, advance
    };
    // VAT is given month by month, while revenue, costs and base grow through the year. In January
    // 2608 − 932 = 1676 is due, and 12648 − 4422 = 8226 at 19% gives 1562.94, so 1563. The costs
    // are stock of 4053 and fuel of 369 with all its VAT. June's advance of 200 is in its sales
    // but enters revenue only with July's final invoice.
    constexpr Expected year[]{
        {"12648.00 2608.00 932.00 1676.00", "12648.00 4422.00 8226.00 1563.00"},
        {"16916.00 2640.00 2048.00 592.00", "29664.00 8897.00 20050.00 2014.00"},
        {"18012.00 3838.00 1685.00 2153.00", "45611.00 19263.00 24914.00 691.00"},
        {"13506.00 2800.00 1098.00 1702.00", "58703.00 23353.50 33199.00 1341.00"},
        {"14040.00 2737.00 1015.00 1722.00", "72743.00 28073.00 41802.00 1402.00"},
        {"16594.00 3506.00 1052.00 2454.00", "89137.00 35451.50 50101.00 1344.00"},
        {"14336.00 2986.00 1040.00 1946.00", "103673.00 40277.00 59094.00 1476.00"},
        {"13384.00 2765.00 822.00 1943.00", "117057.00 45155.50 66883.00 1247.00"},
        {"16841.00 3559.00 1043.00 2516.00", "133898.00 52496.00 75666.00 1436.00"},
        {"13980.00 2899.00 1076.00 1823.00", "147878.00 57480.50 83945.00 1340.00"},
        {"14128.00 2932.00 1319.00 1613.00", "162006.00 63518.00 91318.00 1168.00"},
        {"17288.00 3657.00 1127.00 2530.00", "179294.00 68220.50 103187.00 2022.00"},
    };
    Currency vatPaid;
    for (int month = 1; month <= 12; ++month) {
        const QDate first(2014, month, 1);
        SCOPED_TRACE(month);
        // The steps build on each other: payments need the documents, exchange differences need
        // the payments, and the declarations need the internal documents to be booked already.
        workIn(first);
        // Without the assertion a fatal failure inside the helper would end only the helper, and
        // the year would go on with documents missing.
        ASSERT_NO_FATAL_FAILURE(enterAll(first, documentsOf(month)));
        payAll(first);
        payInsurance(first);
        makeInternalDocuments(month);
        EXPECT_EQ(declareVat(), year[month - 1].vat);
        EXPECT_EQ(declareIncome(), year[month - 1].income);
        // Sections are counted from zero, so 3 is the fourth number, the VAT to pay.
        vatPaid += Currency::fromDouble(QString(year[month - 1].vat).section(' ', 3).toDouble());
    }
    EXPECT_EQ(sum("Kwota", "NPRZELEW"), vatPaid) << "the transfers";
    Currency open;
    for (const OpenInstalment &row :
         OpenInstalments({.sides = ReceivablesOptions::Both, .day = QDate(2014, 12, 31)}).all())
        open += row.amount;
    // The takings of March, June, September and December are 12030 net, 14796.90 with VAT; LIS
    // owes 2302.56 + 615 = 2917.56. Together that is 17714.46, and the ledger's own column must
    // agree.
    EXPECT_EQ(open, 17714.46_zl) << "takings, and what LIS bought in December";
    EXPECT_EQ(sum("Do zaplaty", "KSIEGA"), open);

    const QDate december(2014, 12, 1), newYearsEve(2014, 12, 31);
    // 54999 is the year's goods: 52134 of monthly stock, 1000 from DŁUG, 2065 from MÜLLER, less
    // the correction of 200.
    expectOn(lastPage(makeBook(Book::Ledger, {{2014, 1, 1}, newYearsEve}, {})), {"179 294,00", "54 999,00"});
    // The 23% sales of December are 11644 + 500 + 3012 = 15156, and their VAT with that on food of
    // 2132 makes 3656.44. The register keeps the grosz, while the declaration shows 3657.
    expectOn(lastPage(makeBook(Book::SalesVat, {december, newYearsEve}, {})), {"15 156,00", "2 132,00", "3 656,44"});
    // Only the deductible half of the fuel counts here: 4636 + 112 + 150 = 4898.
    expectOn(lastPage(makeBook(Book::PurchaseVat, {december, newYearsEve}, {})), {"4 898,00", "1 126,54"});
    Printout yearsReturn(PrintKind::Pit36L);
    PrintDeclaration(yearsReturn, annualDeclaration(TaxYear(currentOwner(), TaxKind::Pit5L, 2014).rows().last()));
    // The costs already have the 3000 taken off by which the stock grew, from 5000 to 8000. Income
    // is 179294 − 68220.50 = 111073.50, and 7886.89 is deducted from it on the way to the base.
    expectOn(lastPage(yearsReturn, 3), {"179 294,00", "68 220,50", "111 073,50", "7 886,89"});
    // The base of 103186.61 is rounded to 103187 before the 19%, which gives 19605.53; less
    // 2561.35 that leaves 17044.18, rounded to 17044. The twelve monthly advances add up to the
    // same 17044.
    expectOn(lastPage(yearsReturn, 2), {"103 186,61", "19 605,53", "2 561,35", "17 044,18", "17 044,00"});

    const QDate next(2015, 1, 1);
    workIn(next);
    enterAll(next, {{"S", "FS/1", "JEŻ", 5, "1230", {"7 23 1000"}}});
    // The new year starts from nothing: one sale of 1000 is the whole revenue and base, and 19% of
    // it is 190.
    EXPECT_EQ(declareVat(), "1000.00 230.00 0.00 230.00");
    EXPECT_EQ(declareIncome(), "1000.00 0.00 1000.00 190.00");
    EXPECT_FALSE(him.take().contains("\nE ")) << "something was refused";
    CloseAllWindows();
    EXPECT_TRUE(window->close());
}
