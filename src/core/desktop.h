#pragma once

#include <QString>

/// Starts the desktop's calculator; says so when there is none.
void RunCalculator();
/// Shows a text in the desktop's editor, as a file of that name that goes with the program.
void showInEditor(const QString &fileName, const QString &text);
/// Shows a log in the desktop's editor. That reads UTF-8 and not Windows-1250, so it gets a temporary copy.
void OpenInNotepad(const QString &file);
