#pragma once

#include <QString>
#include <functional>

/// Tells on the splash what the program is doing while it starts. Without a splash it is the next step of the dialog
/// "Otwieranie bazy danych", when that is shown.
void ShowStartupStatus(const QString &text);

/// The splash takes the texts while it shows; null: there is none.
void setStartupStatusLine(std::function<void(const QString &text)> line);
