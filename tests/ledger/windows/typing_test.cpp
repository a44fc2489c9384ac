// Documents typed through the ledger's window as a bookkeeper does, without the mouse.

#include "ledger/booksfixture.h"
#include "ledger/windows/ksiega.h"
#include "support/windows.h"
#include <QMenu>
#include <QPushButton>

namespace {

struct LedgerWindow : BooksTest {
    LedgerWindow()
    {
        database().exec(
            R"(INSERT INTO firm."ZDARZEN"("@I","Zdarzenie") VALUES(1,'Sprzedaż towarów'),(2,'Zakup towarów'))");
        open();
        showAndActivate(window);
    }
    ~LedgerWindow() override
    {
        if (entries.isEditing())
            entries.cancel();
        window.close();
    }

    /// Ins, and the letter of the kind.
    void begin(const QString &letter)
    {
        inDialog<QMenu>([&](QMenu &menu) { QTest::keyClicks(&menu, letter); });
        press(Qt::Key_Insert);
    }
    /// Types into one field after another; "" leaves one as it is.
    static void fill(std::initializer_list<const char *> texts)
    {
        for (const char *text : texts) {
            type(text);
            if (QApplication::activePopupWidget()) // the list takes the first Enter
                press(Qt::Key_Return);
            press(Qt::Key_Return);
        }
    }

    TfrmKsiega window;
};

} // namespace

TEST_F(LedgerWindow, APurchaseIsTypedWithoutTheMouse)
{
    begin("Z");
    picture(window, "ledger-purchase-new");
    fill({"F/17", "JEŻ"}); // his tax number is known: on to the event
    fill({"Zakup", "", "12-03-2014", "10-03-2014", "", "", "", "123"});
    fill({"10", "23", "100", ""}); // column, rate, net, purpose
    picture(window, "ledger-purchase-typed");
    EXPECT_TRUE(window.OKBtn->hasFocus());
    press(Qt::Key_Return);
    EXPECT_FALSE(ledger.tblKsiega.isEditing());
    EXPECT_EQ(user.take(), "");
    EXPECT_EQ(stored(R"(SELECT "Rodzaj","Lp","Nr dowodu","Data wpisu","Data wystawienia","@IKontrah","@IZdarzenie1",
                               "Rozchod","Do zaplaty","Termin" FROM firm."KSIEGA")"),
              "5 1 F/17 2014-03-12 2014-03-10 7 2 100 -123 2014-03-24");
    EXPECT_EQ(stored(R"(SELECT "Kolumna","Vat%","Cel","Netto","Vat","Brutto" FROM firm."KSIEGPOZ")"),
              "9 10 1 100 23 123");
    EXPECT_EQ(instalments(), "1 123 2014-03-24");
    picture(window, "ledger-list");
}

TEST_F(LedgerWindow, ASaleWithSeveralRatesIsTypedWithoutTheMouse)
{
    begin("S");
    fill({"S/1", "JEŻ", "Sprzedaż", "", "12-03-2014", "12-03-2014", "", "", "231"});
    fill({"7", "23", "100"}); // column, rate, net: the row ends, and the next one begins
    fill({"", "8", "100"});
    picture(window, "ledger-sale-typed");
    EXPECT_TRUE(window.OKBtn->hasFocus()) << "the whole amount is booked";
    press(Qt::Key_Return);
    EXPECT_EQ(user.take(), "");
    EXPECT_EQ(stored(R"(SELECT "Rodzaj","Przychod","VatToPay","Do zaplaty" FROM firm."KSIEGA")"), "1 200 31 231");
    EXPECT_EQ(vatRows(), "1 100 23 2014-03-12\n1 100 8 2014-03-12");
    EXPECT_EQ(instalments(), "0 231 2014-03-26");
}

TEST_F(LedgerWindow, APaymentIsTypedLater)
{
    add(EntryKind::Sale, QDate(2014, 3, 3), 100);
    press(Qt::Key_F6);
    auto *tabs = window.Pozycja->findChild<QTabWidget *>();
    for (int page = 0; page < tabs->count(); ++page) {
        tabs->setCurrentIndex(page);
        picture(window, "ledger-page-" + QString::number(page));
    }
    tabs->setCurrentIndex(1);
    DataGrid &instalments = *tabs->currentWidget()->findChild<DataGrid *>();
    instalments.setFocus();
    instalments.setCurrentField("Paid");
    press(Qt::Key_Return); // the whole amount is offered
    press(Qt::Key_Return);
    press(Qt::Key_PageDown, Qt::AltModifier);
    picture(window, "ledger-paid");
    EXPECT_EQ(user.take(), "");
    EXPECT_FALSE(entries.isEditing());
    EXPECT_EQ(stored(R"(SELECT "ToPay","Paid","Data" FROM firm."PLATNOSC")"), "123 123 2014-03-15");
    EXPECT_EQ(stored(R"(SELECT "Do zaplaty" FROM firm."KSIEGA")"), "-");
}
