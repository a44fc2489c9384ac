/*
 * Shows one table as a list, and can run as a dialog in which the user chooses a row. The
 * constructor ties the grid, the data source and the session to the window's methods. FormShow
 * takes the table through bindTable and marks it with Table->Window; FormClose, or showFailed
 * after an error, lets it go. That mark decides whether the window may still touch the table.
 * Choose runs the same showing and closing inside exec and reads the answer from CurrentId.
 */
#include "ui/windows/tlform.h"

#include "base/folders.h"
#include "base/polish.h"
#include "core/condmessages.h"
#include "core/exceptions.h"
#include "core/messages.h"
#include "core/program.h"
#include "core/session.h"
#include "core/sessionlog.h"
#include "core/sharedfiles.h"
#include "core/typedrows.h"
#include "ui/controls/guarded.h"
#include "ui/controls/icons.h"
#include "ui/controls/navigator.h"
#include "ui/controls/periodbox.h"
#include "ui/grid/sumsrow.h"
#include "ui/windows/statuspanels.h"
#include "ui/windows/windowroom.h"
#include <QAbstractButton>
#include <QApplication>
#include <QComboBox>
#include <QFormLayout>
#include <QPointer>
#include <QPushButton>
#include <QTabWidget>
#include <QToolBar>
#include <QWindow>

// The list window: its parts, and its life from showing to closing.

TLForm::TLForm(QWidget *parent) : GridWindow(parent), LGrid(&grid())
{
    makeParts();
    makeGridMenu();
    LGrid->doubleClick = [this] { Choosing() ? ZamknijBtnClick() : EditOrInsert(); };
    LGrid->paintCell = [this](CellPaint &cell) { drawCell(cell); };
    LGrid->columnsChanged = [this] { m_sums->update(); };
    // False leaves a plain click to the grid. Shift copies the highlight over the rows between, as
    // from 3 to 7; Ctrl alone touches only the clicked row, 7. With both keys Shift wins.
    LGrid->rowClick = [this](int from, int to, Qt::KeyboardModifiers keys) {
        if (!(keys & (Qt::ControlModifier | Qt::ShiftModifier)))
            return false;
        guarded([=, this] { keys &Qt::ShiftModifier ? copyHighlight(from, to) : copyHighlight(to, to); });
        return true;
    };
    // Dropping a row makes sense only in the order of "@J" and with a second row to pass; the user
    // must also be allowed both to edit and to create.
    LGrid->mayDragRows = [this] {
        return Table->indexFieldNames() == "@J" && Table->recordCount() > 1 && Table->MayEdit && Table->MayCreate;
    };
    LGrid->rowDropped = [this](int from, int to) { dropRow(from, to); };
    m_stateListener = Source.listen([this](DataEvent event, Field *) {
        if (!Table || dataset() != Table || Table->Window != this || !Table->active() || isShowing())
            return; // the window lets its table go, or hasn't taken it yet
        if (event == DataEvent::StateChanged)
            SourceStateChange();
        else if (event == DataEvent::RowsChanged) // as when the window of their owner moved on
            UpdateNavigatorButtons();
        if (event != DataEvent::UpdateRecord) {
            followRow();
            applyDueFilter();
        }
    });
    // A hidden window can skip this, as FormShow sets the date itself when it works by the working
    // period.
    connect(&session(), &Session::datesChanged, this, [this] {
        if (isVisible())
            guarded([this] { PeriodMode == Period::Working ? SetDate() : SetStatusBar(); });
    });
}

TLForm::~TLForm()
{
    // The listener goes first, so that no event reaches a window half taken down. The table may
    // outlive the window, so its pointer is cleared, but only if it is this window's.
    Source.ignore(m_stateListener);
    m_frozen.reset();
    if (Table && Table->Window == this)
        Table->Window = nullptr;
}

