// A sole trader's year, kept through the program's windows from the first stocktaking to the yearly return. The figures
// were reckoned apart from the program, from documents and law.

#include "app/openwindows.h"
#include "app/program.h"
#include "assets/windows/writeoffdialogs.h"
#include "base/clock.h"
#include "base/codepages.h"
#include "base/files.h"
#include "cash/dtmkasa.h"
#include "contractors/kdm.h"
#include "core/fieldhelpers.h"
#include "data/currencylist.h"
#include "data/dm.h"
#include "firms/dtmowners.h"
#include "ledger/dtmksiega.h"
#include "ledger/windows/ksiega.h"
#include "pit/annual.h"
#include "pit/dtmpit.h"
#include "pit/windows/pit5.h"
#include "pit/zusregister.h"
#include "print/books/books.h"
#include "print/forms/declarations.h"
#include "settlements/receivables.h"
#include "support/uncounted.h"
#include "transfers/windows/polprzel.h"
#include "ui/dialogs/paneldialog.h"
#include "ui/grid/datagrid.h"
#include "vat/windows/vat7.h"
#include <QCheckBox>
#include <QMenu>
#include <QPushButton>
#include <QRadioButton>
#include <QRegularExpression>
#include <QTabWidget>

namespace {

/// A document as it is typed: "7 23 1000" is a position in column 7 with 23 % of 1000, "-" leaves a field as it is.
struct Typed {
    QString kind, number, contractor;
    int day;
    QString total;
    QStringList positions;
    const char *mark = nullptr;
    bool recurs = false; ///< from month to month
};

QString number(int value)
{
    return QString::number(value);
}

QString gross(std::initializer_list<std::pair<int, int>> parts)
{
    Currency sum;
    for (const auto &[net, rate] : parts)
        sum += Currency(net) + Currency(net).share(rate, 100).rounded();
    return sum.toString();
}

/// What each month brings, and what only some do.
QList<Typed> documentsOf(int month)
{
    const QString m = number(month);
    const int goods = 10000 + 137 * month, food = 2000 + 11 * month, takings = 3000 + month, stock = 4000 + 53 * month;
    QList<Typed> all{
        {"S", "FS/" + m + "/1", "JEŻ", 5, gross({{goods, 23}}), {"7 23 " + number(goods)}},
        {"S", "FS/" + m + "/2", "LIS", 12, gross({{food, 8}, {500, 23}}), {"7 8 " + number(food), "- 23 500"}},
        {"Z", "ZT/" + m, "ŻÓŁW", 7, gross({{stock, 23}}), {"10 23 " + number(stock) + " -"}}};
    if (month % 3 == 0)
        all << Typed{"S", "RF/" + m, "", 28, gross({{takings, 23}}), {"7 23 " + number(takings)}}
            << Typed{"Z",
                     "TEL/" + m,
                     "TELEKOM",
                     20,
                     gross({{100 + month, 23}}),
                     {"13 23 " + number(100 + month) + " -"}}
            << Typed{"L", "LP/" + m, "", 28, "2500", {"12 2500"}};
    // The VAT on fuel isn't deducted at all, from April on half of it is.
    all << Typed{"Z",      "PAL/" + m,
                 "PALIWA", 15,
                 "369",    month < 4 ? QStringList{"13 23 300 bp"} : QStringList{"13 23 150 so", "13 23 150 bl"}};
    for (Typed &document : all)
        document.recurs = true;
    const std::multimap<int, Typed> rare{{1, {"R", "SPIS/1", "", 1, "5000", {"17 5000"}}},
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
                                         {12, {"R", "SPIS/2", "", 31, "8000", {"17 8000"}}}};
    const auto [first, last] = rare.equal_range(month);
    for (auto one = first; one != last; ++one)
        all << one->second;
    return all;
}

/// Agrees to everything but internal invoices.
struct Bookkeeper : ScriptedMessages {
    Answer confirm(const QString &text, Buttons set, Answer first) override
    {
        answer(text == "Wystawić fakturę wewnętrzną?" ? Answer::No : Answer::Yes);
        return ScriptedMessages::confirm(text, set, first);
    }
    CondReply conditional(const QString &text, CondKind kind) override
    {
        if (kind != CondKind::Warning)
            answer(Answer::Yes);
        return ScriptedMessages::conditional(text, kind);
    }
};

/// The text of a printout's last page, without its markup.
QString lastPage(const Printout &printout, int fromEnd = 1)
{
    const auto &pages = printout.documents().back().pages;
    QString text = decodeWin1250(readFile(pages[pages.size() - size_t(fromEnd)].written()));
    return text.replace(QRegularExpression("<[^>]*>"), " ").replace(QRegularExpression("(&nbsp;|\\s)+"), " ");
}

class SoleTrader : public Program {
protected:
    SoleTrader()
    {
        Clock::set(QDateTime(QDate(2014, 1, 2), QTime(9, 0)));
        start();
        database().setDurable(false);
        storeUncounted(R"(UPDATE bin."URZSKARB" SET "VAT"='35777788882223000000111122' WHERE "@I"=1)");
        DM().UrzSkarbT.refresh();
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
        QzTable &holder = dataModule<TdtmOwners>().tblUdzialowcy;
        holder.append();
        set(holder, {{"@IOwner", owner["@I"].asInteger()}});

        storeUncounted(
            R"(INSERT INTO bin."BANKACC"("@I","@IFirma","Nazwa","Konto","Domyślny","@IWaluta","Uklad","Pierwszy","Wroku",
                                         "Wmiesiacu")
               VALUES(9,1,'BANK','45 1111 2222 0000 0000 1234 5678',1,1,'#/RR',1,2014,1))");
        euro =
            database().value(R"(SELECT "@I" FROM bin."WALUTY" WHERE "NAZWA_NUM"=?1)", {CurrencyPlace("EUR")}).toInt();
        for (int month = 1; month <= 4; ++month) // 10 grosz more when they are paid than when they are issued
            for (const int day : {1, 18})
                storeUncounted(R"(INSERT INTO bin."WALPOZ"("@I","@I_WALUTY","DATA","KURS") VALUES(?1,?2,?3,?4))",
                               {100'000 + month * 100 + day, euro, QDate(2014, month, day),
                                4.1 + month * 0.01 + (day > 1 ? 0.1 : 0)});
        for (const char *name : {"JEŻ", "LIS", "ŻÓŁW", "PALIWA", "TELEKOM", "DŁUG", "YORK", "MÜLLER", "IRIS"}) {
            QzTable &contractors = dataModule<TKDM>().KontrT;
            const bool abroad = QStringList{"MÜLLER", "IRIS"}.contains(name);
            contractors.append();
            set(contractors, {{"Skrot", name}, {"Termin", 14}, {"@IWaluta", abroad ? euro : 1}, {"UE", abroad}});
        }
    }
    ~SoleTrader() override { Clock::set({}); }

