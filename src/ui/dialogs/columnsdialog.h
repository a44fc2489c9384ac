#pragma once

#include "ui/grid/datagrid.h"
#include <QDialog>

class GridWindow;
class QButtonGroup;
class QCheckBox;
class QGroupBox;
class QLabel;
class QLineEdit;
class QListWidget;
class QPushButton;
class QSpinBox;

/// "Kolumny okna": which columns a grid shows, in which order and how; and place and size of its window, which follows
/// at once.
class TChangeColsDlg : public QDialog {
    Q_OBJECT

public:
    enum Result { Cancel = 0, Apply = 1, Defaults = 4 };

    explicit TChangeColsDlg(GridWindow &window);
    /// For another grid of the window, whose columns stay the same: only their look can be changed, and a font name or
    /// size given here is put back.
    TChangeColsDlg(GridWindow &window, const DataGrid &grid, const QString &fontName = {}, int fontSize = 0);

    Result Execute();
    QList<GridColumn> columns() const; ///< as chosen

protected:
    void keyPressEvent(QKeyEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QLayout *makeLists();
    QGroupBox *makeColumnBox();
    QGroupBox *makeWindowBox();
    void fillAvailable();
    void showColumn();
    void change(const std::function<void(GridColumn &)> &change);
    void add(const QString &field);
    void addAll();
    void removeChosen();
    void move(int step);
    void chooseFont();
    void chooseColor();
    void askDefaults();

    GridWindow &m_window;
    const DataGrid &m_grid;
    QString m_fontName;
    int m_fontSize = 0;
    QListWidget *m_all;
    QListWidget *m_active;
    QWidget *m_choice; ///< what a restricted dialog hides
    QWidget *m_order;
    QPushButton *m_defaults = nullptr;
    QGroupBox *m_columnBox = nullptr;
    QLineEdit *m_title = nullptr;
    QSpinBox *m_width = nullptr;
    QButtonGroup *m_alignment = nullptr;
    QLabel *m_color = nullptr;
    QCheckBox *m_system = nullptr;
    bool m_filling = false;
};
