#pragma once

class WindowRegistry;

/// Announces what the program offers through the network.
void registerNetworkWindows(WindowRegistry &windows);
