#pragma once

#include "base/dates.h"
#include "core/qztable.h"
#include "ui/windows/gridmenus.h"
#include "ui/windows/gridwindow.h"
#include "ui/windows/layout.h"
#include <QDate>

class PeriodBox;
class QAction;
class QComboBox;
class QFormLayout;
class QMenu;
class QPushButton;
class QTabWidget;
class QToolBar;
class StatusPanels;
class SumsRow;
class TDBXNavigator;

/// Which dates a list window shows.
enum class Period {
    Own, ///< the window keeps its own period
    Working, ///< the program's working period
    None,
};

/// A button that a window adds to its toolbar.
struct ExtraButton {
    QString icon;
    QString hint;
    std::function<void()> click;
    bool always = false; ///< enabled also on an empty list and while a row is edited
    bool onList = true; ///< shown beside the list …
    bool onEntry = true; ///< … and beside the entry page
    QString entry{}; ///< its name in the menu of the rows; "" keeps it out of there
};

/// How many rows each filter left, for the dialog behind the status line.
struct RowCounts {
    int all = 0;
    int afterRights = 0;
    int afterProperties = 0;
};

/// The list window: the rows of one table in a grid, with toolbar, menus, period, filters, sums and search. Every
/// module window that shows a table derives from it, or from `TLPRForm`, which adds the page on which a row is entered.
/// A window gives its settings in the constructor and lays out nothing else:
///
///     TfrmBank::TfrmBank(QWidget *parent) : TLForm(parent)
///     {
///         Table = &dataModule<TdtmKasa>().tblBank;
///         IniSection = "Bank";
///         LGrid->setColumns({"Nr banku", {"Nazwa", 300}});
///     }
///
/// Without a title of its own it has that of the table. It is made once and kept; closing hides it. An override calls
/// the inherited operation, as a rule first.
class TLForm : public GridWindow, public TableWindow {
    Q_OBJECT

public:
    explicit TLForm(QWidget *parent = nullptr);
    ~TLForm() override;

    // --- Settings of a window
    QzTable *Table = nullptr; ///< required, at the latest in `FormShow` before the inherited one
    Period PeriodMode = Period::None;
    /// The column with the date of a row, "Data wpisu": the list shows the period's rows, and follows when the period
    /// or the working date changes. Without it the window's own properties say so.
    QString DateField;
    bool PeriodFromWorkingPeriod = false; ///< an own period that was never set starts as the working period
    bool NeedsFirm = true; ///< does not open without a current firm
    bool CanInsert = true; ///< these on top of the user's rights
    bool CanEdit = true;
    bool CanDelete = true;
    bool CanDeleteHighlighted = true;
    bool PrintWhenEmpty = false;
    bool IndexLocked = false; ///< the order can't be changed
    QString HiddenIndexes; ///< ";Nazwa;Kod;": not offered
    QString DefaultIndexName;
    QString DefaultSearchField;
    QString BaseCaption; ///< the caption to which " - TYLKO PODŚWIETLONE" is added; "" takes the present one
    QString DocumentWindowCode; ///< "KON": which of the user's own documents its print menu offers
    bool StatementsOffered = false; ///< "Zestawienia" in the print menu
    int IniKind = 1; ///< the user's settings file of its layout, 1 or 2
    int ListWidth = 0; ///< size of the list at first, in pixels at 96 dpi; 0 takes a usual one
    int ListHeight = 0;

    // --- Parts that windows use
    DataGrid *const LGrid;
    TDBXNavigator *Navigator;
    /// A window takes a button away with `setVisible(false)` and switches it off with `setEnabled(false)`; beyond that
    /// the buttons, also its own, follow page and row by themselves.
    QAction *PrnBtn;
    QAction *SearchBtn;
    QAction *StLocBtn; ///< properties
    QAction *QueryBtn; ///< conditions
    QAction *SumeBtn;
    QAction *ChgColsBtn;
    QPushButton *ZamknijBtn; ///< "Zamknij", or "Wybierz" while choosing
    QMenu *GridPopupMenu;
    QMenu *PrintMenu;
    QTabWidget *MainPage; ///< its tabs show when there is more than the list
    QWidget *Lista;
    QWidget *ListPanel; ///< the grid with its tree and sums, on the page `Lista`
    QWidget *UPanel; ///< what the properties dialog shows: order, period, and the rows that the window adds
    StatusPanels *StatusBar; ///< panels 0 to 4 are the window's own
    /// Settings of a short list that others choose from. It has no status line, and keeps its layout under `name`.
    void beDictionary(QzTable &table, const QString &name, const QString &help, const QString &search);
    QAction *addButton(const ExtraButton &button);
    void addProperty(const QString &label, QWidget *control);

