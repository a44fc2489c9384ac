#include "ui/importtextdialog.h"

#include "base/files.h"
#include "base/plurals.h"
#include "core/exceptions.h"
#include "core/messages.h"
#include "core/qztable.h"
#include "core/session.h"
#include "core/settings.h"
#include "ui/fieldjoins.h"
#include "ui/fieldlengths.h"
#include "ui/fieldsigns.h"
#include "ui/icons.h"
#include "ui/radiobox.h"
#include "ui/textdialog.h"
#include <QBoxLayout>
#include <QCheckBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLineEdit>

static constexpr int mostFields = 256;
static constexpr CodePage pages[] = {CodePage::Win1250, CodePage::Latin2, CodePage::Cp852};

static IniStore settingsFile()
{
    return IniStore(session().binFile("ImpExTxt.ini"));
}

TImportTxtF::TImportTxtF(QzTable &table, QWidget *parent)
    : FileTransferDialog("Import danych w formacie .TXT", File::Read, "Pliki .TXT (*.TXT *.txt);;Wszystkie pliki (*)",
                         "Import:", parent),
      m_table(table), m_section("Imp_" + table.tableName() + ".DB")
{
    setWindowIcon(themeIcon("document-import"));
    setSettings(makeSettings());
    addButton("Podglą&d", [this] { preview(); });
    readSettings();
}

// --- Settings --------------------------------------------------------------------------------------------------------

QWidget *TImportTxtF::makeSettings()
{
    auto *fields = new QGroupBox("Pola");
    auto *kinds = new QHBoxLayout(fields);
    m_kind = new RadioBox("Długość pól", {"stała", "zmienna"});
    m_kind->choose(1);
    m_kind->onChange = [this] { showKind(); };
    QStringList numbers;
    for (int i = 1; i <= mostFields; ++i)
        numbers.append(QString::number(i));
    kinds->addWidget(m_kind, 0, Qt::AlignTop);
    kinds->addWidget(m_signs = new FieldSigns, 1, Qt::AlignTop);
    kinds->addWidget(m_lengths = new FieldLengths(numbers, QList<int>(mostFields, 0)), 1, Qt::AlignTop);
    m_page = new RadioBox("Standard polskich liter w pliku źródłowym", {"Windows-1250", "ISO-8859-2", "Latin 2"});

    auto *settings = new QWidget;
    auto *rows = new QVBoxLayout(settings);
    rows->setContentsMargins({});
    auto *top = new QHBoxLayout;
    top->addWidget(fields, 1);
    top->addWidget(m_page);
    top->addWidget(makeFormats());
    rows->addLayout(top);
    rows->addWidget(m_joins = new FieldJoins(m_table, mostFields), 1);
    return settings;
}

QWidget *TImportTxtF::makeFormats()
{
    auto *box = new QGroupBox("Daty i kwoty");
    auto *form = new QFormLayout(box);
    form->addRow("Format", m_dateFormat = new QLineEdit);
    m_dateFormat->setMinimumWidth(fontMetrics().horizontalAdvance("DD-MM-RRRR") + 16);
    form->addRow("Separator", m_dateSeparator = makeSignEdit("-"));
    form->addRow("Separator dziesiętny", m_decimalPoint = makeSignEdit("."));
    auto *digits = new QGroupBox("Oblicz liczbę kontrolną");
    auto *choices = new QVBoxLayout(digits);
    choices->addWidget(m_payer = new QCheckBox("dla rach. zleceniodawcy"));
    choices->addWidget(m_payee = new QCheckBox("dla rach. odbiorcy"));
    digits->setVisible(m_table.findField("Lk") && m_table.findField("ZLk"));
    form->addRow(digits);
    return box;
}

void TImportTxtF::showKind()
{
    m_lengths->setVisible(m_kind->chosen() == 0);
    m_signs->setVisible(m_kind->chosen() == 1);
}

void TImportTxtF::readSettings()
{
    const IniStore store = settingsFile();
    const IniFile &ini = store.read();
    setFileName(ini.readString(m_section, u"FileName"));
    m_page->choose(ini.readInteger(m_section, u"PL"));
    m_signs->read(ini, m_section);
    m_dateFormat->setText(ini.readString(m_section, u"DateFormat", "DD-MM-RRRR"));
    m_dateSeparator->setText(ini.readString(m_section, u"DateSeparator", "-"));
    m_decimalPoint->setText(ini.readString(m_section, u"DecimalSeparator", "."));
    m_joins->setJoins(ini.readMultiline(m_section, u"JoinedList").split("\r\n", Qt::SkipEmptyParts));
    m_payer->setChecked(ini.readBool(m_section, u"ZLk"));
    m_payee->setChecked(ini.readBool(m_section, u"OLk"));
    showKind();
}

void TImportTxtF::writeSettings()
{
    settingsFile().update([this](IniFile &ini) {
        ini.write(m_section, u"FileName", FilenameEdit->text());
        ini.write(m_section, u"PL", m_page->chosen());
        m_signs->write(ini, m_section);
        ini.write(m_section, u"DateFormat", m_dateFormat->text());
        ini.write(m_section, u"DateSeparator", m_dateSeparator->text());
        ini.write(m_section, u"DecimalSeparator", m_decimalPoint->text());
        ini.write(m_section, u"JoinedList", m_joins->joins().join("\r\n"));
        ini.write(m_section, u"ZLk", m_payer->isChecked());
        ini.write(m_section, u"OLk", m_payee->isChecked());
    });
}

