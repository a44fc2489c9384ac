#include "ui/windows/windowmenus.h"

#include "ui/controls/guarded.h"
#include <QMenu>

QAction *addFirstEntry(QMenu &menu, const QString &text, const std::function<void()> &click)
{
    QAction *entry = addEntry(menu, text, click);
    putFirst(menu, entry);
    return entry;
}

void putFirst(QMenu &menu, QAction *entry)
{
    menu.insertAction(menu.insertSeparator(menu.actions().value(0)), entry);
}

QMenu *exportMenuOf(const QMenu &menu)
{
    for (const QAction *entry : menu.actions())
        if (entry->text() == "E&ksport danych")
            return entry->menu();
    return nullptr;
}
