#include "incoming/windows/impfak.h"

#include "base/files.h"
#include "base/plurals.h"
#include "base/polish.h"
#include "base/text.h"
#include "contractors/kdm.h"
#include "core/closedperiod.h"
#include "core/condmessages.h"
#include "core/desktop.h"
#include "core/exceptions.h"
#include "core/messages.h"
#include "core/session.h"
#include "core/settings.h"
#include "core/sharedfiles.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include "entries/vatperiods.h"
#include "incoming/windows/txtprev.h"
#include "ledger/dtmksiega.h"
#include "ui/controls/guarded.h"
#include "ui/controls/helpkey.h"
#include "ui/controls/icons.h"
#include <QCheckBox>
#include <QComboBox>
#include <QFileDialog>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

static const QString automatically = QStringLiteral("Automatycznie");

void TfrmImpFak::Execute(QWidget *parent)
{
    refuseToCreate(dataModule<TdtmKsiega>().tblKsiega);
    if (const int program = importProgramOfFirm(); program >= 0)
        TfrmImpFak(program, parent).exec();
}

TfrmImpFak::TfrmImpFak(int program, QWidget *parent)
    : FileTransferDialog(importCommandCaption(), File::Read, "Wszystkie pliki (*)", "Import danych", parent),
      m_number(program), m_program(importProgram(program))
{
    setObjectName(m_program.window);
    setWindowIcon(themeIcon("document-import"));
    addHelpKey(*this, "627");
    if (!m_program.files.isEmpty())
        setFileLabel(m_program.files[0] + ':');
    setSettings(makeSettings());
    m_status = new QLabel(m_program.convert ? "Naciśnij START, aby rozpocząć konwersję..." : "");
    m_status->setTextFormat(Qt::PlainText); // names of others
    m_status->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    static_cast<QBoxLayout *>(layout())->insertWidget(2, m_status);
    if (m_program.hasPreview)
        addButton("Podglą&d", [this] {
            const QByteArray start = fileName().isEmpty() ? QByteArray() : readFile(findPath(fileName())).left(1000);
            preview(fileName(), m_program.convert ? codePageOfSubiekt(start) : CodePage::Cp852);
        });
    readSettings();
}

// --- What the window shows

QWidget *TfrmImpFak::makeSettings()
{
    const auto option = [this](const QString &text, const char *key, bool byDefault) {
        auto *box = new QCheckBox(text);
        m_options.append({box, key, byDefault});
        return box;
    };
    m_skipOthers = option("Pomiń wpisy z &innego lub zamkniętego okresu", "_SWD", true);
    m_skipDuplicates = option("Pomiń wpisy z takim samym &numerem, datą, kontrahentem i kwotą", "", true);
    m_paidInCash = option("Zaznacz płatności jako zapłacone &gotówką", "_GOT", true);
    m_enteredWhenSold = option("Data &wpisu taka jak data sprzedaży (dla dokumentów sprzedaży)", "_DS", false);
    m_internalInvoices = option("Wystawiaj &faktury wewnętrzne", "_FW", false);
    m_internalInvoices->setToolTip(
        "Program będzie wystawiał automatycznie faktury wewnętrzne dla dokumentów typu:\n- 'N - Wewn.nab.tow.'\n- 'I - "
        "Import usług'\n- 'B - Nabywca podat.'\noraz \n- 'T - Import towarów' z zaznaczonym polem art.33a");
    m_highlight = option("Podświ&etl zaimportowane pozycje", "", true);
    m_onlyVat = option("Tylko &rejestr VAT", "_ONV", false);
    m_inSummary = option("Zes&t.sprzedaży", "_ZSP", false);
    for (QCheckBox *box : {m_onlyVat, m_inSummary})
        box->setToolTip("Importuj tylko do rejestru VAT");
    if (!VatStatusAt(WorkingDate()).vatPayer)
        for (QCheckBox *box : {m_onlyVat, m_inSummary, m_internalInvoices})
            box->hide();

    auto *settings = new QWidget;
    auto *rows = bareLayout<QFormLayout>(settings);
    addFiles(*rows);
    for (QCheckBox *box :
         {m_skipOthers, m_skipDuplicates, m_paidInCash, m_enteredWhenSold, m_internalInvoices, m_highlight})
        rows->addRow(box);
    rows->addRow(makeKinds());
    if (m_number == ImportProgram::Subiekt)
        rows->addRow(makeSubiektSettings());
    m_contract = new QComboBox;
    rows->addRow("&Kontrakt", m_contract);
    fillLists();
    return settings;
}

