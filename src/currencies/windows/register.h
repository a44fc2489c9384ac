#pragma once

class WindowRegistry;

/// Announces the currencies to the program.
void registerCurrencyWindows(WindowRegistry &windows);
