// The year of a company whose accounts are kept elsewhere: here are its VAT, its car and its assets. Each quarter goes
// into an archive, and what comes back from the last one is printed as before.

#include "app/bookkeeping.h"
#include "assets/pages/assetpages.h"
#include "assets/srdm.h"
#include "firms/dtmfirms.h"
#include "maintenance/windows/newactual.h"
#include "maintenance/windows/newarchiv.h"
#include "print/books/books.h"
#include "print/forms/declarations.h"
#include "vat/unpaidsales.h"
#include "vehicles/pages.h"
#include "vehicles/records.h"
#include <QLineEdit>

namespace {

// Gives the documents of one month: a sale, a purchase and fuel recur every month, and a few
// single cases come from a table. The amounts grow with the month, so that a posting in the wrong
// quarter changes a total. The VAT figures, payments and due dates further down are worked out
// from these numbers, and changing an amount or a day here moves them.
QList<TypedDocument> documentsOf(int month)
{
    const QString m = QString::number(month);
    // Month 1 gives "S 23 20311" and month 12 "S 23 23732".
    const auto position = [month](const char *column, int first, int more) {
        return QString(column) + ' ' + QString::number(first + more * month);
    };
    // The fuel's mark changes from bp to so in April, the month in which the car is entered. The
    // expected figures contain none of its VAT before that and all of it afterwards, 3 × 300 × 23
    // % = 207 a quarter.
    QList<TypedDocument> all{{"S", "FS/" + m, "KLIENT", 5, "", {position("S 23", 20000, 311)}},
                             {"Z", "ZT/" + m, "HURT", 7, "", {position("Z 23", 8000, 97)}},
                             {"Z", "PAL/" + m, "PALIWA", 15, "", {month < 4 ? "Z 23 300 bp" : "Z 23 300 so"}}};
    const std::multimap<int, TypedDocument> rare{
        {1, {"S", "SD/1", "DŁUŻNIK", 13, "", {"S 23 2000"}}}, {1, {"Z", "ZD/1", "WIERZYCIEL", 13, "", {"Z 23 3000"}}},
        {2, {"Z", "ST/1", "HURT", 11, "", {"ST 23 30000"}}},  {2, {"D", "WDT/1", "HANS", 13, "", {"S 0 2000"}}},
        {3, {"Z", "ST/2", "HURT", 12, "", {"ST 23 6000"}}},   {4, {"Z", "ST/3", "HURT", 10, "", {"ST 23 50000"}}},
        {5, {"N", "WNT/1", "HANS", 14, "", {"Z 23 1000"}}},   {8, {"I", "USL/1", "IRIS", 13, "", {"Z 23 500"}}}};
    // For a month without a single case, such as June, the range is empty and just the three
    // recurring documents are returned.
    const auto [first, last] = rare.equal_range(month);
    for (auto one = first; one != last; ++one)
        all << one->second;
    return all;
}

// Sets up a firm that declares VAT by the quarter, with its contractors and euro rates, and offers
// the steps of its year: paying, archiving, restoring and printing. The steps that open a dialog
// first say what is to be done in it and then trigger the command.
class CompanyYear : public Bookkeeping {
protected:
    CompanyYear() : Bookkeeping({2014, 1, 2})
    {
        set(DM().FirmT,
            {{"Nazwa", "BÓBR"},
             {"NazwaPelna", "Bóbr sp. z o.o."},
             {"NIP", "526-025-02-74"},
             {"RodzajPodatnika", 2},
             {"Data rozp. działalności", QDate(2010, 1, 1)},
             {"@IUrzad", 1}});
        DM().FirmT.edit();
        QzTable &vat = dataModule<TdtmFirms>().tblVatType;
        // An existing row of VAT settings is overwritten, so the firm does not get a second one.
        if (vat.isEmpty())
            vat.append();
        set(vat, {{"Od", QDate(2010, 1, 1)}, {"EnableVat", true}, {"Vat7K", true}});
        DM().FirmT.post();
        CloseAllWindows();
        openAccount("93116022020000000012345678");
        // Each rate is of the day before a document in euro: WDT/1 of 13 February, WNT/1 of 14 May
        // and USL/1 of 13 August. The declarations count on that: 2000 × 4.17 makes the 8340 in
        // the first quarter's sales.
        for (const auto &[day, rate] : {std::pair{"2014-02-12", 4.17}, {"2014-05-13", 4.19}, {"2014-08-12", 4.2}})
            storeUncounted(R"(INSERT INTO bin."WALPOZ"("@I","@I_WALUTY","DATA","KURS")
                              SELECT max("@I")+1,?1,?2,?3 FROM bin."WALPOZ")",
                           {euro, day, rate});
        for (const char *name : {"KLIENT", "HURT", "PALIWA", "DŁUŻNIK", "WIERZYCIEL", "HANS", "IRIS"}) {
            QzTable &contractors = dataModule<TKDM>().KontrT;
            // payAll knows the contractors abroad by the same two names, so another one has to be
            // added in both places. The term of 14 days is what makes SD/1 of 13 January due on
            // the 27th.
            const bool abroad = QStringList{"HANS", "IRIS"}.contains(name);
            contractors.append();
            set(contractors,
                {{"Skrot", name},
                 {"Termin", 14},
                 {"@IWaluta", abroad ? euro : 1},
                 {"UE", abroad},
                 {"Nip", abroad ? "DE123456788" : QString()}});
        }
    }
    /// All that is paid at all, at the end of its month.
    void payAll(QDate first)
    {
        newReport(true, first);
        auto &cash = dataModule<TdtmKasa>();
        QList<TypedDocument> paid = documentsOf(first.month());
        // The purchase left unpaid in January is paid here. Its VAT of 690 is missing from the
        // second quarter's deduction and is back in the fourth's.
        if (first.month() == 11)
            paid << TypedDocument{"Z", "ZD/1", "WIERZYCIEL"};
        for (const TypedDocument &document : paid) {
            const bool abroad = document.contractor == "HANS" || document.contractor == "IRIS";
            // Contractors abroad are not paid at all. "D/1" matches SD/1 and ZD/1, and the month
            // is checked too because ZD/1 must get through in November.
            if (abroad || (document.number.contains("D/1") && first.month() == 1))
                continue;
            cash.NewKind = document.kind == "S" ? CashItemKind::Receipt : CashItemKind::Payment;
            cash.tblKP.append();
            // This is the 20th, later than any document of the month, the last being the fuel of
            // the 15th.
            cash.tblKP["Data"] = first.addDays(19).startOfDay();
            cash.tblKP["@IKontrah"] = contractor(document.contractor);
            cash.pay(instalmentsOf({document.number}));
            cash.tblKP.post();
        }
    }
    QAction &action(const QString &text) const
    {
        for (QAction *action : window->findChildren<QAction *>())
            if (action->text() == text)
                return *action;
        throw Error("no command is called " + text);
    }
    void archive(const QString &file)
    {
        inDialog<TfrmNewArchiv>([&](TfrmNewArchiv &dialog) {
            dialog.findChild<QLineEdit *>("FilenameEdit")->setText(file);
            // With the date added, the file would not have the name under which the test later
            // restores it.
            for (auto *box : dialog.findChildren<QCheckBox *>())
                if (box->text().startsWith("Dodaj datę"))
                    box->setChecked(false);
            click(dialog, "Archiwizuj");
        });
        action("&Archiwizacja").trigger();
    }
    void restore(const QString &file)
    {
        inDialog<TfrmNewActual>([&](TfrmNewActual &dialog) {
            auto *name = dialog.findChild<QLineEdit *>("FilenameEdit");
            name->setText(file);
            // setText does not emit editingFinished as a user leaving the field does, so the
            // signal is sent by hand.
            Q_EMIT name->editingFinished();
            click(dialog, "Odtwarzaj");
            if (dialog.isVisible())
                click(dialog, "Powrót");
        });
        action("&Odtwarzanie z archiwum").trigger();
    }
    /// A sale that nobody paid lowers the VAT 150 days after it was due.
    static void takeBackVatOfUnpaidSale()
    {
        auto &ledger = dataModule<TdtmKsiega>();
        QzTable &entries = ledger.tblKsiega;
        // A failed ASSERT leaves just this function; the test itself would go on to the
        // declaration.
        ASSERT_TRUE(entries.Locate("Nr dowodu", {"SD/1"}));
        dataModule<TdtmPlatnosc>().startDocumentEdit();
        entries["KorektaVat"] = true;
        // The row is the sale of 2000 with its sign turned. 27 January and 150 days make 26 June,
        // so the correction falls into the second quarter.
        ledger.tblKsgVat.append();
        set(ledger.tblKsgVat,
            {{"Vat%", int(VatRate::R23)},
             {"Netto", -2000},
             {"Vat", -460},
             {"Brutto", -2460},
             {"Data Vat", QDate(2014, 6, 26)},
             {"Debt", true}});
        entries.post();
    }
    static QStringList printouts()
    {
        const QDate first(2014, 1, 1), last(2014, 12, 31);
        dataModule<TSrDM>().tblST.EnsureOpen();
        dataModule<VehicleRecords>().tblSam.EnsureOpen();
        QStringList all;
        // The test picks its pages by this order: 0 is the sales book, 2 the depreciation table, 4
        // the trip record.
        for (const Book book : {Book::SalesVat, Book::PurchaseVat})
            all << allPages(makeBook(book, {first, last}, {}));
        all << allPages(depreciationTablePages("")) << allPages(assetRegisterPages(""))
            << allPages(tripRecord(dataModule<VehicleRecords>()));
        return all;
    }
};

} // namespace

