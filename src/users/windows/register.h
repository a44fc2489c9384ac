#pragma once

class WindowRegistry;

/// Announces users, their groups and passwords to the program.
void registerUserWindows(WindowRegistry &windows);
