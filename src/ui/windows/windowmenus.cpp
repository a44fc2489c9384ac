#include "ui/windows/windowmenus.h"

#include "ui/controls/guarded.h"
#include <QMenu>

QAction *addFirstEntry(QMenu &menu, const QString &text, const std::function<void()> &click)
{
    QAction *line = menu.insertSeparator(menu.actions().value(0));
    QAction *entry = addEntry(menu, text, click);
    menu.insertAction(line, entry);
    return entry;
}

QMenu *exportMenuOf(const QMenu &menu)
{
    for (const QAction *entry : menu.actions())
        if (entry->text() == "E&ksport danych")
            return entry->menu();
    return nullptr;
}
