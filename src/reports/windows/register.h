#pragma once

class WindowRegistry;

/// "Zestawienia SQL" in the main menu, and "Zestawienia" in the print menus of the windows.
void registerReportWindows(WindowRegistry &windows);
