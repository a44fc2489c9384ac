#pragma once

#include "engine/dataset.h"
#include "ui/datagrid.h"
#include <QDialog>

class QLabel;

/// A window around one data grid: what list windows (`TLForm`) and query windows (`T_frmQueryForm`) share. It gives the
/// steps of a window's life, sees every key first, and keeps each user's layout.
///
/// An override calls the inherited step, as a rule first.
class GridWindow : public QDialog {
    Q_OBJECT

public:
    explicit GridWindow(QWidget *parent = nullptr);
    ~GridWindow() override;

    QString IniSection; ///< section of the user's settings that holds layout and state
    QString HelpTopic;
    DataSource Source; ///< what the grid shows

    DataGrid &grid() const { return *m_grid; }
    Dataset *dataset() const { return Source.dataset(); }

    bool ShowSystemColumns = false; ///< fields whose label begins with "@" are offered in lists of fields
    QString SearchField; ///< the field searched last

protected:
    virtual void FormShow() { }
    virtual void FormActivate() { }
    virtual void FormDeactivate() { }
    virtual bool FormCloseQuery() { return true; } ///< false keeps the window open
    virtual void FormClose() { }

    /// Every key of the window, before the control that has the focus. True: done with it.
    virtual bool FormKeyDown(QKeyEvent &key);
    /// Every key of the grid, before the grid. True: done with it.
    virtual bool LGridKeyDown(QKeyEvent &key);

    bool showing() const { return m_showing; } ///< `FormShow` runs

    void showEvent(QShowEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    void changeEvent(QEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;
    void reject() override; ///< Esc closes nothing by itself

private:
    DataGrid *m_grid = nullptr;
    bool m_showing = false;
};
