// The link between a table and the window that shows it.

#include "core/exceptions.h"
#include "core/qztable_p.h"

void QzTable::veto()
{
    AbortFlag = true;
    throw AbortError();
}

void QzTable::NotifyWindow(TableMessage message)
{
    m_q->tell(message);
    if (std::exchange(AbortFlag, false))
        throw AbortError();
}

/// The window's own errors end here: they must not stop the table half way. Only the flag can.
void QzTable::Private::tell(TableMessage message)
{
    t.AbortFlag = false;
    if (!t.Window)
        return;
    showErrors([&] { t.Window->tableMessage(t, message); });
}

LinkSuspended::LinkSuspended(QzTable &table, bool keepPosition, const QString *filter) : m_table(table)
{
    if (table.m_q->suspendedLinks == 20)
        throw Error(table.m_q->shortName() + ": Przekroczony zakres DisableLForm");
    if (keepPosition && table.active())
        m_position = table.bookmark();
    table.NotifyWindow(TableMessage::LinkSuspended);
    m_window = std::exchange(table.Window, nullptr);
    ++table.m_q->suspendedLinks;
    try {
        returnToRow(); // the window may have moved it while it let go
        if (filter) {
            table.PushFilter(*filter);
            m_filtered = true;
        }
    } catch (...) {
        resume();
        throw;
    }
}

LinkSuspended::~LinkSuspended()
{
    resume();
}

void LinkSuspended::returnToRow()
{
    if (!m_position.isNull() && m_table.state() == DatasetState::Browse && m_table.bookmark().key != m_position.key)
        m_table.gotoBookmark(m_position); // a row that is gone leaves the cursor where it is
}

/// Nothing can be thrown from here: each step is done whatever became of the others.
void LinkSuspended::resume()
{
    QzTable &table = m_table;
    if (m_filtered)
        showErrors([&] { table.PopFilter(); });
    showErrors([&] { returnToRow(); });
    table.Window = m_window;
    --table.m_q->suspendedLinks;
    showErrors([&] {
        table.NotifyWindow(TableMessage::LinkResumed);
        if (table.state() == DatasetState::Browse)
            table.doAfterScroll();
    });
}