/// Those of a converter beside the first one.
void TfrmImpFak::addFiles(QFormLayout &rows)
{
    if (!m_program.convert)
        return;
    if (m_program.files.size() > 1) {
        m_secondFile = new QLineEdit;
        auto *choose = commandButton("...", [this] {
            const QString chosen = QFileDialog::getOpenFileName(this, "Wybierz plik", DequoteText(m_secondFile->text()),
                                                                "Wszystkie pliki (*)");
            if (!chosen.isEmpty())
                m_secondFile->setText(chosen);
        });
        auto *line = new QHBoxLayout;
        line->addWidget(m_secondFile, 1);
        line->addWidget(choose);
        rows.addRow(m_program.files[1] + ':', line);
    }
    m_textFile = new QLineEdit(session().tempFolder + "/import.buf");
    m_showText = commandButton("Plik p&ośredniczący", [this] { preview(importText(), CodePage::Cp852); });
    m_showText->setEnabled(false);
    auto *line = new QHBoxLayout;
    line->addWidget(m_textFile, 1);
    line->addWidget(m_showText);
    rows.addRow("Plik pośredniczący:", line);
}

QWidget *TfrmImpFak::makeKinds()
{
    m_sales = new QComboBox;
    m_purchases = new QComboBox;
    auto *group = new QGroupBox("Rodzaj dokumentów");
    auto *rows = new QFormLayout(group);
    for (const auto &[label, list, box] :
         {std::tuple{"Sprzed&aż", m_sales, m_onlyVat}, {"Zak&up", m_purchases, m_inSummary}}) {
        auto *line = new QHBoxLayout;
        line->addWidget(list, 1);
        line->addWidget(box);
        rows->addRow(label, line);
        static_cast<QLabel *>(rows->labelForField(line))->setBuddy(list);
    }
    return group;
}

QWidget *TfrmImpFak::makeSubiektSettings()
{
    auto *settings = new QWidget;
    auto *line = bareLayout<QHBoxLayout>(settings);
    const auto choice = [line](const QString &title, const QString &first, const QString &second) {
        auto *group = new QGroupBox(title);
        auto *rows = new QVBoxLayout(group);
        auto *one = new QRadioButton(first), *other = new QRadioButton(second);
        one->setChecked(true);
        rows->addWidget(one);
        rows->addWidget(other);
        line->addWidget(group);
        return other;
    };
    m_costs = choice("Rodzaj danych", "sprzedaż/zakup", "koszty");
    m_eventIsItem = choice("Opis zdarzenia", "sprzedaż/zakup", "nazwa towaru/usługi");
    m_keepEvents = new QCheckBox("Zapisz do &biblioteki");
    m_keepEvents->setToolTip(
        "Zaznaczenie spowoduje, że opisy będą dopisywane do biblioteki\n\"Zdarzenia gospodarcze\"");
    m_keepEvents->setEnabled(false);
    connect(m_eventIsItem, &QRadioButton::toggled, m_keepEvents, &QWidget::setEnabled);
    m_eventIsItem->parentWidget()->layout()->addWidget(m_keepEvents);
    return settings;
}

void TfrmImpFak::fillLists()
{
    using enum EntryKind;
    const auto fill = [this](QComboBox &list, std::initializer_list<EntryKind> kinds) {
        if (m_program.kindsMayFollow)
            list.addItem(automatically, int(None));
        for (const EntryKind kind : kinds) {
            const bool foreign = kind != Sale && kind != InternalInvoice && kind != Purchase && kind != BuyerIsTaxpayer;
            if (!foreign || DM().ForeignTradeOn())
                list.addItem(entryKindName(kind), int(kind));
        }
    };
    fill(*m_sales, {Sale, EuSupply, GoodsExport, ServiceExport, InternalInvoice});
    fill(*m_purchases, {Purchase, EuAcquisition, ServiceImport, BuyerIsTaxpayer, GoodsImport});
    m_contract->addItem(automatically);
    QzTable &contracts = dataModule<TKDM>().tblKontrakt;
    contracts.EnsureOpen();
    for (const auto &[name] :
         rowsOf<QString>("SELECT \"Kontrakt\" FROM " + contracts.sqlName() + R"( ORDER BY "Kontrakt","@I")"))
        m_contract->addItem(name);
}

