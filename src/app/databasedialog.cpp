#include "app/databasedialog.h"

#include "base/folders.h"
#include "base/polish.h"
#include "core/condmessages.h"
#include "data/databasefolder.h"
#include <QDialogButtonBox>
#include <QDir>
#include <QFileDialog>
#include <QFormLayout>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

TBazaDanF::TBazaDanF(const QString &folder, QWidget *parent)
    : QDialog(parent), m_folder(new QLineEdit(folder)), m_kind(new QLabel)
{
    setObjectName("BazaDanF");
    setWindowTitle(PolishUpperCase(ProgramName));
    auto *browseButton = new QPushButton("...");
    browseButton->setMaximumWidth(fontMetrics().averageCharWidth() * 6);
    browseButton->setAutoDefault(false);
    connect(browseButton, &QPushButton::clicked, this, &TBazaDanF::browse);
    connect(m_folder, &QLineEdit::textChanged, this, &TBazaDanF::Edit1Change);

    auto *buttons = new QDialogButtonBox;
    m_ok = buttons->addButton("OK", QDialogButtonBox::AcceptRole);
    buttons->addButton("Powrót", QDialogButtonBox::RejectRole);
    connect(buttons, &QDialogButtonBox::accepted, this, &TBazaDanF::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto *line = new QHBoxLayout;
    line->addWidget(m_folder);
    line->addWidget(browseButton);
    auto *layout = new QFormLayout(this);
    layout->setRowWrapPolicy(QFormLayout::WrapAllRows);
    layout->addRow("Katalog bazy danych", line);
    layout->addRow(m_kind);
    layout->addRow(buttons);
    m_folder->setMinimumWidth(fontMetrics().averageCharWidth() * 60);
    Edit1Change();
}

QString TBazaDanF::folder() const
{
    return QDir::cleanPath(m_folder->text().trimmed());
}

void TBazaDanF::Edit1Change()
{
    const bool valid = ValidateDatabaseDir(folder(), Report::Quietly);
    const auto [program, version] = DatabaseKindOf(folder());
    const bool unknown = program.contains("nieznany") || version.contains("nieznana");
    m_kind->setText(QString("Wybrano bazę danych z programu: <b>%1</b>  wersja: <b>%2</b>")
                        .arg(PolishUpperCase(program).toHtmlEscaped(), PolishUpperCase(version).toHtmlEscaped()));
    m_kind->setStyleSheet(valid ? "color: #1a7f37" : "color: #b42318");
    m_ok->setEnabled(valid || unknown); // what is not told is asked about
}

void TBazaDanF::browse()
{
    const QString chosen = QFileDialog::getExistingDirectory(this, "Katalog bazy danych", folder());
    if (!chosen.isEmpty())
        m_folder->setText(chosen);
}

void TBazaDanF::accept()
{
    ReenableCondWarning(14, CondScope::Computer);
    if (const QString unknown = CheckDiskFree(folder(), 50); !unknown.isEmpty())
        ShowCondWarning(14, unknown, CondKind::Warning, CondScope::Computer);
    if (ValidateDatabaseDir(folder(), Report::ToUser))
        QDialog::accept();
    else
        ErrorMsg("Błędna nazwa lub zawartość katalogu: " + PolishUpperCase(folder()));
}
