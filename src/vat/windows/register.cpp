#include "vat/windows/register.h"

#include "core/session.h"
#include "ledger/vatperiods.h"
#include "ui/windows/registry.h"
#include "vat/windows/vat12.h"
#include "vat/windows/vat7.h"

/// Menus call the declaration as the firm files it on the day of work.
static void nameDeclaration()
{
    if (session().firm().number == 0)
        return;
    const char *const names[]{"&Deklaracja VAT-7", "&Deklaracja VAT-7K", "&Deklaracja VAT-7D"};
    WindowRegistry::instance().setCaption("actVat7", names[int(VatStatusAt(WorkingDate()).declaration)]);
}

template <class Window> static void openYear(QWidget &window)
{
    static_cast<Window &>(window).OpenRegister();
}

void registerVatWindows(WindowRegistry &windows)
{
    windows.add({.name = "actVat7",
                 .kind = ModuleWindow::Kind::Dialog,
                 .caption = "&Deklaracja VAT-7",
                 .icon = "taxes-finances",
                 .place = 520,
                 .right = "GO_KS",
                 .firmSwitch = "Vat7",
                 .window = kept<TfrmVAT7>,
                 .show = openYear<TfrmVAT7>});
    windows.add({.name = "actVat12",
                 .kind = ModuleWindow::Kind::Dialog,
                 .caption = "Deklaracja VAT-&12",
                 .icon = "taxes-finances",
                 .place = 530,
                 .right = "GO_KS",
                 .firmSwitch = "Taxi",
                 .window = kept<TfrmVAT12>,
                 .show = openYear<TfrmVAT12>});
    QObject::connect(&session(), &Session::firmChanged, &session(), nameDeclaration);
}
