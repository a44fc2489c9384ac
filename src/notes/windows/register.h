#pragma once

class WindowRegistry;

/// Announces correction notes to the program.
void registerNoteWindows(WindowRegistry &windows);
