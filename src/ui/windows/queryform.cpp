/*
 * Runs a window around the result of a query: the list, its sums, the pages and the entry of rows.
 * The grid shows Query, whose events reach the window through Source and refresh buttons and sums,
 * while a separate table, tblEdycja, takes the edits. After an edit the query runs again and the
 * list returns to the saved row. FormShow prepares parameters, visible buttons and layout before
 * use; FormClose stores parameters and layout.
 */
#include "ui/windows/queryform.h"

#include "core/opendatabase.h"
#include "core/session.h"
#include "ui/controls/guarded.h"
#include "ui/controls/icons.h"
#include "ui/dialogs/paneldialog.h"
#include "ui/windows/layout.h"
#include "ui/windows/statuspanels.h"
#include <QAction>
#include <QBoxLayout>
#include <QFormLayout>
#include <QGroupBox>
#include <QPushButton>
#include <QScopeGuard>
#include <QSplitter>
#include <QTabBar>
#include <QToolBar>

// The query window: its parts, its life, its pages and its rows.

static const QList<ColumnDef> parameterColumns{
    {"DataOd", FieldType::Date},
    {"DataDo", FieldType::Date},
    {"Uporzadkowanie", FieldType::Smallint},
    {"Selekcja", FieldType::Smallint},
};

T_frmQueryForm::T_frmQueryForm(QWidget *parent, ::Query::Dialect dialect)
    : GridWindow(parent), FGrid(&grid()), Query(database(), dialect), tblU(database(), parameterColumns),
      Parameters(&tblU), tblEdycja(QString()), EditSource(&tblEdycja)
{
    makeParts();
    makeFilterPanel();
    FGrid->editable = false;
    FGrid->paintCell = [this](CellPaint &cell) { drawCell(cell); };
    FGrid->titleClick = [this](const QString &field) { sortByTitle(field); };
    FGrid->columnsChanged = [this] { m_sums->update(); };
    FGrid->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(FGrid, &QWidget::customContextMenuRequested, this, [this](QPoint at) { popupRowMenu(at); });
    Source.setDataset(&Query);
    // Moving to another row keeps the sums, while the other events that get this far hide them.
    // AfterScrollHook runs only with an open dataset, and not for a mere change of state.
    m_listener = Source.listen([this](DataEvent event, Field *) {
        if (event == DataEvent::FieldChanged || event == DataEvent::UpdateRecord)
            return;
        if (event != DataEvent::RowChanged)
            hideSums(); // they are those of before
        UpdateButtons();
        if (event != DataEvent::StateChanged && rows())
            AfterScrollHook();
    });
}

T_frmQueryForm::~T_frmQueryForm()
{
    // The listener captures this window, so it goes first; otherwise taking the dataset away could
    // still call it during destruction.
    Source.ignore(m_listener);
    Source.setDataset(nullptr);
    delete UPanel; // the controls go before what they are bound to
    delete EPanel;
}

// --- Parts -----------------------------------------------------------------------------------------------------------

void T_frmQueryForm::makeParts()
{
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(2, 2, 2, 2);
    layout->setSpacing(2);
    makeToolbar();
    btnClose = new QPushButton(themeIcon("window-close"), "Zamknij");
    btnClose->setAutoDefault(false);
    connect(btnClose, &QPushButton::clicked, this, [this] { guarded([this] { btnCloseClick(); }); });
    auto *top = new QHBoxLayout;
    top->addWidget(m_toolbar, 1);
    top->addWidget(btnClose);
    layout->addLayout(top);

    m_tabs = new QTabBar;
    m_tabs->setFocusPolicy(Qt::NoFocus);
    for (const char *title : {"Lista", "Pozycja", "Razem"})
        m_tabs->addTab(title);
    // Leads a click on a tab to setPage, which also sets the tab itself when called from
    // elsewhere.
    connect(m_tabs, &QTabBar::currentChanged, this, [this](int page) { setPage(Page(page)); });
    layout->addWidget(m_tabs);

    m_splitter = new QSplitter(Qt::Vertical);
    m_splitter->setChildrenCollapsible(false);
    auto *content = bareLayout<QGridLayout>(new QWidget(m_splitter));
    content->setVerticalSpacing(0);
    content->addWidget(FGrid, 0, 0);
    content->addWidget(m_sums = new SumsRow(*FGrid), 1, 0);
    m_entry = new QGroupBox("Przegląd danych");
    EPanel = new QWidget;
    (new QVBoxLayout(m_entry))->addWidget(EPanel, 0, Qt::AlignTop);
    // Stands to the right of the grid and spans the row of sums below it as well.
    content->addWidget(m_entry, 0, 1, 2, 1);
    layout->addWidget(m_splitter, 1);
    StatusBar = new StatusPanels;
    layout->addWidget(StatusBar);
    // Sizes are meant for 96 dots per inch: at 120 the window starts with 800 by 500.
    const double scale = logicalDpiX() / 96.0;
    resize(int(640 * scale), int(400 * scale));
}

