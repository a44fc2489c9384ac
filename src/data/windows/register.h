#pragma once

class WindowRegistry;

/// Announces users, groups, dates and what the help menu offers to the program.
void registerDataWindows(WindowRegistry &windows);
