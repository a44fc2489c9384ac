/*
 * Turns key presses in the query window into commands and builds its two popup menus. FormKeyDown
 * takes keys for the whole window and passes them through helper handlers, the first to return
 * true ending the matter; LGridKeyDown does the same for the grid. Many keys trigger the toolbar
 * actions instead of calling the operation, so a disabled action ignores its key as it ignores a
 * click. The menus go through the same actions and commands, and each keeps one QMenu that is
 * refilled before it opens.
 */
#include "core/program.h"
#include "ui/controls/controllooks.h"
#include "ui/controls/guarded.h"
#include "ui/controls/icons.h"
#include "ui/windows/gridmenus.h"
#include "ui/windows/queryform.h"
#include <QAction>
#include <QKeyEvent>
#include <QMenu>
#include <QPushButton>
#include <QToolBar>

// The query window: keys and menus.

// --- Keys of the window ----------------------------------------------------------------------------------------------

void T_frmQueryForm::letChoose()
{
    // FormKeyDown reads this flag before anything else. The new caption matters as well: pageKey
    // opens the row page on Enter only while the button says "Zamknij".
    m_isChoosing = true;
    btnClose->setText("Wybierz");
    btnClose->setIcon(themeIcon("dialog-ok-apply"));
}

bool T_frmQueryForm::FormKeyDown(QKeyEvent &key)
{
    const bool leaves = key.key() == Qt::Key_Escape;
    // While rows are being chosen, Esc and Enter must be decided before pageKey, which would give
    // them another meaning. Esc goes to close() directly, because btnCloseClick would take the
    // row.
    if (m_isChoosing && (leaves || (isEnter(key) && !isSingleModifier(key)))) {
        leaves ? void(close()) : btnCloseClick();
        return true;
    }
    // layoutKey has to come before the switch: the F12 case there returns true whatever modifiers
    // are held and would swallow Ctrl+Alt+F12.
    if (GridWindow::FormKeyDown(key) || layoutKey(key) || pageKey(key) || highlightKey(key))
        return true;
    const bool plain = !isSingleModifier(key);
    const bool ctrl = isOnly(key, Qt::ControlModifier);
    switch (key.key()) {
    case Qt::Key_F2:
        popupPrintMenu();
        // popup() returns without waiting for a choice, so the first entry can be selected once
        // the menu is open.
        chooseFirstEntry();
        return true;
    case Qt::Key_F3:
        // The empty point is (0, 0), so from the keyboard the menu opens at the top left corner of
        // the rows.
        popupRowMenu({});
        chooseFirstEntry();
        return true;
    case Qt::Key_F4:
        if (ctrl)
            columnsDialog();
        else if (plain)
            filterDialog();
        return plain || ctrl;
    case Qt::Key_F5:
        if (plain)
            isMaximized() ? showNormal() : showMaximized();
        else if (ctrl && page() == Lista)
            RunQuery(); // what others stored meanwhile
        // Ctrl+F5 counts as handled on the other pages too, although it runs nothing there.
        return plain || ctrl;
    case Qt::Key_F6:
        // trigger() returns nothing, so the comma supplies the true. Without `plain` the right
        // side is skipped and the key is reported as not handled.
        return plain && (m_edit->trigger(), true);
    case Qt::Key_F7:
        // Any F7 that isn't Ctrl+F7 inserts a row.
        ctrl ? search() : m_insert->trigger();
        return true;
    case Qt::Key_F8:
        return plain && (m_delete->trigger(), true);
    case Qt::Key_F12:
        // The dialog is optional and is called only if the program has set one; the key is used up
        // either way.
        if (key.modifiers() == Qt::NoModifier && program().showDatesDialog)
            program().showDatesDialog();
        return true;
    default:
        return false;
    }
}

