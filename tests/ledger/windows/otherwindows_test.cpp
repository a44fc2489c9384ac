// The other windows of the ledger open, with and without rows.

#include "currencies/currencies.h"
#include "ledger/windows/ksgpoznv.h"
#include "ledger/windows/ksiega.h"
#include "ledger/windows/printmenu.h"
#include "ledger/windows/rejestr.h"
#include "ledger/windows/samosob.h"
#include "ledger/windows/walutypoz.h"
#include "ledger/windows/zaliczkiksg.h"
#include "ledger/windows/zdarzenie.h"
#include "support/accesskeys.h"
#include "support/booksfixture.h"
#include "support/windows.h"
#include "ui/controls/calcedit.h"
#include "ui/dialogs/conditionsdialog.h"
#include <QAbstractButton>
#include <QMenu>

namespace {

struct OtherWindows : BooksTest {
    /// Shows it, looks at the entry page, and closes it.
    template <class Window, class... Args> void look(const char *name, Args... args)
    {
        SCOPED_TRACE(name);
        Window window(args...);
        window.ShowWindow();
        showAndActivate(window);
        EXPECT_TRUE(window.isVisible());
        picture(window, QString("ledger-") + name);
        if (auto *entry = dynamic_cast<TLPRForm *>(static_cast<TLForm *>(&window)); entry && !window.Table->isEmpty()) {
            press(Qt::Key_Return);
            EXPECT_EQ(doubledMnemonics(*entry->Pozycja), "") << name;
            picture(window, QString("ledger-") + name + "-entry");
        }
        window.close();
        EXPECT_EQ(user.take(), "");
    }
};

} // namespace

/// Each entry counts once, however many of its positions are highlighted, and only if it wasn't yet.
TEST_F(OtherWindows, HighlightedPositionsHighlightTheirEntries)
{
    for (const int day : {1, 2, 3, 4})
        add(EntryKind::Sale, QDate(2014, 1, day), 100);
    storeUncounted(R"(INSERT INTO firm."KSIEGPOZ"("@I","@IKsiega","Kolumna","Netto") VALUES(90,3,7,1))");
    storeUncounted(R"(UPDATE firm."KSIEGA" SET "@P"=CASE "@I" WHEN 2 THEN 1 ELSE 2 END)"); // 2: another user
    TfrmKsgPoz window;
    window.ShowWindow();
    showAndActivate(window);
    const auto passOn = [&] {
        for (auto *button : window.findChildren<QAbstractButton *>())
            if (button->toolTip().startsWith("Podświetla w księdze"))
                button->click();
        return user.take();
    };
    const QString marked = R"(SELECT "@I" FROM firm."KSIEGA" WHERE ("@P"&1)<>0 ORDER BY "@I")";
    EXPECT_EQ(passOn(), "I Brak podświetlonych pozycji.");
    storeUncounted(R"(UPDATE firm."KSIEGPOZ" SET "@P"=CASE WHEN "@IKsiega"=4 THEN 2 ELSE 1 END)");
    EXPECT_EQ(passOn(), "I OK. Podświetlono 2 wpisy w księdze/ewidencji.");
    EXPECT_EQ(stored(marked), "1\n2\n3");
    EXPECT_TRUE(passOn().startsWith("I Nie zmieniono żadnych podświetleń"));
    EXPECT_EQ(stored(marked), "1\n2\n3");
    window.close();
}

TEST_F(OtherWindows, Open)
{
    database().exec(R"(INSERT INTO firm."ZDARZEN"("@I","Zdarzenie","Stale") VALUES(1,'Sprzedaż towarów',1))");
    add(EntryKind::Sale, QDate(2014, 3, 3), 100);
    look<TfrmZdarzenie>("events");
    look<TfrmRejestr>("branches");
    look<TfrmWalutyPoz>("rates", 1);
    look<TfrmZaliczkiKsg>("advances");
    look<TfrmKsgPoz>("positions");
}

