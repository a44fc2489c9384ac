/*
 * Writes the grid's rows as lines in Windows-1250, with fields either of fixed length or set apart
 * by signs. The choices are kept for each table by name; a dataset that is no `Table` has none, so
 * nothing is read or stored for it. `text` builds the lines from the grid's columns and the layout
 * in the controls, unless `ExecuteMultiCash` has set `m_line`, which then makes each line from the
 * table itself.
 */
#include "ui/files/exporttextdialog.h"

#include "base/codepages.h"
#include "base/polish.h"
#include "core/opendatabase.h"
#include "core/session.h"
#include "core/settings.h"
#include "core/sharedfiles.h"
#include "engine/readtogether.h"
#include "engine/table.h"
#include "ui/controls/guarded.h"
#include "ui/controls/icons.h"
#include "ui/controls/radiobox.h"
#include "ui/files/fieldlengths.h"
#include "ui/files/fieldsigns.h"
#include "ui/files/textexport.h"
#include "ui/grid/datagrid.h"
#include "ui/windows/tlform.h"
#include "ui/windows/windowmenus.h"
#include <QBoxLayout>
#include <QCheckBox>
#include <QGroupBox>
#include <QLineEdit>

TExportTxtF::TExportTxtF(DataGrid &grid, QWidget *parent)
    : FileTransferDialog("Eksport danych do pliku tekstowego", File::Write, "Pliki .TXT (*.TXT *.txt)",
                         "Export:", parent),
      m_grid(grid), m_table(dynamic_cast<const Table *>(grid.dataset()))
{
    setWindowIcon(themeIcon("document-export"));
    setSettings(makeSettings());
    const QString name = m_table ? m_table->tableName() : "Zestaw";
    setFileName(folderForFiles() + '/' + PolishUpperCase(name) + ".TXT");
    // The default stands for datasets without stored settings. `readSettings` comes after it so
    // that a stored choice wins, and `showKind` last so that the visible controls match the
    // outcome.
    m_kind->choose(1);
    if (m_table)
        readSettings();
    showKind();
}

// --- Settings --------------------------------------------------------------------------------------------------------

QWidget *TExportTxtF::makeSettings()
{
    auto *settings = new QGroupBox("Ustawienia");
    m_kind = new RadioBox("Długość pól", {"stała", "zmienna"});
    m_kind->onChange = [this] { showKind(); };
    auto *kinds = new QHBoxLayout;
    kinds->addWidget(m_kind, 0, Qt::AlignTop);
    kinds->addWidget(m_signs = new FieldSigns, 1, Qt::AlignTop);
    kinds->addWidget(m_lengths = makeLengths(), 1, Qt::AlignTop);
    auto *all = new QVBoxLayout(settings);
    all->addLayout(kinds);
    all->addWidget(m_headers = new QCheckBox("Nazwy pól w pierwszej linijce"));
    return settings;
}

/// A field is as long as the user last said, at first as it is shown.
FieldLengths *TExportTxtF::makeLengths() const
{
    const IniFile &ini = userIni(1).read();
    QStringList names;
    QList<int> lengths;
    for (const GridColumn &column : m_grid.columns()) {
        const Field *field = m_grid.dataset()->findField(column.field);
        // Without a display width the field's size counts, but at least 10: size 4 gives 10 and
        // size 40 gives 40. A column without a field gets 0.
        const int shown = !field ? 0 : field->displayWidth > 0 ? field->displayWidth : std::max(field->size(), 10);
        names.append(column.field);
        // `section` reads the table's name, so it may be called only when there is a table.
        lengths.append(m_table ? ini.readInteger(section(), "Pole_" + column.field, shown) : shown);
    }
    return new FieldLengths(names, lengths);
}

void TExportTxtF::showKind()
{
    // Kind 0 is the fixed length and needs the lengths; kind 1 is the variable one and needs the
    // signs.
    m_lengths->setVisible(m_kind->chosen() == 0);
    m_signs->setVisible(m_kind->chosen() == 1);
}

QString TExportTxtF::section() const
{
    return m_table->tableName() + ".DB_ExportTXT";
}

/// Where the file goes is kept apart from the other settings. They lie in the database's folder, and who can write
/// there could have any file of this user replaced by what he typed.
QString TExportTxtF::fileKey() const
{
    return folderForFiles() + '/' + section();
}

