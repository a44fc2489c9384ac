#include "transfers/windows/exportbank.h"

#include "base/errors.h"
#include "base/folders.h"
#include "core/firstlines.h"
#include "core/qztable.h"
#include "core/session.h"
#include "core/settings.h"
#include "core/sharedfiles.h"
#include "transfers/banks/exportrun.h"
#include "ui/controls/controllooks.h"
#include "ui/controls/helpkey.h"
#include <QCheckBox>
#include <QComboBox>
#include <QFileInfo>
#include <QFormLayout>
#include <QLineEdit>

static const QString filter = "Pliki PLI (*.pli);;Pliki TXT (*.txt);;Pliki IMP (*.imp);;Wszystkie pliki (*)";
static const QString section = "Przelew";

TExportBankF::TExportBankF(const BankSystem &system, QzTable &transfers, QWidget *parent)
    : FileTransferDialog("Eksport danych do systemu \"" + QString(system.name) + '"', File::Write, filter,
                         "Export:", parent),
      m_system(system), m_transfers(transfers)
{
    setObjectName("ExportBankF");
    addHelpKey(*this, "1204");
    setSettings(makeOptions());
    setFileName(computerIni().read().readString(section, QString(system.fileKey), {}));
    if (fileName().isEmpty()) {
        setFileName(folderForFiles() + '/' + system.fileName);
        followFormat();
    }
    followOptions();
}

TExportBankF::~TExportBankF()
{
    rememberHere(section, QString(m_system.fileKey), fileName());
    storeOptions(m_system, chosenOptions());
}

QWidget *TExportBankF::makeOptions()
{
    auto *options = new QWidget;
    auto *rows = new QFormLayout(options);
    const ExportOptions kept = readOptions(m_system);
    for (const SystemOption &option : m_system.options) {
        const OptionLook &look = lookOf(option.option);
        QWidget *control = makeOption(option);
        control->setToolTip(look.hint);
        m_options.insert(int(option.option), control);
        const QVariant value = kept.value(option.option);
        if (auto *check = qobject_cast<QCheckBox *>(control)) {
            check->setChecked(value.toBool());
            rows->addRow(check);
        } else {
            if (auto *list = qobject_cast<QComboBox *>(control))
                list->setCurrentIndex(value.toInt());
            else
                static_cast<QLineEdit *>(control)->setText(value.toString());
            rows->addRow(look.caption, control);
        }
    }
    return options;
}

QWidget *TExportBankF::makeOption(const SystemOption &option)
{
    const OptionLook &look = lookOf(option.option);
    switch (look.kind) {
    case OptionLook::List: {
        auto *list = new QComboBox;
        list->addItems(look.items);
        connect(list, &QComboBox::activated, this, [this] { followFormat(); });
        return list;
    }
    case OptionLook::Line: {
        auto *line = new QLineEdit;
        line->setMaxLength(look.length);
        return line;
    }
    default: {
        auto *check = new QCheckBox(look.caption);
        connect(check, &QCheckBox::clicked, this, [this] { followOptions(); });
        return check;
    }
    }
}

ExportOptions TExportBankF::chosenOptions() const
{
    ExportOptions options;
    for (const SystemOption &option : m_system.options) {
        QWidget *control = m_options.value(int(option.option));
        if (const auto *check = qobject_cast<QCheckBox *>(control))
            options.set(option.option, check->isChecked());
        else if (const auto *list = qobject_cast<QComboBox *>(control))
            options.set(option.option, list->currentIndex());
        else
            options.set(option.option, static_cast<QLineEdit *>(control)->text());
    }
    return options;
}

/// Some options say whether others mean anything.
void TExportBankF::followOptions()
{
    const ExportOptions options = chosenOptions();
    const auto enable = [&](Option option, bool on) {
        if (QWidget *control = m_options.value(int(option)))
            control->setEnabled(on);
    };
    if (m_options.contains(int(Option::BankSlaski)))
        for (const Option repeated : {Option::PayeeBankRepeated, Option::PayerBankRepeated})
            enable(repeated, !options.on(Option::BankSlaski));
    if (m_options.contains(int(Option::TransferDate)))
        for (const Option date : {Option::DateFormat, Option::DateSeparator})
            setControlReadOnly(*m_options[int(date)], !options.on(Option::TransferDate));
}

/// The ending tells the format.
void TExportBankF::followFormat()
{
    if (!m_options.contains(int(Option::Kb24Format)) && !m_options.contains(int(Option::CitiSystem)))
        return;
    const QFileInfo file(fileName());
    const QString ending = chosenOptions().choice(Option::Kb24Format) == 1 ? ".csv" : ".txt";
    setFileName(file.path() + '/' + file.completeBaseName() + ending);
}

/// What the user is told at the end: a long list of transfers is cut.
static QString reportOf(const BankFiles &files)
{
    if (files.leftOut.isEmpty())
        return "OK. Export zakończony pomyślnie";
    return "Export zakończony. Wyeksportowano: " + QString::number(files.written.size())
        + ".\r\n\r\nTe przelewy nie zostały wyeksportowane:\r\n" + firstLines(files.leftOut);
}

void TExportBankF::transfer()
{
    if (fileName().isEmpty())
        throw Error("Nieokreślony plik docelowy");
    CheckFolderWritable(fileName());
    const int rows = m_transfers.recordCount();
    int row = 0;
    QString report; // known when the work has ended
    const auto work = [&] {
        report = reportOf(exportTransfers(m_transfers, m_system, chosenOptions(), fileName(),
                                          [&] { step(row++, rows, "Export przerwany przez użytkownika"); }));
    };
    run(work, report, "Błąd. Export przerwany");
}