TEST_F(OtherWindows, ARateTypedForAnEntryIsCheckedAsAnyOther)
{
    database().exec(R"(INSERT INTO bin."WALUTY"("@I","NAZWA_NUM") VALUES(2,144))");
    storeUncounted(R"(INSERT INTO bin."WALPOZ"("@I","@I_WALUTY","DATA","KURS","@UC") VALUES(2,2,'2014-03-13',4,1))");
    TfrmWalutyPoz window(2);
    window.ShowWindow();
    QzTable &rates = *window.Table;
    EXPECT_THROW((rates.edit(), rates["KURS"] = 4.5), Error) << "a document uses it";
    rates.cancel();
    rates.append();
    EXPECT_EQ(rates["@I_WALUTY"].asInteger(), 2);
    EXPECT_EQ(rates["DATA"].asDate(), QDate(2014, 3, 14));
    rates["DATA"] = QDate(2014, 3, 13);
    EXPECT_THROW(rates.post(), Error) << "that day has one";
    rates["DATA"] = QDate(2014, 3, 14);
    rates["KURS"] = 0;
    EXPECT_THROW(rates.post(), Error);
    rates["KURS"] = 4.1;
    rates.post();
    EXPECT_EQ(dataModule<TdtmWaluty>().RateAtDate(2, QDate(2014, 3, 14)).rate.rate, 4.1_zl);
    window.close();
}

TEST_F(OtherWindows, WhoLeftVatStillPrintsTheRegisterOfHisTaxi)
{
    setFirm("Taxi", true);
    add(EntryKind::Taxi, QDate(2014, 3, 5), 100);
    for (const char *column : {"EnableVat", "Vat7", "Taxi"})
        setFirm(column, false);
    const auto isOffered = [this] {
        QWidget window;
        QMenu menu;
        addRegisterPrintouts(menu, booksOfFirm(), window);
        return std::ranges::any_of(menu.actions(),
                                   [](QAction *entry) { return entry->text() == "Rejestr sprzedaży VAT - Taxi"; });
    };
    EXPECT_TRUE(isOffered());
    WorkDates dates = session().dates();
    dates.periodBegin = QDate(2014, 4, 1);
    session().setDates(dates);
    EXPECT_FALSE(isOffered()) << "no taxi sales";
}

TEST_F(OtherWindows, AFirmWithoutVatHasItsOwnLedger)
{
    setFirm("EnableVat", false);
    database().exec(R"(INSERT INTO bin."VATTYPE"("@I","@IFirma","Od","EnableVat") VALUES(1,1,'2000-01-01',0))");
    TfrmKsiegaNV window;
    open();
    showAndActivate(window);
    inDialog<QMenu>([&](QMenu &menu) { QTest::keyClicks(&menu, "Z"); });
    press(Qt::Key_Insert);
    window.Pozycja->findChild<QWidget *>("Kwota brutto")->setFocus();
    type("50");
    press(Qt::Key_Return);
    press(Qt::Key_Return); // the ledger column stays
    type("50");
    press(Qt::Key_Return);
    picture(window, "ledger-without-vat");
    press(Qt::Key_Return);
    EXPECT_FALSE(entries.isEditing());
    EXPECT_EQ(user.take(), "");
    EXPECT_EQ(stored(R"(SELECT "Rozchod","Do zaplaty" FROM firm."KSIEGA")"), "50 -50");
    window.close();

    TfrmKsgPozNV positions;
    showAndActivate(positions);
    picture(positions, "positions-without-vat");
    const auto offered = [&positions] {
        QStringList labels;
        for (const Field *field : positions.offeredFields(false))
            labels << field->label();
        return labels;
    };
    EXPECT_TRUE(offered().contains("Kwota") && !offered().contains("Vat")) << offered().join(", ").toStdString();
    database().exec(R"(UPDATE bin."VATTYPE" SET "EnableVat"=1)");
    session().setFirm(session().firm()); // its card was changed
    EXPECT_TRUE(offered().contains("Netto") && offered().contains("Vat")) << offered().join(", ").toStdString();
    positions.close();
}

TEST_F(OtherWindows, TheVatOfACarIsOfferedItsLimitUntilMarch2014)
{
    for (const auto &[day, limit] : {std::pair{QDate(2014, 3, 31), 6000}, {QDate(2014, 4, 1), 0}}) {
        begin(EntryKind::Purchase, day);
        const TfrmSamOsob dialog(ledger);
        Currency offered;
        for (const CalcEdit *edit : dialog.findChildren<CalcEdit *>())
            if (edit->fieldName() == "Max")
                offered = edit->field()->asCurrency();
        EXPECT_EQ(offered, limit);
        entries.cancel();
    }
}