void TLForm::makeParts()
{
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(2, 2, 2, 2);
    layout->setSpacing(2);

    m_toolbar = new QToolBar;
    makeToolbar();
    ZamknijBtn = new QPushButton;
    // Without this, Enter pressed elsewhere in the dialog could press the button. Focus by Tab
    // alone keeps a click from taking the keyboard away from the list.
    ZamknijBtn->setAutoDefault(false);
    ZamknijBtn->setFocusPolicy(Qt::TabFocus);
    connect(ZamknijBtn, &QPushButton::clicked, this, [this] { guarded([this] { ZamknijBtnClick(); }); });
    auto *top = new QHBoxLayout;
    top->addWidget(m_toolbar, 1);
    top->addWidget(ZamknijBtn);
    layout->addLayout(top);

    Lista = new QWidget;
    auto *page = bareLayout<QVBoxLayout>(Lista);
    ListPanel = new QWidget;
    page->addWidget(ListPanel);
    auto *list = bareLayout<QVBoxLayout>(ListPanel);
    list->setSpacing(0);
    list->addWidget(LGrid, 1);
    m_sums = new class SumsRow(*LGrid);
    list->addWidget(m_sums);
    MainPage = new QTabWidget;
    MainPage->setDocumentMode(true);
    MainPage->addTab(Lista, "Lista");
    MainPage->tabBar()->hide();
    layout->addWidget(MainPage, 1);

    StatusBar = new StatusPanels;
    // Panels 0 and 1 show the counts. Panel 4 opens the working date in any mode, panels 2 and 3
    // only when the period is the working one; otherwise they act as the panels from 5 on do.
    StatusBar->click = [this](int panel) {
        if (panel < 2)
            showCounts();
        else if (panel > 4 || (panel < 4 && PeriodMode != Period::Working))
            StLocBtnClick();
        else
            workingDateDialog();
    };
    layout->addWidget(StatusBar);

    UPanel = new QWidget(this);
    UPanel->hide();
    m_properties = new QFormLayout(UPanel);
    m_index = new QComboBox;
    m_index->setObjectName("IndexCombo");
    m_index->setToolTip("Sposób uporządkowania pozycji na ekranie");
    m_properties->addRow("&Uporządkowanie:", m_index);
    m_period = new PeriodBox("Okres");
    m_properties->addRow(m_period);
}

// Sets what FormShow demands, so it must be called before the window is first shown. A table in
// the installation folder can be opened without a firm.
void TLForm::beDictionary(QzTable &table, const QString &name, const QString &help, const QString &search)
{
    setObjectName("frm" + name);
    Table = &table;
    IniSection = name;
    HelpTopic = help;
    DefaultSearchField = search;
    NeedsFirm = table.definition()->folder != Folder::Installation;
    StatusBar->hide();
}

void TLForm::addProperty(const QString &label, QWidget *control)
{
    m_properties->addRow(label, control);
}

// --- Showing ---------------------------------------------------------------------------------------------------------

void TLForm::ShowWindow()
{
    setModal(false);
    show();
    if (isVisible())
        showOnTop(*this);
}

int TLForm::ShowModalView()
{
    return exec();
}

void TLForm::FormShow()
{
    // These checks throw before bindTable, so a window that fails here has not yet marked the
    // table as its own.
    if (!Table)
        throw Error("Nieokreślony TABLE");
    if (windowTitle().isEmpty())
        setWindowTitle(Table->outTableName());
    if (IniSection.isEmpty())
        throw Error("Nieokreślony INISECTION");
    if (NeedsFirm && session().firm().number <= 0)
        throw Error("Nieokreślona firma");
    if (program().checkSessionAlive)
        program().checkSessionAlive();
    if (const QString unknown = CheckDiskFree(folderForFiles(), 50); !unknown.isEmpty())
        ShowCondWarning(CondMessage::UnknownDiskSpace, unknown);

    bindTable();
    ReadFormStatus();
    if (PeriodMode == Period::Working)
        SetDate();
    MainPage->setCurrentWidget(Lista);
    Navigator->ReleaseButtons();
    HideSums();
    load(false);
    // The remembered search field may be missing from this table; then the default serves, and if
    // that is missing too, none.
    if (!Table->findField(SearchField))
        SearchField = Table->findField(DefaultSearchField) ? DefaultSearchField : QString();
    BeforeCallStatus();
    ApplyFilters();
    // Comes after the filters, since the starting row is looked for among the rows they leave.
    if (m_choosing)
        prepareChoose();
    showCloseButton();
    ArrangeToolbar();
    UpdateNavigatorButtons();
    followRow();
}

void TLForm::bindTable()
{
    Table->Window = this;
    if (program().applyTableRights)
        program().applyTableRights(*Table);
    // The period has to be in the filter before the table opens, or all rows would be read first.
    // A table in the middle of an edit is left as it stands.
    if (!Table->isEditing() && !DateField.isEmpty()) { // then only the rows of the period are read, and shown
        const SilentMeanwhile silent(*Table);
        readPeriod();
        // Starts from an empty filter, so that no condition from an earlier showing remains.
        Table->PropertiesFilter.clear();
        addPeriodFilter();
        Table->applyFilterParts();
        readOrder();
    }
    // EnsureOpen stands first, so it is called during an edit too; only the refresh is held back
    // then, to spare the row being typed.
    if (!Table->EnsureOpen() && !Table->isEditing())
        Table->refresh(); // what others wrote meanwhile
    Table->restoreCurrentId();
    // Comes last: until the source has the table, the listener of the constructor ignores its
    // events.
    Source.setDataset(Table);
}

