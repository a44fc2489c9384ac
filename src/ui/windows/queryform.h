#pragma once

#include "core/qztable.h"
#include "engine/query.h"
#include "ui/grid/sumsrow.h"
#include "ui/windows/gridwindow.h"
#include "ui/windows/highlightedrows.h"

class PeriodBox;
class QAction;
class QFormLayout;
class QGroupBox;
class QMenu;
class QPushButton;
class QSplitter;
class QTabBar;
class QToolBar;
class StatusPanels;
struct WindowLayout;

/// The query window: the rows of a SELECT in a grid, with period, selection, highlights, sorting by a click on a title
/// and a dialog for one row. A window writes its SQL in `RunQuery`, from the parameter record `tblU` and its switches:
///
///     void TfrmKpAuto::RunQuery()
///     {
///         Query.close();
///         Query.sql = {"SELECT … WHERE …" + HighlightWhere()};
///         SortQueryBy(Query, SortField, SortDescending);
///         Query.open();
///     }
///
/// An override calls the inherited operation, as a rule first. The window lives no longer than the open database.
class T_frmQueryForm : public GridWindow {
    Q_OBJECT

public:
    explicit T_frmQueryForm(QWidget *parent = nullptr, ::Query::Dialect dialect = ::Query::Dialect::Own);
    ~T_frmQueryForm() override;

    // --- Settings of a window, beside `IniSection`, which takes the class name when empty
    bool EditingAllowed = false; ///< "Nowy" and "Popraw" are offered
    bool DeletingAllowed = true; ///< and "Usuń"
    bool FilterAllowed = true; ///< the properties dialog is offered
    bool ColumnsLayoutKept = true; ///< else the columns are always those of the query

    // --- Parts that windows use
    DataGrid *const FGrid;
    ::Query Query;
    MemoryTable tblU; ///< one row: DataOd, DataDo, Uporzadkowanie, Selekcja and what the window adds before it is shown
    DataSource Parameters; ///< the same for controls of the filter panel
    QzTable tblEdycja; ///< the table behind the row dialog
    DataSource EditSource; ///< the same for controls of the row dialog
    QWidget *UPanel; ///< the filter panel, shown in the properties dialog
    PeriodBox *OkresBox; ///< the period in it
    void addProperty(const QString &label, QWidget *control);
    QWidget *EPanel; ///< the controls of the row dialog, shown also on the page "Pozycja"
    StatusPanels *StatusBar;
    QPushButton *btnClose;
    QAction *btnDrukuj;
    QAction *btnSzukaj;
    void addButton(QPushButton *button); ///< left of `btnClose`
    void setTopPanel(QWidget *panel); ///< above the rows; the user moves the line between them

    enum Page { Lista, Pozycja, Razem }; ///< the list, its current row, and both side by side
    Page page() const { return m_page; }
    void setPage(Page page);

    bool DataChanged = false; ///< selection or a row changed since the window looked
    int SelectionAtLastRun = 0; ///< "Selekcja" when `RunQuery` last ran; the window keeps it
    bool TitleSortRunning = false; ///< `RunQuery` runs after a click on a title
    bool PeriodEventsOff = false; ///< while the window sets the period itself
    QString SortField; ///< the title clicked last
    bool SortDescending = false;

    HighlightedRows Highlighted;
    bool IsHighlighted(int id, int high1 = 0) const { return Highlighted.contains({id, high1}); }
    void HighlightCommand(QChar command); ///< 'A' all rows, 'N' none, 'C' each the other way
    void ShowHighlightedRows();
    void ShowAllRows();
    QString shownRows() const override;
    QString PeriodText() const; ///< "MARZEC 2024", "" for everything
    virtual QString WindowName() const; ///< under which highlights and statements are saved
    void toggleSums(); ///< under the columns: of the highlighted rows, or of all while there is none
    Sums RowSums; ///< while they show

protected:
    void FormShow() override;
    void FormActivate() override;
    void FormClose() override;
    bool FormKeyDown(QKeyEvent &key) override;
    bool LGridKeyDown(QKeyEvent &key) override;
    virtual void MySetFocus(); ///< where the user begins

