#include "maintenance/windows/tblmon.h"

#include "base/files.h"
#include "base/formats.h"
#include "core/datamodule.h"
#include "core/session.h"
#include "core/sharedfiles.h"
#include "engine/catalogue.h"
#include "engine/firmfolder.h"
#include "engine/server/serverupkeep.h"
#include "ui/controls/guarded.h"
#include "ui/windows/statuspanels.h"
#include "ui/windows/windowprint.h"
#include <QDeadlineTimer>
#include <QElapsedTimer>
#include <QEvent>
#include <QHeaderView>
#include <QRegularExpression>
#include <QTreeWidget>
#include <QVBoxLayout>
#include <QWindow>

namespace {

enum Column {
    Caption,
    File,
    Component,
    Active,
    Place,
    Count,
    Size,
    Filter,
    Filtered,
    RecNo,
    Key,
    Module,
    Total,
    Master
};
const QStringList titles{
    "Nazwa tabeli", "Nazwa pliku", "Nazwa komponentu", "A",         "Baza danych", "Liczba", "kBytes", "Filtr", "F",
    "RecNo",        "@I",          "Modul danych",     "TotalRecs", "Master"};

enum Panel { TablesPanel, OpenPanel, SizePanel, BufferPanel, SpeedPanel, ClockPanel };

QString mark(bool on)
{
    return on ? "X" : "";
}

QString pathOf(const QzTable &table)
{
    return table.databaseName() + '/' + table.tableName();
}

QString twoDecimals(double value)
{
    return QString::number(value, 'f', 2).replace(u'.', formats().decimalPoint);
}

} // namespace

TfrmTblMon::TfrmTblMon() : TblList(new QTreeWidget), StatusBar(new StatusPanels)
{
    setObjectName("frmTblMon");
    setWindowTitle("Monitor bazy danych");
    setWindowFlag(Qt::WindowStaysOnTopHint);
    TblList->setHeaderLabels(titles);
    TblList->setRootIsDecorated(false);
    TblList->setAlternatingRowColors(true);
    TblList->setSelectionMode(QAbstractItemView::ExtendedSelection);
    TblList->setContextMenuPolicy(Qt::ActionsContextMenu);
    addCommand("Zamknij tabelę", [](QzTable &table) {
        if (table.isEditing())
            table.finishEdit();
        table.close();
    });
    addCommand("Otwórz tabelę", [](QzTable &table) {
        if (table.EnsureOpen() && table.Window) // it shows no row that it hid before
            table.applyFilterParts();
    });
    addCommand("Odśwież", [this](QzTable &table) { m_files.remove(pathOf(table)); });
    TblList->addAction(QString())->setSeparator(true);
    TblList->addAction("Drukuj", this, [this] { guarded([this] { printWindow(*this, "aktualne okno"); }); });

    auto *layout = bareLayout<QVBoxLayout>(this);
    layout->setSpacing(0);
    layout->addWidget(TblList);
    layout->addWidget(StatusBar);
    resize(fontMetrics().averageCharWidth() * 195, fontMetrics().lineSpacing() * 26);
    connect(&Timer, &QTimer::timeout, this, &TfrmTblMon::RefreshList);
    m_reading.setSingleShot(true);
    m_reading.setInterval(100); // the list is painted first
    connect(&m_reading, &QTimer::timeout, this, &TfrmTblMon::readOn);
    connect(&session(), &Session::userChanged, this, &QWidget::hide);
}

void TfrmTblMon::addCommand(const QString &caption, const std::function<void(QzTable &)> &onSelected)
{
    const auto run = [this, onSelected] {
        for (const QTreeWidgetItem *item : TblList->selectedItems())
            if (const DataModule *module = DataModules::find(item->text(Module)))
                onSelected(*module->findTable(item->text(Component)));
        RefreshList();
    };
    TblList->addAction(caption, this, [run] { guarded(run); });
}

void TfrmTblMon::Execute()
{
    MeasureLanSpeed();
    ShowCpuClock();
    if (!isVisible())
        TblList->clear(); // of another database, maybe
    RefreshList();
    Timer.start(5000);
    show();
    activateWindow();
}

bool TfrmTblMon::event(QEvent *event)
{
    if (event->type() == QEvent::Hide && !event->spontaneous())
        for (QTimer *timer : {&Timer, &m_reading})
            timer->stop();
    // A dialog would wait unseen under this window, which can't be moved meanwhile.
    if (const bool blocked = event->type() == QEvent::WindowBlocked;
        blocked || event->type() == QEvent::WindowUnblocked)
        windowHandle()->setFlag(Qt::WindowStaysOnTopHint, !blocked);
    return QDialog::event(event);
}

QTreeWidgetItem &TfrmTblMon::itemOf(const QString &module, const QString &component)
{
    for (QTreeWidgetItem *item : TblList->findItems(component, Qt::MatchExactly, Component))
        if (item->text(Module) == module)
            return *item;
    auto *item = new QTreeWidgetItem(TblList);
    item->setText(Module, module);
    item->setText(Component, component);
    for (const Column number : {Count, Size, RecNo, Key, Total})
        item->setTextAlignment(number, Qt::AlignRight | Qt::AlignVCenter);
    return *item;
}