void TImportTxtF::done(int result)
{
    writeSettings();
    FileTransferDialog::done(result);
}

TextImport TImportTxtF::chosen() const
{
    TextImport how;
    for (const QString &join : m_joins->joins())
        how.joins.append({join.section(joinArrow, 0, 0).toInt(), join.section(joinArrow, 1)});
    how.layout = {m_kind->chosen() == 0, m_lengths->lengths(), m_signs->separator(), m_signs->delimiter()};
    how.page = pages[m_page->chosen()];
    how.dateFormat = m_dateFormat->text();
    how.dateSeparator = m_dateSeparator->text();
    how.decimalPoint = m_decimalPoint->text();
    const bool accounts = m_table.findField("Lk") && m_table.findField("ZLk");
    how.payerCheckDigits = accounts && m_payer->isChecked();
    how.payeeCheckDigits = accounts && m_payee->isChecked();
    return how;
}

void TImportTxtF::preview()
{
    if (fileName().isEmpty())
        throw Error("Nieokreślony plik źródłowy");
    showText(fileName(), {decode(readFile(fileName()), pages[m_page->chosen()])}, this);
}

// --- The import ------------------------------------------------------------------------------------------------------

void TImportTxtF::transfer()
{
    const TextImport how = chosen();
    if (const auto existing = askStart())
        run([&] { importLines(how, *existing); }, "OK. Import zakończony pomyślnie", "Błąd. Import przerwany");
}

/// Nothing is deleted before the last question, nor before the file could be read.
std::optional<TImportTxtF::Existing> TImportTxtF::askStart()
{
    if (ConfirmMsg("Przed importem danych z zewnętrznego pliku ZALECANE JEST WYKONANIE ARCHIWUM DANYCH (Menu "
                   "główne-Zbiory-Archiwizacja). Wykonałeś już archiwizację i chcesz kontynuować?",
                   Buttons::YesNoCancel, Answer::Cancel)
        != Answer::Yes)
        return {};
    if (m_joins->joins().isEmpty())
        throw Error("Najpierw połącz pola docelowe ze źródłowymi");
    m_table.CheckInsert();
    const auto existing = askExisting();
    if (existing
        && ConfirmMsg("Rozpoczynasz import danych z zewnętrznego pliku. Operacja taka jest NIEODWRACALNA. Nieświadome "
                      "wykonanie tej operacji MOŻE SPOWODOWAĆ NIEPRAWIDŁOWĄ PRACĘ PROGRAMU. Na pewno chcesz "
                      "zaimportować dane?",
                      Buttons::YesNo, Answer::No)
            == Answer::Yes)
        return existing;
    return {};
}

/// The rows that the window doesn't show count too. Who may not see them all can't have them deleted.
std::optional<TImportTxtF::Existing> TImportTxtF::askExisting()
{
    if (!m_table.RightsFilter.isEmpty())
        return Existing::Stay;
    const FilteredMeanwhile all(m_table, {});
    const int count = m_table.recordCount();
    if (count == 0)
        return Existing::Stay;
    const QString rows = QString::number(count);
    const QString window = m_table.OutTableName();
    const Answer answer =
        ConfirmMsg("W oknie " + window + " jest już " + rows + " pozycji. Usunąć je przed importem danych?",
                   Buttons::YesNoCancel, Answer::Cancel);
    if (answer != Answer::Yes)
        return answer == Answer::No ? std::optional(Existing::Stay) : std::nullopt;
    if (ConfirmMsg("Usuwasz BEZPOWROTNIE I NIEODWRACALNIE " + rows + ' ' + AccusativePozycja(count) + " z okna "
                       + window
                       + ". Nieświadome wykonanie tej operacji MOŻE SPOWODOWAĆ NIEPRAWIDŁOWĄ PRACĘ PROGRAMU. "
                         "Kontynuować?",
                   Buttons::YesNo, Answer::No)
        != Answer::Yes)
        return {};
    return Existing::Go;
}

void TImportTxtF::importLines(const TextImport &how, Existing existing)
{
    if (fileName().isEmpty())
        throw Error("Nieokreślony plik źródłowy");
    const QStringList lines = textFileLines(fileName(), how.page);
    if (existing == Existing::Go) {
        const FilteredMeanwhile all(m_table, {});
        m_table.DeleteAll();
    }
    const LinkSuspended frozen(m_table);
    const SilentMeanwhile silent(m_table);
    const int count = int(lines.size());
    for (int done = 0; done < count;) {
        done = importTogether(lines, done, how);
        step(done, count, "Import przerwany przez użytkownika");
    }
}

/// Many rows are stored at once, up to one that fails: the user is asked about that one when the others are safe.
/// Answers how many lines are done.
int TImportTxtF::importTogether(const QStringList &lines, int first, const TextImport &how)
{
    const int end = std::min(first + 200, int(lines.size()));
    Transaction together(m_table.database(), m_table.databaseName());
    for (int i = first; i < end; ++i) {
        try {
            m_table.append();
            fillFromLine(m_table, lines[i], how);
            showWork(m_table[how.joins.last().field].asString());
            PostWithFieldCheck(m_table);
        } catch (const Error &error) {
            m_table.cancel();
            together.commit();
            if (ConfirmMsg("Wystąpił błąd: " + translateError(error).text + ". Kontynuować?") != Answer::Yes)
                throw;
            return i + 1;
        }
    }
    together.commit();
    return end;
}
