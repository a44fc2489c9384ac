/*
 * Builds the list window's toolbar and menus and carries out their commands on `Table`.
 * `UpdateNavigatorButtons` decides what is enabled; the context menu and `EditOrInsert` read that
 * state instead of testing the rights again, so it has to be refreshed when the table's state
 * changes. New rows go through the navigator, and questions before an insert or delete are asked
 * when the table reports it. Clicks run inside `guarded`.
 */
#include "base/formats.h"
#include "core/messages.h"
#include "core/program.h"
#include "core/session.h"
#include "ui/gridmenus.h"
#include "ui/guarded.h"
#include "ui/icons.h"
#include "ui/navigator.h"
#include "ui/periodbox.h"
#include "ui/tlform.h"
#include <QAction>
#include <QMenu>
#include <QPushButton>
#include <QTabWidget>
#include <QToolBar>

// The list window: toolbar, menus, and what they do with the rows.

void ShowNoItems()
{
    WarningMsg("Brak pozycji");
}

// --- Toolbar ---------------------------------------------------------------------------------------------------------

void TLForm::makeToolbar(QToolBar &bar)
{
    bar.setIconSize(QSize(18, 18));
    Navigator = new TDBXNavigator;
    Navigator->SetVisibleButtons({nbxInsert, nbxDelete, nbxEdit, nbxPost, nbxCancel});
    // The hints go by button position, so the buttons that aren't shown have theirs as well.
    Navigator->SetHints({"Pierwsza pozycja", "50 rekordów do tylu", "Poprzednia pozycja", "Następna pozycja",
                         "50 rekordów do przodu", "Ostatnia pozycja", "Nowy (Ins,F7)", "Usuń (Del,F8)", "Popraw (F6)",
                         "Wprowadź zmiany", "Anuluj zmiany", "Odśwież", "Ustaw znacznik", "Idź do znacznika"});
    Navigator->ConfirmDelete = false; // the table's window asks
    Navigator->SetDataSource(&Source);
    // The answer true means that the click is dealt with and the navigator does nothing more.
    // Insert answers true without doing anything when it isn't allowed or a row is being edited;
    // otherwise the navigator inserts. Delete and cancel are left to it.
    Navigator->BeforeAction = [this](TNavigateBtnX button) {
        if (button == nbxEdit)
            EditOrInsert();
        else if (button == nbxRefresh)
            RefreshTable();
        else if (button == nbxPost)
            PostWithFieldCheck(*Table);
        else
            return button == nbxInsert && (!CanInsert || Table->isEditing());
        return true;
    };
    bar.addWidget(Navigator);

    // `click` is captured by value, because the parameter is gone when the action is triggered.
    const auto add = [&](const char *icon, const char *text, const char *hint, auto click) {
        QAction *action = bar.addAction(themeIcon(icon), text);
        action->setToolTip(hint);
        connect(action, &QAction::triggered, this, [click] { guarded(click); });
        return action;
    };
    PrnBtn = add("document-print", "Wydruki", "Wydruki (F2)", [this] { PrintMenuPopup(); });
    SearchBtn = add("edit-find", "Szukaj", "Szukaj (Ctrl+F7)", [this] { SearchBtnClick(); });
    StLocBtn = add("configure", "Właściwości", "Właściwości (F4)", [this] { StLocBtnClick(); });
    QueryBtn = add("view-filter", "Filtr", "Filtr (+/- z klawiatury numerycznej)",
                   [this] { gridMenus().conditions(*this, GridMenus::Leave); });
    SumeBtn = add("gnumeric-autosum", "Suma", "Suma tabeli (Ctrl+Enter)", [this] { ToggleSums(); });
    ChgColsBtn = add("view-file-columns", "Kolumny", "Kolumny tabeli  (Ctrl+F4)", [this] { ChgColsBtnClick(); });
    // The click calls `conditions` without a test, and an empty function would throw. It is looked
    // at once, so it must be set before the toolbar is made.
    QueryBtn->setVisible(bool(gridMenus().conditions));
}

QAction *TLForm::AddButton(const ExtraButton &button)
{
    // One separator, before the first extra button, parts them from the window's own.
    if (m_extra.isEmpty())
        m_toolbar->addSeparator();
    QAction *action = m_toolbar->addAction(themeIcon(button.icon), button.hint);
    connect(action, &QAction::triggered, this, [click = button.click] { guarded(click); });
    m_extra.append({button, action});
    return action;
}

