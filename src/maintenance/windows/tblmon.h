#pragma once

#include <QDialog>
#include <QHash>
#include <QTimer>

class QTreeWidget;
class QTreeWidgetItem;
class QzTable;
class StatusPanels;

/// Every table of every data module with its state and figures, anew every five seconds, and how fast this computer and
/// its way to the database are. What has to be counted comes after the list. It stays above the other windows but
/// dialogs, and goes with the user who opened it.
class TfrmTblMon : public QDialog {
    Q_OBJECT

public:
    TfrmTblMon();

    void Execute(); ///< measures and shows; throws when the database's folder takes no file
    void RefreshList();

protected:
    bool event(QEvent *event) override;

private:
    /// A table in its file. It is counted again after a change. Its size, for which all of it is read, is measured
    /// again only when there are clearly more rows, or fewer.
    struct FileFigures {
        qint64 change = -1;
        qint64 rows = 0;
        qint64 kilobytes = 0;
        qint64 rowsMeasured = -1; ///< when the size was
    };

    void addCommand(const QString &caption, const std::function<void(QzTable &)> &onSelected);
    QTreeWidgetItem &itemOf(const QString &module, const QString &component);
    bool ReadFileFigures(const QzTable &table); ///< false: they are those of now already
    void readOn();
    void showTable(const QzTable &table, QTreeWidgetItem &item) const;
    void MeasureLanSpeed();
    void ShowCpuClock();

    QTreeWidget *TblList;
    StatusPanels *StatusBar;
    QTimer Timer;
    QTimer m_reading;
    QHash<QString, FileFigures> m_files; ///< by the table's path
};