    // --- Showing
    void ShowWindow(); ///< beside others
    int ShowModalView();
    /// Shows the window to pick a row; answers its "@I", 0 for none. `key` is acted on at once: Insert or F7 a new row,
    /// F6 an edit, a letter or digit begins a search. `id` is the row to start on; Esc answers it again, unless it is
    /// gone. Of `position`, the window's upper left corner, -1 leaves a coordinate as it is.
    int Choose(int key = 0, int id = 0, const QString &caption = {}, QPoint position = {-1, -1});
    bool Choosing() const { return m_choosing; }
    bool wasChosen() const { return m_chosen; } ///< whether the last choice was made, not given up
    bool OpenFailed = false; ///< showing failed in a way that asks the opener to delete the window

    // --- Commands that menus, keys and other windows call
    virtual void EditOrInsert();
    virtual void ZamknijBtnClick(); ///< closes, or ends a choice
    virtual void StLocBtnClick(); ///< the properties dialog
    virtual void PrnBtnClick(); ///< drops the print menu down
    virtual void CopyRecord();
    virtual void PasteRecord();
    virtual void ShowHighlightedOnly(bool only);
    void RefreshTable();
    void followColleagues() override;
    void F5BtnClick(); ///< maximised or normal
    void F7BtnClick(); ///< a new row
    void F8BtnClick(); ///< deletes the row
    void SearchBtnClick(const QString &firstCharacter = {});
    void SearchAgain();
    void ConditionsDialog(GridMenus::ConditionsMode mode);
    void ChgColsBtnClick();
    void toggleSums();
    void HideSums();
    /// After a change of what the window's filter reads: builds it anew, filters, sums and shows the status.
    void RecomputeSums();
    QString shownRows() const override;
    void RememberCurrentId();
    bool LocateCurrentId();
    int CurrentId = 0;

    // --- The period
    int CurMonth = Everything; ///< 1 to 12 a month, else a PeriodKind
    int CurYear = 0;
    QDate BeginDate; ///< null: open
    QDate EndDate;

protected:
    // --- Life of the window
    void FormShow() override; ///< binds the table, opens it, restores layout and state, applies rights and filters
    void FormActivate() override;
    void FormDeactivate() override;
    bool FormCloseQuery() override; ///< finishes a row being typed
    void FormClose() override; ///< stores layout and state, lets the table go
    void showFailed(const Error &error) override;

    // --- What the table says; a veto is `table.veto()`
    void tableMessage(QzTable &table, TableMessage message) override;
    /// Before a new row: asks for its kind. False: none was chosen.
    virtual bool chooseKind() { return true; }
    virtual bool prepareNew() { return Table->FillFromBuffer || chooseKind(); } ///< a copy keeps its kind
    virtual void BeforeInsert() { } ///< after the question about the period
    /// Before a row is stored: lifts those properties that would hide it, and answers whether there were any. Then the
    /// list is filtered anew and stands on the stored row.
    virtual bool KeepPostedEntryVisible() { return false; }
    virtual void SourceStateChange(); ///< the row came into edit or left it
    /// Another row is current, or one of its values or its state changed: enables and fills what depends on them.
    virtual void followRow() { }

    // --- Keys
    bool FormKeyDown(QKeyEvent &key) override;
    bool LGridKeyDown(QKeyEvent &key) override;
    void keyLeft(QKeyEvent &key) override;
    virtual bool OnKeyDown(QKeyEvent &key); ///< the commands' keys, wherever the focus is
    void menuKey(const QKeyEvent &key, const QWidget &at);
    // --- Menus: made anew whenever they open. A window adds its own with `addEntry` (ui/controls/guarded.h)
    virtual void GridPopupMenuPopup();
    virtual void PrintMenuPopup();

