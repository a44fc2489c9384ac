#include "incoming/documentimport.h"

#include "base/files.h"
#include "core/condmessages.h"
#include "core/exceptions.h"
#include "core/messages.h"
#include "core/typedrows.h"
#include "data/currencies.h"
#include "data/dm.h"
#include "incoming/bookeddocuments.h"
#include "incoming/importcontractors.h"
#include "incoming/importdictionaries.h"
#include "incoming/importpayments.h"
#include "ledger/dtmksiega.h"
#include <QFileInfo>

using What = DocumentOutcome::What;

namespace {

/// What the document comes to, also with VAT that isn't deducted.
EntryTotals totalsOf(int entry, EntryKind kind)
{
    std::vector<Position> positions;
    for (const StoredPosition &stored : PositionsOf(entry))
        positions.push_back(stored.position);
    return entryTotals(positions, {.kind = kind, .fullAccounting = true});
}

Currency grossOf(const EntryTotals &totals, int currency)
{
    return isForeignCurrency(currency) ? totals.PBWal + totals.RBWal : totals.PB + totals.RB;
}

PaymentForms paymentForms()
{
    auto &payments = dataModule<TdtmPlatnosc>();
    payments.tblForma.EnsureOpen(); // which adds those that the program knows
    return {payments.CashFormId(), payments.TransferFormId(), [](const QString &name) {
                return database()
                    .value(R"(SELECT min("@I") FROM bin."FORMA" WHERE upper("Forma")=upper(?1))", {name})
                    .toInt();
            }};
}

/// One import while it runs. Documents are prepared one by one, with all questions and all that other files keep, and
/// booked many at once: then the disk and the numbers of later entries wait for them once.
class Run {
public:
    Run(const ImportChoices &choices, const ImportingFirm &firm, ImportResults &results)
        : m_choices(choices), m_firm(firm), m_results(results)
    {
        m_contractors.beforeChange = [this](int id) {
            if (std::ranges::any_of(m_prepared, [id](const Prepared &p) { return p.entry.contractor == id; }))
                book();
        };
    }

    /// Refuses the document, passes it over, or leaves it to be booked.
    void prepare(const TextDocument &found, DocumentOutcome &outcome)
    {
        int line = found.lastLine;
        try {
            if (found.fault)
                throw ImportFault(*found.fault);
            auto entry = entryOf(found, m_choices, m_firm);
            if (!entry)
                return;
            line = found.lineOf("X");
            const QString question = otherBooksQuestion(*entry, m_firm.books.kind);
            if (!question.isEmpty() && !confirmed(question))
                throw AbortError();
            line = found.lineOf("K");
            nameDictionaries(found.document, *entry);
            entry->contractor = m_contractors.find(found.document.contractor);
            if (entry->contractor != 0 && isBooked(*entry)) {
                if (m_choices.skipDuplicates)
                    return;
                throw Error(duplicateText(*entry));
            }
            const auto contractor = m_contractors.take(found.document.contractor, entry->currency);
            entry->contractor = contractor.id;
            if (contractor.address > 0)
                entry->others.emplaceBack("@IKontrAdr", contractor.address);
            m_waiting.insert(BookedDocuments::keyOf(*entry));
            m_prepared.push_back({found, outcome, *entry});
        } catch (const ImportFault &fault) {
            refuse(outcome, fault.line, fault.text);
        } catch (const Error &error) {
            refuse(outcome, line, reasonOf(error));
        }
        if (m_prepared.size() >= 100)
            book();
    }

    /// Books those that are prepared. One that is refused takes nothing with it.
    void book()
    {
        const std::vector<Prepared> prepared = std::exchange(m_prepared, {});
        m_waiting.clear();
        if (prepared.empty())
            return;
        std::vector<DocumentOutcome> outcomes;
        std::vector<Currency> gross(prepared.size());
        Transaction together(database(), database().firmFolder());
        for (std::size_t i = 0; i < prepared.size(); ++i) {
            DocumentOutcome &outcome = outcomes.emplace_back(prepared[i].outcome);
            try {
                Transaction one(database(), database().firmFolder());
                outcome.entry = bookOne(prepared[i], gross[i]);
                one.commit();
                outcome.what = What::Imported;
            } catch (const Error &error) {
                outcome.entry = 0;
                refuse(outcome, prepared[i].found.lastLine, reasonOf(error));
            }
        }
        together.commit();
        for (std::size_t i = 0; i < prepared.size(); ++i) {
            prepared[i].outcome = outcomes[i];
            if (outcomes[i].what == What::Imported)
                note(prepared[i], gross[i]);
        }
    }

    /// What can only be told when all documents are there.
    void finish()
    {
        linkCorrections();
        if (!m_setOff.isEmpty())
            dataModule<TdtmPlatnosc>().LinkImportedCompensations(m_setOff);
        for (const auto &[account, inFile, known] : m_contractors.otherNames)
            m_results.otherNames.push_back({account, inFile, known});
        if (m_entries.isEmpty() || !m_choices.highlight)
            return;
        QzTable rows("KSIEGA");
        rows.SetSilentFlags(true);
        rows.open();
        rows.HighlightRows(m_entries, true);
        dataModule<TdtmKsiega>().ShowWritten();
    }

private:
    struct Prepared {
        const TextDocument &found;
        DocumentOutcome &outcome;
        EntryToBook entry;
    };

