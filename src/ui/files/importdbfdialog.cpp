#include "ui/files/importdbfdialog.h"

#include "core/exceptions.h"
#include "core/qztable.h"
#include "ui/controls/radiobox.h"
#include "ui/files/dbfpreview.h"
#include "ui/files/fieldjoins.h"
#include <QBoxLayout>
#include <QLabel>
#include <QLineEdit>

TImportDbfF::TImportDbfF(QzTable &table, QWidget *parent)
    : ImportDialog(table, "DBF", "ImpExDbf.ini", new FieldJoins(table), parent), m_fault(new QLabel)
{
    m_fault->setTextFormat(Qt::PlainText);
    m_fault->setWordWrap(true);
    auto *settings = new QWidget;
    auto *rows = new QVBoxLayout(settings);
    rows->setContentsMargins({});
    rows->addWidget(m_fault);
    m_fault->hide();
    auto *top = new QHBoxLayout;
    top->addWidget(PolishStandardBox);
    top->addWidget(LkBox);
    rows->addLayout(top);
    rows->addWidget(Joins, 1);
    connect(FilenameEdit, &QLineEdit::textChanged, this, &TImportDbfF::FillSourceList);
    start(settings);
}

/// While the name is that of no readable file, the list stays as it was.
void TImportDbfF::FillSourceList()
{
    QString fault;
    try {
        const DbfTable file(fileName(), page());
        Joins->setSources(file);
        if (const auto marked = file.markedPage())
            setPage(*marked);
        PolishStandardBox->setEnabled(file.markedPage() != CodePage::Mazovia);
    } catch (const Error &error) {
        fault = fileName().isEmpty() ? QString() : translateError(error).text;
    }
    m_fault->setText(fault);
    m_fault->setVisible(!fault.isEmpty());
}

void TImportDbfF::preview()
{
    TDbfPreviewF::ShowFile(fileName(), page(), this);
}

int TImportDbfF::openFile()
{
    m_joins.clear();
    m_file = std::make_unique<DbfTable>(fileName(), page());
    for (const QString &join : Joins->joins())
        m_joins.append({&sourceField(sourceOf(join)), &Table[targetOf(join)]});
    return m_file->recordCount();
}

const Field &TImportDbfF::sourceField(const QString &name) const
{
    if (const Field *field = m_file->findField(name))
        return *field;
    throw Error("W pliku " + fileName() + " nie ma pola " + name + '.');
}

QVariant TImportDbfF::sourceValue(const QString &name) const
{
    return m_file->exactValue(m_record, sourceField(name));
}

void TImportDbfF::readRecord(int record)
{
    m_record = record;
    for (auto &[source, target, value] : m_joins) {
        value = m_file->exactValue(record, *source);
        value = valueFor(*target, record, source->name(), [read = value] { return read; });
    }
}

/// What is empty in the file leaves a field as a new row has it.
void TImportDbfF::fillRow()
{
    for (const Join &join : m_joins)
        if (!join.value.isNull())
            join.target->setValue(join.value);
}
