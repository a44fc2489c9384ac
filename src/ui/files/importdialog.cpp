#include "ui/files/importdialog.h"

#include "base/accounts.h"
#include "base/plurals.h"
#include "core/exceptions.h"
#include "core/messages.h"
#include "core/qztable.h"
#include "core/sharedfiles.h"
#include "engine/values.h"
#include "ui/controls/guarded.h"
#include "ui/controls/helpkey.h"
#include "ui/controls/icons.h"
#include "ui/controls/radiobox.h"
#include "ui/files/fieldjoins.h"
#include <QBoxLayout>
#include <QCheckBox>
#include <QLineEdit>
#include <QScopedValueRollback>

static const QList<CodePage> pages{CodePage::Win1250, CodePage::Latin2, CodePage::Cp852};
static const QString warning = "Nieświadome wykonanie tej operacji MOŻE SPOWODOWAĆ NIEPRAWIDŁOWĄ PRACĘ PROGRAMU.";

ImportDialog::ImportDialog(QzTable &table, const QString &format, const QString &settingsFile, FieldJoins *joins,
                           QWidget *parent)
    : FileTransferDialog("Import danych w formacie ." + format, File::Read,
                         QString("Pliki .%1 (*.%1 *.%2);;Wszystkie pliki (*)").arg(format, format.toLower()),
                         "Import:", parent),
      Table(table), SettingsFile(sharedIni(settingsFile)), Section("Imp_" + table.tableName() + ".DB"),
      PolishStandardBox(new RadioBox("Standard polskich liter w pliku źródłowym",
                                     {"Windows-1250", "ISO-8859-2", "Latin 2"}, Qt::Horizontal)),
      LkBox(new QGroupBox("Oblicz liczbę kontrolną")), Joins(joins)
{
    setWindowIcon(themeIcon("document-import"));
    addHelpKey(*this, "import");
    auto *choices = new QHBoxLayout(LkBox);
    choices->addWidget(m_payer = new QCheckBox("dla rach. zleceniodawcy"));
    choices->addWidget(m_payee = new QCheckBox("dla rach. odbiorcy"));
}

void ImportDialog::start(QWidget *settings)
{
    setSettings(settings);
    LkBox->setVisible(hasCheckDigits());
    addButton("Podglą&d", [this] {
        checkFileName();
        preview();
    });
    readSettings(SettingsFile.read());
}

// --- Settings --------------------------------------------------------------------------------------------------------

static QStringList linesOf(const QString &text)
{
    return text.split("\r\n", Qt::SkipEmptyParts);
}

void ImportDialog::readSettings(const IniFile &ini)
{
    Joins->setSourceLines(linesOf(ini.readMultiline(Section, u"SourceList")));
    Joins->setJoins(linesOf(ini.readMultiline(Section, u"JoinedList")));
    setFileName(ini.readString(Section, u"FileName"));
    PolishStandardBox->choose(ini.readInteger(Section, u"PL"));
    m_payer->setChecked(ini.readBool(Section, u"ZLk"));
    m_payee->setChecked(ini.readBool(Section, u"OLk"));
}

void ImportDialog::writeSettings(IniFile &ini) const
{
    ini.write(Section, u"FileName", FilenameEdit->text());
    ini.write(Section, u"PL", PolishStandardBox->chosen());
    ini.write(Section, u"SourceList", Joins->sourceLines().join("\r\n"));
    ini.write(Section, u"JoinedList", Joins->joins().join("\r\n"));
    ini.write(Section, u"ZLk", m_payer->isChecked());
    ini.write(Section, u"OLk", m_payee->isChecked());
}

void ImportDialog::done(int result)
{
    FileTransferDialog::done(result);
    guarded([this] {
        try {
            SettingsFile.update([this](IniFile &ini) { writeSettings(ini); });
        } catch (const Error &error) {
            if (error.kind != ErrorKind::NoRight) // in an office who only reads has nothing to import
                throw;
        }
    });
}

CodePage ImportDialog::page() const
{
    return pages.value(PolishStandardBox->chosen());
}

void ImportDialog::setPage(CodePage page)
{
    PolishStandardBox->choose(int(pages.indexOf(page)));
}

void ImportDialog::checkFileName() const
{
    if (fileName().isEmpty())
        throw Error("Nieokreślony plik źródłowy");
}

bool ImportDialog::hasCheckDigits() const
{
    return Table.findField("Lk") && Table.findField("ZLk");
}

// --- Questions -------------------------------------------------------------------------------------------------------

