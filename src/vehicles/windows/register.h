#pragma once

class WindowRegistry;

/// Announces the window of vehicles and what trips and invoices are chosen from.
void registerVehicleWindows(WindowRegistry &windows);
