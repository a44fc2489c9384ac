/*
 * Ties a list window to the windows that show the records of its current row. Each offer becomes a
 * Records entry with a button; its window is made at the first opening and wired through its
 * RecordLink, which reports keys, leaving and closing to this side and passes row changes to the
 * other. Buttons, keys, the menu and the end of an insertion all lead to open(), while
 * closeRecords() does the closing and may be refused.
 */
#include "ui/windows/masterform.h"

#include "ui/controls/guarded.h"
#include "ui/windows/windowroom.h"
#include <QAction>
#include <QMenu>
#include <QPointer>

struct MasterForm::Records {
    // The QPointer is null when the window was deleted elsewhere, and deleting null does nothing.
    ~Records() { delete window; }

    RecordsOffer offer;
    MakeWindow make;
    QAction *button = nullptr;
    QPointer<TLForm> window{}; ///< its own, but the program may delete all windows in any order
    // Points into the window, so it may be used only while `window` is not null.
    RecordLink *link = nullptr;

    bool isOpen() const { return window && window->isVisible(); }
    QString refusal() const { return offer.refusal ? offer.refusal() : QString(); }
};

MasterForm::MasterForm(QWidget *parent) : TLPRForm(parent)
{
}

MasterForm::~MasterForm() = default;

void MasterForm::addRecords(const RecordsOffer &offer, MakeWindow make)
{
    // The entry lives on the heap, so this reference, which the callbacks keep, stays valid when
    // the vector grows.
    Records &records = *m_records.emplace_back(std::make_unique<Records>(offer, make));
    records.button = addButton(
        {.icon = offer.icon,
         .hint = (offer.hint.isEmpty() ? offer.caption : offer.hint) + " (Ctrl+Shift+" + QChar(offer.key) + ')',
         .click = [this, &records] { toggle(records); }});
}

/// The button of a window that was just in use closes it.
void MasterForm::toggle(Records &records)
{
    // Going from the records to the button makes their window report onLeft, which puts it into
    // m_lastLeft. A window that is open but was not the last in use, or is minimised, is brought
    // to the front instead.
    if (records.isOpen() && m_lastLeft == &records && !records.window->isMinimized())
        records.window->close();
    else
        open(records);
}

void MasterForm::open(Records &records)
{
    if (Table->isEmpty())
        return ShowNoItems();
    if (const QString refusal = records.refusal(); !refusal.isEmpty()) {
        // A checkable button has already flipped with the click, so it is set back to the real
        // state before the error leaves.
        records.button->setChecked(records.isOpen());
        throw Error(refusal);
    }
    // Also true when the window was deleted meanwhile; a new one is then made and wired again.
    if (!records.window) {
        auto [window, link] = records.make();
        records.window = window.release();
        records.link = link;
        records.link->masterKeys = [this](const QKeyEvent &key) { return recordKey(key); };
        records.link->onLeft = [this, &records] { m_lastLeft = &records; };
        records.link->onClosed = [this, &records] {
            records.button->setChecked(false);
            if (records.window->isActiveWindow()) // else the desktop chooses who is next
                activateWindow();
        };
    }
    records.window->show();
    showOnTop(*records.window);
    // The state is taken from the window, not flipped, because keys and the menu open it as well.
    records.button->setCheckable(true); // held down while it is open
    records.button->setChecked(records.isOpen());
}

/// False when one refused: a row that can't be stored keeps it open.
bool MasterForm::closeRecords()
{
    // Stops at the first refusal: windows before it are closed by then, those behind it stay open.
    return std::ranges::all_of(m_records,
                               [](const auto &records) { return !records->isOpen() || records->window->close(); });
}

bool MasterForm::FormCloseQuery()
{
    return closeRecords() && TLPRForm::FormCloseQuery();
}

/// Its records come to the front with it.
void MasterForm::FormActivate()
{
    TLPRForm::FormActivate();
    // The user comes from one of the records windows, so the order on the screen is left alone.
    if (m_lastLeft)
        return;
    for (const auto &records : m_records)
        if (records->isOpen())
            records->window->raise();
    raise();
}

void MasterForm::FormDeactivate()
{
    TLPRForm::FormDeactivate();
    m_lastLeft = nullptr;
}

void MasterForm::followRow()
{
    TLPRForm::followRow();
    for (const auto &records : m_records)
        if (records->isOpen())
            records->link->masterMoved();
}

/// The same keys in all of these windows.
bool MasterForm::recordKey(const QKeyEvent &key)
{
    // Serves this window's own keys and, through masterKeys, those of the records windows.
    if (!isVisible() || !Table->active() || Table->isEmpty() || !key.modifiers().testFlag(Qt::ControlModifier))
        return false;
    if (key.key() == Qt::Key_G) {
        showOnTop(*this);
        return true;
    }
    if (!key.modifiers().testFlag(Qt::ShiftModifier) || Table->state() == DatasetState::Insert)
        return false;
    // Ctrl+Shift+W counts as done even if nothing could be opened; a letter only when a window
    // was. Refusals are asked for beforehand, so that one doesn't keep the others from opening.
    const bool all = key.key() == Qt::Key_W;
    bool done = all;
    for (const auto &records : m_records)
        if ((all || key.key() == records->offer.key) && records->refusal().isEmpty()) {
            open(*records);
            done = true;
        }
    return done;
}

bool MasterForm::FormKeyDown(QKeyEvent &key)
{
    return recordKey(key) || TLPRForm::FormKeyDown(key);
}

void MasterForm::GridPopupMenuPopup()
{
    TLPRForm::GridPopupMenuPopup();
    GridPopupMenu->addSeparator();
    for (const auto &records : m_records)
        addEntry(*GridPopupMenu, records->offer.caption + "\tCtrl+Shift+" + QChar(records->offer.key),
                 [this, &records = *records] { open(records); })
            ->setEnabled(!Table->isEmpty() && !Table->isEditing());
}

/// The records of a row that is still being typed have no place to be.
void MasterForm::tableMessage(QzTable &table, TableMessage message)
{
    TLPRForm::tableMessage(table, message);
    if (&table != Table || !isVisible())
        return;
    // What is open now is remembered, so that it can return after the row is posted or cancelled.
    // If one window refuses to close, the insertion is vetoed.
    if (message == TableMessage::BeforeInsert) {
        m_closed.clear();
        for (const auto &records : m_records)
            if (records->isOpen())
                m_closed.push_back(records.get());
        if (!closeRecords())
            table.veto();
    } else if (message == TableMessage::AfterCancel || message == TableMessage::AfterPost) {
        // A posted row that the list doesn't show leaves the table on another: with 57 posted and
        // the table on 12, the records stay closed. The list is emptied while it is gone through,
        // so a later post doesn't open them again.
        const bool isHidden = message == TableMessage::AfterPost && table["@I"].asInteger() != table.lastPosted();
        for (Records *records : std::exchange(m_closed, {}))
            if (!table.isEmpty() && !isHidden && records->refusal().isEmpty())
                open(*records);
    } else if (message == TableMessage::AfterDelete && table.isEmpty())
        closeRecords();
}
