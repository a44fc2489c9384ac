#include "vat/windows/register.h"

#include "core/session.h"
#include "core/tablehelpers.h"
#include "entries/vatperiods.h"
#include "ui/windows/registry.h"
#include "vat/vatdeclarations.h"
#include "vat/windows/vat12.h"
#include "vat/windows/vat7.h"
#include <algorithm>
#include <array>

/// Who no longer pays VAT still declares the months in which he did.
static bool paidVatThen()
{
    return session().firm().number != 0 && !GetFirmBoolean("EnableVat")
        && std::ranges::any_of(std::array{WorkingPeriodBegin(), WorkingDate(), WorkingPeriodEnd()},
                               [](QDate day) { return VatStatusAt(day).vatPayer; });
}

static bool filesVat7()
{
    return GetFirmBoolean("Vat7") || paidVatThen();
}

static bool filesVat12()
{
    return GetFirmBoolean("Taxi") || (paidVatThen() && droveTaxi());
}

/// Menus call the declaration as the firm files it at the end of the period of work.
static void nameDeclaration()
{
    if (session().firm().number == 0)
        return;
    const char *const names[]{"Deklaracja &VAT-7", "Deklaracja &VAT-7K", "Deklaracja &VAT-7D"};
    WindowRegistry::instance().setCaption("actVat7", names[int(vatDeclarationOf(WorkingPeriodEnd()))]);
}

template <class Window> static void openYear(QWidget &window)
{
    static_cast<Window &>(window).OpenRegister();
}

void registerVatWindows(WindowRegistry &windows)
{
    keepDataModule<VatDeclarations>();
    windows.add({.name = "actVat7",
                 .kind = ModuleWindow::Kind::Dialog,
                 .caption = "Deklaracja &VAT-7",
                 .icon = "taxes-finances",
                 .place = 520,
                 .right = "GO_KS",
                 .enabled = filesVat7,
                 .window = kept<TfrmVAT7>,
                 .show = openYear<TfrmVAT7>});
    windows.add({.name = "actVat12",
                 .kind = ModuleWindow::Kind::Dialog,
                 .caption = "Deklaracja VAT-&12",
                 .icon = "taxes-finances",
                 .place = 530,
                 .right = "GO_KS",
                 .enabled = filesVat12,
                 .window = kept<TfrmVAT12>,
                 .show = openYear<TfrmVAT12>});
    for (const auto change : {&Session::firmChanged, &Session::datesChanged})
        QObject::connect(&session(), change, &session(), nameDeclaration);
}
