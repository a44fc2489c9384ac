#pragma once

class WindowRegistry;

/// Announces the windows of the firms to the program.
void registerFirmWindows(WindowRegistry &windows);
