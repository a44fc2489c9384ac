#include "base/polish.h"
#include "core/exceptions.h"
#include "core/messages.h"
#include "ui/controls/controllooks.h"
#include "ui/controls/dbcontrols.h"
#include "ui/controls/guarded.h"
#include "ui/controls/icons.h"
#include "ui/controls/navigator.h"
#include "ui/grid/detailsbox.h"
#include "ui/windows/tlprform.h"
#include <QBoxLayout>
#include <QGroupBox>
#include <QKeyEvent>
#include <QPushButton>
#include <QScopeGuard>
#include <QScrollBar>
#include <QTabWidget>
#include <QToolButton>

// The entry page: its keys, those of the grids on it, and the versions of a row.

bool TLPRForm::FormKeyDown(QKeyEvent &key)
{
    const bool looking = !Table->isEditing() && !isOnly(key, Qt::ShiftModifier) && !isOnly(key, Qt::ControlModifier);
    if (isEnter(key) && EnterTurnsPages && EnterMovesFocus && !isSingleModifier(key) && turnPage())
        return true;
    const bool chooses = isEnter(key) && Choosing() && !onList();
    if (!chooses || (!looking && !isOnly(key, Qt::AltModifier)))
        return TLForm::FormKeyDown(key);
    ZamknijBtnClick();
    return true;
}

bool TLPRForm::LGridKeyDown(QKeyEvent &key)
{
    const bool plain = !(key.modifiers() & (Qt::ShiftModifier | Qt::ControlModifier | Qt::AltModifier));
    if (key.key() == Qt::Key_Escape && Table->state() == DatasetState::Insert && !LGrid->isEditing()) {
        AnulujBtnClick(); // the new row is being typed on the entry page
        return true;
    }
    if (!isEnter(key) || !plain || LGrid->editable || Choosing())
        return TLForm::LGridKeyDown(key);
    viewEntry();
    return true;
}

void TLPRForm::keyLeft(QKeyEvent &key)
{
    if (onList())
        TLForm::keyLeft(key);
    else
        PozycjaKeyDown(key);
}

bool TLPRForm::PozycjaKeyDown(QKeyEvent &key)
{
    const bool plain = !isSingleModifier(key);
    const bool ctrl = isOnly(key, Qt::ControlModifier);
    const bool shift = isOnly(key, Qt::ShiftModifier);
    switch (key.key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
        if (isOnly(key, Qt::AltModifier) && Choosing())
            ZamknijBtnClick();
        else if (plain && !EnterMovesFocus)
            OkBtnClick();
        return true;
    case Qt::Key_Escape:
        if (plain && Table->isEditing())
            AnulujBtnClick();
        else if (plain)
            SetActivePage(Lista);
        return true;
    case Qt::Key_PageDown:
        if (!shift && !ctrl)
            OkBtnClick();
        return true;
    case Qt::Key_Insert:
    case Qt::Key_F7:
        if (plain)
            F7BtnClick();
        return true;
    case Qt::Key_F2:
    case Qt::Key_F3:
    case Qt::Key_F4:
        menuKey(key, *PGroupBox);
        return true;
    case Qt::Key_F6:
        EditOrInsert();
        return true;
    case Qt::Key_F10:
    case Qt::Key_F12:
        return OnKeyDown(key);
    default:
        return false;
    }
}

// --- Pages behind tabs -----------------------------------------------------------------------------------------------

void TLPRForm::showFirstPages()
{
    for (QTabWidget *tabs : PGroupBox->findChildren<QTabWidget *>()) {
        const QSignalBlocker quiet(tabs); // the focus follows when the user turns a page
        tabs->setCurrentIndex(0);
    }
}

static bool isLastField(const QWidget &page, const QWidget &control)
{
    const QWidget *last = nullptr;
    for (const QWidget *each : page.findChildren<QWidget *>()) {
        const bool isChoice = qobject_cast<const DBRadioGroup *>(each) && each->isVisible() && each->isEnabled();
        const bool isField = dynamic_cast<const DBControl *>(each) || qobject_cast<const DataGrid *>(each);
        if (isChoice || (isField && canTakeFocus(*each)))
            last = each;
    }
    return last && (last == &control || last->isAncestorOf(&control));
}

