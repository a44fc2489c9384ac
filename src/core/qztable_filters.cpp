// Filters in layers: rights, window, properties and the text of the moment, each a condition of its own.

#include "core/qztable_p.h"
#include "core/session.h"

void QzTable::applyFilterParts(int parts)
{
    m_q->savedFilters.clear();
    m_q->applyFilter({.window = parts & WindowPart ? WindowFilter : QString(),
                      .rights = parts & RightsPart ? RightsFilter : QString(),
                      .properties = parts & PropertiesPart ? PropertiesFilter : QString(),
                      .highlighted = m_highlightedOnly});
}

void QzTable::ApplyFilterText(const QString &text)
{
    m_q->applyFilter({.text = text, .highlighted = m_highlightedOnly});
}

void QzTable::SetFilterWithBase(const QString &text)
{
    m_q->applyFilter({.text = text, .rights = RightsFilter, .highlighted = m_highlightedOnly});
}

void QzTable::SetFilterClearStack(const QString &text)
{
    m_q->savedFilters.clear();
    ApplyFilterText(text == "*" || text == "(*)" ? QString() : text);
}

void QzTable::PushFilter(const QString &text)
{
    if (m_q->savedFilters.size() == 20)
        throw Error("Przekroczony zakres SetFilter");
    const Private::Filter before = m_q->filter;
    if (text != "*")
        m_q->applyFilter({.text = text, .highlighted = m_highlightedOnly && !text.isEmpty()});
    m_q->savedFilters.push_back(before);
}

void QzTable::PushFixedFilter()
{
    PushFilter("*");
    m_q->applyFilter({.window = WindowFilter, .rights = RightsFilter, .highlighted = m_highlightedOnly});
}

void QzTable::PopFilter()
{
    if (m_q->savedFilters.empty())
        return;
    const Private::Filter before = m_q->savedFilters.back();
    m_q->savedFilters.pop_back();
    m_q->applyFilter(before);
}

void QzTable::SetHighlightedOnly(bool only)
{
    if (m_highlightedOnly == only)
        return;
    m_highlightedOnly = only;
    Private::Filter next = m_q->filter;
    next.highlighted = only;
    m_q->applyFilter(next);
}

/// What the parts ask together, each parsed by itself.
Condition QzTable::Private::condition(const Filter &parts) const
{
    const TableDef *table = t.definition();
    const auto column = [&](const QString &name) { return table ? table->column(name) : nullptr; };
    Condition all;
    if (parts.rights == "[@I]<0") // also for tables without that column
        all += {"FALSE", {}};
    else
        all += conditionFromFilter(parts.rights, column);
    all += conditionFromFilter(parts.window, column);
    all += conditionFromFilter(parts.properties, column);
    if (parts.highlighted && column("@P"))
        all += {currentUserMark(), {}};
    return all;
}

void QzTable::Private::putInForce(const Condition &parts)
{
    if (parts.sql == inForce.sql && parts.values == inForce.values)
        return;
    t.setSqlLayer("parts", parts.sql, parts.values);
    inForce = parts;
}

/// Stays on the row where it can. The scroll is told once, at the end.
void QzTable::Private::applyFilter(const Filter &next)
{
    const Bookmark row = t.bookmark();
    {
        const ControlsDisabled quiet(t);
        const bool scrollEventsOff = std::exchange(t.m_scrollEventsOff, true);
        const auto restore = qScopeGuard([&] { t.m_scrollEventsOff = scrollEventsOff; });
        Condition parts;
        try {
            parts = condition(next);
        } catch (...) {
            putInForce({"FALSE", {}}); // nothing is shown rather than everything
            throw;
        }
        const Condition before = inForce;
        try {
            t.changeRows([&] {
                putInForce(parts);
                if (next.text.isEmpty())
                    t.setFiltered(false);
                t.setFilter(next.text);
                t.setFiltered(!next.text.isEmpty());
            });
        } catch (...) { // a text that can't be read changes nothing: the rights stay in force
            putInForce(before);
            t.gotoBookmark(row);
            throw;
        }
        filter = next;
        t.gotoBookmark(row);
    }
    if (t.state() == DatasetState::Browse)
        t.doAfterScroll();
}
