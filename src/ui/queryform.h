#pragma once

#include "engine/query.h"
#include "engine/table.h"
#include "ui/gridwindow.h"
#include <QSet>

class QComboBox;
class QDateEdit;
class QSpinBox;
class StatusPanels;

/// The query window: the rows of a SELECT in a grid, with period, selection, highlights, sorting by a click on a title
/// and a dialog for one row. A window writes its SQL in `RunQuery`, from the parameter record `tblU` and its switches:
///
///     void TfrmKpAuto::RunQuery()
///     {
///         Query.sql = {"SELECT … WHERE …" + HighlightWhere()};
///         Query.open();
///     }
///
/// An override calls the inherited operation, as a rule first.
class T_frmQueryForm : public GridWindow {
public:
    explicit T_frmQueryForm(QWidget *parent = nullptr);
    ~T_frmQueryForm() override;

    // --- Settings of a window
    bool EditingAllowed = false; ///< "Nowy" and "Popraw" are offered
    bool DeletingAllowed = true; ///< and "Usuń"
    bool FilterAllowed = true; ///< the properties dialog is offered
    bool ColumnsLayoutKept = true;

    // --- Parts that windows use
    DataGrid *const FGrid;
    ::Query Query;
    MemoryTable tblU; ///< one row: DataOd, DataDo, Uporzadkowanie, Selekcja and what the window adds before it is shown
    Table tblEdycja; ///< the table behind the row dialog
    QWidget *UPanel = nullptr; ///< the filter panel, shown in the properties dialog
    QWidget *EPanel = nullptr; ///< the controls of the row dialog
    StatusPanels *StatusBar = nullptr;

    bool DataChanged = false; ///< selection or a row changed since the window looked
    bool TitleSortRunning = false; ///< `RunQuery` runs after a click on a title
    bool PeriodEventsOff = false; ///< while the window sets the period itself

    bool IsHighlighted(int id, int high1 = 0) const;
    QString PeriodText() const; ///< "MARZEC 2024", "" for everything

protected:
    void FormShow() override;
    void FormActivate() override;
    void FormClose() override;
    bool FormKeyDown(QKeyEvent &key) override;
    bool LGridKeyDown(QKeyEvent &key) override;

    // --- The query
    virtual void RunQuery() { } ///< builds the SQL and opens the query
    virtual QString HighlightWhere() const; ///< "AND(…)" that leaves the highlighted rows while only these are shown
    virtual void AfterScrollHook() { }
    virtual void SelectionChanged(bool changed); ///< runs the query again

    // --- Rows
    virtual bool MayEdit() const { return false; }
    virtual void EditRow(bool insert); ///< the row dialog
    virtual void DeleteRow() { }
    virtual void EnableControlsHook(bool on) { Q_UNUSED(on) } ///< around the row dialog
    virtual void UpdateActions();

    // --- Parameters
    virtual QString ParameterKeyPrefix() const { return {}; }
    virtual void SaveParameters();
    virtual void RestoreParameters();
    virtual void DefaultParameters();
    virtual void AfterFilterChange() { }
    virtual void StoreSelectGroup();
    virtual void LoadSelectGroup();
    virtual void OkresComboChange(); ///< sets DataOd and DataDo from the period and the year

    // --- Highlights, kept by the window
    virtual void ToggleHighlight(int id, int high1);
    virtual void BeforeHighlightAdd() { }
    virtual void BeforeHighlightRemove() { }
    virtual void AfterHighlightRemove() { }
    virtual void AfterHighlightsChanged() { }

    virtual void PrintListHtml(bool frames, bool portrait, const QString &header);
    virtual void UpdateCaption(); ///< " - TYLKO PODŚWIETLONE"
    virtual void ppmF3Popup(); ///< prepares the row menu
    virtual QString WindowName() const;

private:
    QList<std::pair<int, int>> m_highlighted; ///< "@I" and "High1", in the order they were added
};
