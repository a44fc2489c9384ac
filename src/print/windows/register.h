#pragma once

class WindowRegistry;

/// Makes the preview window the one that shows the program's printouts, and announces the blank forms.
void registerPrintWindows(WindowRegistry &windows);