// Has to run after each change of page: sums and columns belong to the list only, and extra
// buttons choose their pages by `onList` and `onEntry`.
void TLForm::ArrangeToolbar()
{
    const bool list = MainPage->currentWidget() == Lista;
    SumeBtn->setVisible(list);
    ChgColsBtn->setVisible(list);
    for (const Extra &extra : m_extra)
        extra.action->setVisible(list ? extra.button.onList : extra.button.onEntry);
}

int TLForm::toolbarWidth() const
{
    // `isHidden` tells whether the button was hidden on purpose; `isVisible` would also be false
    // while the window itself isn't shown yet.
    return m_toolbar->sizeHint().width() + (ZamknijBtn->isHidden() ? 0 : ZamknijBtn->sizeHint().width());
}

void TLForm::UpdateNavigatorButtons()
{
    if (!Table || !Table->active())
        return;
    const bool editing = Table->isEditing();
    const bool rows = !Table->isEmpty();
    // While a row is edited, only post and cancel remain. An empty list offers refresh and, if
    // allowed, insert; moving, editing and deleting need rows as well.
    NavigatorButtons enabled{nbxRefresh};
    if (editing)
        enabled = {nbxPost, nbxCancel};
    else if (CanInsert)
        enabled.insert(nbxInsert);
    if (!editing && rows) {
        enabled.unite({nbxFirst, nbxPrior, nbxNext, nbxLast});
        if (CanEdit)
            enabled.insert(nbxEdit);
        if (CanDelete)
            enabled.insert(nbxDelete);
    }
    Navigator->SetEnabledButtons(enabled);
    for (QAction *action : {SearchBtn, QueryBtn, SumeBtn})
        action->setEnabled(!editing && rows);
    PrnBtn->setEnabled(!editing && (rows || PrintWhenEmpty));
    StLocBtn->setEnabled(!editing);
    ChgColsBtn->setEnabled(!editing);
    // An `always` button ignores both editing and an empty list.
    for (const Extra &extra : m_extra)
        extra.action->setEnabled(extra.button.always || (!editing && rows));
}

void TLForm::SourceStateChange()
{
    UpdateNavigatorButtons();
}

// --- What the table says ---------------------------------------------------------------------------------------------

void TLForm::tableMessage(QzTable &table, TableMessage message)
{
    if (isShowing() || &table != Table)
        return;
    switch (message) {
    case TableMessage::BeforeInsert:
        beforeInsert();
        break;
    case TableMessage::BeforeDelete:
        beforeDelete();
        break;
    case TableMessage::AfterPost:
    case TableMessage::AfterCancel:
    case TableMessage::AfterDelete:
    case TableMessage::HighlightChanged:
        UpdateNavigatorButtons();
        break;
    // The freeze must outlast this call, so its object lives in `m_frozen` until the table reports
    // that the link is resumed.
    case TableMessage::LinkSuspended:
        m_frozen = std::make_unique<ControlsDisabled>(table);
        break;
    case TableMessage::LinkResumed:
        m_frozen.reset();
        break;
    case TableMessage::HighlightDeleteEnd:
        ApplyFilters();
        break;
    default:
        break;
    }
}

/// A new row on a date outside the window's month or year would vanish from it.
void TLForm::beforeInsert()
{
    const QDate today = WorkingDate();
    // Only a month or a whole year is checked; from-to and everything raise no question.
    if (PeriodMode == Period::Own && CurMonth < FromTo && !DateInPeriod(today, BeginDate, EndDate)) {
        const Answer answer =
            ConfirmMsg("Bieżąca data (" + formatDate(today) + ") nie należy do wybranego okresu ("
                       + formatDate(BeginDate) + " - " + formatDate(EndDate) + "). Dostosować okres?");
        if (answer != Answer::Yes)
            Table->Veto();
        // These four describe one period and change together. With the working date 5 April 2024
        // and March shown, Yes gives month 4 of 2024, 1 to 30 April. A whole-year window narrows
        // to that one month.
        CurYear = today.year();
        CurMonth = today.month();
        BeginDate = StartOfMonthDate(today);
        EndDate = EndOfMonthDate(today);
        SetStatusBar();
    }
    BeforeInsert();
}

void TLForm::beforeDelete()
{
    // `F8BtnClick` removes the row without looking at the button, so the right is tested here too.
    if (!CanDelete)
        Table->Veto();
    const QString name = Table->OutTableName().isEmpty() ? "TABLE._OUTTABLENAME" : Table->OutTableName();
    // Any answer other than Yes vetoes the deletion. Tables with `BeforeDeleteConfirmation` off
    // are not asked about.
    if (Table->BeforeDeleteConfirmation
        && ConfirmMsg("Na pewno usunąć z okna " + name + "?", Buttons::YesNo, Answer::No) != Answer::Yes)
        Table->Veto();
}

