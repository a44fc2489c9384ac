#pragma once

class WindowRegistry;

/// Announces the windows of settlements and letters to the program.
void registerSettlementWindows(WindowRegistry &windows);
