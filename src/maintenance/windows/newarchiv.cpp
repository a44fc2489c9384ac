#include "maintenance/windows/newarchiv.h"

#include "base/clock.h"
#include "base/files.h"
#include "base/folders.h"
#include "base/polish.h"
#include "base/text.h"
#include "core/messages.h"
#include "core/opendatabase.h"
#include "core/secrets.h"
#include "core/session.h"
#include "core/settings.h"
#include "maintenance/windows/archiveparts.h"
#include "ui/controls/guarded.h"
#include "ui/controls/helpkey.h"
#include <QCheckBox>
#include <QComboBox>
#include <QFileDialog>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScopeGuard>

namespace {

constexpr auto section = u"frmNewArchiv";

struct Volume {
    const char *name;
    qint64 kilobytes;
};
constexpr Volume volumes[]{{"Bez limitu", 0},     {"360 KB", 354},       {"720 KB", 713},       {"1200 KB", 1185},
                           {"1440 KB", 1423},     {"2 MB", 2 << 10},     {"5 MB", 5 << 10},     {"10 MB", 10 << 10},
                           {"30 MB", 30 << 10},   {"100 MB", 100 << 10}, {"120 MB", 120 << 10}, {"250 MB", 250 << 10},
                           {"650 MB", 650 << 10}, {"700 MB", 700 << 10}};

QString passwordName()
{
    return "user " + QString::number(CurrentUserNumber()) + " archive";
}

QList<QDate> tagDates()
{
    return {Clock::today(), WorkingDate()};
}

} // namespace

TfrmNewArchiv::TfrmNewArchiv(QWidget *parent)
    : QDialog(parent), FilenameEdit(new QLineEdit), ComboBoxVolSiz(new QComboBox), Opis(new QPlainTextEdit),
      Password(new QLineEdit), Retype(new QLineEdit), CheckBox3(new QCheckBox("Zapamiętaj hasło")),
      m_parts(new ArchiveParts), chkPack(new QCheckBox("Odzyskaj miejsce po usuniętych rekordach")),
      chkAddDate(new QCheckBox("Dodaj datę do nazwy pliku")),
      OKBtn(commandButton("Archiwizuj", [this] { OKBtnClick(); })),
      CancelBtn(commandButton("Powrót", [this] { reject(); }))
{
    setObjectName("frmNewArchiv");
    setWindowTitle("Archiwizacja");
    addHelpKey(*this, "1501");
    arrange();
    QList<ArchiveInfo::Part> parts{{}};
    for (const QVariantList &row : database().select(R"(SELECT "@I","Nazwa" FROM bin."FIRM" ORDER BY "Nazwa")"))
        parts.append({row[0].toInt(), row[1].toString()});
    m_firms = int(parts.size()) - 1;
    readSettings();
    m_parts->show(parts);
    for (QLineEdit *edit : {FilenameEdit, Password, Retype})
        connect(edit, &QLineEdit::textChanged, this, &TfrmNewArchiv::enableButtons);
    connect(m_parts, &ArchiveParts::changed, this, &TfrmNewArchiv::enableButtons);
    enableButtons();
}

void TfrmNewArchiv::arrange()
{
    const std::pair<QWidget *, const char *> names[]{{FilenameEdit, "FilenameEdit"},
                                                     {Password, "Password"},
                                                     {Retype, "Retype"},
                                                     {Opis, "Opis"},
                                                     {ComboBoxVolSiz, "ComboBoxVolSiz"}};
    for (const auto &[control, name] : names)
        control->setObjectName(name);
    for (const Volume &volume : volumes)
        ComboBoxVolSiz->addItem(volume.name);
    for (QLineEdit *edit : {Password, Retype})
        edit->setEchoMode(QLineEdit::Password);
    Password->setToolTip("Archiwum z hasłem jest zaszyfrowane. Bez hasła nikt go nie odczyta.");
    Opis->setPlaceholderText("Proszę opisać to archiwum ...");
    Opis->setTabChangesFocus(true);
    Opis->setFixedHeight(fontMetrics().lineSpacing() * 4);
    FilenameEdit->setMinimumWidth(fontMetrics().averageCharWidth() * 50);

    auto *file = new QHBoxLayout;
    file->addWidget(FilenameEdit, 1);
    QPushButton *choose = commandButton("...", [this] { browse(); });
    choose->setToolTip("Wybierz plik");
    file->addWidget(choose);
    auto *form = new QFormLayout;
    form->addRow("&Plik archiwum", file);
    static_cast<QLabel *>(form->labelForField(file))->setBuddy(FilenameEdit);
    form->addRow(chkAddDate);
    form->addRow("&Rozmiar woluminu", ComboBoxVolSiz);
    form->addRow("&Opis", Opis);
    form->addRow("&Hasło", Password);
    form->addRow("Po&wtórz hasło", Retype);
    form->addRow(CheckBox3);
    auto *buttons = new QHBoxLayout;
    buttons->addStretch();
    buttons->addWidget(OKBtn);
    buttons->addWidget(CancelBtn);
    auto *layout = new QVBoxLayout(this);
    layout->addLayout(form);
    layout->addWidget(m_parts, 1);
    layout->addWidget(chkPack);
    layout->addLayout(buttons);
    OKBtn->setDefault(true);
}

