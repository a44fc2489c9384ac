#pragma once

#include "print/printout.h"
#include <functional>

/// An official form that can be printed blank from the main window's menu.
struct BlankForm {
    QString caption; ///< "VAT-7 (14)"
    int code; ///< of the printout
    std::function<void(Printout &)> write; ///< its pages, as document 1
    PageSettings settings = {};
    bool beginsGroup = false; ///< a separator stands above it
};

/// In the order of the menu.
const std::vector<BlankForm> &blankForms();
