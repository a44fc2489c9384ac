/*
 * Shows one import dialog that works in two ways, told apart by the report key: 0 reads whole
 * reports, any other key reads payments into that report. The constructor restores the settings
 * and done() stores them, while transfer() starts the import that fits the key. For payments the
 * dialog hands itself to importStatement() as its StatementUser, so questions about the plan and
 * the contractors come back here during the reading. Faults are caught around the import and
 * shown, and only a successful import closes the dialog.
 */
#include "cash/statements/windows/impkasa.h"

#include "base/files.h"
#include "base/mapped.h"
#include "base/plurals.h"
#include "base/polish.h"
#include "cash/dtmkasa.h"
#include "cash/importcontractor.h"
#include "cash/invoicing/transferimport.h"
#include "cash/statements/filelines.h"
#include "cash/statements/windows/impkasaaskkontr.h"
#include "cash/statements/windows/impkasakontr.h"
#include "cash/statements/windows/planpreview.h"
#include "contractors/kdm.h"
#include "core/messages.h"
#include "core/session.h"
#include "core/settings.h"
#include "core/sharedfiles.h"
#include "data/dm.h"
#include "ui/controls/helpkey.h"
#include "ui/controls/icons.h"
#include "ui/dialogs/textdialog.h"
#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QLineEdit>

// Key 0 switches the dialog to whole reports, which need no system.
void TfrmImpKasa::Execute(const QString &caption, QWidget *parent)
{
    TfrmImpKasa(caption, 0, {}, parent).exec();
}

void TfrmImpKasa::Execute(int report, const QString &system, QWidget *parent)
{
    const QString caption = "Import płatności";
    TfrmImpKasa(system.isEmpty() ? caption : caption + " z systemu \"" + system + '"', report, system, parent).exec();
}

// All three setting controls are made in both modes and the rows that don't apply are hidden, so
// done() can read each of them without asking for the mode.
TfrmImpKasa::TfrmImpKasa(const QString &caption, int report, const QString &system, QWidget *parent)
    : FileTransferDialog(caption, File::Read, "Wszystkie pliki (*)", "Import danych", parent), m_report(report),
      m_system(system), m_skipOthers(new QCheckBox("Pomiń raporty z &innego lub zamkniętego okresu")),
      m_highlight(new QCheckBox(report == 0 ? "Pod&świetl zaimportowane raporty" : "Pod&świetl zaimportowane pozycje")),
      m_accounts(new QComboBox)
{
    setObjectName("frmImpKasa");
    setWindowIcon(themeIcon("document-import"));
    addHelpKey(*this, readsReports() ? "2005" : "2010");
    m_accounts->addItems(
        {"w zależności od rodzaju", "zawsze konto odbiorcy", "zawsze konto dostawcy", "zadawaj pytanie"});

    auto *settings = new QWidget;
    auto *rows = new QFormLayout(settings);
    rows->setContentsMargins({});
    rows->addRow(m_skipOthers);
    rows->addRow(m_highlight);
    rows->addRow("Nadawanie &kont", m_accounts);
    rows->setRowVisible(m_skipOthers, readsReports());
    // The choice of accounts shows only for payments, and only with full accounting.
    rows->setRowVisible(m_accounts, !readsReports() && DM().IsFullAccounting());
    setSettings(settings);
    addButton("Podglą&d", [this] { preview(); });

    // The stored name already has its quotes, as done() writes the text of the field. They are
    // removed and one pair is put round the whole, so they don't pile up from one opening to the
    // next, and a default without quotes gets them too.
    setFileName(
        '"'
        + IniReadString(settingsSection(), u"FN", 1, folderForFiles() + (readsReports() ? "/kasa.buf" : "/rpb.csv"))
              .remove(u'"')
        + '"');
    m_skipOthers->setChecked(IniReadBool(u"ImpKB", u"SWD", 1, true));
    // Not stored by done(), so it is ticked again at each opening.
    m_highlight->setChecked(true);
    m_accounts->setCurrentIndex(IniReadInteger(u"ImpKB", u"KontaKth", 1, 0));
}

// Only the file name is kept apart for the two modes. The other settings stay in "ImpKB" in both;
// a hidden control just writes back what it read.
QString TfrmImpKasa::settingsSection() const
{
    return readsReports() ? "ImpKB" : "ImpKBZewn";
}

// QDialog comes here from accept() as well as from reject(), so the settings are kept also when
// the user cancels.
void TfrmImpKasa::done(int result)
{
    IniWriteString(settingsSection(), u"FN", 1, FilenameEdit->text());
    IniWriteBool(u"ImpKB", u"SWD", 1, m_skipOthers->isChecked());
    IniWriteInteger(u"ImpKB", u"KontaKth", 1, m_accounts->currentIndex());
    FileTransferDialog::done(result);
}

// Shows the decoded lines of the file without importing anything. Reports are read as
// Windows-1250; for a statement the code page depends on the system and on the bytes themselves.
void TfrmImpKasa::preview()
{
    if (fileName().isEmpty())
        throw Error("Nieokreślony plik źródłowy");
    const QByteArray bytes = readFile(findPath(fileName()));
    const QStringList lines =
        mapped(linesOf(bytes, readsReports() ? CodePage::Win1250 : lettersOf(m_system, bytes)), &FileLine::text);
    showText(fileName(), lines, this);
}

