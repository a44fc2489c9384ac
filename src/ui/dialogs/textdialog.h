#pragma once

#include <QStringList>

class QWidget;

/// Shows a text that can be read and copied, not changed.
void showText(const QString &caption, const QStringList &lines, QWidget *parent);
/// The same for the SQL behind a window: "SQL".
void ShowSqlText(const QStringList &lines, QWidget *parent);
