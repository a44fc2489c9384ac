#pragma once

#include <QIcon>

class QAbstractButton;

/// An icon of the icon theme by its name: "document-print". Null when the theme lacks it.
QIcon themeIcon(const QString &name);
/// The same on a button, which shows `text` where there is no icon.
void setIconOrText(QAbstractButton &button, const QString &icon, const QString &text);
