#include "ui/controls/icons.h"

#include <QAbstractButton>

QIcon themeIcon(const QString &name)
{
    if (QIcon::themeName() != "breeze") {
        const QString shared = "/usr/share/icons"; // not every platform looks there by itself
        if (!QIcon::themeSearchPaths().contains(shared))
            QIcon::setThemeSearchPaths(QIcon::themeSearchPaths() + QStringList(shared));
        QIcon::setThemeName("breeze");
    }
    return QIcon::fromTheme(name);
}

void setIconOrText(QAbstractButton &button, const QString &icon, const QString &text)
{
    const QIcon found = themeIcon(icon);
    button.setIcon(found);
    button.setText(found.isNull() ? text : QString());
}