/// Enter shows the row where the window has a page for it, and moves on between the controls there; Esc goes back, and
/// from the list out of the window.
bool T_frmQueryForm::pageKey(const QKeyEvent &key)
{
    const bool enter = isEnter(key);
    if (isSingleModifier(key) || (!enter && key.key() != Qt::Key_Escape))
        return false;
    if (!enter) {
        page() == Lista ? btnCloseClick() : setPage(Lista);
        return true;
    }
    // Off the list, Enter is left to others unless EnterMovesFocus is set. The cast is valid
    // because FormKeyDown, the caller, holds a changeable event.
    if (page() != Lista)
        return EnterMovesFocus && enterKey(*focusWidget(), const_cast<QKeyEvent &>(key));
    // The caption is compared without its mnemonic sign. A button with another caption, such as
    // "Wybierz" from letChoose, means that Enter has another use in this window.
    if (focusWidget() != FGrid || !m_tabs->isTabVisible(Pozycja) || btnClose->text().remove(u'&') != "Zamknij")
        return false;
    setPage(Pozycja);
    return true;
}

/// F11 brings back the layout that everybody starts with, F12 makes the present one that.
bool T_frmQueryForm::layoutKey(const QKeyEvent &key)
{
    // testFlags asks for both modifiers at once; Shift held as well makes no difference.
    if (!key.modifiers().testFlags(Qt::ControlModifier | Qt::AltModifier))
        return false;
    if (key.key() == Qt::Key_F11)
        applyLayout(true);
    else if (key.key() == Qt::Key_F12)
        storeDefaultLayout();
    else
        return false;
    return true;
}

bool T_frmQueryForm::highlightKey(const QKeyEvent &key)
{
    if (!isOnly(key, Qt::ControlModifier) || focusWidget() != FGrid) // elsewhere Ctrl+C copies a text
        return false;
    // Plus and minus count only from the keypad; those of the main keys are returned as not
    // handled.
    const bool keypad = key.modifiers() & Qt::KeypadModifier;
    // Qt's key codes for letters equal the capital letters, so Key_A turns directly into the
    // command 'A'.
    if (key.key() == Qt::Key_A || key.key() == Qt::Key_C || key.key() == Qt::Key_N)
        HighlightCommand(QChar(key.key()));
    else if (key.key() == Qt::Key_Plus && keypad)
        ShowHighlightedRows();
    else if (key.key() == Qt::Key_Minus && keypad)
        ShowAllRows();
    else
        return false;
    return true;
}

// --- Keys of the grid ------------------------------------------------------------------------------------------------

bool T_frmQueryForm::LGridKeyDown(QKeyEvent &key)
{
    const bool plain = !isSingleModifier(key);
    const bool ctrl = isOnly(key, Qt::ControlModifier);
    switch (key.key()) {
    case Qt::Key_Up:
    case Qt::Key_Down:
        return markKey(key);
    case Qt::Key_Return:
    case Qt::Key_Enter:
        return ctrl && (m_sum->trigger(), true);
    case Qt::Key_Insert:
        return plain && (m_insert->trigger(), true);
    case Qt::Key_Delete:
        return plain && (m_delete->trigger(), true);
    case Qt::Key_F:
        // Leaves the switch instead of returning, so that a typed "f" still reaches the letter
        // test below and starts a search.
        if (!ctrl)
            break;
        search();
        return true;
    case Qt::Key_L:
        if (!ctrl)
            break;
        searchAgain();
        return true;
    default:
        break;
    }
    // Modifier and function keys bring no text, so emptiness is tested before the first character
    // is read.
    const bool letter = !key.text().isEmpty() && key.text().at(0).isLetterOrNumber();
    if (!letter || ctrl || isOnly(key, Qt::AltModifier))
        return false;
    search(key.text());
    return true;
}

/// Shift with Up or Down marks the row that is left, once: at the end of the list the same key does not unmark it.
bool T_frmQueryForm::markKey(const QKeyEvent &key)
{
    if (!mayHighlight() || rows()->isEmpty())
        return false;
    const bool up = key.key() == Qt::Key_Up;
    // Cleared before the Shift test, so an arrow without Shift also forgets the end that was
    // reached.
    const int ended = std::exchange(m_endedBy, 0);
    if (!isOnly(key, Qt::ShiftModifier))
        return false;
    const HighlightedRows::Row row = currentRow();
    // Shift+Down on an unmarked last row marks it and stores the key; pressed again, it finds the
    // same key and a marked row and leaves the mark. Shift+Up after that is a different key, so it
    // unmarks the row and moves up.
    if (ended != key.key() || !Highlighted.contains(row))
        ToggleHighlight(row.first, row.second);
    rows()->moveBy(up ? -1 : 1);
    // The same row after the move means that there was none further in this direction.
    if (currentRow() == row)
        m_endedBy = key.key();
    FGrid->viewport()->update();
    return true;
}

