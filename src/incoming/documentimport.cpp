/*
 * Imports the documents of a text file into the books and records what became of each.
 * DocumentImport::run() reads the file, asks what concerns it as a whole and passes the documents
 * to Run one by one. There prepare() makes entries of them, book() finds their contractors, asks
 * about those known in another state and writes them in batches, and finish() links what belongs
 * together across documents. Outcomes are filled in through references, so the lists of documents
 * and outcomes must stay in place until the last book(). Afterwards keepRest() can take the
 * imported documents out of the file, by the content and outcomes that run() left.
 */
#include "incoming/documentimport.h"

#include "base/dates.h"
#include "base/files.h"
#include "base/formats.h"
#include "core/condmessages.h"
#include "core/exceptions.h"
#include "core/messages.h"
#include "core/typedrows.h"
#include "currencies/currencies.h"
#include "entries/documentnumbers.h"
#include "entries/storedrows.h"
#include "incoming/bookeddocuments.h"
#include "incoming/importcontractors.h"
#include "incoming/importcorrections.h"
#include "incoming/importdictionaries.h"
#include "incoming/importpayments.h"
#include "ledger/dtmksiega.h"
#include <QFileInfo>
#include <set>

using What = DocumentOutcome::What;

namespace {

/// What the document comes to, also with VAT that isn't deducted.
EntryTotals totalsOf(std::span<const Position> positions, EntryKind kind)
{
    return entryTotals(positions, {.kind = kind, .fullAccounting = true});
}

Currency grossOf(const EntryTotals &totals, int currency)
{
    // The currency of the entry must be set before this is asked, or the wrong pair of amounts is
    // added up.
    return isForeignCurrency(currency) ? totals.PBWal + totals.RBWal : totals.PB + totals.RB;
}

Currency grossWhenBooked(const EntryToBook &entry)
{
    // Foretells the gross amount from the positions that booking would make, so that it can be
    // compared with what the books hold. After booking, bookOne() counts it from the stored rows.
    return grossOf(totalsOf(positionsWhenBooked(entry), entry.kind), entry.currency);
}

/// By more than what rounding the items of an invoice one by one adds up to.
bool hasOtherVat(const PositionToBook &position)
{
    // Only for net positions that bring their own VAT. Net 100.00 at 23% makes 23.00: a given
    // 24.00 still passes, 24.01 is reported.
    return position.typed == Typed::Net && position.vat
        && (*position.vat - completeAmounts(Typed::Net, position.amount, position.rate).vat).abs() > 1;
}

PaymentForms paymentForms()
{
    auto &payments = dataModule<TdtmPlatnosc>();
    payments.tblForma.EnsureOpen(); // which adds those that the program knows
    return {payments.CashFormId(), payments.TransferFormId(), [](const QString &name) {
                // For an unknown name min() gives null, which becomes 0.
                return database()
                    .value(R"(SELECT min("@I") FROM bin."FORMA" WHERE upper("Forma")=upper(?1))", {name})
                    .toInt();
            }};
}

/// One import while it runs. Documents are checked one by one, with all questions; their contractors and then they
/// themselves are written many at once: then the disk and the numbers of later entries wait for them once.
class Run {
public:
    Run(const ImportChoices &choices, const ImportingFirm &firm, BookedDocuments &booked, ImportResults &results)
        : m_choices(choices), m_firm(firm), m_results(results), m_booked(booked)
    {
        // A document in m_named has its contractor but isn't written yet, so his data must stay as
        // they are until then. The function keeps `this`: a Run must not be copied or moved.
        m_contractors.mayChange = [this](int id) {
            return std::none_of(m_named.begin(), m_named.end(),
                                [id](const Prepared *document) { return document->entry.contractor == id; });
        };
    }

