#include "ui/windowmenus.h"

#include "ui/guarded.h"
#include <QMenu>

QAction *addFirstEntry(QMenu &menu, const QString &text, const std::function<void()> &click)
{
    auto *entry = new QAction(text, &menu);
    QObject::connect(entry, &QAction::triggered, &menu, [click] { guarded(click); });
    menu.insertAction(menu.insertSeparator(menu.actions().value(0)), entry);
    return entry;
}

QMenu *exportMenuOf(const QMenu &menu)
{
    for (const QAction *entry : menu.actions())
        if (entry->text() == "E&ksport danych")
            return entry->menu();
    return nullptr;
}
