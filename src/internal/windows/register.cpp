/*
 * Registers what belongs to internal documents with the window registry: a companion window for
 * their list, and a command that opens the document behind the ledger's current entry. The
 * registry gets descriptions and callbacks, so the ledger is asked for its current entry only when
 * that command runs. Commands that make new documents, and the printouts, are added by the two
 * calls at the end.
 */
#include "internal/windows/register.h"

#include "internal/ksdm.h"
#include "internal/printouts.h"
#include "internal/windows/dw.h"
#include "internal/windows/newdocument.h"
#include "ledger/dtmksiega.h"
#include "ui/windows/registry.h"

/// The internal document from which the ledger's current entry was made.
static void showDocumentOfEntry()
{
    // The link is stored with the document, not with the entry, so it is searched for by the
    // entry's key.
    const int document = database()
                             .value(R"(SELECT "@I" FROM firm."DOWWEW" WHERE "@I_KSIEGI"=?1)",
                                    {dataModule<TdtmKsiega>().tblKsiega["@I"].value()})
                             .toInt();
    // An entry without a document gives a null value, which toInt() turns into 0: then nothing
    // opens.
    if (document > 0)
        showInternalDocument(document);
}

void registerInternalDocumentWindows(WindowRegistry &windows)
{
    keepDataModule<TKsDM>();
    windows.add({.name = "actDW",
                 .kind = ModuleWindow::Kind::Companion,
                 .caption = "&Dowody - ewidencja dowodów wewnętrznych",
                 .shortCaption = "&Dowody",
                 .icon = "document-edit",
                 .place = 320,
                 .toolbar = "Dodatkowe okna",
                 .right = "GO_DW",
                 .window = kept<TfrmDW>});
    windows.add({.name = "actDWWpisu", // from the ledger, for its current entry
                 .kind = ModuleWindow::Kind::Dialog,
                 .caption = "Dowód wewnętrzny",
                 .right = "GO_DW",
                 .visible = [] { return false; },
                 .run = showDocumentOfEntry});
    registerNewDocuments(windows);
    registerInternalPrintouts();
}