void TfrmImpKasa::transfer()
{
    if (readsReports())
        importReports();
    else
        importPayments();
}

// --- Reports

static QString countsOf(const TransferImport &import)
{
    return QString("Zaimportowano %1 %2. Pominięto %3 %4.")
        .arg(import.imported)
        .arg(PluralRaport(import.imported))
        .arg(import.skipped)
        .arg(PluralRaport(import.skipped));
}

// Asks first whether invoices were imported, then runs the import with the options of the dialog.
// The counts are kept in `import`, outside attempt(), so they can still be told after a fault.
void TfrmImpKasa::importReports()
{
    if (!confirmed("Przed importem raportów kasowych i bankowych należy wykonać import faktur i PZ. Wykonano już taki "
                   "import?"))
        return;
    TransferImport import;
    import.skipOthers = m_skipOthers->isChecked();
    import.highlight = m_highlight->isChecked();
    // The import calls this with its plan and its question; the answer decides whether it goes on.
    const auto agree = [this](const QList<PlannedReport> &plan, const QString &question) {
        return askToRead(plan, question, this);
    };
    import.agree = agree;
    const auto fault = attempt([&] { import.run(fileName()); });
    // Runs after success and after a fault alike, before any message appears.
    dataModule<TdtmKasa>().showStored();
    if (!fault) {
        InfoMsg("OK. Import zakończony pomyślnie.\r" + countsOf(import));
        accept();
    } else if (!fault->isEmpty()) {
        // An empty fault text gives no message; the dialog stays open then, as it does after a
        // told one.
        ErrorMsg("Błąd. Import przerwany.\r" + countsOf(import) + "\r\r" + *fault);
    }
}

// --- Payments

void TfrmImpKasa::importPayments()
{
    // Stored before the reading starts, so the name is kept whatever becomes of the import; done()
    // writes it again on closing.
    IniWriteString(settingsSection(), u"FN", 1, FilenameEdit->text());
    ImportedPayments counts;
    // The report is looked up inside attempt() too, so a fault there is told in the same way as
    // one in the file.
    const auto fault = attempt([&] {
        counts = importStatement(fileName(), m_system, statementReport(m_report), *this, m_highlight->isChecked());
    });
    if (!fault) {
        tellPayments(counts);
        accept();
    } else if (!fault->isEmpty()) { // all of it is read, or nothing
        ErrorMsg(
            "Błąd. Import przerwany.\rLiczba zaimportowanych pozycji: 0 (w tym 0 z niezidentyfikowanym kontrahentem). "
            "Liczba pominiętych pozycji: 0.\r\r"
            + *fault);
    }
}

// Tells the result in one of two messages, which share their ending: a plain one when everybody
// was identified, otherwise a warning that names the contractor who got the rest.
void TfrmImpKasa::tellPayments(const ImportedPayments &counts) const
{
    // Begins with a comma because it continues the sentence with the number read. The advice to
    // link payments with documents is left out when nothing was read.
    const QString skipped = QString(", pominięto %1 %2.").arg(counts.skipped).arg(AccusativePozycja(counts.skipped))
        + (counts.read == 0
               ? ""
               : "\r\rZapłaty trzeba jeszcze połączyć z dokumentami: w oknie kontrahentów, menu okna (F3), "
                 "\"Rozrachunki\", \"Skojarz\".");
    if (counts.unidentified == 0)
        return InfoMsg("OK. Import zakończony pomyślnie.\r\rZaimportowano " + QString::number(counts.read) + skipped);
    // The short name is fetched by key at this moment, so the warning shows the name as it now
    // stands in the contractors' table.
    const QString name =
        database()
            .value("SELECT \"Skrot\" FROM " + dataModule<TKDM>().KontrT.sqlName() + R"( WHERE "@I"=?1)",
                   {importContractor()})
            .toString();
    WarningMsg("Uwaga! W trakcie importu program nie mógł zidentyfikować niektórych kontrahentów. Pozycje te zostały "
               "przypisane do specjalnego kontrahenta o nazwie "
               + PolishUpperCase(name)
               + ".\r\rAby księgowania i rozrachunki były poprawne, należy w tych pozycjach wpisać odpowiedniego "
                 "kontrahenta.\r\rZaimportowano "
               + QString("%1 (w tym %2 z niezidentyfikowanym kontrahentem)").arg(counts.read).arg(counts.unidentified)
               + skipped);
}

// This and the next two methods answer what importStatement() asks while it runs; each opens a
// window over this dialog.
bool TfrmImpKasa::agree(const StatementPlan &plan)
{
    return askToRead(plan, this);
}

StatementUser::Choice TfrmImpKasa::contractorOf(const StatementEntry &entry)
{
    return TfrmImpKasaKontr::ChooseForImport(entry, this);
}

// 0 means that the user gave up.
int TfrmImpKasa::unidentifiedContractor()
{
    return TfrmImpKasaAskKontr::Execute(this);
}