// --- Commands --------------------------------------------------------------------------------------------------------

void TLForm::EditOrInsert()
{
    // On an empty table, editing means a new row. Otherwise the button's state decides, which
    // covers `CanEdit` and does nothing while a row is already being edited.
    if (Table->isEmpty() && !Table->isEditing())
        F7BtnClick();
    else if (Navigator->isButtonEnabled(nbxEdit))
        EditWithRetry(*Table);
}

void TLForm::F5BtnClick()
{
    isMaximized() ? showNormal() : showMaximized();
}

void TLForm::F7BtnClick()
{
    // Going through the navigator keeps the checks in `BeforeAction`.
    Navigator->BtnClick(nbxInsert);
}

void TLForm::F8BtnClick()
{
    if (Table->isEmpty())
        ShowNoItems();
    else
        Table->remove();
}

void TLForm::RefreshTable()
{
    Table->RefreshKeepPosition();
}

void TLForm::CopyRecord()
{
    Table->StoreBuffer();
    m_copied = true;
}

void TLForm::PasteRecord()
{
    // The buffer may fill this one new row only, so the guard resets the flag even when the insert
    // throws. An exception also leaves `m_copied` set, and the menu still offers to paste; after a
    // normal return it needs a new copy.
    Table->FillFromBuffer = true;
    const auto done = qScopeGuard([this] { Table->FillFromBuffer = false; });
    F7BtnClick();
    m_copied = false;
}

/// Toggles the highlights of the rows from the one clicked to the one that was current before.
void TLForm::copyHighlight(int from, int to)
{
    HideSums();
    const PositionKept frozen(*Table);
    // Grid rows count from 0 and records from 1, and either end may be the larger. From 5 to 2
    // toggles records 3 to 6, both ends included.
    for (int row = std::min(from, to); row <= std::max(from, to); ++row) {
        Table->setRecNo(row + 1);
        Table->ToggleHighlight();
    }
}

/// Gives the dragged row the place of the row it was dropped on; the table renumbers those behind it.
void TLForm::dropRow(int from, int to)
{
    // `peek` must live until the value is read, because it is what points the table at the other
    // row.
    const auto valueAt = [this](int row, const char *field) {
        const RowPeek peek(*Table, row);
        return (*Table)[field].value();
    };
    // Both values are read by row number before anything moves. The dragged row is then found by
    // its "@I", and if it is gone nothing changes. A row with "@J" 7 dropped on one with 3 gets 3.
    const QVariant place = valueAt(to, "@J");
    const QVariant dragged = valueAt(from, "@I");
    const LinkSuspended suspended(*Table);
    if (!Table->locate("@I", {dragged}))
        return;
    EditWithRetry(*Table);
    (*Table)["@J"].setValue(place);
    PostWithFieldCheck(*Table);
}

void TLForm::workingDateDialog()
{
    if (PeriodMode != Period::Working || Table->isEditing() || !program().showDatesDialog)
        return;
    // The new dates may change which rows are shown, so the current one is remembered before the
    // dialog opens. If it can't be found afterwards, the last row becomes current.
    RememberCurrentId();
    if (program().showDatesDialog() && CurrentId > 0 && Table->active() && !LocateCurrentId())
        Table->last();
}

// --- Menus -----------------------------------------------------------------------------------------------------------

void TLForm::makeGridMenu()
{
    PrintMenu = new QMenu(this);
    GridPopupMenu = new QMenu(this);
    LGrid->setContextMenuPolicy(Qt::CustomContextMenu);
    // A scroll area reports this position in viewport coordinates, so the viewport has to map it.
    connect(LGrid, &QWidget::customContextMenuRequested, this,
            [this](QPoint at) { GridPopupMenu->popup(LGrid->viewport()->mapToGlobal(at)); });
    connect(GridPopupMenu, &QMenu::aboutToShow, this, [this] { guarded([this] { GridPopupMenuPopup(); }); });
}

