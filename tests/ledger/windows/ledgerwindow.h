#pragma once

#include "currencies/currencylist.h"
#include "ledger/windows/ksiega.h"
#include "support/booksfixture.h"
#include "support/windows.h"
#include <QMenu>
#include <QPushButton>

/// The ledger of a VAT payer on the screen, and its bookkeeper's keys.
struct LedgerWindow : BooksTest {
    explicit LedgerWindow(const std::function<void()> &prepare = [] {})
    {
        prepare();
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
            press(Qt::Key_Return);
        }
    }

    /// To a field by its access key, or the mouse.
    void goTo(const char *field)
    {
        focused(); // the window has the keyboard
        window.Pozycja->findChild<QWidget *>(field)->setFocus(Qt::TabFocusReason);
    }

    /// The grid of a page behind the entry's tabs, with the keyboard in it.
    DataGrid &grid(int page)
    {
        auto *tabs = window.Pozycja->findChild<QTabWidget *>();
        tabs->setCurrentIndex(page);
        auto *rows = tabs->widget(page)->findChild<DataGrid *>();
        focused();
        rows->setFocus();
        return *rows;
    }
    void tick(const char *mark) { window.Pozycja->findChild<QAbstractButton *>(mark)->click(); }

    static void addEuro()
    {
        if (!database().value(R"(SELECT 1 FROM bin."WALUTY" WHERE "@I"=2)").isNull())
            return;
        database().exec(R"(INSERT INTO bin."WALUTY"("@I","NAZWA_NUM") VALUES(2,?1))", {currencyPlace("EUR")});
        storeUncounted(R"(INSERT INTO bin."WALPOZ"("@I","@I_WALUTY","DATA","KURS") VALUES(2,2,'2014-03-14',4))");
    }

    TfrmKsiega window;
};
