#pragma once

class WindowRegistry;

/// Announces the windows of payments to the program.
void registerPaymentWindows(WindowRegistry &windows);