// --- Menus -----------------------------------------------------------------------------------------------------------

/// A menu to fill anew. It stays after its command: while that shows how far it is, it lets events through, and a menu
/// that was deleted then would still have to end the click.
static QMenu &emptiedMenu(QWidget &window, const char *name)
{
    // The window owns the menus, and the object name set below is how the next call finds the one
    // it made.
    auto *menu = window.findChild<QMenu *>(name, Qt::FindDirectChildrenOnly);
    if (!menu) {
        menu = new QMenu(&window);
        menu->setObjectName(name);
    }
    emptyMenu(*menu);
    return *menu;
}

void T_frmQueryForm::popupRowMenu(QPoint at)
{
    QMenu &menu = emptiedMenu(*this, "rowMenu");
    ppmF3Popup(menu);
    menu.popup(FGrid->viewport()->mapToGlobal(at));
}

void T_frmQueryForm::ppmF3Popup(QMenu &menu)
{
    // A hidden action gets no entry and a disabled one a grey entry. The action is captured by
    // value because the entry outlives this call. The part of the text after the tab is only
    // displayed; the key handlers above do the work.
    const auto add = [&](const char *text, QAction *button) {
        if (button->isVisible())
            addEntry(menu, text, [button] { button->trigger(); })->setEnabled(button->isEnabled());
    };
    add("Nowy\tIns", m_insert);
    add("Usuń\tDel", m_delete);
    add("Popraw\tF6", m_edit);
    if (EditingAllowed)
        menu.addSeparator();
    add("Wydruki\tF2", btnDrukuj);
    add("Szukaj\tCtrl+F7", btnSzukaj);
    add("Właściwości\tF4", m_filter);
    add("Suma listy\tCtrl+Enter", m_sum);
    if (mayHighlight())
        addHighlightMenu(*menu.addMenu("Podświetlenia"));
    // There is nothing to export while the query is closed and rows() is null.
    if (rows())
        addExportMenu(*this, menu);
}

void T_frmQueryForm::addHighlightMenu(QMenu &menu)
{
    addEntry(menu, "Podświetl wszystkie\tCtrl+A", [this] { HighlightCommand(u'A'); });
    addEntry(menu, "Odświetl wszystkie\tCtrl+N", [this] { HighlightCommand(u'N'); });
    addEntry(menu, "Zmień podświetlenie wszystkim\tCtrl+C", [this] { HighlightCommand(u'C'); });
    menu.addSeparator();
    addEntry(menu, "Pokaż tylko podświetlone (Ctrl +)", [this] { ShowHighlightedRows(); });
    addEntry(menu, "Pokaż wszystkie (Ctrl -)", [this] { ShowAllRows(); });
    menu.addSeparator();
    addEntry(menu, "Zapisz bieżące podświetlenia", [this] { saveHighlights(); });
    addEntry(menu, "Odczytaj podświetlenia z definicji", [this] { readHighlights(); });
}

void T_frmQueryForm::popupPrintMenu()
{
    if (!btnDrukuj->isEnabled())
        return;
    QMenu &menu = emptiedMenu(*this, "printMenu");
    fillPrintMenu(*this, menu, {}, true);
    // widgetForAction gives null for an action that isn't on the toolbar, and the button may be
    // hidden; the menu then opens at a fixed place in the window.
    const QWidget *button = m_toolbar->widgetForAction(btnDrukuj);
    const bool shown = button && button->isVisible();
    menu.popup(shown ? button->mapToGlobal(QPoint(0, button->height())) : mapToGlobal(QPoint(10, 85)));
}
