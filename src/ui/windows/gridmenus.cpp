#include "ui/windows/gridmenus.h"

#include "base/inifile.h"
#include "core/exceptions.h"
#include "core/program.h"
#include "core/qztable.h"
#include "core/sharedfiles.h"
#include "ui/controls/guarded.h"
#include "ui/dialogs/conditionsdialog.h"
#include "ui/files/exportfile.h"
#include "ui/files/exporttextdialog.h"
#include "ui/files/importdbfdialog.h"
#include "ui/files/importtextdialog.h"
#include "ui/windows/gridwindow.h"
#include "ui/windows/tlform.h"
#include "ui/windows/windowprint.h"
#include <QMenu>

template <class Dialog> static void importInto(GridWindow &window)
{
    const auto *list = qobject_cast<const TLForm *>(&window);
    if (!list)
        return;
    Dialog dialog(*list->Table, &window);
    dialog.offersDeleting = list->CanDelete;
    dialog.exec();
}

/// What every window has by itself.
static GridMenus ownCommands()
{
    GridMenus menus;
    menus.conditions = [](TLForm &window, GridMenus::ConditionsMode mode) { TQueryF(window, mode).exec(); };
    menus.exportDbf = exportDbf;
    menus.exportText = [](GridWindow &window) { TExportTxtF(window.grid(), &window).exec(); };
    menus.importText = importInto<TImportTxtF>;
    menus.importDbf = importInto<TImportDbfF>;
    return menus;
}

GridMenus &gridMenus()
{
    static GridMenus menus = ownCommands();
    return menus;
}

namespace {

struct Entry {
    const char *text;
    GridMenus::Command command;
};

} // namespace

static void addDataMenu(GridWindow &window, QMenu &menu, const QString &title, const QList<Entry> &entries)
{
    QMenu *data = menu.addMenu(title);
    for (const Entry &entry : entries)
        if (entry.command)
            addEntry(*data, entry.text, [&window, command = entry.command] { command(window); });
    data->menuAction()->setVisible(!data->isEmpty());
    data->setEnabled(hasRight("NA_EI"));
}

void addExportMenu(GridWindow &window, QMenu &menu)
{
    const GridMenus &all = gridMenus();
    addDataMenu(window, menu, "E&ksport danych",
                {{"Format &DBF", all.exportDbf}, {"Plik &tekstowy", all.exportText}, {"Format &HTML", all.exportHtml}});
}

/// An import is silent: the window learns of the new rows afterwards.
static GridMenus::Command andShowRows(const GridMenus::Command &import)
{
    if (!import)
        return {};
    return [import](GridWindow &window) {
        import(window);
        if (auto *list = qobject_cast<TLForm *>(&window))
            list->RecomputeSums();
    };
}

void addImportMenu(GridWindow &window, QMenu &menu)
{
    const GridMenus &all = gridMenus();
    addDataMenu(window, menu, "&Import danych",
                {{"Format DBF", andShowRows(all.importDbf)}, {"Plik tekstowy", andShowRows(all.importText)}});
}

// --- Printing --------------------------------------------------------------------------------------------------------

QList<std::pair<int, QString>> ownDocuments(const QString &windowCode)
{
    constexpr int lastOfTheProgram = 899;
    const IniFile ini = sharedIni("Dokument.ini").read();
    QList<std::pair<int, QString>> documents;
    for (const QString &key : ini.keys(u"WJakichOknach"))
        if (const int number = key.toInt();
            number > lastOfTheProgram && ini.readString(u"WJakichOknach", key).contains(';' + windowCode + ';'))
            documents.append({number, ini.readString(u"NazwyDokumentów", key)});
    return documents;
}

void fillOwnDocuments(QMenu &documents, const QString &windowCode, const Dataset *shown)
{
    const GridMenus &all = gridMenus();
    const auto asTyped = [](QString name) { return name.replace(u'&', "&&"); };
    emptyMenu(documents);
    for (const auto &[number, name] : ownDocuments(windowCode)) {
        const auto print = [shown, number = number](const QString &layout) {
            try {
                gridMenus().printDocument(shown, number, layout);
            } catch (const AbortError &) {
                throw;
            } catch (const Error &error) {
                throw Error("Błąd wydruku dokumentu.\r" + reasonOf(error));
            }
        };
        const QStringList layouts = all.documentLayouts ? all.documentLayouts(number) : QStringList();
        if (layouts.size() < 2) {
            addEntry(documents, asTyped(name), [print] { print({}); });
            continue;
        }
        QMenu *choice = documents.addMenu(asTyped(name));
        for (const QString &layout : layouts)
            addEntry(*choice, asTyped(layout), [=] { print(layout); });
    }
    documents.menuAction()->setVisible(!documents.isEmpty());
}

void fillPrintMenu(GridWindow &window, QMenu &menu, const QString &documentsCode, bool statements)
{
    emptyMenu(menu);
    if (gridMenus().printDocument && !documentsCode.isEmpty())
        fillOwnDocuments(*menu.addMenu("&Dokumenty własne"), documentsCode, window.dataset());
    if (const auto open = gridMenus().statements; open && statements) {
        addEntry(menu, "Zestawienia", [&window, open] { open(window); });
        menu.addSeparator();
    }
    QMenu *system = menu.addMenu("&Systemowe");
    const auto *table = dynamic_cast<const QzTable *>(window.dataset());
    const QString name = table ? table->outTableName() : window.windowTitle();
    addEntry(*system, "Okno", [&window, name] { printWindow(window, "okno " + name); });
    if (const auto list = gridMenus().printList)
        addEntry(*system, "Lista", [&window, list] { list(window); });
}
