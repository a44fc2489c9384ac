#pragma once

#include <QWidget>

/// What of the user's windows goes back to its default.
struct WindowDefaults {
    bool layouts = false; ///< places, sizes and columns
    bool parameters = false; ///< filters, options and all else that windows remember
};

/// Asks which; neither when the user left the dialog.
WindowDefaults askWindowDefaults(QWidget *parent);

/// Gives the user's windows the default layouts of the installation for the screen of `window`; without such a file
/// they get the layouts that they are built with. Settings that belong to no window stay. Windows must be closed.
void ApplyDefaultConfigurations(WindowDefaults what, const QWidget &window);
