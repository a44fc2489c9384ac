#pragma once

class WindowRegistry;

/// Puts the owners' taxes and contributions into their window.
void registerTaxWindows(WindowRegistry &windows);
