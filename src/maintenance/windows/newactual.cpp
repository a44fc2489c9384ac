#include "maintenance/windows/newactual.h"

#include "base/errors.h"
#include "base/files.h"
#include "base/text.h"
#include "core/messages.h"
#include "data/databasefolder.h"
#include "maintenance/windows/archiveparts.h"
#include "ui/controls/guarded.h"
#include "ui/controls/helpkey.h"
#include <QFileDialog>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScopeGuard>

TfrmNewActual::TfrmNewActual(QWidget *parent)
    : QDialog(parent), FilenameEdit(new QLineEdit(lastArchive())), lblUser(new QLabel), lblDate(new QLabel),
      lblTime(new QLabel), lblVersion(new QLabel), Opis(new QPlainTextEdit), m_passwordLabel(new QLabel("&Hasło")),
      Password(new QLineEdit), m_parts(new ArchiveParts), OKBtn(commandButton("Odtwarzaj", [this] { OKBtnClick(); })),
      CancelBtn(commandButton("Powrót", [this] { reject(); }))
{
    setObjectName("frmNewActual");
    setWindowTitle("Odtwarzanie");
    addHelpKey(*this, "1506");
    arrange();
    connect(FilenameEdit, &QLineEdit::editingFinished, this, [this] { guarded([this] { readArchive(); }); });
    connect(m_parts, &ArchiveParts::changed, this, &TfrmNewActual::enableButtons);
    try {
        readArchive();
    } catch (const Error &) { // the user hasn't chosen it yet
    }
}

void TfrmNewActual::arrange()
{
    FilenameEdit->setObjectName("FilenameEdit");
    FilenameEdit->setMinimumWidth(fontMetrics().averageCharWidth() * 50);
    Password->setObjectName("Password");
    Password->setEchoMode(QLineEdit::Password);
    m_passwordLabel->setBuddy(Password);
    Opis->setReadOnly(true);
    Opis->setTabChangesFocus(true);
    Opis->setFixedHeight(fontMetrics().lineSpacing() * 4);
    auto *file = new QHBoxLayout;
    file->addWidget(FilenameEdit, 1);
    QPushButton *choose = commandButton("...", [this] { browse(); });
    choose->setToolTip("Wybierz plik");
    choose->setAutoDefault(false);
    file->addWidget(choose);
    auto *form = new QFormLayout;
    form->addRow("&Plik archiwum", file);
    static_cast<QLabel *>(form->labelForField(file))->setBuddy(FilenameEdit);
    for (const auto &[text, label] : {std::pair{"Zarchiwizowane przez:", lblUser},
                                      {"Dnia:", lblDate},
                                      {"O godzinie:", lblTime},
                                      {"Z wersji nr:", lblVersion}}) {
        label->setTextFormat(Qt::PlainText);
        form->addRow(text, label);
    }
    form->addRow("Opis", Opis);
    form->addRow(m_passwordLabel, Password);
    auto *buttons = new QHBoxLayout;
    buttons->addStretch();
    buttons->addWidget(OKBtn);
    buttons->addWidget(CancelBtn);
    auto *layout = new QVBoxLayout(this);
    layout->addLayout(form);
    layout->addWidget(m_parts, 1);
    layout->addLayout(buttons);
    showInfo();
}

void TfrmNewActual::browse()
{
    const QString file = QFileDialog::getOpenFileName(
        this, "Plik archiwum", FilenameEdit->text(),
        "Pliki archiwalne (*.spx);;Kopie bezpieczeństwa weryfikacji (VBIN*.ZIP VDANE*.ZIP)");
    if (file.isEmpty())
        return;
    FilenameEdit->setText(file);
    readArchive();
}

void TfrmNewActual::readArchive()
{
    const QString file = withSlashes(DequoteText(FilenameEdit->text().trimmed()));
    if (file == m_shown)
        return;
    m_shown = file;
    m_archive = {};
    const auto shown = qScopeGuard([this] { showInfo(); });
    m_archive = ChosenArchive::read(file, [&](const QString &name) {
        return askVolumeFolder("Włóż nową dyskietkę",
                               "Włóż dysk z następnym woluminem (" + name + ")\r\nalbo wybierz folder, w którym jest.",
                               QFileInfo(file).path(), this);
    });
    rememberArchive(file);
}

void TfrmNewActual::showInfo()
{
    const ArchiveInfo &info = m_archive.info;
    const bool known = !info.program.isEmpty();
    for (const auto &[label, text] :
         {std::pair{lblUser, info.user}, {lblDate, info.date}, {lblTime, info.time}, {lblVersion, info.version}})
        label->setText(known ? text : "?");
    QFont font = this->font();
    font.setBold(known && info.version != ProgramVersion);
    lblVersion->setFont(font);
    Opis->setPlainText(info.description.join(u'\n'));
    m_passwordLabel->setVisible(info.encrypted);
    Password->setVisible(info.encrypted);
    Password->clear();
    m_parts->show(info.parts);
    enableButtons();
}

void TfrmNewActual::enableButtons()
{
    OKBtn->setEnabled(!m_parts->ticked().isEmpty());
}

bool TfrmNewActual::acceptsVersion() const
{
    const QString &version = m_archive.info.version;
    const int order = compareGenerations(version, ProgramVersion);
    if (order > 0)
        throw Error("Archiwum z nowszej wersji programu (" + version + ")");
    return order == 0
        || ConfirmMsg("Zbiór archiwalny z innej wersji programu (" + version
                      + ")\r\nOdtworzyć dane i dokonać konwersji do aktualnej wersji?")
        == Answer::Yes;
}

/// With the general data come the numbers of their firms.
QList<Restoring::Choice> TfrmNewActual::choices() const
{
    const QList<ArchiveInfo::Part> parts = m_parts->ticked();
    const bool withGeneral = parts.first().firm == 0;
    QList<Restoring::Choice> choices;
    for (const ArchiveInfo::Part &part : parts)
        choices.append({part, withGeneral ? part.firm : firmToRestore(part)});
    return choices;
}

void TfrmNewActual::OKBtnClick()
{
    if (ConfirmMsg("Na pewno odtworzyć dane?") != Answer::Yes || !acceptsVersion())
        return;
    const Restoring chosen{m_archive, Password->text(), choices()};
    chosen.checkPassword();
    setEnabled(false);
    const auto closed = qScopeGuard([this] {
        setEnabled(true);
        accept();
    });
    restore(chosen);
    InfoMsg("OK. Odtwarzanie zakończone pomyślnie");
}