TEST_F(CompanyYear, KeepsItsVatAndComesBackFromAnArchive)
{
    // Each line has the net sales, the VAT on them, the VAT deducted and the VAT to pay. In the
    // first quarter, 61866 of monthly sales, 2000 of SD/1 and 8340 of WDT/1 make 72206, and 14689
    // - 14624 leaves 65. The second deducts 2458 more than it owes, so it pays nothing, and the
    // third deducts that surplus as well: 6745 + 2458 = 9203.
    constexpr const char *year[]{"72206.00 14689.00 14624.00 65.00", "66855.00 15377.00 17835.00 0.00",
                                 "69564.00 16000.00 9203.00 6797.00", "70263.00 16160.00 7153.00 9007.00"};
    QzTable &assets = dataModule<TSrDM>().tblST, &trips = dataModule<VehicleRecords>().tblPrzej;
    for (int quarter = 0; quarter < 4; ++quarter) {
        SCOPED_TRACE(quarter + 1);
        const QDate begin(2014, 1 + 3 * quarter, 1);
        for (int month = begin.month(); month < begin.month() + 3; ++month) {
            const QDate first(2014, month, 1);
            workIn(first);
            for (const TypedDocument &document : documentsOf(month))
                store(document, first.addDays(document.day - 1));
            payAll(first);
            // An asset is first written off in the month after its entry. The machine of February
            // has ten write-offs by December, and its 350 a month is 14 % of 30000 a year.
            for (const auto &[since, name, kind, value] : {std::tuple{2, "Maszyna", "415%", 30000},
                                                           {3, "Komputer", "491%", 6000},
                                                           {4, "Samochód", "741%", 50000}})
                if (since == month) {
                    assets.EnsureOpen();
                    assets.append();
                    set(assets,
                        {{"Nazwa", name},
                         {"@I_KST",
                          database().value(R"(SELECT min("@I") FROM bin."RKST" WHERE "KST" LIKE ?1)", {kind}).toInt()},
                         {"Wartosc poczatkowa", value}});
                }
            dataModule<TSrDM>().writeOffMonth(assets, {2014, month}, WriteOffDocuments::None);
            if (month == 4) {
                QzTable &cars = dataModule<VehicleRecords>().tblSam;
                cars.EnsureOpen();
                cars.append();
                set(cars,
                    {{"Nr rej", "WX 12345"},
                     {"Marka", "Skoda"},
                     {"Data Od", first},
                     {"Prywatny", false},
                     {"Vat100Procent", true}});
            }
            if (month >= 4)
                for (const int day : {8, 22}) {
                    trips.append();
                    set(trips, {{"Data", first.addDays(day - 1)}, {"Trasa", "Łódź"}, {"Dlugosc", 100 + month}});
                }
        }
        // The months were worked in one by one, while the declaration is for all three. The
        // correction of SD/1 must be entered before it is counted.
        workIn(begin, 3);
        if (quarter == 1)
            takeBackVatOfUnpaidSale();
        EXPECT_EQ(declareVat(), year[quarter]);
        archive(home.filePath("kwartał" + QString::number(quarter + 1) + ".spx"));
    }
    const std::vector<UnpaidSale> unpaid = unpaidSalesOf({2014, 5, VatDeclaration::Quarterly});
    ASSERT_EQ(unpaid.size(), 1U);
    EXPECT_EQ(unpaid[0].number, "SD/1");
    EXPECT_EQ(unpaid[0].due, QDate(2014, 1, 27));
    EXPECT_EQ(unpaid[0].vat, 460);

    workIn({2014, 1, 1}, 12);
    const QStringList before = printouts();
    expectOn(before[0], {"86 423,49", "70 263,00", "16 160,49"}); // the last quarter's sales
    expectOn(before[2], {"3 500,00", "1 350,00", "6 666,64"}); // ten months of 350, nine of 150, eight of 833.33
    expectOn(before[4], {"208,00", "224,00"}); // two trips a month, in April and in December
    // Without this check, equal printouts after the restoring could also mean that they do not
    // depend on the restored tables.
    storeUncounted(R"(DELETE FROM firm."KSIEGVAT")");
    storeUncounted(R"(DELETE FROM firm."PRZEJ")");
    EXPECT_FALSE(printouts() == before);
    restore(home.filePath("kwartał4.spx"));
    workIn({2014, 1, 1}, 12);
    const QStringList after = printouts();
    for (int page = 0; page < before.size(); ++page)
        EXPECT_EQ(after[page], before[page]);
    // The messages come one to a line, with a letter for their kind in front, and E marks an
    // error.
    const QString told = him.take();
    EXPECT_FALSE(told.contains("\nE ")) << told.toStdString();
    CloseAllWindows();
    EXPECT_TRUE(window->close());
}