    static void set(QzTable &table, std::initializer_list<std::pair<const char *, QVariant>> values)
    {
        if (!table.isEditing())
            table.edit();
        for (const auto &[field, value] : values)
            table[field].setValue(value);
        table.post();
    }
    /// A month is kept at the beginning of the next one, with all before it closed.
    static void workIn(QDate month)
    {
        Clock::set(QDateTime(month.addMonths(1).addDays(7), QTime(9, 0)));
        WorkDates dates = session().dates();
        dates.date = dates.periodEnd = month.addMonths(1).addDays(-1);
        dates.periodBegin = month;
        dates.periodKind = month.month();
        dates.year = month.year();
        dates.useSystemDate = false;
        dates.generalClose = month.addDays(-1);
        session().setDates(dates);
    }

    // --- Documents
    static int contractor(const QString &name)
    {
        return database().value(R"(SELECT "@I" FROM firm."KONTRAH" WHERE "Skrot"=?1)", {name}).toInt();
    }
    /// The ledger has the keyboard: without a display a list or menu that closes leaves it to no window.
    static void stayIn(TfrmKsiega &books)
    {
        if (!QApplication::focusWidget() && !QApplication::activePopupWidget())
            showAndActivate(books);
    }
    static void fill(TfrmKsiega &books, const QStringList &texts)
    {
        for (const QString &text : texts) {
            stayIn(books);
            type(text == "-" ? "" : text);
            stayIn(books);
            press(Qt::Key_Return);
        }
        stayIn(books);
    }
    static void enter(TfrmKsiega &books, const Typed &document, const QString &date)
    {
        const auto goTo = [&books](const char *field) {
            stayIn(books);
            books.Pozycja->findChild<QWidget *>(field)->setFocus(Qt::TabFocusReason);
        };
        showAndActivate(books);
        books.LGrid->setFocus();
        inDialog<QMenu>([&](QMenu &menu) { QTest::keyClicks(&menu, document.kind); });
        press(Qt::Key_Insert);
        showAndActivate(books);
        ASSERT_TRUE(books.Table->isEditing()) << document.number;
        fill(books, {document.number, document.contractor, "", ""});
        goTo("Data wpisu");
        fill(books, {date});
        if (document.mark)
            books.Pozycja->findChild<QAbstractButton *>(document.mark)->click();
        goTo("Kwota brutto");
        fill(books, {document.total});
        for (const QString &position : document.positions) {
            if (!position.startsWith("advance")) {
                fill(books, position.split(' '));
                continue;
            }
            auto *positions = books.Pozycja->findChild<QTabWidget *>()->widget(0)->findChild<DataGrid *>();
            positions->setFocus();
            press(Qt::Key_Insert);
            fill(books, {"7", "np"});
            dataModule<TdtmKsiega>().tblKsgPoz["R"] = 1; // was paid with the advance
            fill(books, {position.section(' ', 1)});
        }
        while (qobject_cast<QCheckBox *>(focused())) {
            press(Qt::Key_Return);
            stayIn(books);
        }
        EXPECT_TRUE(books.OKBtn->hasFocus()) << document.number << " isn't booked whole";
        press(Qt::Key_PageDown, Qt::AltModifier);
        ASSERT_FALSE(books.Table->isEditing()) << document.number;
    }
    /// The same document without the window, which takes longer than all the rest.
    static void store(const Typed &document, QDate date)
    {
        auto &ledger = dataModule<TdtmKsiega>();
        QzTable &entries = ledger.tblKsiega, &positions = ledger.tblKsgPoz;
        const std::map<QString, EntryKind> kinds{
            {"S", EntryKind::Sale}, {"Z", EntryKind::Purchase}, {"L", EntryKind::Payroll}};
        const std::map<QString, Purpose> purposes{{"-", Purpose::So}, {"bp", Purpose::Bp}, {"bl", Purpose::Bl}};
        entries.append();
        entries["Rodzaj"] = int(kinds.at(document.kind));
        entries["Data wpisu"] = date;
        entries["Nr dowodu"] = document.number;
        if (!document.contractor.isEmpty())
            entries["@IKontrah"] = contractor(document.contractor);
        for (const QString &position : document.positions) {
            const QStringList parts = position.split(' ');
            positions.append();
            positions["Kolumna"] = parts[0] == "-" ? 7 : parts[0].toInt();
            if (parts.size() > 2)
                positions["Vat%"] = int(parts[1] == "8" ? VatRate::R8 : VatRate::R23);
            if (parts.size() > 3 && purposes.contains(parts[3]))
                positions["Cel"] = int(purposes.at(parts[3]));
            positions["Netto"] = parts[parts.size() > 2 ? 2 : 1].toInt();
            positions.post();
        }
        entries.post();
    }
    void enterAll(QDate month, const QList<Typed> &documents)
    {
        auto &books = dynamic_cast<TfrmKsiega &>(open("actKsiega"));
        for (const Typed &document : documents)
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
        if (payments.isEmpty())
            return;
        auto &cash = dataModule<TdtmKasa>();
        cash.NewKind = received ? CashItemKind::Receipt : CashItemKind::Payment;
        cash.tblKP.append();
        cash.tblKP["Data"] = day.startOfDay();
        cash.tblKP["@IKontrah"] = contractor(name);
        if (currency != 1)
            cash.tblKP["@IWalutaR"] = currency;
        cash.PayInstalments(payments);
        cash.tblKP.post();
    }
    void payAll(QDate first)
    {
        const int month = first.month();
        auto &cash = dataModule<TdtmKasa>();
        cash.open();
        cash.NewIsOfBank = true;
        cash.tblKasa.append();
        set(cash.tblKasa,
            {{"@IBankAcc", 9},
             {"Od", first.startOfDay()},
             {"Do", QDateTime(first.addMonths(1).addDays(-1), QTime(23, 59))}});
        const QDate late = first.addDays(19);
        pay("LIS", month - 1, late, true);
        for (const char *customer : {"JEŻ", "YORK"})
            pay(customer, month, late, true);
        for (const char *supplier : {"ŻÓŁW", "PALIWA", "TELEKOM"})
            pay(supplier, month, late, false);
        pay("MÜLLER", month, late, month == 2, euro);
        pay("IRIS", month, late, false, euro);
        if (month == 11)
            pay("DŁUG", 3, late, false);
    }
    static void payInsurance(QDate month)
    {
        if (month.month() == 1) {
            ComputeZusContributions(CurrentRow(DM().OwnerT), month, month.addMonths(11), false);
            return;
        }
        QzTable &insurance = dataModule<TdtmPIT>().tblZUS;
        for (const int type : {SocialInsurance, HealthInsurance}) {
            insurance.append();
            set(insurance, {{"Typ", type}, {"Rok", 2014}, {"MC", month.month() - 1}, {"Data", month.addDays(9)}});
        }
    }