    /// Refuses the document, passes it over, or leaves it to be booked.
    void prepare(const TextDocument &found, DocumentOutcome &outcome)
    {
        attempt(found, outcome, "X", [&] {
            // A fault found while reading is thrown only here, so that it is recorded in the same
            // way as the others.
            if (found.fault)
                throw ImportFault(*found.fault);
            auto entry = entryOf(found, m_choices, m_firm);
            // No entry means that the date is outside what may be booked. The document isn't
            // booked then, but leaveOut() may still refuse it or list it as missing.
            if (!entry)
                return leaveOut(found.document, outside(found));
            const QString question = otherBooksQuestion(*entry, m_firm.books.kind);
            if (!question.isEmpty() && !confirmed(question))
                throw AbortError();
            nameDictionaries(found.document, *entry);
            m_contractors.expect(found.document.contractor);
            m_prepared.push_back({found, outcome, *entry});
        });
        // Documents that were refused or passed over don't count here. The last batch, usually
        // smaller, is booked by run().
        if (m_prepared.size() >= 100)
            book();
    }

    /// Books those that are prepared. One that is refused takes nothing with it.
    void book()
    {
        // m_named will point into this local vector, so it must not grow or be reordered before
        // the loop ends.
        std::vector<Prepared> prepared = std::exchange(m_prepared, {});
        // Each round takes as many documents as can go together. If the 41st changes an address
        // that an earlier one names, the first round writes 40 and the next begins with the 41st.
        // Then m_named is empty, mayChange() agrees to everything, and the loop can't stand still.
        for (auto next = prepared.begin(); next != prepared.end();) {
            m_named.clear();
            next = nameContractors(next, prepared.end());
            askAboutKnown();
            // m_named has to be empty while write() runs: isBooked() also looks there, and each
            // document would be found to be a duplicate of itself.
            write(std::exchange(m_named, {}));
        }
    }

    /// What can only be told when all documents are there.
    void finish()
    {
        // Needs the keys of all entries, as a correction and what it corrects may have come in
        // different batches.
        linkImportedCorrections(m_entries);
        if (!m_setOff.isEmpty())
            dataModule<TdtmPlatnosc>().LinkImportedCompensations(m_setOff);
        for (const auto &[account, inFile, known] : m_contractors.otherNames)
            m_results.otherNames.push_back({account, inFile, known});
        if (m_entries.isEmpty() || !m_choices.highlight)
            return;
        QzTable rows("KSIEGA");
        rows.SetSilentFlags(true);
        rows.open();
        rows.highlightRows(m_entries, true);
        dataModule<TdtmKsiega>().numbers.showWritten();
    }

private:
    // Holds references into the vectors of run(), both of which must neither reallocate nor end
    // before book() is done with the document. Only the entry is its own.
    struct Prepared {
        const TextDocument &found;
        DocumentOutcome &outcome;
        EntryToBook entry;
    };
    using Documents = std::vector<Prepared>;

    /// What goes wrong refuses the document: at that line, unless the fault names another one.
    template <class Work>
    static void attempt(const TextDocument &found, DocumentOutcome &outcome, const char *tag, const Work &work)
    {
        const auto refuse = [&](int line, const QString &reason) {
            outcome.what = What::Refused;
            outcome.line = line;
            outcome.reason = reason;
        };
        // Exceptions of other types aren't caught here: they end the whole import and not just
        // this document.
        try {
            work();
        } catch (const ImportFault &fault) {
            refuse(fault.line, fault.text);
        } catch (const Error &error) {
            refuse(found.lineOf(tag), reasonOf(error));
        }
    }

    /// Answers the first document that has to wait until those before it are booked: it changes an address that they
    /// name. Those that are to be booked come into `m_named`.
    Documents::iterator nameContractors(Documents::iterator next, Documents::iterator end)
    {
        // One transaction for the contractors of the whole round. It is committed before
        // askAboutKnown(), so it doesn't stay open while the user thinks about the answer.
        Transaction together(database(), database().folderOf("KONTRAH"));
        bool waits = false;
        for (; next != end; ++next) {
            Prepared &document = *next;
            // When the work throws, `waits` keeps its false: a refused document doesn't end the
            // round.
            attempt(document.found, document.outcome, "K", [&] { waits = !nameContractor(document); });
            if (waits)
                break;
        }
        together.commit();
        return next;
    }

