#include "incoming/windows/register.h"

#include "core/session.h"
#include "incoming/windows/impfak.h"
#include "ui/windows/registry.h"
#include <QApplication>

void registerIncomingWindows(WindowRegistry &windows)
{
    const QString name = "actImportDokumentow";
    windows.add({.name = name,
                 .kind = ModuleWindow::Kind::Dialog,
                 .caption = "Import dokumentów",
                 .hint = "Import dokumentów zakupu/sprzedaży",
                 .icon = "document-import",
                 .menu = "&Zbiory/&Import danych",
                 .place = 210,
                 .right = "GO_KS",
                 .enabled = [] { return importProgramOfFirm() >= 0; },
                 .run = [] { TfrmImpFak::Execute(QApplication::activeWindow()); }});
    QObject::connect(&session(), &Session::firmChanged, &session(),
                     [name] { WindowRegistry::instance().setCaption(name, importCommandCaption()); });
}
