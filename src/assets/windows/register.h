#pragma once

class WindowRegistry;

/// Announces the windows of fixed assets and equipment to the program.
void registerAssetWindows(WindowRegistry &windows);