    // False only when the document must wait for the next round. One that is passed over gives
    // true as well, but doesn't come into m_named.
    bool nameContractor(Prepared &document)
    {
        const ImportDocument::Contractor &named = document.found.document.contractor;
        EntryToBook &entry = document.entry;
        entry.contractor = m_contractors.find(named);
        // Looked up before take(), so that a document which is passed over leaves its contractor
        // untouched.
        if (entry.contractor != 0 && isSecond(entry))
            return true;
        const auto contractor = m_contractors.take(named, entry.currency, BookedDocuments::issuedOn(entry));
        if (!contractor)
            return false;
        entry.contractor = contractor->id;
        // The check above was skipped for 0, so a document without a contractor is compared only
        // here.
        if (entry.contractor == 0 && isSecond(entry)) // it names nobody
            return true;
        if (contractor->address > 0)
            entry.others.emplaceBack("@IKontrAdr", contractor->address);
        // From now on later documents of the round are compared with this one, too, which finds a
        // document that the file has twice.
        m_named.push_back(&document);
        return true;
    }

    /// Whether the document is passed over because the books have it. Throws where such ones are refused.
    bool isSecond(const EntryToBook &entry)
    {
        if (!isBooked(entry))
            return false;
        // duplicateText() prints m_gross, which isBooked() has just set; it must not be called
        // without that.
        if (!m_choices.skipDuplicates)
            throw Error(duplicateText(entry));
        return true;
    }

    /// A document that is passed over because of its date, as it would be booked; nothing when it can't be read.
    std::optional<EntryToBook> outside(const TextDocument &found)
    {
        // A copy of the firm without limits of time, so that entryOf() doesn't turn the document
        // away for its date again.
        ImportingFirm firm = m_firm;
        firm.periodBegin = firm.periodEnd = firm.closed = {};
        std::optional<EntryToBook> entry;
        // If only the search for the contractor fails, the entry is still returned, without him.
        try {
            entry = entryOf(found, m_choices, firm);
            if (entry)
                entry->contractor = m_contractors.find(found.document.contractor);
        } catch (const ImportFault &) {
        } catch (const Error &) { // somebody else may have the contractor's short name
        }
        return entry;
    }

    /// What came too late for its month, or was corrected since, would never get there if it were passed over like
    /// those that the books have.
    void leaveOut(const ImportDocument &document, std::optional<EntryToBook> entry)
    {
        if (!entry)
            return;
        // Must come before the gross amount, which grossOf() chooses by the currency.
        noteCurrency(*entry, document);
        const Currency gross = grossWhenBooked(*entry);
        const std::optional<BookedDocuments::Booked> before = m_booked.earlierState(*entry, gross);
        // Only an earlier state in the same month leads to a refusal. If the books have exactly
        // this document, nothing is said; if it differs, the error is caught by attempt() in
        // prepare() and becomes the reason.
        if (before && StartOfMonthDate(before->issued) == StartOfMonthDate(BookedDocuments::issuedOn(*entry))) {
            if (entry->contractor == 0) // he may be called otherwise here
                entry->contractor = before->contractor;
            if (!m_booked.has(*entry, gross))
                throw Error("Dokument z innego lub zamkniętego okresu (" + formatAmount(gross)
                            + ") nie jest importowany, ale w księdze jest inny: " + textOf(*before, *entry)
                            + ". Jeśli go potem poprawiono, popraw go też w księdze.");
        } else if (entry->entered >= m_booksBegin && !m_booked.hasLike(*entry)) {
            // Reported but not refused: it is not from before the first month of the books, yet
            // they have nothing with its number, day and contractor. In empty books m_booksBegin
            // is in December 9999, so nothing gets here.
            m_results.missing.push_back({entry->entered, entry->number, document.contractor.shortName});
        }
    }

    static QString textOf(const BookedDocuments::Booked &booked, const EntryToBook &entry)
    {
        // The booked number is shown only if more than its way of writing differs.
        const bool isNumberChanged = numberInAnyWriting(booked.number) != numberInAnyWriting(entry.number);
        return (isNumberChanged ? booked.number + ", " : QString()) + nameOf(booked.contractor) + ", "
            + formatDate(booked.issued) + ", " + formatAmount(booked.gross);
    }

