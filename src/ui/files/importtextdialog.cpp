#include "ui/files/importtextdialog.h"

#include "base/files.h"
#include "base/inifile.h"
#include "core/qztable.h"
#include "ui/controls/radiobox.h"
#include "ui/dialogs/textdialog.h"
#include "ui/files/fieldjoins.h"
#include "ui/files/fieldlengths.h"
#include "ui/files/fieldsigns.h"
#include <QFormLayout>
#include <QLineEdit>

static constexpr int mostFields = 256;

TImportTxtF::TImportTxtF(QzTable &table, QWidget *parent)
    : ImportDialog(table, "TXT", "ImpExTxt.ini", new FieldJoins(table, mostFields), parent)
{
    auto *settings = new QWidget;
    auto *grid = new QGridLayout(settings);
    grid->setContentsMargins({});
    grid->addWidget(makeFields(), 0, 0);
    grid->addWidget(makeFormats(), 0, 1);
    grid->addWidget(PolishStandardBox, 1, 0);
    grid->addWidget(LkBox, 1, 1);
    grid->addWidget(Joins, 2, 0, 1, 2);
    grid->setColumnStretch(0, 1);
    grid->setRowStretch(2, 1);
    Joins->sourceType = [this](const QString &source) {
        const int length = m_lengths->lengths().value(source.toInt() - 1);
        return m_kind->chosen() == 0 ? '(' + QString::number(length) + ')' : QString();
    };
    start(settings);
}

// --- Settings --------------------------------------------------------------------------------------------------------

QWidget *TImportTxtF::makeFields()
{
    auto *fields = new QGroupBox("Pola");
    auto *kinds = new QHBoxLayout(fields);
    m_kind = new RadioBox("Długość pól", {"stała", "zmienna"});
    m_kind->choose(1);
    m_kind->onChange = [this] { showKind(); };
    kinds->addWidget(m_kind, 0, Qt::AlignTop);
    kinds->addWidget(m_signs = new FieldSigns, 1, Qt::AlignTop);
    kinds->addWidget(m_lengths = new FieldLengths(Joins->sources(), QList<int>(mostFields, 0)), 1, Qt::AlignTop);
    return fields;
}

QWidget *TImportTxtF::makeFormats()
{
    auto *box = new QGroupBox("Daty i kwoty");
    auto *form = new QFormLayout(box);
    form->addRow("Format", m_dateFormat = new QLineEdit);
    m_dateFormat->setMinimumWidth(fontMetrics().horizontalAdvance("DD-MM-RRRR") + 16);
    form->addRow("Separator", m_dateSeparator = makeSignEdit("-"));
    form->addRow("Separator dziesiętny", m_decimalPoint = makeSignEdit("."));
    return box;
}

void TImportTxtF::showKind()
{
    m_lengths->setVisible(m_kind->chosen() == 0);
    m_signs->setVisible(m_kind->chosen() == 1);
}

void TImportTxtF::readSettings(const IniFile &ini)
{
    ImportDialog::readSettings(ini);
    m_signs->read(ini, Section);
    m_dateFormat->setText(ini.readString(Section, u"DateFormat", "DD-MM-RRRR"));
    m_dateSeparator->setText(ini.readString(Section, u"DateSeparator", "-"));
    m_decimalPoint->setText(ini.readString(Section, u"DecimalSeparator", "."));
    showKind();
}

void TImportTxtF::writeSettings(IniFile &ini) const
{
    ImportDialog::writeSettings(ini);
    m_signs->write(ini, Section);
    ini.write(Section, u"DateFormat", m_dateFormat->text());
    ini.write(Section, u"DateSeparator", m_dateSeparator->text());
    ini.write(Section, u"DecimalSeparator", m_decimalPoint->text());
}

// --- The file --------------------------------------------------------------------------------------------------------

void TImportTxtF::preview()
{
    showText(fileName(), {decode(readFile(fileName()), page())}, this);
}

int TImportTxtF::openFile()
{
    m_how = {};
    for (const QString &join : Joins->joins())
        m_how.joins.append({sourceOf(join).toInt(), targetOf(join)});
    m_how.layout = {m_kind->chosen() == 0, m_lengths->lengths(), m_signs->separator(), m_signs->delimiter()};
    m_how.dateFormat = m_dateFormat->text();
    m_how.dateSeparator = m_dateSeparator->text();
    m_how.decimalPoint = m_decimalPoint->text();
    m_lines = textFileLines(fileName(), page());
    const int last = std::ranges::max(m_how.joins, {}, &TextImport::Join::source).source;
    const auto holdsThem = [&](const QString &line) {
        const QStringList texts = textFields(line, m_how.layout);
        return texts.size() >= last // else the first one is the whole line
            && std::ranges::any_of(m_how.joins,
                                   [&](const auto &join) { return !texts.value(join.source - 1).isEmpty(); });
    };
    return std::ranges::any_of(m_lines, holdsThem) ? int(m_lines.size()) : 0; // written in another way
}

void TImportTxtF::readRecord(int record)
{
    const QStringList texts = textFields(m_lines[record], m_how.layout);
    m_values.clear();
    for (const TextImport::Join &join : m_how.joins) {
        const Field &target = Table[join.field];
        m_values.append(valueFor(target, record, QString::number(join.source),
                                 [&] { return valueOfText(target, texts.value(join.source - 1), m_how); }));
    }
}

void TImportTxtF::fillRow()
{
    for (int i = 0; i < m_values.size(); ++i)
        Table[m_how.joins[i].field].setValue(m_values[i]);
    showWork(Table[m_how.joins.last().field].asString());
}