    // --- What the program makes
    static void makeInternalDocuments(int month)
    {
        if (month == 2) {
            QzTable &assets = dataModule<TSrDM>().tblST;
            assets.append();
            set(assets,
                {{"Nazwa", "Komputer"},
                 {"@I_KST", database().value(R"(SELECT "@I" FROM bin."RKST" WHERE "KST" LIKE '491%')").toInt()},
                 {"Wartosc poczatkowa", 4800}});
        } else if (month > 2) {
            inDialog<QDialog>([](QDialog &) { press(Qt::Key_Return); });
            WriteOffAllAssets({2014, month}, nullptr);
        }
        for (const auto &[command, months] :
             {std::pair{"actRozniceKurs", QList{2, 3, 4}}, {"actPitDebtDW", QList{4, 11}}}) {
            if (!months.contains(month))
                continue;
            inDialog([](QWidget &) { press(Qt::Key_PageDown); });
            WindowRegistry::instance().open(command);
        }
        TLForm &documents = open("actDW");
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
    /// The amounts of the month's row, whose tax is paid and which is closed then.
    template <class Window> static QString declare(Window &window, const QStringList &columns)
    {
        QStringList amounts;
        for (const QString &column : columns)
            amounts << (*window.Table)[column].asCurrency().toString();
        picture(window, "year-" + window.objectName() + (*window.Table)["Okres"].asString().replace(' ', '-'));
        if constexpr (std::is_same_v<Window, TfrmVAT7>) {
            inDialog<PanelDialog>([](PanelDialog &dialog) { dialog.okButton->click(); });
            PayVat(*window.Table, VatForm::Vat7, &window);
        }
        window.ToggleClosed();
        window.close();
        return amounts.join(' ');
    }
    static std::string declareVat()
    {
        QString amounts;
        inDialog<TfrmVAT7>([&](TfrmVAT7 &window) {
            amounts = declare(window, {"S_razem", "Vs_razem", "Vz_razem", "V_do_zaplaty"});
        });
        WindowRegistry::instance().open("actVat7");
        return amounts.toStdString();
    }
    static std::string declareIncome()
    {
        QString amounts;
        inDialog<TfrmPIT5>([&](TfrmPIT5 &window) {
            amounts = declare(window, {"D_przychod", "D_koszty", "P_podstawa", "T_do_zaplaty"});
        });
        TfrmPIT5(TaxKind::Pit5L).OpenForOwner();
        return amounts.toStdString();
    }
    static Currency sum(const char *column, const char *table)
    {
        return Currency::fromDouble(
            database().value(QString(R"(SELECT sum("%1") FROM firm."%2")").arg(column, table)).toDouble());
    }

    Bookkeeper him;
    int euro = 0;
};

} // namespace

