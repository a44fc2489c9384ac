#pragma once

class WindowRegistry;

/// Announces the internal documents and the commands that make them.
void registerInternalDocumentWindows(WindowRegistry &windows);
