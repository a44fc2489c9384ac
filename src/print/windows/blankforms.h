#pragma once

#include "print/printout.h"
#include <vector>

/// An official form that can be printed blank from the main window's menu.
struct BlankForm {
    QString command; ///< "acVAT7"
    QString caption; ///< "VAT-7 (14)"
    int code; ///< of the printout
    PageSettings settings = {};
    bool beginsGroup = false; ///< a separator stands above it
    bool hidden = false; ///< not in the menu
};

/// In the order of the menu.
const std::vector<BlankForm> &blankForms();

/// The form as it is handed out at the tax office.
void printBlankForm(Printout &printout);
void showBlankForm(const BlankForm &form);
