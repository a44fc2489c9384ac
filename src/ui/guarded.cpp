#include "ui/guarded.h"

#include "core/exceptions.h"
#include <QMenu>

void guarded(const std::function<void()> &action)
{
    try {
        action();
    } catch (...) {
        handleCurrentException();
    }
}

void emptyMenu(QMenu &menu)
{
    menu.clear();
    qDeleteAll(menu.findChildren<QMenu *>(Qt::FindDirectChildrenOnly));
}

QAction *addEntry(QMenu &menu, const QString &text, const std::function<void()> &click)
{
    QAction *entry = menu.addAction(text);
    QObject::connect(entry, &QAction::triggered, &menu, [click] { guarded(click); });
    return entry;
}
