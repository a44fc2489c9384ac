#pragma once

class WindowRegistry;

/// Announces the table monitor to the program. The verification is a command of the main window itself: it also runs
/// while no database is open.
void registerMaintenanceWindows(WindowRegistry &windows);
