#pragma once

class WindowRegistry;

/// Announces the windows and documents of cash and bank to the program.
void registerCashWindows(WindowRegistry &windows);