    /// Of a document that was corrected after it had come in, here or in its own program, the books would have both
    /// states. The user may want them after all.
    void askAboutKnown()
    {
        // Splits the round into documents known in another state and the others. Exact duplicates
        // don't get here where isSecond() has passed them over or refused them.
        std::vector<Prepared *> known;
        std::vector<const Prepared *> others;
        QStringList texts;
        for (Prepared *document : m_named) {
            const EntryToBook &entry = document->entry;
            const Currency gross = grossWhenBooked(entry);
            const std::optional<BookedDocuments::Booked> before = m_booked.earlierState(entry, gross);
            // `others` finds two states within the round: if one number comes with 100 and then
            // with 120, the first goes there and the second is asked about. States from earlier
            // rounds are found in m_booked, since write() reads it anew.
            if (!before && std::ranges::none_of(others, [&](const Prepared *other) {
                    return BookedDocuments::areStatesOfOne(other->entry, entry);
                })) {
                others.push_back(document);
                continue;
            }
            known.push_back(document);
            texts << "- " + entry.number + ", " + nameOf(entry.contractor) + ", " + formatAmount(gross)
                    + (before ? " (w księdze " + textOf(*before, entry) + ')' : QString(" (drugi raz w tym pliku)"));
        }
        // One question for all of them. With a yes m_named stays as it is and they are booked
        // beside the earlier states.
        if (known.empty()
            || confirmed("Te dokumenty już są, ale z inną datą, kwotą, VAT, numerem lub kontrahentem:\r\r"
                         + texts.join(u'\r') + "\r\rZaimportować je mimo to, obok tamtych?"))
            return;
        for (Prepared *document : known) {
            // Thrown only to be caught at once: attempt() then records the refusal at the line of
            // the number.
            attempt(document->found, document->outcome, "N", [&] {
                throw Error("Księga ma już ten dokument, z inną datą, kwotą, VAT, numerem lub kontrahentem.");
            });
            // Otherwise write() would book the refused document after all.
            std::erase(m_named, document);
        }
    }

    void write(const std::vector<Prepared *> &documents)
    {
        if (documents.empty())
            return;
        // Results are collected in copies and handed over after the commit. If the commit fails,
        // no document is marked as imported that the books don't have, and keepRest() won't remove
        // it from the file.
        std::vector<DocumentOutcome> outcomes;
        std::vector<Currency> gross(documents.size());
        Transaction together(database(), database().firmFolder());
        m_booked.readNew(); // somebody may import the same file at the same time
        for (std::size_t i = 0; i < documents.size(); ++i) {
            // The reference holds only until the next emplace_back(), which may move the vector.
            DocumentOutcome &outcome = outcomes.emplace_back(documents[i]->outcome);
            attempt(documents[i]->found, outcome, "Y", [&] {
                // Asked again, as the same document may have been booked by somebody else since
                // nameContractor() looked.
                if (isSecond(documents[i]->entry))
                    return;
                // A transaction of its own within the common one: if booking fails halfway, only
                // what this document wrote is undone, and the loop goes on.
                Transaction one(database(), database().firmFolder());
                const int entry = bookOne(*documents[i], gross[i]);
                one.commit();
                outcome.entry = entry;
                outcome.what = What::Imported;
            });
        }
        together.commit();
        // Makes the new entries known to the next round and to later batches.
        m_booked.readNew();
        for (std::size_t i = 0; i < documents.size(); ++i) {
            // Before note(), which takes the key of the entry from this outcome.
            documents[i]->outcome = outcomes[i];
            if (outcomes[i].what == What::Imported)
                note(*documents[i], gross[i]);
        }
    }

