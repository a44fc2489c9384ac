#include "ui/controls/icons.h"

#include "ui/controls/desktopcolours.h"
#include <QAbstractButton>

QIcon themeIcon(const QString &name)
{
    chooseIconTheme();
    return QIcon::fromTheme(name);
}

void setIconOrText(QAbstractButton &button, const QString &icon, const QString &text)
{
    const QIcon found = themeIcon(icon);
    button.setIcon(found);
    button.setText(found.isNull() ? text : QString());
}
