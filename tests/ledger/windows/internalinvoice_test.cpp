// Internal invoices, which the buyer issues to himself.

#include "base/codepages.h"
#include "base/files.h"
#include "ledger/internalinvoices.h"
#include "ledger/windows/internalinvoice.h"
#include "ledger/windows/ledgerwindow.h"
#include "print/printout.h"
#include "templates/windows/definitions.h"
#include "ui/dialogs/paneldialog.h"
#include "ui/windows/registry.h"

TEST_F(LedgerWindow, AnInternalInvoiceIsIssuedAndPrinted)
{
    struct Viewer : PrintoutViewer {
        void show(Printout printout) override
        {
            for (const PrintoutPage &page : printout.documents().front().pages)
                pages << decodeWin1250(readFile(page.file));
        }
        void print(Printout) override { }
        QStringList pages;
    } viewer;
    PrintoutViewer *before = setPrintoutViewer(&viewer);
    registerInternalInvoice();
    user.answer(Answer::No); // not yet
    add(EntryKind::EuAcquisition, QDate(2014, 3, 5), 100);

    user.answer(Answer::Yes);
    inDialog<TfrmDocument>([](TfrmDocument &definitions) { // there is none yet
        picture(definitions, "ledger-definition");
        press(Qt::Key_PageDown);
        inDialog<PanelDialog>([](PanelDialog &copies) { copies.okButton->click(); });
    });
    printInternalInvoice(ledger, &window);
    EXPECT_EQ(entries["NumerFWew"].asString(), "FW/1/2014");
    ASSERT_EQ(viewer.pages.size(), 2) << "the original and a copy";
    for (const char *text : {"FW/1/2014", "FV 1", "100,00", "23,00", "123,00", "Oryginał"})
        EXPECT_TRUE(viewer.pages.first().contains(text)) << text;

    for (const auto &[town, heading] : {std::pair{"", ">05-03-2014<"}, {"Łódź", ">Łódź, 05-03-2014<"}}) {
        database().exec(R"(UPDATE bin."FIRM" SET "Miejscowosc"=?1)", {town});
        viewer.pages.clear();
        inDialog<PanelDialog>([](PanelDialog &copies) {
            EXPECT_TRUE(copies.okButton->hasFocus());
            press(Qt::Key_Return);
        });
        printInternalInvoice(ledger, &window);
        EXPECT_TRUE(viewer.pages.value(0).contains(heading)) << heading;
    }
    setPrintoutViewer(before);
    user.take();

    storeUncounted(R"(DELETE FROM firm."KSIEGA")"); // by somebody else
    EXPECT_THROW(ledger.internalInvoices.issueInternalInvoice(), Error) << "nothing is printed without a number";
    delete kept<TfrmDocument>(); // it ends with the database
}