void T_frmQueryForm::makeToolbar()
{
    m_toolbar = new QToolBar;
    m_toolbar->setIconSize(QSize(18, 18));
    // Each action runs its click through guarded, so the handlers below may throw.
    const auto add = [&](const char *icon, const char *text, const char *hint, auto click) {
        QAction *action = m_toolbar->addAction(themeIcon(icon), text);
        action->setToolTip(hint);
        connect(action, &QAction::triggered, this, [click] { guarded(click); });
        return action;
    };
    m_insert = add("list-add", "Nowy", "Nowy (Ins,F7)", [this] { EditRow(true); });
    m_delete = add("list-remove", "Usuń", "Usuń (Del,F8)", [this] { DeleteRow(); });
    m_edit = add("document-edit", "Popraw", "Popraw (F6)", [this] { EditRow(false); });
    btnDrukuj = add("document-print", "Wydruki", "Wydruki (F2)", [this] { popupPrintMenu(); });
    btnSzukaj = add("edit-find", "Szukaj", "Szukaj (Ctrl+F7)", [this] { search(); });
    m_filter = add("configure", "Właściwości", "Właściwości (F4)", [this] { filterDialog(); });
    m_sum = add("gnumeric-autosum", "Suma", "Suma tabeli (Ctrl+Enter)", [this] { toggleSums(); });
    m_columns = add("view-file-columns", "Kolumny", "Kolumny tabeli  (Ctrl+F4)", [this] { columnsDialog(); });
}

void T_frmQueryForm::addButton(QPushButton *button)
{
    button->setAutoDefault(false);
    button->setFocusPolicy(Qt::TabFocus); // a click leaves the keyboard to the list
    // Relies on makeParts adding the top row to the layout first. New buttons go in before
    // btnClose, so they stand in the order of the calls and that one stays last.
    auto &top = static_cast<QBoxLayout &>(*layout()->itemAt(0)->layout());
    top.insertWidget(top.indexOf(btnClose), button);
}

void T_frmQueryForm::setTopPanel(QWidget *panel)
{
    // The panel takes place 0 and moves the list to 1, which gets the extra height when the window
    // grows. A height of 600 is shared as 200 and 400.
    m_splitter->insertWidget(0, panel);
    m_splitter->setStretchFactor(1, 1);
    m_splitter->setSizes({height() / 3, height() * 2 / 3});
}

void T_frmQueryForm::addProperty(const QString &label, QWidget *control)
{
    if (label.isEmpty())
        m_properties->addRow(control);
    else
        m_properties->addRow(label, control);
}

// --- Life ------------------------------------------------------------------------------------------------------------

void T_frmQueryForm::FormShow()
{
    // Without a section of their own, windows of the same class share one.
    if (IniSection.isEmpty())
        IniSection = metaObject()->className();
    tblU.open();
    // The parameters live in a single row, which must exist before they are set. When the window
    // is shown again the row is still there and is kept.
    if (tblU.isEmpty()) {
        tblU.append();
        tblU["Uporzadkowanie"] = 0;
        tblU["Selekcja"] = 0;
        tblU.post();
    }
    HideTabs();
    RestoreParameters();
    // Comes after RestoreParameters so that a selection from an earlier session doesn't return.
    setParameter("Selekcja", 0);
    UpdateCaption();
    m_insert->setVisible(EditingAllowed);
    m_edit->setVisible(EditingAllowed);
    m_delete->setVisible(EditingAllowed && DeletingAllowed);
    m_filter->setVisible(FilterAllowed);
    // A text that was set beforehand is kept.
    if (FGrid->emptyText.isEmpty())
        FGrid->emptyText = QString("Brak pozycji.") + (EditingAllowed ? " Nową dodaje klawisz Ins." : "")
            + (FilterAllowed ? "\nWarunki listy zmieniają właściwości (F4)." : "");
    // The exchange clears the flag, so it counts for one showing only.
    applyLayout(std::exchange(m_columnsBroken, false));
    MySetFocus();
    UpdateButtons();
    EnableControlsHook(true);
}

/// Back from another window the user goes on where he was.
void T_frmQueryForm::FormActivate()
{
    session().activeWindow = objectName();
    if (const QWidget *focus = focusWidget(); !focus || !focus->isVisible() || focus == btnClose)
        MySetFocus();
}

void T_frmQueryForm::MySetFocus()
{
    if (page() == Lista)
        FGrid->setFocus();
}

void T_frmQueryForm::FormClose()
{
    setPage(Lista); // whose size is kept
    SaveParameters();
    saveLayout();
    Query.close();
}

void T_frmQueryForm::btnCloseClick()
{
    setResult(Rejected);
    close();
}

// --- Pages -----------------------------------------------------------------------------------------------------------

void T_frmQueryForm::HideTabs()
{
    // FormShow calls this, so tabs brought up with showTab before it are hidden again.
    for (const Page page : {Pozycja, Razem})
        m_tabs->setTabVisible(page, false);
    m_tabs->hide();
    setPage(Lista);
}

