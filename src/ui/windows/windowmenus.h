#pragma once

#include <QString>
#include <functional>

class QAction;
class QMenu;

// For windows that add to the menu of their grid, in `GridPopupMenuPopup` after the inherited one.

/// The window's own command, at the top and with a line under it.
QAction *addFirstEntry(QMenu &menu, const QString &text, const std::function<void()> &click);
void putFirst(QMenu &menu, QAction *entry); ///< the same for one that is in the menu already
QMenu *exportMenuOf(const QMenu &menu); ///< "Eksport danych"; null while it isn't offered