/// From the last field of a page to the next page; pages can lie in pages.
bool TLPRForm::turnPage()
{
    QWidget &control = *focusWidget();
    if (onList() || gridAround(control))
        return false;
    for (QWidget *part = &control; part && part != PGroupBox; part = part->parentWidget())
        if (auto *tabs = qobject_cast<QTabWidget *>(part); tabs && isLastField(*tabs->currentWidget(), control))
            for (int next = tabs->currentIndex() + 1; next < tabs->count(); ++next)
                if (tabs->isTabVisible(next) && tabs->isTabEnabled(next)) {
                    if (auto *field = dynamic_cast<DBControl *>(&control))
                        field->storeTyped(); // what it refuses stays in sight
                    tabs->setCurrentIndex(next);
                    return true;
                }
    return false;
}

// --- Grids on the entry page -----------------------------------------------------------------------------------------

void TLPRForm::joinDetailGrids()
{
    for (DataGrid *grid : PGroupBox->findChildren<DataGrid *>()) {
        if (grid == LGrid)
            continue; // stands beside the entry
        if (grid->emptyText.isEmpty() && grid->editable)
            grid->emptyText = "Nową pozycję dodaje klawisz Ins.";
        grid->typedFromTop = true;
        if (!grid->entered)
            grid->entered = [this, grid] { EnterDetailGrid(*grid); };
        if (!grid->left)
            grid->left = [this, grid] { LeaveDetailGrid(*grid); };
        if (!grid->keyDown)
            grid->keyDown = [this, grid](QKeyEvent &key) { return GridKeyAction(*grid, key); };
    }
}

void TLPRForm::EnterDetailGrid(DataGrid &grid)
{
    if (Dataset *rows = grid.dataset(); rows && rows->state() == DatasetState::Browse)
        rows->refresh();
    goToFirstCell(grid);
}

/// What the user calls the place of a grid: the page behind a tab, else the box around it.
static QString placeOf(const DataGrid &grid, const QWidget &entry)
{
    QString box;
    for (const QWidget *part = &grid; part != &entry; part = part->parentWidget()) {
        if (auto *tabs = qobject_cast<const QTabWidget *>(part->parentWidget()->parentWidget()))
            return "na zakładce " + PolishUpperCase(tabs->tabText(tabs->indexOf(part)).remove(u'&'));
        if (auto *around = qobject_cast<const QGroupBox *>(part); around && box.isEmpty())
            box = "w tabeli " + PolishUpperCase(around->title().remove(u'&'));
    }
    return box;
}

void TLPRForm::LeaveDetailGrid(DataGrid &grid)
{
    Dataset *rows = grid.dataset();
    if (!rows || !rows->isEditing())
        return;
    try {
        PostWithFieldCheck(*rows);
    } catch (const AbortError &) { // the user himself held it back
        grid.setFocus();
    } catch (const Error &error) {
        ErrorMsg("Wystąpił błąd we wpisie " + placeOf(grid, *PGroupBox) + ".\r\r" + reasonOf(error)
                 + "\r\rWpis zostanie anulowany.");
        rows->cancel();
    }
}

/// Nobody is typing into it, and there is more to see below.
static bool isLookedThrough(const DataGrid &grid)
{
    const QScrollBar &bar = *grid.verticalScrollBar();
    return !grid.dataset()->isEditing() && bar.value() < bar.maximum();
}