void T_frmQueryForm::showTab(Page page)
{
    m_tabs->setTabVisible(page, true);
    m_tabs->show();
}

/// The entry makes the window as large as it needs; back on the list the window has its size again.
void T_frmQueryForm::setPage(Page page)
{
    const Page before = std::exchange(m_page, page);
    // Taken only on leaving the list; a change between the other two pages must not replace it
    // with their size. normalBounds gives the size without maximising.
    if (before == Lista && page != Lista)
        m_listSize = normalBounds().size();
    // Without the blocker setCurrentIndex would emit currentChanged and call setPage again.
    const QSignalBlocker quiet(m_tabs);
    m_tabs->setCurrentIndex(page);
    hideSums();
    FGrid->setVisible(page != Pozycja);
    // Beside the sums the list is narrow, 200 pixels at 96 dots per inch and 250 at 120; elsewhere
    // the limit is lifted.
    FGrid->setMaximumWidth(page == Razem ? 200 * logicalDpiX() / 96 : QWIDGETSIZE_MAX);
    m_entry->setVisible(page != Lista);
    if (before != Lista && page == Lista && !isMaximized())
        resize(m_listSize);
    if (page == Pozycja)
        FocusControlOrFirst(Focus::Set, *m_entry);
    else
        FGrid->setFocus();
}

// --- Rows ------------------------------------------------------------------------------------------------------------

Dataset *T_frmQueryForm::rows() const
{
    // Null for a missing dataset as well as a closed one, so callers need a single test.
    return dataset() && dataset()->active() ? dataset() : nullptr;
}

void T_frmQueryForm::UpdateActions()
{
    m_insert->setEnabled(rows() && EditingAllowed);
    m_edit->setEnabled(rows() && EditingAllowed && MayEdit());
    // Follows the edit button, so a row that MayEdit refuses can't be deleted either.
    m_delete->setEnabled(m_edit->isEnabled() && DeletingAllowed);
}

void T_frmQueryForm::UpdateButtons()
{
    btnDrukuj->setEnabled(rows() && !rows()->isEmpty());
    // Search and sums need a row just as printing does, and read the state set one line above.
    btnSzukaj->setEnabled(btnDrukuj->isEnabled());
    m_sum->setEnabled(btnDrukuj->isEnabled());
    UpdateActions();
}

/// The row is posted before the dialog closes: one that can't be stored keeps it open.
void T_frmQueryForm::EditRow(bool insert)
{
    // "@I" is needed to find the row in tblEdycja and again after the query. An empty list stops
    // editing, but not inserting.
    if (!EditingAllowed || !rows() || !rows()->findField("@I") || (!insert && rows()->isEmpty()))
        return;
    const int id = insert ? 0 : (*rows())["@I"].asInteger();
    int saved = 0;
    EnableControlsHook(false);
    // Switches the controls on again whichever way the method ends, after the query has run. An
    // exception that escaped from the guard's destructor would end the program, hence the inner
    // guarded.
    const auto enabled = qScopeGuard([this] { guarded([this] { EnableControlsHook(true); }); });
    {
        // The block ends before RunQuery, so the table is closed by then.
        const auto closed = qScopeGuard([this] { guarded([this] { tblEdycja.close(); }); });
        tblEdycja.EnsureOpen();
        // The list holds the result of an earlier query, so its row may be gone from the table by
        // now.
        if (!insert && !tblEdycja.Locate("@I", {id}))
            throw Error("TfrmQueryFormEdit.MyShowModal: Nie znaleziono rekordu");
        insert ? tblEdycja.insert() : EditWithRetry(tblEdycja);
        // The dialog borrows EPanel from the entry page. It goes back after Ok, after a cancel and
        // after an exception, since the page Pozycja and the next edit use the same panel.
        const auto returned = qScopeGuard([this] {
            static_cast<QBoxLayout *>(m_entry->layout())->addWidget(EPanel, 0, Qt::AlignTop);
            EPanel->show();
        });
        PanelDialog dialog(insert ? "Nowa pozycja" : "Poprawa danych", *EPanel, this, HelpTopic);
        dialog.setWindowIcon(themeIcon(insert ? "list-add" : "document-edit"));
        dialog.onOk = [this] { PostWithFieldCheck(tblEdycja); };
        // On Ok the row is already posted by onOk, so its "@I" can be read here, for a new row
        // too.
        if (dialog.Execute() == PanelDialog::Ok)
            saved = tblEdycja["@I"].asInteger();
        else
            tblEdycja.cancel();
    }
    // Still 0 after a cancel: the list is left as it is.
    if (saved == 0)
        return;
    DataChanged = true;
    // The edit went through another table, so the list shows it only after a new run. With 57
    // saved, the list then looks for the row whose "@I" is 57.
    RunQuery();
    if (rows())
        rows()->locateKnown("@I", {saved});
}
