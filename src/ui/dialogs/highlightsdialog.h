#pragma once

#include <QList>
#include <QString>
#include <optional>

// Named sets of highlighted rows, which every window keeps for itself.

/// Asks for a name and saves the rows under it, with the user's name in brackets.
void saveHighlightDefinition(const QString &window, const QList<int> &ids);
/// Lets the user choose one of his, or of everybody's; nothing when he doesn't.
std::optional<QList<int>> chooseHighlightDefinition(const QString &window);