    void nameDictionaries(const ImportDocument &document, EntryToBook &entry)
    {
        takeCurrency(entry, document);
        // The name is looked up only if the user chose so and the document has no second line for
        // the event; otherwise the event stays as entryOf() set it.
        if (m_choices.eventsByName && document.eventSecondLine.isEmpty())
            entry.event = m_events[document.event];
        // Null and not 0 where there is no event.
        entry.others.emplaceBack("@IZdarzenie1", entry.event > 0 ? QVariant(entry.event) : QVariant());
        // A contract chosen for the import goes before the one in the document, and applies to all
        // positions.
        const int contract = m_contracts[m_choices.contract.value_or(document.contract)];
        for (PositionToBook &position : entry.positions)
            position.contract = contract;
    }

    /// Or is about to be.
    bool isBooked(const EntryToBook &entry)
    {
        std::vector<const Prepared *> alike;
        for (const Prepared *other : m_named)
            if (BookedDocuments::areAlike(other->entry, entry))
                alike.push_back(other);
        // Leaves before any totals are counted, which is enough for most new documents. m_gross is
        // then still that of an earlier document.
        if (alike.empty() && !m_booked.hasLike(entry))
            return false;
        m_gross = grossWhenBooked(entry);
        // For booked entries has() also compares VAT and day of sale; for documents of the same
        // round the gross amount decides.
        return m_booked.has(entry, m_gross)
            || std::ranges::any_of(alike, [this](const Prepared *p) { return grossWhenBooked(p->entry) == m_gross; });
    }

    static QString nameOf(int contractor)
    {
        return database()
            .value("SELECT \"Skrot\" FROM " + dataModule<TKDM>().KontrT.sqlName() + R"( WHERE "@I"=?1)", {contractor})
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
        const int id = bookEntry(entry);
        // Counted from the positions as they were stored and not from the prepared entry, so that
        // "Kwota brutto" agrees with the rows. Later imports compare with this amount.
        const EntryTotals totals = totalsOf(plainPositionsOf(id), entry.kind);
        gross = grossOf(totals, entry.currency);
        updateRow("KSIEGA", id, {{"Kwota brutto", valueOrNull(gross)}});
        storePayments(prepared, id, amountDue(totals));
        return id;
    }

    void storePayments(const Prepared &prepared, int entry, const DualAmount &toPay)
    {
        const auto keys = [entry] {
            return rowsOf<int>(R"(SELECT "@I" FROM firm."PLATNOSC" WHERE "@IDoc"=?1 ORDER BY "@I")", {entry});
        };
        // These rows exist already when bookOne() gets here. Without one there is nothing to
        // divide or settle, whatever payments the document names.
        const auto asked = keys();
        if (asked.empty())
            return;
        auto &payments = dataModule<TdtmPlatnosc>();
        PaymentsToImport import{.document = prepared.found.document,
                                .entry = payments.documentOf(std::get<0>(asked.front())),
                                .purchase = isPurchase(prepared.entry.kind),
                                .paidInCash = m_choices.paidInCash,
                                .toPay = toPay,
                                .forms = m_forms};
        PaymentsOfDocuments made;
        // `made` is declared outside because its sources are needed once the payments are stored.
        payments.ChangePayments(import.entry, [&](const Payments &booked) -> Settlement {
            made = paymentsOf(import, booked);
            return {made.payments, {}};
        });
        if (made.sources.empty())
            return;
        // Read again, since the change may have left other rows than before. The first source
        // belongs to the row with the lowest "@I", and so on; min() keeps the loop within both
        // lists.
        const auto stored = keys();
        for (std::size_t i = 0; i < std::min(made.sources.size(), stored.size()); ++i)
            if (const auto *source = made.sources[i]; source->origin > 0 || source->setOffWith > 0)
                updateRow("PLATNOSC", std::get<0>(stored[i]),
                          {{"@ImportI", source->origin}, {"@ImportIKomp", source->setOffWith}});
    }

