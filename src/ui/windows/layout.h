#pragma once

#include "core/settings.h"
#include "ui/grid/datagrid.h"

class QScreen;

/// How a user likes a window: where it stands, how large it is, what its grid shows. Kept in the window's section of an
/// INI file; what is missing there or out of range stays as it was.
struct WindowLayout {
    QRect bounds; ///< place and size of the window
    QString screen; ///< on which the user put it there: "1366x768"; at 0,0 without one nobody has placed it yet
    QString searchField;
    bool systemColumns = false;
    bool highlightedOnly = false;
    QList<GridColumn> columns;

    bool operator==(const WindowLayout &) const = default;
};

QString sizeOf(const QScreen &screen); ///< "1366x768"

/// `screen` limits places and sizes. Columns stay as they are when the section names none, or 128 and more.
WindowLayout readLayout(const IniFile &ini, const QString &section, const WindowLayout &byDefault, QSize screen);
/// Writes what differs from `before`; the columns all together when one of them changed.
void writeChangedLayout(IniFile &ini, const QString &section, const WindowLayout &now, const WindowLayout &before);
void writeLayout(IniFile &ini, const QString &section, const WindowLayout &layout);

/// The layouts for users who have none of their own, one file for each kind of window and screen: kind 1 and 2 of list
/// windows, 3 of query windows.
IniStore defaultLayouts(int kind, QSize screen, bool largeFonts);
IniStore defaultLayouts(int kind, const QWidget &window); ///< for the screen on which it stands

/// Tells that the window's present layout is now the one for everybody.
QString defaultLayoutStored(const QString &section, const QWidget &window);

bool isLayoutKey(const QString &key); ///< in a window's section, and no parameter of it
/// Deletes the layout from a window's section of the user's settings; the window starts with the default one.
void clearWindowLayout(IniStore &ini, const QString &section);
/// Deletes what the section holds beside the layout.
void clearWindowParameters(IniStore &ini, const QString &section);
