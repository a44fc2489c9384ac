// The declaration windows as their user works with them.

#include "ledger/booksfixture.h"
#include "print/printout.h"
#include "support/windows.h"
#include "vat/vatdeclarations.h"
#include "vat/windows/vat12.h"
#include "vat/windows/vat7.h"
#include "vat/windows/vatcel.h"
#include <QLineEdit>
#include <QTabWidget>

namespace {

struct VatWindows : BooksTest, PrintoutViewer {
    VatWindows()
    {
        database().exec(R"(INSERT INTO bin."VATTYPE"("@I","@IFirma","Od","EnableVat") VALUES(1,1,'2000-01-01',1))");
        setPrintoutViewer(this);
    }
    ~VatWindows() override { setPrintoutViewer(nullptr); }
    void show(Printout printout) override { shown = printout.kind; }
    void print(Printout) override { }

    int shown = 0; ///< kind of the last printout
};

QString textOf(const QWidget &window, const char *field)
{
    return window.findChild<QLineEdit *>(field)->text();
}

} // namespace

TEST_F(VatWindows, AMonthIsCorrectedClosedAndOpenedAgain)
{
    add(EntryKind::Sale, QDate(2014, 1, 10), 1000);
    add(EntryKind::Purchase, QDate(2014, 2, 10), 300);
    dataModule<VatDeclarations>().OpenVat7Year(2014);
    user.take(); // there is no year before
    TfrmVAT7 window;
    window.ShowWindow();
    showAndActivate(window);
    picture(window, "vat7");
    window.Table->first();
    press(Qt::Key_Return);
    auto *pages = window.Pozycja->findChild<QTabWidget *>();
    for (int page = 0; page < pages->count(); ++page) {
        pages->setCurrentIndex(page);
        picture(window, QString("vat7-%1").arg(page));
    }
    pages->setCurrentIndex(0);

    auto *vat = window.findChild<QLineEdit *>("Vs_22");
    vat->setFocus();
    vat->selectAll();
    type("250");
    press(Qt::Key_Tab);
    EXPECT_EQ(textOf(window, "Vs_razem"), "250,00");
    EXPECT_EQ(vat->palette().color(QPalette::Text), Qt::red);
    picture(window, "vat7-typed");
    QTest::mouseDClick(vat, Qt::LeftButton);
    EXPECT_EQ(textOf(window, "Vs_razem"), "230,00");
    EXPECT_NE(vat->palette().color(QPalette::Text), Qt::red);
    window.Table->cancel();

    window.Table->next();
    EXPECT_THROW(window.ToggleClosed(), Error) << "January is open";
    window.Table->prior();
    user.answer(Answer::Yes);
    window.ToggleClosed();
    EXPECT_EQ(stored(R"(SELECT "Closed" FROM firm."VAT7" ORDER BY "Miesiac")"), "1\n-\n-");
    EXPECT_EQ(user.take(), "? Zamknąć deklarację?");
    user.answer(Answer::Yes);
    window.ToggleClosed();
    EXPECT_EQ(stored(R"(SELECT "Closed","OtwieranaPoZamknieciu" FROM firm."VAT7" WHERE "Miesiac"=0)"), "0 1");
    user.take();
    window.close();
}

TEST_F(VatWindows, Vat12Opens)
{
    add(EntryKind::Taxi, QDate(2014, 1, 10), 1000);
    dataModule<VatDeclarations>().OpenVat12Year(2014);
    TfrmVAT12 window;
    window.ShowWindow();
    showAndActivate(window);
    window.Table->first();
    picture(window, "vat12");
    press(Qt::Key_Return);
    picture(window, "vat12-entry");
    EXPECT_EQ(textOf(window, "V_do_zaplaty"), "40,00");
    window.close();
}
