#pragma once

#include "templates/documents.h"
#include <functional>

class QAction;
class QMenu;
class QWidget;

/// "WYDRUK": asks which copies of a document to make. Remembers the user's choice, for all documents. Nothing when he
/// gave up.
std::optional<Copies> askCopies(QWidget *parent);

/// Adds "Wydruk noty" to a print menu. With several layouts it opens a menu of those that are meant for it; `print`
/// gets the file of the one chosen, "" for the only one.
QAction *addDocumentMenu(QMenu &menu, const QString &text, int document,
                         const std::function<void(const QString &)> &print);