    void note(const Prepared &prepared, Currency gross)
    {
        const ImportDocument &document = prepared.found.document;
        const EntryToBook &entry = prepared.entry;
        m_entries << prepared.outcome.entry;
        m_results.internalInvoices += entry.internalInvoice;
        // Only gathered here: the other side of a compensation may be in a document that comes
        // later, so finish() links them.
        for (const ImportDocument::Payment &payment : document.payments)
            if (payment.setOffWith > 0)
                m_setOff << payment.origin;
        // An internal document may come to zero without being worth a note.
        const bool empty = gross.isZero() && document.kind != EntryKind::InternalDocument;
        // A sale with a fiscal receipt is noted when at least one of its positions goes to a
        // column other than that of the sales register.
        const bool isRevenueOfReceipt = document.fiscalReceipt && isSale(entry.kind)
            && std::ranges::any_of(entry.positions,
                                   [](const PositionToBook &p) { return p.column != salesRegisterColumn; });
        const bool isOtherVat = std::ranges::any_of(entry.positions, hasOtherVat);
        // Saves the query for the contractor's name when there is nothing to note. Otherwise one
        // document can come into several lists.
        if (document.type == ImportDocument::Type::Ordinary && !empty && !isRevenueOfReceipt && !isOtherVat)
            return;
        const ImportResults::Noted noted{document.date, document.number, nameOf(entry.contractor)};
        if (isOtherVat)
            m_results.otherVat.push_back(noted);
        if (isRevenueOfReceipt)
            m_results.toReceipts.push_back(noted);
        if (document.type == ImportDocument::Type::Advance)
            m_results.advances.push_back(noted);
        if (document.type == ImportDocument::Type::Final)
            m_results.finals.push_back(noted);
        if (empty)
            m_results.empty.push_back(noted);
    }

    const ImportChoices &m_choices;
    const ImportingFirm &m_firm;
    ImportResults &m_results;
    ImportContractors m_contractors;
    BookedDocuments &m_booked;
    /// What the file has from before nobody expects there.
    const QDate m_booksBegin = StartOfMonthDate(
        database().value(R"(SELECT coalesce(min("Data wpisu"),'9999-12-31') FROM firm."KSIEGA")").toDate());
    PaymentForms m_forms = paymentForms();
    DictionaryKeys m_events{dataModule<TdtmKsiega>().tblZdarzenie, "Zdarzenie"};
    DictionaryKeys m_contracts{dataModule<TKDM>().tblKontrakt, "Kontrakt"};
    Documents m_prepared;
    std::vector<Prepared *> m_named; ///< of them, with their contractors
    Currency m_gross; ///< of the document that may be there already
    QList<int> m_entries;
    QList<int> m_setOff;
};

} // namespace

/// Asked before anything is written, once for each. What the books have already changes none.
void DocumentImport::askAboutDeclarations(const std::vector<TextDocument> &documents, const ImportingFirm &firm,
                                          const BookedDocuments &booked) const
{
    // Sets, so that many documents of one day lead to one question about it.
    std::set<QDate> entered, vat;
    for (const TextDocument &document : documents)
        if (!document.fault)
            try {
                auto entry = entryOf(document, choices, firm);
                if (entry)
                    noteCurrency(*entry, document.document);
                // Contractors haven't been looked up yet, so number, day and amount must do to
                // leave out what is already booked.
                if (entry && !booked.hasFromAnybody(*entry, grossWhenBooked(*entry))) {
                    entered.insert(entry->entered);
                    if (firm.books.vatPayer)
                        vat.insert(vatDayWhenBooked(*entry));
                }
            } catch (const ImportFault &) { // told when its turn comes
            }
    // An invalid day stands for a document without a day for VAT, and there is no declaration to
    // ask about.
    vat.erase(QDate());
    askAboutClosedDeclarations({entered.begin(), entered.end()}, {vat.begin(), vat.end()});
}

