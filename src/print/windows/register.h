#pragma once

class WindowRegistry;

/// Makes the preview window the one that shows the program's printouts, lets windows print their lists in it, and
/// announces the blank forms.
void registerPrintWindows(WindowRegistry &windows);