    // --- The query
    virtual void RunQuery() { } ///< builds the SQL and opens the query
    virtual QString HighlightWhere() const; ///< "AND(…)" that leaves the highlighted rows while only these are shown
    virtual void AfterScrollHook() { }
    /// What `toggleSums` shows. A window that knows a quicker way than row by row takes it.
    virtual Sums sumsOf(const QStringList &fields) const;
    virtual void SelectionChanged(bool changed); ///< runs the query again

    // --- Rows
    virtual bool MayEdit() const { return false; }
    virtual void EditRow(bool insert); ///< the row dialog
    virtual void DeleteRow() { }
    virtual void EnableControlsHook(bool on) { Q_UNUSED(on) } ///< around the row dialog, and when the window shows
    virtual void UpdateActions();
    void UpdateButtons();

    // --- Parameters
    virtual QString ParameterKeyPrefix() const { return {}; }
    virtual void SaveParameters();
    virtual void RestoreParameters();
    virtual void DefaultParameters();
    virtual void AfterFilterChange() { } ///< the properties dialog was confirmed
    virtual void OkresComboChange(); ///< sets DataOd and DataDo from the period
    void setParameter(const QString &field, const QVariant &value);

    // --- Highlights, kept by the window
    virtual void ToggleHighlight(int id, int high1);
    virtual void AfterHighlightRemove() { }
    virtual void AfterHighlightsChanged() { } ///< many at once

    virtual void btnCloseClick(); ///< closes; a modal window ends with Cancel
    /// Rows are chosen for another window: Enter and the button take them by `btnCloseClick`, Esc leaves without.
    void letChoose();
    virtual void HideTabs(); ///< leaves the list only; a window with more pages shows their tabs
    void showTab(Page page);
    virtual void UpdateCaption(); ///< " - TYLKO PODŚWIETLONE"
    virtual void ppmF3Popup(QMenu &menu); ///< fills the row menu, which is made anew whenever it opens
    virtual void drawCell(CellPaint &cell);

private:
    void makeParts();
    void makeToolbar();
    void makeFilterPanel();
    bool pageKey(const QKeyEvent &key);
    bool layoutKey(const QKeyEvent &key);
    bool markKey(const QKeyEvent &key);
    bool highlightKey(const QKeyEvent &key);
    void addHighlightMenu(QMenu &menu);
    void popupRowMenu(QPoint at);
    void popupPrintMenu();

    Dataset *rows() const; ///< what the grid shows: the query, or what the window put there; null while closed
    bool mayHighlight() const;
    HighlightedRows::Row currentRow() const;
    void setHighlights(const std::function<bool(const HighlightedRows::Row &row)> &wanted);
    void saveHighlights();
    void readHighlights();
    void showSelection(bool highlightedOnly);

    void filterDialog();
    void search(const QString &firstCharacter = {});
    void searchAgain();
    void sortByTitle(const QString &field);
    void hideSums();
    void columnsDialog();

    WindowLayout layoutNow() const;
    void applyLayout(bool defaults);
    void saveLayout();
    void storeDefaultLayout();

    QToolBar *m_toolbar = nullptr;
    QAction *m_insert = nullptr;
    QAction *m_delete = nullptr;
    QAction *m_edit = nullptr;
    QAction *m_filter = nullptr;
    QAction *m_sum = nullptr;
    QAction *m_columns = nullptr;
    QSplitter *m_splitter = nullptr;
    SumsRow *m_sums = nullptr;
    QTabBar *m_tabs = nullptr;
    Page m_page = Lista;
    QSize m_listSize; ///< while another page shows
    QGroupBox *m_entry = nullptr;
    QFormLayout *m_properties = nullptr;

    std::unique_ptr<WindowLayout> m_design; ///< as the window was built; null until it shows first
    bool m_isChoosing = false;
    bool m_columnsBroken = false; ///< a stored column has no field any more: the next show takes the default layout
    int m_endedBy = 0; ///< the arrow that marked the first or last row and couldn't go on
    int m_listener = 0;
};