std::optional<ImportDialog::Existing> ImportDialog::askStart()
{
    if (ConfirmMsg("Przed importem danych z zewnętrznego pliku ZALECANE JEST WYKONANIE ARCHIWUM DANYCH (Menu "
                   "główne-Zbiory-Archiwizacja). Wykonałeś już archiwizację i chcesz kontynuować?",
                   Buttons::YesNoCancel, Answer::Cancel)
        != Answer::Yes)
        return {};
    if (Joins->joins().isEmpty())
        throw Error("Najpierw połącz pola docelowe ze źródłowymi");
    Table.checkInsert();
    const bool seesAll = Table.RightsFilter.isEmpty(); // who doesn't can't have them deleted
    const int count = offersDeleting && seesAll ? countRows() : 0;
    const auto existing = count > 0 ? askExisting(count) : Existing::Stay;
    if (existing
        && confirmed("Rozpoczynasz import danych z zewnętrznego pliku. Operacja taka jest NIEODWRACALNA. " + warning
                     + " Na pewno chcesz zaimportować dane?"))
        return existing;
    return {};
}

/// The rows that the window doesn't show count too.
int ImportDialog::countRows()
{
    const FilteredMeanwhile all(Table, {});
    return Table.recordCount();
}

std::optional<ImportDialog::Existing> ImportDialog::askExisting(int count)
{
    const QString rows = QString::number(count);
    const QString window = Table.outTableName();
    const Answer answer =
        ConfirmMsg("W oknie " + window + " jest już " + rows + " pozycji. Usunąć je przed importem danych?",
                   Buttons::YesNoCancel, Answer::Cancel);
    if (answer != Answer::Yes)
        return answer == Answer::No ? std::optional(Existing::Stay) : std::nullopt;
    if (!confirmed("Usuwasz BEZPOWROTNIE I NIEODWRACALNIE " + rows + ' ' + AccusativePozycja(count) + " z okna "
                   + window + ". " + warning + " Kontynuować?"))
        return {};
    return Existing::Go;
}

// --- The import ------------------------------------------------------------------------------------------------------

void ImportDialog::transfer()
{
    const auto existing = askStart();
    if (!existing)
        return;
    run([&] { importAll(*existing); }, "OK. Import zakończony pomyślnie", "Błąd. Import przerwany");
    if (wasBroken())
        reject();
}

void ImportDialog::importAll(Existing existing)
{
    checkFileName();
    const int count = openFile();
    if (count == 0)
        throw Error("W pliku nie ma danych połączonych pól. Sprawdź, jak są w nim zapisane („Podgląd”).");
    const FilteredMeanwhile all(Table, Table.RightsFilter);
    const WarningsTogether warnings;
    if (existing == Existing::Go) {
        for (int record = 0; record < count; ++record) // what would end the import does so while the old rows are there
            readRecord(record);
        Table.DeleteAll();
    }
    const QScopedValueRollback unasked(Table.BeforePostConfirmation, false);
    const QScopedValueRollback dropped(Table.BeforeCancelConfirmation, false);
    std::optional<SilentMeanwhile> silent;
    if (!asIfTyped)
        silent.emplace(Table);
    for (int done = 0; done < count;) {
        done = importTogether(done, std::min(done + (asIfTyped ? 1 : 200), count));
        step(done, count, "Import przerwany przez użytkownika");
    }
}

QVariant ImportDialog::valueFor(const Field &target, int record, const QString &source,
                                const std::function<QVariant()> &read)
try {
    QVariant value = read();
    if (const auto code = target.codedValues.indexOf(value.toString());
        code >= 0 && value.typeId() == QMetaType::QString)
        value = int(code); // the text that the list shows: so it is exported
    return convertedValue(value, target.type(), target.size(), target.label());
} catch (const Error &error) {
    throw Error("Rekord " + QString::number(record + 1) + ", pole " + source + ": " + translateError(error).text);
}

/// Stores these records at once, up to one that fails: the user is asked about that one when the others are safe.
/// Answers how many records are done.
int ImportDialog::importTogether(int first, int end)
{
    std::optional<Transaction> together; // rules may ask, which they can't in a transaction
    if (!asIfTyped)
        together.emplace(Table.database(), Table.databaseName());
    const auto commit = [&] { together ? together->commit() : void(); };
    for (int record = first; record < end; ++record) {
        bool read = false;
        try {
            readRecord(record);
            read = true;
            storeRow();
        } catch (const Error &error) {
            Table.cancel();
            commit();
            if (!read || !userAgrees("Wystąpił błąd: " + translateError(error).text + ". Kontynuować?"))
                throw;
            return record + 1;
        }
    }
    commit();
    return end;
}

void ImportDialog::storeRow()
{
    const auto checkDigits = [](const QString &account) {
        return NrbCheckDigits(account, AccountText::WithoutCheckDigits);
    };
    Table.append();
    fillRow();
    if (m_payer->isChecked() && hasCheckDigits())
        Table["ZLk"] = checkDigits(Table["Nr rachunku zleceniodawcy"].asString());
    if (m_payee->isChecked() && hasCheckDigits())
        Table["Lk"] = checkDigits(Table["Nr banku"].asString() + Table["Nr rachunku odbiorcy"].asString());
    PostWithFieldCheck(Table);
    rowStored();
}
