#include "ledger/windows/register.h"

#include "core/session.h"
#include "data/dm.h"
#include "entries/vatperiods.h"
#include "ledger/dtmksiega.h"
#include "ledger/internalinvoices.h"
#include "ledger/windows/ksgpoznv.h"
#include "ledger/windows/ksiega.h"
#include "ledger/windows/rejestr.h"
#include "ledger/windows/zdarzenie.h"
#include "ui/windows/registry.h"

/// Whether the firm pays VAT on the day of work decides which of the two opens.
static bool paysVat()
{
    return VatStatusAt(WorkingDate()).vatPayer;
}

/// How the menus call the books of the current firm.
static void nameLedger()
{
    struct {
        const char *ledger, *button, *positions;
    } const names[]{
        {"Księg&a - księga przychodów i rozchodów", "Księg&a", "Pozy&cje księgi (Zestawienia)"},
        {"Ewidencj&a - ewidencja przychodów (ryczałt)", "Ewidencj&a", "Pozy&cje ewidencji (Zestawienia)"},
        {"N&ajem - najem i dzierżawa", "N&ajem", "Pozy&cje najmu (Zestawienia)"},
        {"N&ajem r. - najem i dzierżawa (ryczałt)", "N&ajem r.", "Pozy&cje najmu (Zestawienia)"},
    };
    const size_t kind = session().firm().number == 0 ? 0 : DM().CurrentFirmValue("Ksiegowosc").toUInt();
    const auto &name = names[kind < std::size(names) ? kind : 0]; // full accounting has a ledger, too
    WindowRegistry::instance().setCaption("actKsiega", name.ledger, name.button);
    WindowRegistry::instance().setCaption("actPozycjeKsiegi", name.positions);
}

void registerLedgerWindows(WindowRegistry &windows)
{
    keepDataModule<TdtmKsiega>();
    windows.add({.name = "actKsiega",
                 .caption = "Księg&a - księga przychodów i rozchodów",
                 .shortCaption = "Księg&a",
                 .icon = "view-calendar-list",
                 .place = 110,
                 .toolbar = "Główne okna",
                 .right = "GO_KS",
                 .window = [] { return paysVat() ? kept<TfrmKsiega>() : kept<TfrmKsiegaNV>(); }});
    windows.add({.name = "actPozycjeKsiegi",
                 .caption = "Pozy&cje księgi (Zestawienia)",
                 .icon = "view-list-details",
                 .place = 510,
                 .right = "GO_KS",
                 .window = [] { return paysVat() ? kept<TfrmKsgPoz>() : kept<TfrmKsgPozNV>(); }});
    windows.addLibrary("actZdarzenie", "Zdarzenia gospodarcze", "view-list-text", 710, kept<TfrmZdarzenie>,
                       "Opisy zdarzeń gospodarczych (księga)");
    windows.addLibrary("actRejestr", "Oddziały", "view-multiple-objects", 730, kept<TfrmRejestr>,
                       "Oddziały firmy, dla których chcemy prowadzić odrębne rejestry VAT (księga)");
    registerInternalInvoice();
    QObject::connect(&session(), &Session::firmChanged, &session(), nameLedger);
}