void TLForm::showFailed(const Error &error)
{
    // Undoes what bindTable may have done already, so that another window can take the table.
    Source.setDataset(nullptr);
    if (Table && Table->Window == this)
        Table->Window = nullptr;
    if (error.kind == ErrorKind::Aborted)
        return;
    if (error.kind == ErrorKind::TableBusy && !error.user.isEmpty()) {
        ErrorMsg(translateError(error).text + "\r\rPoproś użytkownika " + PolishUpperCase(error.user)
                 + " żeby opuścił program i spróbuj ponownie.");
        if (program().logOffAndQuit)
            program().logOffAndQuit();
        return;
    }
    const QString name = Table ? " " + PolishUpperCase(Table->outTableName()) : QString();
    const bool damaged = error.kind == ErrorKind::Corrupt || (Table && NeedsDatabaseVerification(error));
    // WindowRegistry::open looks at this flag and deletes the window, so that the next command
    // begins with a new one.
    OpenFailed = damaged || IniSection.isEmpty();
    ErrorMsg("Błąd otwarcia okna" + name + ":\r\n\r\n" + reasonOf(error)
             + (damaged ? "\r\n\r\nUruchom ponownie program i zweryfikuj bazę danych poleceniem:\r\n"
                          "ZBIORY-NARZĘDZIA-WERYFIKACJA BAZY DANYCH"
                        : ""));
    if (OpenFailed && isModal() && program().logOffAndQuit) // the work that waits for it would go on without it
        program().logOffAndQuit();
}

void TLForm::FormActivate()
{
    // WindowRegistry::open compares this name to tell the window in use, which it closes, from one
    // it brings forward.
    session().activeWindow = objectName();
    if (Table)
        Table->RightsEnforced = true;
    const QWidget *focus = focusWidget();
    const bool wasClicked = MainPage->currentWidget() == Lista && qobject_cast<const QAbstractButton *>(focus);
    if (!focus || !focus->isVisible() || wasClicked)
        MySetFocus(); // back from another window the user goes on where he was, but not on a button beside the list
    // The key is taken out as it is read, so coming back to the window later doesn't start the
    // search again.
    if (const int key = std::exchange(m_chooseKey, 0); key != 0)
        QMetaObject::invokeMethod( // once the window is the active one
            this, [=, this] { guarded([=, this] { SearchBtnClick(QChar(key)); }); }, Qt::QueuedConnection);
}

void TLForm::FormDeactivate()
{
    if (Table)
        Table->RightsEnforced = false;
}

// --- Closing ---------------------------------------------------------------------------------------------------------

/// A row that can't be stored keeps the window open, but for a new one in which nothing was typed.
bool TLForm::FormCloseQuery()
{
    if (Table && Table->state() == DatasetState::Insert && !Table->modified())
        Table->finishEdit(); // stores what is typed in an open cell
    else if (Table && Table->isEditing())
        PostWithFieldCheck(*Table);
    // This method itself has no other answer: a row that can't be stored stops the closing by an
    // exception from PostWithFieldCheck.
    return true;
}

void TLForm::FormClose()
{
    // Nothing to give back when the showing failed or another window has the table by now.
    if (!Table || Table->Window != this)
        return;
    ShowHighlightedOnly(false);
    guarded([this] { // settings that can't be stored don't keep the table
        WriteFormStatus();
        save();
    });
    if (isMaximized())
        showNormal();
    // The window lets go of the source before it takes its mark off the table, so the events of
    // the filtering below are no longer handled here.
    m_frozen.reset();
    Source.setDataset(nullptr);
    Table->Window = nullptr;
    Table->RightsEnforced = false;
    Table->applyFilterParts(QzTable::WindowPart | QzTable::RightsPart);
    // The next bindTable returns to this row through restoreCurrentId.
    if (Table->active())
        Table->storeCurrentId();
}

// --- Pages -----------------------------------------------------------------------------------------------------------

void TLForm::MySetFocus()
{
    LGrid->setFocus();
}

void TLForm::SetActivePage(QWidget *page)
{
    MainPage->setCurrentWidget(page);
}

// --- Choosing --------------------------------------------------------------------------------------------------------

