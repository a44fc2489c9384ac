#pragma once

#include <QList>
#include <functional>

class GridWindow;
class QMenu;
class TLForm;

/// What other modules do with the rows of a window: documents and lists to print, imports, exports. Each is added once
/// at the program's start and fills the menu whenever it opens; a module that isn't there leaves no dead command.
struct GridMenus {
    using Filler = std::function<void(GridWindow &window, QMenu &menu)>;
    QList<Filler> print; ///< "Wydruki": own documents, statements, the list
    QList<Filler> import;
    QList<Filler> exports;

    enum ConditionsMode { Highlight, Unhighlight, Leave };
    /// The dialog that finds rows by conditions.
    std::function<void(TLForm &window, ConditionsMode mode)> conditions;
    std::function<void(GridWindow &window)> exportDbf; ///< Ctrl+F6
};
GridMenus &gridMenus();
