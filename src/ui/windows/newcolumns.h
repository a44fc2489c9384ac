#pragma once

#include "base/inifile.h"
#include "ui/windows/layout.h"

// A stored layout names all its columns, and would hide for ever those that a later version of the program gives the
// window. So it notes which columns the window was built with: one of these that it lacks was taken away on purpose.

void noteBuiltColumns(IniFile &ini, const QString &section, const QList<GridColumn> &built);
void writeWithNote(IniStore &store, const QString &section, const WindowLayout &layout, const QList<GridColumn> &built);
/// The first who opens a window leaves its layout for all, where it can be changed.
void writeFirstLayout(IniStore &shared, const QString &section, const WindowLayout &layout);
/// The fields of that note; of `otherwise` where there is none.
QList<GridColumn> notedColumns(const IniFile &ini, const QString &section, const QList<GridColumn> &otherwise);

/// The stored columns with those that the window has gained since the note, each behind its neighbour. What
/// is not stored (pick lists, titles and widths of its own) is that of the window.
QList<GridColumn> withNewColumns(QList<GridColumn> stored, const QList<GridColumn> &noted,
                                 const QList<GridColumn> &built);
