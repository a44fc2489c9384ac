#include "ledger/windows/internalinvoice.h"

#include "core/messages.h"
#include "ledger/dtmksiega.h"
#include "templates/documents.h"
#include "templates/windows/copiesdialog.h"

void printInternalInvoice(TdtmKsiega &ledger, QWidget *parent)
{
    const QzTable &entry = ledger.tblKsiega;
    if (entry.isEmpty())
        return;
    if (!entry["FWew"].asBoolean()) {
        if (!userAgrees("Faktura wewnętrzna do tego wpisu nie jest jeszcze wystawiona. Wystawić teraz?"))
            return;
        ledger.internalInvoices.issueInternalInvoice();
    }
    const auto copies = askCopies(parent);
    if (!copies)
        return;
    QzTable &definitions = ledger.tblFWewType;
    definitions.EnsureOpen();
    if (!definitions.Locate("@I", {entry["@IFWew"].asInteger()}))
        throw Error("Nie można odnaleźć definicji faktury wewnętrznej. Sprawdź właściwości okna DEFINICJE DOKUMENTÓW w "
                    "menu USTAWIENIA.");
    Printout invoice = PrintDocument(internalInvoice, chosenLayout(internalInvoice, definitions["Makieta"].asString()),
                                     &entry, copyMarks(*copies));
    invoice.frame.pageLabel = entry["NazwaFWew"].asString() + " nr " + entry["NumerFWew"].asString() + " strona ";
    ShowPrintout(std::move(invoice));
}