    static void refuse(DocumentOutcome &outcome, int line, const QString &reason)
    {
        outcome.what = What::Refused;
        outcome.line = line;
        outcome.reason = reason;
    }

    void nameDictionaries(const ImportDocument &document, EntryToBook &entry)
    {
        takeCurrency(entry, document);
        if (m_choices.eventsByName && document.eventSecondLine.isEmpty())
            entry.event = m_events[document.event];
        entry.others.emplaceBack("@IZdarzenie1", entry.event > 0 ? QVariant(entry.event) : QVariant());
        const int contract = m_contracts[m_choices.contract.value_or(document.contract)];
        for (PositionToBook &position : entry.positions)
            position.contract = contract;
    }

    /// Where everything but the amount is the same, the document is booked for a trial.
    bool isBooked(EntryToBook entry)
    {
        if (m_waiting.contains(BookedDocuments::keyOf(entry)))
            book();
        if (!m_booked.hasLike(entry))
            return false;
        entry.internalInvoice = false;
        const Transaction takenBack(database(), database().firmFolder());
        m_gross = grossOf(totalsOf(BookEntry(entry), entry.kind), entry.currency);
        return m_booked.has(entry, m_gross);
    }

    static QString nameOf(int contractor)
    {
        return database()
            .value("SELECT \"Skrot\" FROM " + dataModule<TKDM>().KontrT.SqlName() + R"( WHERE "@I"=?1)", {contractor})
            .toString();
    }

    QString duplicateText(const EntryToBook &entry) const
    {
        return "Taki wpis już istnieje:\rNr dowodu: " + entry.number
            + "\rData wystawienia: " + entry.issued.toString(u"dd-MM-yy") + "\rKontrahent: " + nameOf(entry.contractor)
            + "\rKwota brutto: " + m_gross.toString();
    }

    int bookOne(const Prepared &prepared, Currency &gross)
    {
        const EntryToBook &entry = prepared.entry;
        const int id = BookEntry(entry);
        const EntryTotals totals = totalsOf(id, entry.kind);
        gross = grossOf(totals, entry.currency);
        UpdateRow("KSIEGA", id, {{"Kwota brutto", valueOrNull(gross)}});
        storePayments(prepared, id, amountDue(totals));
        return id;
    }

    void storePayments(const Prepared &prepared, int entry, const DualAmount &toPay)
    {
        const auto keys = [entry] {
            return rowsOf<int>(R"(SELECT "@I" FROM firm."PLATNOSC" WHERE "@IDoc"=?1 ORDER BY "@I")", {entry});
        };
        const auto asked = keys();
        if (asked.empty())
            return;
        auto &payments = dataModule<TdtmPlatnosc>();
        PaymentsToImport import{.document = prepared.found.document,
                                .entry = payments.DocumentOf(std::get<0>(asked.front())),
                                .purchase = isPurchase(prepared.entry.kind),
                                .paidInCash = m_choices.paidInCash,
                                .toPay = toPay,
                                .forms = m_forms};
        import.currencyOf = [&import](const QString &code, int &currency)
                                ->ExchangeRate {
                                    const int known = dataModule<TdtmWaluty>().FindByCode(code);
        currency = known > 0 ? known : -1;
        return isForeignCurrency(currency) ? import.entry.rate : ExchangeRate{1};
    };
    ImportedPayments made;
    payments.ChangePayments(import.entry, [&](const Payments &booked) -> Settlement {
        made = paymentsOf(import, booked);
        return {made.payments, {}};
    });
    if (made.sources.empty())
        return;
    const auto stored = keys();
    for (std::size_t i = 0; i < std::min(made.sources.size(), stored.size()); ++i)
        if (const auto *source = made.sources[i]; source->origin > 0 || source->setOffWith > 0)
            UpdateRow("PLATNOSC", std::get<0>(stored[i]),
                      {{"@ImportI", source->origin}, {"@ImportIKomp", source->setOffWith}});
}

