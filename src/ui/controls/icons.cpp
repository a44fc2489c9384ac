#include "ui/controls/icons.h"

#include <QAbstractButton>
#include <QGuiApplication>
#include <QPalette>

QIcon themeIcon(const QString &name)
{
    const bool onDark = QGuiApplication::palette().color(QPalette::Window).lightness() < 128;
    const QString theme = onDark ? "breeze-dark" : "breeze"; // that is light on dark
    if (QIcon::themeName() != theme) {
        const QString shared = "/usr/share/icons"; // not every platform looks there by itself
        if (!QIcon::themeSearchPaths().contains(shared))
            QIcon::setThemeSearchPaths(QIcon::themeSearchPaths() + QStringList(shared));
        QIcon::setThemeName(theme);
    }
    return QIcon::fromTheme(name);
}

void setIconOrText(QAbstractButton &button, const QString &icon, const QString &text)
{
    const QIcon found = themeIcon(icon);
    button.setIcon(found);
    button.setText(found.isNull() ? text : QString());
}
