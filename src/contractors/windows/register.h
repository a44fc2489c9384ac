#pragma once

class WindowRegistry;

/// Announces the windows of contractors to the program.
void registerContractorWindows(WindowRegistry &windows);
