#pragma once

#include <QString>

/// Starts the desktop's calculator; says so when there is none.
void RunCalculator();
/// Opens a text file in the editor that the desktop has for it.
void OpenInNotepad(const QString &file);
