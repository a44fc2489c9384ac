#include "core/messages.h"
#include "ui/controls/guarded.h"
#include "ui/windows/newcolumns.h"
#include "ui/windows/tlform.h"
#include <QHeaderView>
#include <QScreen>
#include <QStyle>

// The list window: each user's layout, and the one that everybody starts with.

WindowLayout TLForm::layoutNow() const
{
    WindowLayout layout;
    notePlace(layout);
    layout.searchField = SearchField;
    layout.systemColumns = ShowSystemColumns;
    layout.highlightedOnly = Table && Table->HighlightedOnly();
    layout.columns = LGrid->columns();
    return layout;
}

void TLForm::applyLayout(const WindowLayout &layout)
{
    place(layout);
    SearchField = layout.searchField;
    ShowSystemColumns = layout.systemColumns;
    ShowHighlightedOnly(layout.highlightedOnly);
    if (layout.columns != LGrid->columns())
        LGrid->setColumns(layout.columns, DataGrid::AsGiven);
}

/// Whether the table still has every field that stored columns show.
static bool fit(const QList<GridColumn> &columns, const Dataset &table)
{
    return std::all_of(columns.begin(), columns.end(),
                       [&](const GridColumn &column) { return table.findField(column.field); });
}

void TLForm::load(bool defaults)
{
    const QSize screen = this->screen()->virtualSize(); // of all monitors
    IniStore shared = defaultLayouts(IniKind, *this);
    if (m_loadedSection.isEmpty()) {
        const double scale = logicalDpiX() / 96.0;
        const int columns = LGrid->horizontalHeader()->length() + LGrid->verticalHeader()->width()
            + style()->pixelMetric(QStyle::PM_ScrollBarExtent) + 8;
        const int widest = this->screen()->availableGeometry().width() - 8;
        const int usual = std::min(std::max(columns, int(640 * scale)), widest);
        resize(ListWidth > 0 ? int((ListWidth + 40) * scale) : usual,
               int((ListHeight > 0 ? ListHeight + 68 : 400) * scale));
        m_design = layoutNow();
        for (const GridColumn &column : m_design.columns)
            (*Table)[column.field]; // throws for a name that the table doesn't know
    }
    if (m_loadedSection == IniSection && !defaults)
        return place(m_layout);
    writeFirstLayout(shared, IniSection, m_design);
    m_loadedSection = IniSection;

    WindowLayout layout = m_design;
    QList<GridColumn> noted;
    const auto read = [&](const IniFile &ini) {
        const QList<GridColumn> before = layout.columns;
        layout = readLayout(ini, IniSection, layout, screen);
        noted = notedColumns(ini, IniSection, noted.isEmpty() ? layout.columns : noted);
        layout.columns = fit(layout.columns, *Table) ? withNewColumns(layout.columns, noted, m_design.columns) : before;
    };
    read(shared.read());
    if (defaults)
        layout.searchField = SearchField;
    else
        read(userIni(IniKind).read());
    applyLayout(layout);
    if (!defaults) // else the user's own layout is still stored, and closing must replace it
        m_layout = layoutNow();
}

void TLForm::save()
{
    const WindowLayout now = layoutNow();
    if (now != m_layout)
        userIni(IniKind).update([&](IniFile &ini) {
            writeChangedLayout(ini, IniSection, now, m_layout);
            if (now.columns != m_layout.columns)
                noteBuiltColumns(ini, IniSection, m_design.columns);
        });
    m_layout = now;
}

void TLForm::saveDefaultLayout()
{
    IniStore shared = defaultLayouts(IniKind, *this);
    writeWithNote(shared, IniSection, layoutNow(), m_design.columns);
    InfoMsg(defaultLayoutStored(IniSection, *this) + " (" + QString::number(IniKind) + ")");
}

void TLForm::ChgColsBtnClick()
{
    if (!ChgColsBtn->isEnabled() || !ChgColsBtn->isVisible())
        return;
    const ButtonHeld held(*ChgColsBtn);
    const bool changed = runColumnsDialog([this] {
        SetActivePage(Lista);
        load(true);
        AfterDefaultColumns();
    });
    if (changed)
        AfterColumnsChanged();
}