bool TfrmTblMon::ReadFileFigures(const QzTable &table)
{
    FileFigures &figures = m_files[pathOf(table)];
    try {
        const qint64 change = database().changeOf(table.databaseName(), table.tableName());
        if (change == std::exchange(figures.change, change))
            return false;
        const QString schema = database().schema(table.databaseName());
        figures.rows =
            database().value("SELECT count(*) FROM " + schema + '.' + quotedName(table.tableName())).toLongLong();
        if (std::abs(figures.rows - figures.rowsMeasured) <= figures.rows / 100)
            return true;
        figures.rowsMeasured = figures.rows;
        const QString size = "SELECT pgsize/1024 FROM dbstat(?1,1) WHERE name=?2";
        figures.kilobytes = isDatabaseOnServer()
            ? kilobytesOnServer(database(), table.databaseName(), table.tableName())
            : database().value(size, {schema, table.tableName()}).toLongLong();
        return true;
    } catch (const Error &) { // the last figures stay
        return false;
    }
}

void TfrmTblMon::readOn()
{
    const QDeadlineTimer end(15); // a click can wait so long, and longer only for a very large table
    bool isNew = false;
    for (const auto &module : DataModules::all())
        for (const QzTable *table : module->tables())
            isNew = (table->active() && !end.hasExpired() && ReadFileFigures(*table)) || isNew;
    if (isNew)
        RefreshList();
}

/// Of a closed table the figures of its last opening stay.
void TfrmTblMon::showTable(const QzTable &table, QTreeWidgetItem &item) const
{
    item.setText(Caption, table.active() && !table.outTableName().isEmpty() ? table.outTableName() : table.tableName());
    item.setText(File, table.tableName());
    item.setText(Active, mark(table.active()));
    item.setText(Size, "0");
    if (!table.active())
        return;
    const FileFigures figures = m_files.value(pathOf(table));
    item.setText(Place, table.databaseName().section(u'/', -1));
    item.setToolTip(Place, table.databaseName());
    item.setText(Count, QString::number(table.recordCount()));
    item.setText(Size, QString::number(figures.kilobytes));
    item.setText(Filter, table.filter());
    item.setText(Filtered, mark(table.filtered()));
    item.setText(RecNo, QString::number(table.recNo()));
    item.setText(Key, table.findField("@I") ? table["@I"].asString() : QString());
    item.setText(Total, QString::number(figures.rows));
    item.setText(Master, table.master() ? table.master()->name : QString());
}

void TfrmTblMon::RefreshList()
{
    int tables = 0;
    int open = 0;
    QHash<QString, qint64> sizes; // a file's table counts once
    QHash<QString, qint64> buffers;
    TblList->header()->setSectionResizeMode(QHeaderView::Fixed); // else each text would be measured with all others
    for (const auto &module : DataModules::all())
        for (const QzTable *table : module->tables()) {
            showTable(*table, itemOf(module->name, table->name));
            ++tables;
            if (!table->active())
                continue;
            ++open;
            sizes[pathOf(*table)] = m_files[pathOf(*table)].kilobytes;
            buffers[table->databaseName()] = kilobytesKept(database(), table->databaseName());
        }
    TblList->sortItems(Caption, Qt::AscendingOrder);
    TblList->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    m_reading.start();
    const qint64 size = std::accumulate(sizes.begin(), sizes.end(), qint64(0));
    const qint64 buffer = std::accumulate(buffers.begin(), buffers.end(), qint64(0));
    StatusBar->setText(TablesPanel, QString("Liczba tabel: %1").arg(tables));
    StatusBar->setText(OpenPanel, QString("Liczba tabel otwartych: %1").arg(open));
    StatusBar->setText(SizePanel, QString("Otwarte tabele zajmują: %1 kB").arg(size));
    StatusBar->setText(BufferPanel, QString("Bufor: %1 %").arg(buffer > 0 ? qRound(100.0 * size / buffer) : 0));
}

/// One megabyte, until it is on the disk, or on the server.
void TfrmTblMon::MeasureLanSpeed()
{
    const QString file = folderForFiles() + "/check.bin";
    QElapsedTimer time;
    time.start();
    const QByteArray megabyte(1 << 20, 1);
    isDatabaseOnServer() ? sendToServer(database(), megabyte) : replaceFile(file, megabyte);
    const double seconds = double(std::max<qint64>(time.elapsed(), 10)) / 1000;
    QFile::remove(file);
    StatusBar->setText(SpeedPanel, "Szybkość LAN: " + twoDecimals(8 / seconds) + " Mbps");
}

void TfrmTblMon::ShowCpuClock()
{
    static const QRegularExpression clock(R"(cpu MHz\s*: ([\d.]+))");
    const QString about = pathExists("/proc/cpuinfo") ? QString::fromLatin1(readFile("/proc/cpuinfo")) : QString();
    StatusBar->setText(ClockPanel, "CPU: " + twoDecimals(clock.match(about).captured(1).toDouble() / 1000) + " GHz");
}
