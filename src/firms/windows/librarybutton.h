#pragma once

#include "data/libraryupdate.h"

class QAction;
class TLForm;

/// The toolbar button that brings the window's dictionary up to date from the online service.
QAction *addLibraryButton(TLForm &window, const QString &text, void (*update)(const LibrarySource &));
void addLibraryEntry(TLForm &window, QAction &button); ///< the same at the top of the grid's menu