    // --- Pages and buttons
    virtual void MySetFocus();
    virtual void SetActivePage(QWidget *page);
    void holdToRights(); ///< for a command of the user: the desktop may still be making this the active window
    void endChoice(int id); ///< leaves a choice with this answer, whatever row is current
    virtual void ArrangeToolbar(); ///< shows the buttons of the active page
    int toolbarWidth() const; ///< with all of them
    virtual void UpdateNavigatorButtons();

    // --- Period, properties and filter
    virtual void ReadFormStatus(); ///< period, order and what the window adds, from `IniSection`
    virtual void WriteFormStatus();
    virtual void BeforeCallStatus(); ///< fills the properties dialog
    /// Sets `Table->PropertiesFilter` from the properties; that of the period is added where there is a `DateField`.
    /// Runs after the dialog and before every filtering.
    virtual void AfterCallStatus() { }
    virtual void CancelCallStatus() { }
    virtual void AfterDefaultParameters() { }
    std::pair<QDate, QDate> shownDays() const; ///< the first and the last day of the period; null: open
    virtual void SetDate(); ///< the program's period or date changed
    virtual void SetStatusBar();
    virtual void ApplyFilters(bool count = false);

    // --- Sums
    QHash<QString, Currency> RowSums; ///< by field, as they were added up last
    virtual QString shownSum(const Field &field, Currency sum) const; ///< "" shows none

    // --- Layout
    virtual void AfterColumnsChanged() { }
    virtual void AfterDefaultColumns() { }

    virtual void drawCell(CellPaint &cell) const; ///< colours and text of a cell: highlights, memos, users' names

private:
    void makeParts();
    void makeToolbar();
    QAction *addToolButton(const QString &icon, const QString &text, const QString &hint, std::function<void()> click);
    void makeGridMenu();
    void bindTable();
    void beforeInsert();
    void beforeDelete();
    int chooseMeanwhile(int key, int id, const QString &caption, QPoint position);
    void prepareChoose();
    void showCloseButton();
    bool resizeKey(const QKeyEvent &key);
    bool highlightKey(int key);
    void addHighlightMenu(QMenu &menu, bool enabled);
    void deleteHighlighted();
    void saveHighlights();
    void readHighlights();
    void workingDateDialog();
    void copyHighlight(int from, int to);
    void dropRow(int from, int to);

    void load(bool defaults);
    void save();
    void saveDefaultLayout();
    WindowLayout layoutNow() const;
    void applyLayout(const WindowLayout &layout);

    void setIndexByName(const QString &name);
    void readPeriod();
    void readOrder();
    void fillIndexCombo();
    void addPeriodFilter();
    QString textOfEmptyList() const;
    void applyDueFilter();
    void returnToPosted();
    void closeWithoutMaster();
    void storeProperties();
    void restoreDefaultParameters();
    void showCounts();

    QToolBar *m_toolbar = nullptr;
    QFormLayout *m_properties = nullptr;
    QComboBox *m_index = nullptr;
    PeriodBox *m_period = nullptr;
    SumsRow *m_sums = nullptr;
    QList<std::pair<ExtraButton, QAction *>> m_extra;

    WindowLayout m_layout; ///< as it was read or stored last
    WindowLayout m_design; ///< as the window was built
    QString m_loadedSection; ///< whose layout that is
    bool m_filterDue = false; ///< once the row being typed is done
    int m_returnTo = 0; ///< the row for which properties were lifted
    std::unique_ptr<ControlsDisabled> m_frozen; ///< while the table walks
    int m_stateListener = 0;
    RowCounts m_counts;
    bool m_hasProperties = false; ///< which leave out rows of the period
    bool m_copied = false;

    bool m_choosing = false;
    bool m_chosen = false;
    int m_startId = 0;
    int m_chooseKey = 0;
    QPoint m_choosePosition{-1, -1};
};

/// "Brak pozycji"
void ShowNoItems();