/// The menu is made anew whenever it opens. The keys named in it belong to the window, wherever the focus is.
void TLForm::GridPopupMenuPopup()
{
    GridPopupMenu->clear();
    const bool browsing = !Table->isEditing();
    const bool list = MainPage->currentWidget() == Lista;
    // Each item made here is greyed while a row is edited, whatever its own condition says. The
    // text after the tab is only displayed and sets no shortcut.
    const auto add = [&](QMenu &menu, const char *text, bool enabled, auto click) {
        QAction *action = menu.addAction(text);
        action->setEnabled(browsing && enabled);
        connect(action, &QAction::triggered, this, [click] { guarded(click); });
        return action;
    };
    QMenu &menu = *GridPopupMenu;
    add(menu, "Nowy\tIns", Navigator->isButtonEnabled(nbxInsert), [this] { F7BtnClick(); });
    add(menu, "Usuń\tDel", Navigator->isButtonEnabled(nbxDelete), [this] { F8BtnClick(); });
    add(menu, "Popraw\tF6", Navigator->isButtonEnabled(nbxEdit), [this] { EditOrInsert(); });
    menu.addSeparator();
    add(menu, "Kopiuj\tCtrl+Ins", !Table->isEmpty(), [this] { CopyRecord(); });
    add(menu, "Wklej\tShift+Ins", m_copied, [this] { PasteRecord(); });
    add(menu, "Odśwież\tCtrl+F5", true, [this] { RefreshTable(); });
    menu.addSeparator();
    // These items trigger the toolbar's action, so both share one handler and one enabled state.
    // An item disappears with its button, except the sum: its button is hidden beside the entry
    // page, but the item stays there, greyed.
    const auto like = [&](const char *text, const QAction *button, bool enabled) {
        QAction *action =
            add(menu, text, enabled && button->isEnabled(), [button] { const_cast<QAction *>(button)->trigger(); });
        action->setVisible(button->isVisible() || button == SumeBtn);
    };
    like("Wydruki\tF2", PrnBtn, true);
    like("Szukaj\tCtrl+F7", SearchBtn, true);
    like("Właściwości\tF4", StLocBtn, true);
    like("Filtr", QueryBtn, list);
    like("Suma listy", SumeBtn, list);
    like("Kolumny listy\tCtrl+F4", ChgColsBtn, list);
    addHighlightMenu(menu, browsing && list);
    // A submenu without fillers is left out. Import is offered to user number 1 only, and both
    // submenus need the right "NA_EI".
    const auto fill = [&](const char *text, const QList<GridMenus::Filler> &fillers) {
        if (fillers.isEmpty())
            return;
        QMenu *data = menu.addMenu(text);
        data->setEnabled(browsing && hasRight("NA_EI"));
        for (const auto &filler : fillers)
            filler(*this, *data);
    };
    menu.addSeparator();
    if (CurrentUserNumber() == 1)
        fill("&Import danych", gridMenus().import);
    fill("E&ksport danych", gridMenus().exports);
}

void TLForm::addHighlightMenu(QMenu &menu, bool enabled)
{
    // Without the field "@P" the table gets no highlight submenu.
    if (!Table->findField("@P"))
        return;
    QMenu *marks = menu.addMenu("Podświetlenia");
    marks->setEnabled(enabled);
    const auto add = [&](const char *text, auto click) {
        connect(marks->addAction(text), &QAction::triggered, this, [click] { guarded(click); });
    };
    add("Pokaż tylko podświetlone (Ctrl +)", [this] { ShowHighlightedOnly(true); });
    add("Pokaż wszystkie (Ctrl -)", [this] { ShowHighlightedOnly(false); });
    marks->addSeparator();
    add("Podświetl wszystkie\tCtrl+A", [this] { Table->HighlightAll(); });
    add("Odświetl wszystkie\tCtrl+N", [this] { Table->UnhighlightAll(); });
    add("Zmień podświetlenie wszystkim\tCtrl+C", [this] { Table->InvertHighlights(); });
    add("Usuń podświetlone\tCtrl+D", [this] { deleteHighlighted(); });
    marks->addSeparator();
    add("Zapisz bieżące podświetlenia", [this] { saveHighlights(); });
    add("Odczytaj podświetlenia z definicji", [this] { readHighlights(); });
}

void TLForm::PrintMenuPopup()
{
    // Covers calls that don't come from a click on the button, which may be disabled then.
    if (!PrnBtn->isEnabled())
        return;
    PrintMenu->clear();
    for (const auto &filler : gridMenus().print)
        filler(*this, *PrintMenu);
    // The toolbar may have no visible widget for the action, for instance when it is hidden or
    // doesn't fit; the menu then opens at a fixed point of the window. A menu that no filler added
    // to isn't opened.
    QWidget *button = m_toolbar->widgetForAction(PrnBtn);
    const bool shown = button && button->isVisible();
    if (!PrintMenu->isEmpty())
        PrintMenu->popup(shown ? button->mapToGlobal(QPoint(0, button->height())) : mapToGlobal(QPoint(10, 85)));
}