// --- Settings

void TfrmImpFak::readSettings()
{
    const QString proposed = m_program.convert ? QString() : folderForFiles() + "/import.buf";
    const auto file = [this](const char *suffix, const QString &byDefault) {
        const QString name = DequoteText(IniReadString(u"Ksiega", key(suffix), 1, byDefault));
        return name.isEmpty() ? name : '"' + name + '"';
    };
    setFileName(file("_FN", proposed));
    if (m_secondFile)
        m_secondFile->setText(file("_FN2", {}));
    for (const auto &[box, suffix, byDefault] : m_options)
        box->setChecked(!box->isHidden() && (*suffix ? IniReadBool(u"Ksiega", key(suffix), 1, byDefault) : byDefault));
    for (const auto &[list, suffix] : {std::pair{m_sales, "_SPR"}, {m_purchases, "_ZAK"}, {m_contract, "_KONTRAKT"}})
        list->setCurrentIndex(IniReadInteger(u"Ksiega", key(suffix), 1, 0));
    if (!m_costs)
        return;
    m_costs->setChecked(IniReadInteger(u"Ksiega", key("_RD"), 1, 0) == 1);
    m_eventIsItem->setChecked(IniReadInteger(u"Ksiega", key("_OZ"), 1, 0) == 1);
    m_keepEvents->setChecked(m_eventIsItem->isChecked() && IniReadBool(u"Ksiega", key("_OZ1"), 1, false));
}

void TfrmImpFak::done(int result)
{
    IniWriteString(u"Ksiega", key("_FN"), 1, FilenameEdit->text());
    if (m_secondFile)
        IniWriteString(u"Ksiega", key("_FN2"), 1, m_secondFile->text());
    for (const auto &[box, suffix, byDefault] : m_options)
        if (*suffix && !box->isHidden())
            IniWriteBool(u"Ksiega", key(suffix), 1, box->isChecked());
    for (const auto &[list, suffix] : {std::pair{m_sales, "_SPR"}, {m_purchases, "_ZAK"}, {m_contract, "_KONTRAKT"}})
        IniWriteInteger(u"Ksiega", key(suffix), 1, list->currentIndex());
    if (m_costs) {
        IniWriteInteger(u"Ksiega", key("_RD"), 1, m_costs->isChecked());
        IniWriteInteger(u"Ksiega", key("_OZ"), 1, m_eventIsItem->isChecked());
        IniWriteBool(u"Ksiega", key("_OZ1"), 1, m_keepEvents->isChecked());
    }
    FileTransferDialog::done(result);
}

ImportChoices TfrmImpFak::choices() const
{
    const auto kindOf = [](const QComboBox &list, const QString &name) {
        if (list.currentIndex() < 0)
            throw Error("Nieokreślony rodzaj dokumentów " + name);
        return EntryKind(list.currentData().toInt());
    };
    ImportChoices choices{.skipOtherPeriods = m_skipOthers->isChecked(),
                          .skipDuplicates = m_skipDuplicates->isChecked(),
                          .paidInCash = m_paidInCash->isChecked(),
                          .enteredWhenSold = m_enteredWhenSold->isChecked(),
                          .internalInvoices = m_internalInvoices->isChecked(),
                          .highlight = m_highlight->isChecked(),
                          .onlyVatRegister = m_onlyVat->isChecked(),
                          .inSalesSummary = m_onlyVat->isChecked() && m_inSummary->isChecked(),
                          .sales = kindOf(*m_sales, "sprzedaży"),
                          .purchases = kindOf(*m_purchases, "zakupu"),
                          .eventsByName = m_keepEvents && m_keepEvents->isEnabled() && m_keepEvents->isChecked()};
    if (m_contract->currentText() != automatically)
        choices.contract = m_contract->currentText();
    return choices;
}

// --- The work

QString TfrmImpFak::importText() const
{
    return m_textFile ? DequoteText(m_textFile->text().trimmed()) : fileName();
}

void TfrmImpFak::preview(const QString &file, CodePage page)
{
    if (file.isEmpty())
        throw Error("Nieokreślony plik źródłowy");
    TTxtPreviewF(this).ShowFile(file, page);
}

bool TfrmImpFak::mayBreak()
{
    return userAgrees("Przerwać import?");
}