/// A later day of payment that names no form of it: whoever has that option on may still want to be paid.
static void askAboutPaidInCash(std::vector<TextDocument> &documents)
{
    // Pointers into `documents`, which must not change its size before the answer is applied.
    std::vector<ImportDocument *> later;
    for (TextDocument &found : documents)
        if (ImportDocument &document = found.document; !document.cash && document.payments.empty()
            && document.kind != EntryKind::InternalDocument && document.due > document.date)
            later.push_back(&document);
    if (later.empty()
        || confirmed(QString("Są tu dokumenty bez formy płatności, z terminem późniejszym niż dzień wystawienia (%1). "
                             "Opcja \"Zaznacz płatności jako zapłacone gotówką\" zapisałaby je jako zapłacone.\r\rCzy "
                             "są już zapłacone?")
                         .arg(later.size())))
        return;
    // After a no, an explicit false stands where the document said nothing about cash, so that the
    // option doesn't settle it.
    for (ImportDocument *document : later)
        document->cash = false;
}

void DocumentImport::run(const QString &file)
{
    results = {.file = file};
    // Stays empty until the import really begins, so keepRest() does nothing after a run that
    // ended before.
    m_content.clear();
    refuseWhileEntryIsTyped("Nie można zaimportować dokumentów");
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
    std::vector<TextDocument> documents = readImportText(content);
    // Counts those with a line "A", which may be fewer than the vector holds; the rest still go
    // through prepare() and get their outcome.
    results.documents = int(
        std::ranges::count_if(documents, [](const TextDocument &document) { return document.lines.contains("A"); }));
    if (results.documents == 0) {
        InfoMsg("Wybrany plik nie zawiera żadnych dokumentów.");
        throw AbortError();
    }
    if (agree && !agree(results.documents))
        throw AbortError();
    if (choices.paidInCash)
        askAboutPaidInCash(documents);
    // Run keeps references to `firm` and `booked`, so both are declared before it and outlive it.
    const ImportingFirm firm = ImportingFirm::current();
    BookedDocuments booked;
    askAboutDeclarations(documents, firm, booked);
    ReenableCondWarning(CondMessage::SameTaxNumber);

    m_content = content;
    results.outcomes.reserve(documents.size()); // they are filled in where they stand
    Run run(choices, firm, booked, results);
    bool broken = false;
    for (const TextDocument &document : documents) {
        const QString &number = document.document.number, &name = document.document.contractor.shortName;
        const int place = int(results.outcomes.size()) + 1;
        // The callback stops the import by returning false; the document it was asked about gets
        // no outcome.
        broken = onDocument && !onDocument(place, number + ' ' + name);
        if (broken)
            break;
        results.outcomes.push_back(
            {.firstLine = document.firstLine, .lastLine = document.lastLine, .number = number, .contractor = name});
        run.prepare(document, results.outcomes.back());
    }
    // Also after an interruption: what was prepared by then is booked and linked, and only then
    // does the error tell of the break.
    run.book();
    run.finish();
    if (broken)
        throw Error("Import przerwany przez użytkownika.");
}

void DocumentImport::keepRest() const
{
    if (m_content.isEmpty() || !pathExists(m_file) || readFile(m_file) != m_content)
        return; // it was written anew meanwhile: what came in already is passed over the next time
    // Only imported documents leave the file. Those refused, passed over or never reached stay in
    // it.
    std::vector<std::pair<int, int>> taken;
    for (const DocumentOutcome &outcome : results.outcomes)
        if (outcome.what == What::Imported)
            taken.emplace_back(outcome.firstLine, outcome.lastLine);
    if (taken.empty())
        return;
    const QFileInfo info(m_file);
    // "docs.txt" gets "docs.old" beside it. A file that is itself called "docs.old" gets
    // "docs.old.old", or the copy would overwrite it.
    QString old = info.path() + '/' + info.completeBaseName() + ".old";
    if (old == m_file)
        old += ".old";
    if (QFileInfo(old).isFile()) { // what an earlier import took from the file is only there
        int number = 2;
        // If "docs.old" and "docs.old2" exist, the present "docs.old" becomes "docs.old3", so
        // higher numbers are the later ones.
        while (pathExists(old + QString::number(number)))
            ++number;
        RenameFileReplacing(old, old + QString::number(number));
    }
    // The full copy is written first: if that throws, the file itself is still whole.
    replaceFile(old, m_content);
    replaceFile(m_file, withoutLines(m_content, taken));
}