TEST_F(SoleTrader, KeepsAYearThatLosesNothing)
{
    struct Expected {
        const char *vat; ///< sales, VAT on them, VAT deducted, to pay
        const char *income; ///< revenue and costs of the year, base, advance
    };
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
        workIn(first);
        ASSERT_NO_FATAL_FAILURE(enterAll(first, documentsOf(month)));
        payAll(first);
        payInsurance(first);
        makeInternalDocuments(month);
        EXPECT_EQ(declareVat(), year[month - 1].vat);
        EXPECT_EQ(declareIncome(), year[month - 1].income);
        vatPaid += Currency::fromDouble(QString(year[month - 1].vat).section(' ', 3).toDouble());
    }
    EXPECT_EQ(sum("Kwota", "NPRZELEW"), vatPaid) << "the transfers";
    Currency open;
    for (const OpenInstalment &row : openInstalments(
             {.sides = ReceivablesOptions::Both, .which = ReceivablesOptions::All, .day = QDate(2014, 12, 31)}))
        open += row.amount;
    EXPECT_EQ(open, 17714.46_zl) << "takings, and what LIS bought in December";
    EXPECT_EQ(sum("Do zaplaty", "KSIEGA"), open);

    const auto prints = [](const QString &page, std::initializer_list<const char *> amounts) {
        for (const char *amount : amounts)
            EXPECT_TRUE(page.contains(amount)) << amount << " isn't on " << page.right(700);
    };
    const QDate december(2014, 12, 1), newYearsEve(2014, 12, 31);
    prints(lastPage(makeBook(Book::Ledger, {{2014, 1, 1}, newYearsEve}, {})), {"179 294,00", "13 000,00"});
    prints(lastPage(makeBook(Book::SalesVat, {december, newYearsEve}, {})), {"15 156,00", "2 132,00", "3 656,44"});
    prints(lastPage(makeBook(Book::PurchaseVat, {december, newYearsEve}, {})), {"4 898,00", "1 126,54"});
    Printout yearsReturn(PrintKind::Pit36L);
    PrintDeclaration(yearsReturn, annualDeclaration(TaxYear(CurrentOwner(), TaxKind::Pit5L, 2014).rows().last()));
    prints(lastPage(yearsReturn, 3), {"179 294,00", "68 220,50", "111 073,50", "7 886,89"});
    prints(lastPage(yearsReturn, 2), {"103 186,61", "19 605,53", "2 561,35", "17 044,18", "17 044,00"});

    const QDate next(2015, 1, 1);
    workIn(next);
    enterAll(next, {{"S", "FS/1", "JEŻ", 5, "1230", {"7 23 1000"}}});
    EXPECT_EQ(declareVat(), "1000.00 230.00 0.00 230.00");
    EXPECT_EQ(declareIncome(), "1000.00 0.00 1000.00 190.00");
    EXPECT_FALSE(him.take().contains("\nE ")) << "something was refused";
    CloseAllWindows();
    EXPECT_TRUE(window->close());
}
