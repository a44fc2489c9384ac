#pragma once

/// Puts the owners' taxes and contributions into their window.
void registerTaxCommands();
