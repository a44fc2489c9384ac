#pragma once

#include "core/qztable.h"
#include "ui/gridwindow.h"
#include <QDate>

class QBoxLayout;
class QComboBox;
class QLabel;
class QMenu;
class QTabWidget;
class QToolButton;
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
};

/// The list window: the rows of one table in a grid, with toolbar, menus, period, filters, sums and search. Every
/// module window that shows a table derives from it, or from `TLPRForm`, which adds the page on which a row is entered.
/// A window gives its settings in the constructor and lays out nothing else:
///
///     TfrmBank::TfrmBank(QWidget *parent) : TLForm(parent)
///     {
///         setWindowTitle("BANKI");
///         Table = &dataModule<TdtmKasa>().tblBank;
///         IniSection = "Bank";
///         LGrid->setColumns({{"Nr banku"}, {"Nazwa", 300}});
///     }
///
/// It is made once and kept; closing hides it. An override calls the inherited operation, as a rule first.
class TLForm : public GridWindow, public TableWindow {
    Q_OBJECT

public:
    explicit TLForm(QWidget *parent = nullptr);
    ~TLForm() override;

    // --- Settings of a window
    QzTable *Table = nullptr; ///< required, at the latest in `FormShow` before the inherited one
    Period PeriodMode = Period::None;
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
    int DocumentWindowCode = 0; ///< which of the user's own documents its print menu offers
    int IniKind = 1; ///< the user's settings file of its layout, 1 or 2
    int ListWidth = 0; ///< size of the list at first, in pixels at 96 dpi; 0 takes a usual one
    int ListHeight = 0;

    // --- Parts that windows use
    DataGrid *const LGrid;
    TDBXNavigator *Navigator = nullptr;
    QToolButton *PrnBtn = nullptr; ///< hidden by `setVisible(false)` like the next five
    QToolButton *SearchBtn = nullptr;
    QToolButton *StLocBtn = nullptr; ///< properties
    QToolButton *QueryBtn = nullptr; ///< conditions
    QToolButton *SumeBtn = nullptr;
    QToolButton *ChgColsBtn = nullptr;
    QToolButton *ZamknijBtn = nullptr; ///< "Zamknij", or "Wybierz" while choosing
    QMenu *GridPopupMenu = nullptr;
    QMenu *PrintMenu = nullptr;
    QTabWidget *MainPage = nullptr;
    QWidget *Lista = nullptr;
    QWidget *UPanel = nullptr; ///< settings shown in the properties dialog: order, period and those of the window
    StatusPanels *StatusBar = nullptr;
    QToolButton *AddButton(const ExtraButton &button);
    /// A row of the properties dialog.
    void AddProperty(const QString &label, QWidget *control);
    /// A widget at the left of the list, for windows with a tree.
    void SetMainTree(QWidget *tree, int width);

    // --- Showing
    void ShowWindow(); ///< beside others
    int ShowModalView();
    /// Shows the window to pick a row; answers its "@I", 0 for none. `id` is the row to start on; `key` is acted on at
    /// once: Insert, F6, or the first letter of a search.
    int Choose(int key = 0, int id = 0, const QString &caption = {}, QPoint position = {-1, -1});
    bool Choosing() const { return m_choosing; }
    bool OpenFailed = false; ///< showing failed in a way that asks the opener to delete the window

    // --- Commands that menus, keys and other windows call
    virtual void EditOrInsert();
    virtual void ZamknijBtnClick(); ///< closes, or ends a choice
    virtual void StLocBtnClick(); ///< the properties dialog
    virtual void CopyRecord();
    virtual void PasteRecord();
    virtual void ShowHighlightedOnly(bool only);
    virtual void RefreshTable();
    void F5BtnClick(); ///< maximised or normal
    void F7BtnClick(); ///< a new row
    void F8BtnClick(); ///< deletes the row
    void SumsRow();
    /// Builds the properties filter anew, filters, sums and shows the status: after a change of what the filter reads.
    void RecomputeSums(bool refresh = false);
    void RememberCurrentId();
    bool LocateCurrentId();
    int CurrentId = 0;

    // --- The period
    int CurMonth = 15; ///< 1 to 12 a month, 13 the whole year, 14 from-to, 15 everything
    int CurYear = 0;
    QDate BeginDate; ///< null: open
    QDate EndDate;

protected:
    // --- Life of the window
    void FormShow() override; ///< binds the table, opens it, restores layout and state, applies rights and filters
    void FormActivate() override;
    void FormDeactivate() override;
    void FormClose() override; ///< finishes a row being typed, stores layout and state, lets the table go
    bool FormCloseQuery() override;

    // --- What the table says; a veto is `table.Veto()`
    void tableMessage(QzTable &table, TableMessage message) override;
    virtual void BeforeInsert() { } ///< after the question about the period
    virtual void SourceStateChange() { } ///< the row came into edit or left it

    // --- Keys
    bool FormKeyDown(QKeyEvent &key) override;
    bool LGridKeyDown(QKeyEvent &key) override;
    virtual bool OnKeyDown(QKeyEvent &key); ///< the commands' keys, wherever the focus is
    virtual void MySetFocus();
    virtual void SetActivePage(QWidget *page);
    virtual void UpdateNavigatorButtons();
    virtual void GridPopupMenuPopup(); ///< enables the items of the context menu
    virtual void PrintMenuPopup();

    // --- Period, properties and filter
    virtual void ReadFormStatus(); ///< period, order and what the window adds, from `IniSection`
    virtual void WriteFormStatus();
    virtual void BeforeCallStatus(); ///< fills the properties dialog
    /// Sets `Table->PropertiesFilter` from period and properties.
    virtual void AfterCallStatus() { }
    virtual void CancelCallStatus() { }
    virtual void AfterDefaultParameters() { }
    virtual void SetDate(); ///< the period changed
    virtual void SetStatusBar(); ///< panels 0 to 4; windows add their own after them
    virtual void ApplyFilters(bool count = false);
    virtual void BeforeCount() { }

    // --- Sums
    virtual void BeforeSums() { }
    virtual void AfterSums() { }
    virtual QString SumText(const Field &field, Currency sum); ///< "" shows none

    // --- Layout
    virtual void BeforeLoad(bool defaults) { Q_UNUSED(defaults) }
    virtual void AfterLoad(bool defaults) { Q_UNUSED(defaults) }
    virtual void AfterColumnsChanged() { }
    virtual void AfterDefaultColumns() { }

    // --- Search and drawing
    virtual QString TranslateSearchField(const QString &field) { return field; }
    virtual void DrawCell(CellPaint &cell); ///< colours and text of a cell: highlights, memos, users' names

private:
    bool m_choosing = false;
};

/// "Brak pozycji"
void ShowNoItems();
/// Tells why a window could not be opened, and closes it where it is of no use.
void ShowWindowOpenError(TLForm &window, const Error &error);