bool TLPRForm::GridKeyAction(DataGrid &grid, QKeyEvent &key, QWidget *previous, QWidget *next, QWidget *escape)
{
    Dataset *rows = grid.dataset();
    if (!rows)
        return PozycjaKeyDown(key);
    const bool plain = !isSingleModifier(key);
    const bool ctrl = isOnly(key, Qt::ControlModifier);
    const bool alt = isOnly(key, Qt::AltModifier);
    const int code = key.key();
    const bool tab = code == Qt::Key_Tab || code == Qt::Key_Backtab;
    if (!grid.editable && !tab && code != Qt::Key_PageDown && code != Qt::Key_Escape)
        return false;
    const auto edit = [&, isFirst = rows->isEmpty()] {
        grid.doubleClick ? grid.doubleClick() : rows->edit();
        if (isFirst)
            goToFirstCell(grid);
    };
    if (tab)
        return leaveGrid(grid, code == Qt::Key_Backtab || isOnly(key, Qt::ShiftModifier), previous, next);
    switch (code) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
        if (EnterMovesFocus || !plain)
            return false;
        edit();
        return true;
    case Qt::Key_Escape:
        if (rows->isEditing())
            rows->cancel();
        else if (escape)
            escape->setFocus();
        else
            PozycjaKeyDown(key);
        return true;
    case Qt::Key_PageDown:
        if (!alt && (!plain || isLookedThrough(grid)))
            return false;
        finishRow(grid);
        OkBtnClick();
        return true;
    case Qt::Key_Insert:
    case Qt::Key_F7:
        if (plain) {
            rows->insert();
            goToFirstCell(grid);
        }
        return true;
    case Qt::Key_Delete:
        if (grid.isEditing() && !ctrl)
            return false;
        if ((plain || ctrl) && !rows->isEmpty())
            rows->remove();
        return true;
    case Qt::Key_F8:
        if (plain && !rows->isEmpty())
            rows->remove();
        return true;
    case Qt::Key_F6:
        if (plain)
            edit();
        return true;
    default:
        return PozycjaKeyDown(key);
    }
}

/// In tab order; the navigator of the grid is passed by.
static QWidget *controlBeside(DataGrid &grid, const QWidget &entry, bool back)
{
    const auto step = [=](const QWidget *at) { return back ? at->previousInFocusChain() : at->nextInFocusChain(); };
    for (QWidget *at = step(&grid); at != &grid; at = step(at))
        if (entry.isAncestorOf(at) && canTakeFocus(*at) && !grid.isAncestorOf(at)
            && !qobject_cast<TDBXNavigator *>(at->parentWidget()))
            return at;
    return nullptr;
}

/// Tab goes on from cell to cell and from row to row, and out of the grid at its edges.
bool TLPRForm::leaveGrid(DataGrid &grid, bool back, QWidget *previous, QWidget *next)
{
    Dataset &rows = *grid.dataset();
    if (grid.editable && !grid.editableField(back ? -1 : 1).isEmpty())
        return false; // the grid's next cell
    const bool atEdge = back ? rows.recNo() <= 1 : rows.recNo() >= rows.shownRows();
    if (!atEdge && grid.editable) {
        rows.moveBy(back ? -1 : 1);
        const QList<GridColumn> columns = grid.columns();
        grid.setCurrentField((back ? columns.last() : columns.first()).field);
        return true;
    }
    const auto takes = [](const QWidget *control) { return control && control->isEnabled() && control->isVisible(); };
    if (back && !previous)
        previous = controlBeside(grid, *PGroupBox, true);
    if (!back && !next)
        next = controlBeside(grid, *PGroupBox, false);
    for (QWidget *control : back ? QList<QWidget *>{previous} : QList<QWidget *>{next, OKBtn, ZamknijBtn})
        if (takes(control)) {
            control->setFocus(back ? Qt::BacktabFocusReason : Qt::TabFocusReason);
            break;
        }
    return true;
}

// --- Versions of a row -----------------------------------------------------------------------------------------------

enum HistoryButton { Up, Down, Center, Delete };

