#pragma once

class WindowRegistry;

/// "Makiety dokumentów", and the printing of the users' own documents from the menus of all windows.
void registerTemplateWindows(WindowRegistry &windows);