void TfrmNewArchiv::readSettings()
{
    const IniFile &ini = userIni(1).read();
    chkAddDate->setChecked(ini.readBool(section, u"AddDate", true));
    chkPack->setChecked(ini.readBool(section, u"Pack"));
    CheckBox3->setChecked(ini.readBool(section, u"Zapamietaj haslo", true));
    ComboBoxVolSiz->setCurrentIndex(std::clamp(ini.readInteger(section, u"VolSize"), 0, int(std::size(volumes)) - 1));
    FilenameEdit->setText(chkAddDate->isChecked() ? withDateTag(lastArchive(), tagDates()) : lastArchive());
    if (CheckBox3->isChecked())
        for (QLineEdit *edit : {Password, Retype})
            edit->setText(readSecret(passwordName()));
}

void TfrmNewArchiv::writeSettings() const
{
    userIni(1).update([this](IniFile &ini) {
        ini.write(section, u"AddDate", chkAddDate->isChecked());
        ini.write(section, u"Pack", chkPack->isChecked());
        ini.write(section, u"Zapamietaj haslo", CheckBox3->isChecked());
        ini.write(section, u"VolSize", ComboBoxVolSiz->currentIndex());
    });
    writeSecret(passwordName(), CheckBox3->isChecked() ? Password->text() : QString());
}

void TfrmNewArchiv::enableButtons()
{
    OKBtn->setEnabled(!FilenameEdit->text().trimmed().isEmpty() && Password->text() == Retype->text()
                      && !m_parts->ticked().isEmpty());
}

void TfrmNewArchiv::browse()
{
    const QString file =
        QFileDialog::getSaveFileName(this, "Plik archiwum", FilenameEdit->text(), "Pliki archiwalne (*.spx)", nullptr,
                                     QFileDialog::DontConfirmOverwrite); // that is asked later, for the whole name
    if (!file.isEmpty())
        FilenameEdit->setText(file);
}

QString TfrmNewArchiv::checkedFile() const
{
    QString file = DequoteText(FilenameEdit->text().trimmed());
    if (file.isEmpty())
        throw Error("Nieokreślony plik archiwum");
    file = QDir::cleanPath(QDir::home().absoluteFilePath(withSlashes(file)));
    if (PolishUpperCase(file).startsWith(PolishUpperCase(database().installationFolder() + '/')))
        throw Error("W katalogu BIN ani w jego podkatalogach nie można tworzyć pliku archiwum.");
    CheckFolderWritable(file);
    if (chkAddDate->isChecked()) {
        const QString other = otherDateTag(file, tagDates());
        if (other.isEmpty())
            file = withDateTag(file, tagDates());
        else if (!confirmed("W nazwie pliku znajduje się oznaczenie innej daty " + other
                            + " niż data bieżąca i systemowa. Kontynuować?"))
            throw AbortError();
    }
    file = withArchiveSuffix(file);
    if (QFileInfo::exists(file) && !confirmed("Plik " + file + " już istnieje. Nadpisać go?"))
        throw AbortError();
    return file;
}

bool TfrmNewArchiv::wantsOnlyTheirFirm(const QList<ArchiveInfo::Part> &parts) const
{
    return parts.size() == 2 && parts.first().firm == 0 && m_firms > 1
        && confirmed("Czy chcesz zarchiwizować dane ogólne dotyczące tylko wybranej firmy?");
}

void TfrmNewArchiv::OKBtnClick()
{
    const QString file = checkedFile();
    const QList<ArchiveInfo::Part> parts = m_parts->ticked();
    Archiving archiving{file, parts, wantsOnlyTheirFirm(parts), Password->text()};
    if (!Opis->toPlainText().isEmpty())
        archiving.description = Opis->toPlainText().split(u'\n');
    archiving.volumeSize = volumes[ComboBoxVolSiz->currentIndex()].kilobytes << 10;
    archiving.askFolder = [this](const QString &folder, qint64 needed) {
        return askVolumeFolder("Potrzebna następna dyskietka",
                               QString("Na tym dysku brakuje miejsca: potrzeba %1 MB.\r\nZmień dysk albo wybierz inny "
                                       "folder na następny wolumin.")
                                   .arg((needed >> 20) + 1),
                               folder, this);
    };
    setEnabled(false);
    const auto enabled = qScopeGuard([this] { setEnabled(true); });
    writeSettings();
    rememberArchive(file);
    try {
        if (chkPack->isChecked() && pack) {
            QStringList folders;
            for (const ArchiveInfo::Part &part : parts)
                folders << database().root() + '/' + part.folder();
            pack(folders);
        }
        archiving.run();
    } catch (const Error &error) {
        if (error.kind == ErrorKind::Aborted)
            throw;
        throw Error("Błąd. Archiwizacja nie została wykonana.\r\n(" + error.message + ")");
    }
    InfoMsg("OK. Archiwizacja zakończona pomyślnie");
    accept();
}