void TLPRForm::makeHistoryButtons(QBoxLayout &layout)
{
    m_historyPanel = new QWidget;
    m_historyPanel->hide();
    auto *row = bareLayout<QHBoxLayout>(m_historyPanel);
    row->setSpacing(0);
    const auto add = [&](HistoryButton which, const char *icon, const char *text, auto click) {
        auto *button = new QToolButton;
        button->setAutoRaise(true);
        setIconOrText(*button, icon, text);
        connect(button, &QToolButton::clicked, this, [click] { guarded(click); });
        row->addWidget(button);
        m_historyButtons[which] = button;
    };
    add(Up, "go-up", "^", [this] { BtnUpClick(); });
    add(Down, "go-down", "v", [this] { BtnDownClick(); });
    add(Center, "go-last", ">|", [this] { BtnCenterClick(); });
    add(Delete, "edit-delete", "x", [this] { BtnDelClick(); });
    layout.addWidget(m_historyPanel);
}

/// An older version can only be looked at.
void TLPRForm::showVersion(bool older)
{
    m_older = older;
    for (QWidget *control : PGroupBox->findChildren<QWidget *>())
        if (dynamic_cast<DBControl *>(control) || qobject_cast<DataGrid *>(control))
            control->setEnabled(!older);
    if (auto *data = PGroupBox->findChild<DBMemo *>("Dane"))
        data->setDataSource(older ? HistorySource : &Source);
    UpdateHistoryHints();
}

void TLPRForm::RefreshHistory()
{
    if (!HistoryTable || onList())
        return;
    HistoryTable->EnsureOpen();
    if (m_older)
        showVersion(false);
    const bool several = HistoryTable->recordCount() > 1;
    if (several)
        HistoryTable->last();
    m_historyPanel->setVisible(several);
    UpdateHistoryHints();
}

void TLPRForm::UpdateHistoryHints()
{
    if (!HistoryTable || !HistoryTable->active())
        return;
    const int at = HistoryTable->recNo();
    const int count = HistoryTable->recordCount();
    struct {
        HistoryButton button;
        bool enabled;
        const char *hint, *otherwise;
    } const rows[] = {
        {Up, at > 1, "Pokaż poprzednie dane", "Nie ma wcześniejszych danych"},
        {Down, at < count, "Pokaż następne dane", "To są aktualne dane"},
        {Center, at < count, "Pokaż aktualne dane", "To są aktualne dane"},
        {Delete, count > 1, "Usuń te dane z historii", "To są aktualne dane"},
    };
    for (const auto &row : rows) {
        m_historyButtons[row.button]->setEnabled(row.enabled);
        const QString prefix = HistoryHintPrefix.isEmpty() ? QString() : HistoryHintPrefix + "\n";
        m_historyButtons[row.button]->setToolTip(prefix + (row.enabled ? row.hint : row.otherwise));
    }
}

void TLPRForm::BtnUpClick()
{
    if (!m_older)
        HistoryTable->last();
    HistoryTable->prior();
    showVersion(true);
}

void TLPRForm::BtnDownClick()
{
    HistoryTable->next();
    showVersion(HistoryTable->recNo() < HistoryTable->recordCount());
}

void TLPRForm::BtnCenterClick()
{
    HistoryTable->last();
    showVersion(false);
}

/// Without the present version the one before it becomes the present one.
void TLPRForm::BtnDelClick()
{
    if (HistoryTable->recordCount() < 2)
        return;
    const bool typing = Table->isEditing();
    if (!typing)
        EditWithRetry(*Table); // no colleague changes it while the question is open
    auto giveUp = qScopeGuard([=, this] {
        if (!typing)
            guarded([this] { Table->cancel(); });
    }); // a version in use stays
    if (!userAgrees("Usunąć tę pozycję z historii zmian?"))
        return;
    HistoryTable->remove();
    giveUp.dismiss();
    if (HistoryTable->recNo() == HistoryTable->recordCount()) {
        EditWithRetry(*HistoryTable);
        (*HistoryTable)["DataDo"].clear();
        PostWithFieldCheck(*HistoryTable);
        showVersion(false);
        AfterHistoryChange();
    }
    m_historyPanel->setVisible(HistoryTable->recordCount() > 1);
    UpdateHistoryHints();
}