int TLForm::Choose(int key, int id, const QString &caption, QPoint position)
{
    m_chosen = false;
    if (isVisible())
        return chooseMeanwhile(key, id, caption, position);
    m_choosing = true;
    // CurrentId begins as the id handed in, so a window closed without a choice answers with the
    // old one.
    m_startId = CurrentId = id;
    m_chooseKey = key;
    m_choosePosition = position;
    const QString before = windowTitle();
    if (!caption.isEmpty())
        setWindowTitle(caption);
    exec();
    setWindowTitle(before);
    m_choosing = false;
    // Asked only when the answer is the id handed in: if 12 came in and 12 would go out, but its
    // row was deleted meanwhile, the caller gets 0. Another row chosen needs no such query.
    const bool isGone = CurrentId == id && id > 0 && Table->active() // the user may have deleted it here
        && !hasRows(sqlNameOf(Table->tableName()) + R"( WHERE "@I"=?1)", {id});
    return isGone ? 0 : CurrentId;
}

/// The window stands open already, beside the one that asks: it closes for the choice and comes back as it was.
int TLForm::chooseMeanwhile(int key, int id, const QString &caption, QPoint position)
{
    const QPointer<QWidget> caller = QApplication::activeWindow();
    RememberCurrentId();
    // Kept apart, because Choose below writes over CurrentId.
    const int stoodOn = CurrentId;
    // A modal window can't be borrowed, and one that refuses to close has an unfinished row; the
    // caller then keeps its old id.
    if (isModal() || !close())
        return id;
    const int chosen = Choose(key, id, caption, position);
    static constexpr auto withoutKeyboard = "_q_showWithoutActivating"; // some desktops would give it that one last
    windowHandle()->setProperty(withoutKeyboard, true);
    show();
    windowHandle()->setProperty(withoutKeyboard, false); // else it wouldn't get it the next time either
    // Only after show, which binds the table anew and would otherwise leave it on the row of the
    // choice.
    Table->Locate("@I", {stoodOn});
    if (caller && caller != this)
        showOnTop(*caller);
    return chosen;
}

void TLForm::prepareChoose()
{
    // A coordinate of -1 keeps the present one and other negative ones become 0: (-1, 40) moves
    // only down to 40, and (-30, 40) goes to (0, 40).
    const auto place = [](int wanted, int now) { return wanted == -1 ? now : std::max(wanted, 0); };
    if (m_choosePosition != QPoint(-1, -1)) // else the desktop finds a place for a window that never had one
        move(place(m_choosePosition.x(), x()), place(m_choosePosition.y(), y()));
    // Without a starting id there is nothing to find, and that counts as shown, so F6 still works
    // on the row at hand.
    const bool shown = m_startId <= 0 || LocateCurrentId();
    const int key = m_chooseKey;
    if (key == Qt::Key_Insert || key == Qt::Key_F7 || key == Qt::Key_F6) {
        // Cleared so that FormActivate doesn't take the same key for the first letter of a search.
        m_chooseKey = 0;
        QMetaObject::invokeMethod( // once the window shows
            this,
            [=, this] {
                if (!m_choosing) // given up at once
                    return;
                if (key != Qt::Key_F6)
                    guarded([this] { F7BtnClick(); });
                else if (shown) // and not another row in its place
                    guarded([this] { EditOrInsert(); });
            },
            Qt::QueuedConnection);
    }
}

void TLForm::showCloseButton()
{
    const char *keys = LGrid->editable ? "(Alt+Enter)" : "(Enter)";
    ZamknijBtn->setText(m_choosing ? "Wybierz" : "Zamknij");
    ZamknijBtn->setIcon(themeIcon(m_choosing ? "dialog-ok-apply" : "window-close"));
    ZamknijBtn->setToolTip(m_choosing ? QString("Wybierz pozycję i zamknij okno ") + keys : "Zamknij okno");
    // Outside a choice the button shows only in a modal window.
    ZamknijBtn->setVisible(m_choosing || isModal());
}

void TLForm::ZamknijBtnClick()
{
    if (m_choosing && Table->isEditing()) {
        // The row is stored first and the answer is the key it was stored under, which a new row
        // may not have had before. If storing throws, the window stays open with the row.
        PostWithFieldCheck(*Table);
        return endChoice(Table->lastPosted());
    }
    if (m_choosing)
        RememberCurrentId();
    endChoice(CurrentId);
}

void TLForm::endChoice(int id)
{
    // Set before closing, since Choose reads it as soon as exec returns. m_chosen stays false when
    // the window refuses to close.
    CurrentId = id;
    m_chosen = close();
}

void TLForm::RememberCurrentId()
{
    // An empty table has no row to read a key from; 0 stands for no row, as in Choose.
    CurrentId = Table->isEmpty() ? 0 : (*Table)["@I"].asInteger();
}

bool TLForm::LocateCurrentId()
{
    return Table->Locate("@I", {CurrentId});
}