bool TfrmImpFak::isReady() const
{
    if (m_number == ImportProgram::Quendra && CondWarningEnabled(CondMessage::OldExport))
        return userAgrees(CondMessage::OldExport,
                          "Prawidłowo można zaimportować tylko takie dokumenty, które zostały wyeksportowane z "
                          "programu Quendra w wersji 7.11.0 lub nowszej.\rJeśli nie masz jeszcze takiej wersji, "
                          "zaktualizuj program Quendra i wykonaj ponownie eksport danych a następnie "
                          "import.\rKontynuować import danych?");
    if (m_number == ImportProgram::Subiekt && !m_paidInCash->isChecked())
        return userAgrees("Parametr \"Zaznacz płatności jako zapłacone gotówką\" nie jest zaznaczony. Przy takim "
                          "ustawieniu wszystkie odczytane dokumenty będą niezapłacone.\r\rCzy chcesz kontynuować "
                          "odczyt?");
    return true;
}

void TfrmImpFak::transfer()
{
    choices(); // refuses what is missing before anything is asked
    if (isReady() && (!m_program.convert || convert()))
        importDocuments();
}

/// Many of them say the same: the first ones do.
static QString together(const QStringList &texts)
{
    constexpr qsizetype shown = 20;
    QString text = texts.first(std::min(shown, texts.size())).join('\r');
    if (texts.size() > shown)
        text += QString("\r... (razem %1)").arg(texts.size());
    return text;
}

/// The import text of the program's files.
bool TfrmImpFak::convert()
{
    QStringList files{fileName()};
    if (m_secondFile)
        files << DequoteText(m_secondFile->text().trimmed());
    if (!pathExists(files[0]))
        throw Error("Błąd. Brak pliku " + PolishUpperCase(files[0]));
    Conversion conversion;
    const auto fault = attempt([&] {
        m_status->setText(m_program.work);
        m_status->repaint();
        conversion = m_program.convert(
            files,
            {.costs = m_costs && m_costs->isChecked(), .eventIsItem = m_eventIsItem && m_eventIsItem->isChecked()});
        conversion.style.emptyAccountLine = !DM().IsFullAccounting();
        replaceFile(importText(), writeImportText(conversion.documents, conversion.style));
    });
    m_status->setText(fault ? "" : m_program.done);
    m_showText->setEnabled(!fault);
    if (!conversion.errors.isEmpty())
        ErrorMsg(together(conversion.errors));
    if (!conversion.warnings.isEmpty())
        WarningMsg(together(conversion.warnings));
    if (!conversion.notes.isEmpty())
        InfoMsg(together(conversion.notes));
    if (fault && !fault->isEmpty())
        ErrorMsg(*fault);
    return !fault;
}

bool TfrmImpFak::showProgress(const ImportResults &results, int place, const QString &name)
{
    const int errors = results.count(DocumentOutcome::Refused);
    m_status->setText(QString("Import danych: (%1/%2) ").arg(place).arg(results.documents) + name
                      + (errors > 0 ? QString(" (błędy: %1)").arg(errors) : QString()));
    return goOn(place - 1, results.documents);
}

void TfrmImpFak::importDocuments()
{
    DocumentImport documents;
    documents.choices = choices();
    if (!m_program.convert)
        documents.agree = [](int count) {
            return userAgrees(
                QString("Wybrany plik zawiera %1 %2. Kontynuować?").arg(count).arg(PluralDokument(count)));
        };
    documents.onDocument = [&](int place, const QString &name) { return showProgress(documents.results, place, name); };
    const auto fault = attempt([&] { documents.run(importText()); });
    if (fault && fault->isEmpty())
        return; // the user gave up, or was told already
    QString notKept;
    try {
        documents.keepRest();
    } catch (const Error &error) {
        notKept = reasonOf(error);
    }
    if (fault)
        ErrorMsg(failureText(documents.results, *fault));
    else
        InfoMsg(successText(documents.results));
    if (!notKept.isEmpty()) // the next import passes them over
        WarningMsg("Zaimportowane dokumenty pozostały w pliku " + importText() + ", gdyż nie można go zapisać.\r("
                   + notKept + ')');
    for (const ResultList &list : listsToOffer(documents.results))
        if (userAgrees(list.question))
            showInEditor(list.fileName, list.lines.join('\n') + '\n');
    if (!fault || wasBroken())
        accept();
}