    void note(const Prepared &prepared, Currency gross)
{
    const ImportDocument &document = prepared.found.document;
    const EntryToBook &entry = prepared.entry;
    m_entries << prepared.outcome.entry;
    m_booked.add(entry, gross);
    m_results.internalInvoices += entry.internalInvoice;
    for (const ImportDocument::Payment &payment : document.payments)
        if (payment.setOffWith > 0)
            m_setOff << payment.origin;
    const bool empty = gross.isZero() && document.kind != EntryKind::InternalDocument;
    if (document.type == ImportDocument::Type::Ordinary && !empty)
        return;
    const ImportResults::Noted noted{document.date, document.number, nameOf(entry.contractor)};
    if (document.type == ImportDocument::Type::Advance)
        m_results.advances.push_back(noted);
    if (document.type == ImportDocument::Type::Final)
        m_results.finals.push_back(noted);
    if (empty)
        m_results.empty.push_back(noted);
}

/// Corrections of purchases name the entries that they correct, also those of earlier imports.
void linkCorrections() const
{
    if (m_entries.isEmpty())
        return;
    const auto corrections = rowsOf<int, int, int>(
        R"(SELECT "@I","@IFKor","@IPKor" FROM firm."KSIEGA" WHERE "@I">=?1 AND "Rodzaj" IN (5,8)
               AND (coalesce("@IFKor",0)>0 OR coalesce("@IPKor",0)>0))",
        {*std::ranges::min_element(m_entries)});
    if (corrections.empty())
        return;
    QHash<int, int> byInvoice, byReceipt;
    for (const auto &[id, invoice, receipt] : rowsOf<int, int, int>(
             R"(SELECT "@I","@IFakt","@IPz" FROM firm."KSIEGA" WHERE "@IFakt">0 OR "@IPz">0 ORDER BY "@I" DESC)")) {
        byInvoice[invoice] = id;
        byReceipt[receipt] = id;
    }
    Transaction together(database(), database().firmFolder());
    for (const auto &[id, invoice, receipt] : corrections) {
        const int corrected = invoice > 0 ? byInvoice.value(invoice) : byReceipt.value(receipt);
        if (corrected > 0 && corrected != id)
            UpdateRow("KSIEGA", id, {{"@KorektaDoI", corrected}});
    }
    together.commit();
}

const ImportChoices &m_choices;
const ImportingFirm &m_firm;
ImportResults &m_results;
ImportContractors m_contractors;
BookedDocuments m_booked;
PaymentForms m_forms = paymentForms();
NamedRows m_events{dataModule<TdtmKsiega>().tblZdarzenie, "Zdarzenie"};
NamedRows m_contracts{dataModule<TKDM>().tblKontrakt, "Kontrakt"};
std::vector<Prepared> m_prepared;
QSet<QString> m_waiting; ///< their keys
Currency m_gross; ///< of the document that was booked for a trial
QList<int> m_entries;
QList<int> m_setOff;
}; // namespace

} // namespace

/// Asked before anything is written, once for each.
void DocumentImport::askAboutDeclarations(const std::vector<TextDocument> &documents, const ImportingFirm &firm) const
{
    QList<QDate> days;
    for (const TextDocument &document : documents)
        if (!document.fault)
            try {
                if (const auto entry = entryOf(document, choices, firm); entry && !days.contains(entry->entered))
                    days << entry->entered;
            } catch (const ImportFault &) { // told when its turn comes
            }
    AskAboutClosedDeclarations(days, firm.books.vatPayer);
}

void DocumentImport::run(const QString &file)
{
    results = {.file = file};
    m_content.clear();
    RefuseWhileEntryIsTyped("Nie można zaimportować dokumentów");
    if (!pathExists(file))
        throw Error("Nie znaleziono pliku o podanej nazwie");
    m_file = findPath(file);
    const QByteArray content = [&] {
        try {
            return readFile(m_file);
        } catch (const Error &error) {
            throw Error("Nie można otworzyć pliku " + file + "\r(" + reasonOf(error) + ')');
        }
    }();
    const std::vector<TextDocument> documents = readImportText(content);
    results.documents = int(
        std::ranges::count_if(documents, [](const TextDocument &document) { return document.lines.contains("A"); }));
    if (results.documents == 0) {
        InfoMsg("Wybrany plik nie zawiera żadnych dokumentów.");
        throw AbortError();
    }
    if (agree && !agree(results.documents))
        throw AbortError();
    const ImportingFirm firm = ImportingFirm::current();
    askAboutDeclarations(documents, firm);
    ReenableCondWarning(577);

    m_content = content;
    results.outcomes.reserve(documents.size()); // they are filled in where they stand
    Run run(choices, firm, results);
    bool broken = false;
    for (const TextDocument &document : documents) {
        const QString &number = document.document.number, &name = document.document.contractor.shortName;
        const int place = int(results.outcomes.size()) + 1;
        broken = onDocument && !onDocument(place, number + ' ' + name);
        if (broken)
            break;
        results.outcomes.push_back(
            {.firstLine = document.firstLine, .lastLine = document.lastLine, .number = number, .contractor = name});
        run.prepare(document, results.outcomes.back());
    }
    run.book();
    run.finish();
    if (broken)
        throw Error("Import przerwany przez użytkownika.");
}

void DocumentImport::keepRest() const
{
    if (m_content.isEmpty() || !pathExists(m_file))
        return;
    std::vector<std::pair<int, int>> taken;
    for (const DocumentOutcome &outcome : results.outcomes)
        if (outcome.what == What::Imported)
            taken.emplace_back(outcome.firstLine, outcome.lastLine);
    const QFileInfo info(m_file);
    const QString old = info.path() + '/' + info.completeBaseName() + ".old";
    replaceFile(old == m_file ? m_file + ".old" : old, m_content);
    replaceFile(m_file, withoutLines(m_content, taken));
}
