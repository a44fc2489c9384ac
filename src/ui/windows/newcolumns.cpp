/*
 * Merges the columns stored for a window with those it is built with. The field names of the built
 * columns are kept as a note beside the layout; withNewColumns compares both lists with it to tell
 * a new column from one that was taken away.
 */
#include "ui/windows/newcolumns.h"

#include "base/errors.h"
#include "base/mapped.h"

static constexpr QStringView key = u"CBuilt";

// The first match without regard to case, or -1.
static int placeOf(const QList<GridColumn> &columns, const QString &field)
{
    for (int i = 0; i < columns.size(); ++i)
        if (columns[i].field.compare(field, Qt::CaseInsensitive) == 0)
            return i;
    return -1;
}

void noteBuiltColumns(IniFile &ini, const QString &section, const QList<GridColumn> &built)
{
    ini.write(section, key, mapped(built, &GridColumn::field).join(u';'));
}

void writeWithNote(IniStore &store, const QString &section, const WindowLayout &layout, const QList<GridColumn> &built)
{
    store.update([&](IniFile &ini) {
        writeLayout(ini, section, layout);
        noteBuiltColumns(ini, section, built);
    });
}

void writeFirstLayout(IniStore &shared, const QString &section, const WindowLayout &layout)
{
    // A section that exists is never overwritten.
    if (shared.read().hasSection(section))
        return;
    try {
        writeWithNote(shared, section, layout, layout.columns);
    } catch (const Error &error) { // in an office not everybody may
        if (error.kind != ErrorKind::NoRight)
            throw;
    }
}

QList<GridColumn> notedColumns(const IniFile &ini, const QString &section, const QList<GridColumn> &otherwise)
{
    // A missing and an empty note both give no fields.
    const QStringList fields = ini.readString(section, key).split(u';', Qt::SkipEmptyParts);
    return fields.isEmpty() ? otherwise : QList<GridColumn>(fields.begin(), fields.end());
}

QList<GridColumn> withNewColumns(QList<GridColumn> stored, const QList<GridColumn> &noted,
                                 const QList<GridColumn> &built)
{
    // Place of the last built column found or inserted. With A and C stored and noted, and A, B, C
    // built, A sets it to 0, B goes in at 1 and C is then found at 2. A new column before any
    // match goes to the front.
    int behind = -1;
    for (const GridColumn &column : built)
        if (const int place = placeOf(stored, column.field); place >= 0) {
            behind = place;
            stored[place].pickList = column.pickList;
            stored[place].dropDownRows = column.dropDownRows;
            stored[place].ownTitle = column.ownTitle;
            stored[place].ownWidth = column.ownWidth;
            if (column.ownTitle)
                stored[place].title = column.title;
            if (column.ownWidth)
                stored[place].width = column.width;
        } else if (placeOf(noted, column.field) < 0) {
            stored.insert(++behind, column);
        }
    return stored;
}
