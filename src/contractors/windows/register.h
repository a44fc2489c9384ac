#pragma once

class WindowRegistry;

/// Announces the windows of contractors and payments to the program.
void registerContractorWindows(WindowRegistry &windows);
