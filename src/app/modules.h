#pragma once

/// Lets every module announce its windows and its data module: once, before the main window is made. A folder
/// <module>/windows with a register.h is one; the function is put together from these when the program is built.
void registerModules();
