#include "maintenance/windows/newactual.h"

#include "base/errors.h"
#include "base/formats.h"
#include "base/mapped.h"
#include "core/exceptions.h"
#include "core/firstlines.h"
#include "core/messages.h"
#include "core/session.h"
#include "database/databasefolder.h"
#include "import/windows/conversionuser.h"
#include "maintenance/replaceddata.h"
#include "maintenance/windows/archiveparts.h"
#include "ui/controls/guarded.h"
#include <QCheckBox>
#include <QFileDialog>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScopeGuard>

TfrmNewActual::TfrmNewActual(QWidget *parent, const QString &file)
    : ArchiveDialog("Odtwarzanie", "1506", "Odtwarzaj", parent), lblUser(new QLabel), lblDate(new QLabel),
      lblTime(new QLabel), lblVersion(new QLabel),
      m_decode(new QCheckBox("Dekoduj (uzupełnij teksty z obecnych danych)"))
{
    setObjectName("frmNewActual");
    FilenameEdit->setText(file.isEmpty() ? lastArchive() : file);
    Opis->setReadOnly(true);
    for (const auto &[text, label] : {std::pair{"Zarchiwizowane przez:", lblUser},
                                      {"Dnia:", lblDate},
                                      {"O godzinie:", lblTime},
                                      {"Z wersji nr:", lblVersion}}) {
        label->setTextFormat(Qt::PlainText);
        m_form->addRow(text, label);
    }
    m_form->addRow("Opis", Opis);
    m_form->addRow("&Hasło", Password);
    m_form->addRow(m_decode);
    connect(FilenameEdit, &QLineEdit::editingFinished, this, [this] { guarded([this] { readTyped(); }); });
    connect(m_parts, &ArchiveParts::changed, this, &TfrmNewActual::enableButtons);
    showInfo();
    try {
        readArchive([](const QString &) -> QString { throw AbortError(); });
    } catch (const Error &) { // the user hasn't chosen it
    }
}

QString TfrmNewActual::chooseFile()
{
    return QFileDialog::getOpenFileName(
        this, "Plik archiwum", FilenameEdit->text(),
        "Pliki archiwalne (*.spx *.spa *.rpk);;Kopie bezpieczeństwa weryfikacji (VBIN*.ZIP VDANE*.ZIP)");
}

void TfrmNewActual::readTyped()
{
    readArchive([this](const QString &name) {
        return askVolumeFolder("Włóż nową dyskietkę",
                               "Włóż dysk z następnym woluminem (" + name + ")\r\nalbo wybierz folder, w którym jest.",
                               QFileInfo(typedFile()).path(), this);
    });
}

void TfrmNewActual::readArchive(const std::function<QString(const QString &name)> &askFolder)
{
    const QString file = typedFile();
    if (file == m_shown)
        return;
    m_shown = file;
    m_archive = {};
    const auto shown = qScopeGuard([this] { showInfo(); });
    m_archive = ChosenArchive::read(file, askFolder);
    // The next archive is offered this name. Copies, and what the service sent, lie where none may be made; of those
    // that hold replaced data only the latest stay.
    if (file.endsWith(".spx", Qt::CaseInsensitive) && !file.startsWith(session().tempFolder + '/')
        && !isArchiveOfReplaced(file))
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
    m_form->setRowVisible(Password, info.encrypted);
    m_form->setRowVisible(m_decode, info.coded);
    m_decode->setChecked(true);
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
        || userAgrees("Zbiór archiwalny z innej wersji programu (" + version
                      + ")\r\nOdtworzyć dane i dokonać konwersji do aktualnej wersji?");
}

/// With the general data come the numbers of their firms.
QList<Restoring::Choice> TfrmNewActual::choices() const
{
    const QList<ArchiveInfo::Part> parts = m_parts->ticked();
    const bool withGeneral = parts.first().firm == 0;
    QList<Restoring::Choice> choices;
    for (const ArchiveInfo::Part &part : parts) {
        const int firm = withGeneral ? part.firm : firmToRestore(part, m_archive.info.hasCards);
        if (firm != Restoring::newFirm && std::ranges::find(choices, firm, &Restoring::Choice::firm) != choices.end())
            throw Error("Dwie firmy z archiwum miałyby zająć miejsce jednej.\r\nOdtwórz je osobno.");
        choices.append({part, firm});
    }
    return choices;
}

static QString namesOf(const QList<Restoring::Choice> &choices)
{
    return firstLines(mapped(choices, [](const Restoring::Choice &choice) { return "- " + choice.part.text(); }));
}

/// What is lost by it stands in the question.
bool TfrmNewActual::isSure(const QList<Restoring::Choice> &choices, const QString &copy) const
{
    if (m_archive.info.coded && !m_decode->isChecked()
        && !confirmed("Zakodowane archiwum jest pozbawione niektórych danych. Odtworzenie takiego archiwum BEZ "
                      "DEKODOWANIA jest równoznaczne z BEZPOWROTNĄ UTRATĄ AKTUALNYCH DANYCH. Kontynuować?"))
        return false;
    QList<Restoring::Choice> added, replaced;
    for (const Restoring::Choice &choice : choices)
        (choice.firm == Restoring::newFirm ? added : replaced) << choice;
    const QString archive = " z archiwum z dnia " + m_archive.info.date + ", godz. " + m_archive.info.time;
    QString question = "Na pewno odtworzyć dane?";
    if (!replaced.isEmpty())
        question += "\r\n\r\nObecne dane zostaną zastąpione danymi" + archive + ":\r\n" + namesOf(replaced)
            + "\r\n\r\nZastąpione dane pozostaną w archiwum " + copy;
    if (!added.isEmpty())
        question += "\r\n\r\nDo obecnych danych zostaną dodane firmy" + archive + ":\r\n" + namesOf(added);
    return confirmed(question);
}

void TfrmNewActual::OKBtnClick()
{
    m_archive.check(m_parts->ticked(), Password->text());
    const QString copy = archiveOfReplaced();
    const Restoring chosen{m_archive, Password->text(), choices(), m_decode->isChecked(), copy, conversionUser(this)};
    if (!isSure(chosen.choices, copy) || !acceptsVersion())
        return;
    setEnabled(false);
    const auto closed = qScopeGuard([this] {
        setEnabled(true);
        accept();
    });
    try {
        restore(chosen);
    } catch (const AbortError &) {
        throw;
    } catch (const Error &error) {
        throw Error("Błąd. Odtwarzanie nie zakończyło się pomyślnie.\r\n\r\n" + reasonOf(error)
                    + "\r\n\r\nDane pozostały takie, jakie były.");
    }
    InfoMsg("OK. Odtwarzanie zakończone pomyślnie");
}
