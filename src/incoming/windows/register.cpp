#include "incoming/windows/register.h"

#include "core/program.h"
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
                 .enabled = [] { return hasRight("NA_EI") && importProgramOfFirm() >= 0; },
                 .run = [] { // the documents go where the user sees them come in
                     WindowRegistry &registry = WindowRegistry::instance();
                     if (registry.isOpen("actKsiega") || registry.open("actKsiega"))
                         TfrmImpFak::Execute(QApplication::activeWindow());
                 }});
    QObject::connect(&session(), &Session::firmChanged, &session(),
                     [name] { WindowRegistry::instance().setCaption(name, importCommandCaption()); });
}
