#pragma once

class WindowRegistry;

/// Announces banks and tax offices to the program.
void registerBankWindows(WindowRegistry &windows);