void TExportTxtF::readSettings()
{
    const IniFile &ini = userIni(1).read();
    // The name that the constructor has set serves as the default when none is stored, so it must
    // be set before.
    setFileName(computerIni().read().readString(u"Eksport", fileKey(), FilenameEdit->text()));
    m_kind->choose(ini.readInteger(section(), u"Kind", 1));
    m_signs->read(ini, section());
    m_headers->setChecked(ini.readBool(section(), u"Headers", true));
}

void TExportTxtF::writeSettings() const
{
    rememberHere(u"Eksport", fileKey(), FilenameEdit->text());
    userIni(1).update([this](IniFile &ini) {
        ini.write(section(), u"Kind", m_kind->chosen());
        ini.write(section(), u"Headers", m_headers->isChecked());
        m_signs->write(ini, section());
        const QList<GridColumn> columns = m_grid.columns();
        // The lengths are stored only when they were in use, so an export with signs leaves the
        // earlier ones alone.
        for (int i = 0; i < columns.size() && m_kind->chosen() == 0; ++i)
            ini.write(section(), "Pole_" + columns[i].field, m_lengths->lengths().value(i));
    });
}

void TExportTxtF::done(int result)
{
    // Accepting and rejecting a `QDialog` both end in `done`, so the choices are kept even when
    // the user cancels.
    if (m_table)
        writeSettings();
    FileTransferDialog::done(result);
}

void TExportTxtF::ExecuteMultiCash(MultiCash list)
{
    setWindowTitle("Export danych do programu MultiCash PKO SA");
    settings()->hide();
    // A dataset that is no `Table` gives an empty name here, which matches neither list, so the
    // functions below are set only where `m_table` is there to be read.
    const QString table = m_table ? m_table->tableName() : QString();
    if (list == Banks && table == "BANK")
        m_line = [this] { return multiCashBank(*m_table); };
    else if (list == Contractors && table == "KONTRAH")
        m_line = [this] { return multiCashContractor(*m_table); };
    exec();
}

void addMultiCashExport(TLForm &window, TExportTxtF::MultiCash list)
{
    if (QMenu *exports = exportMenuOf(*window.GridPopupMenu))
        addEntry(*exports, "Multicash PKO SA",
                 [&window, list] { TExportTxtF(window.grid(), &window).ExecuteMultiCash(list); });
}

// --- Writing ---------------------------------------------------------------------------------------------------------

TextLayout TExportTxtF::lineLayout() const
{
    return {m_kind->chosen() == 0, m_lengths->lengths(), m_signs->separator(), m_signs->delimiter()};
}

QByteArray TExportTxtF::text()
{
    const Dataset &dataset = *m_grid.dataset();
    const TextLayout layout = lineLayout();
    QList<const Field *> fields;
    QStringList titles;
    for (const GridColumn &column : m_grid.columns()) {
        // A column without a field still adds a null, so that fields, titles and lengths share one
        // index; its text is empty in each line.
        fields.append(dataset.findField(column.field));
        // An empty title is replaced by the field's label, if there is a field.
        titles.append(!column.title.isEmpty() || !fields.last() ? column.title : fields.last()->label());
    }
    QByteArray lines;
    // Lines made by `m_line` get no headers, whatever the hidden box says.
    if (m_headers->isChecked() && !m_line)
        lines = encodeWin1250(textLine(titles, layout)) + "\r\n";
    const int rows = dataset.recordCount();
    const ReadTogether together(database());
    for (int row = 0; row < rows; ++row) {
        {
            // Neither `exportedText` nor `m_line` is told a row: they read the one that `peek`
            // stands on, so the line must be finished while it lives. The inner block ends it
            // before `step` is called.
            const RowPeek peek(dataset, row);
            QStringList texts;
            for (const Field *field : fields)
                texts.append(field ? exportedText(*field) : QString());
            lines += encodeWin1250(m_line ? m_line() : textLine(texts, layout)) + "\r\n";
        }
        // If `step` throws, the lines gathered so far are dropped, so a partial text is not
        // returned to `writeFile`.
        step(row + 1, rows, "Export przerwany przez użytkownika");
    }
    return lines;
}

void TExportTxtF::transfer()
{
    writeFile([this] { return text(); });
}
