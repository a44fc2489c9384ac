/*
 * Stores composed letters with their numbers and lines, and marks their dates on the ledger
 * entries and payments they concern. Issuing runs in one transaction and takes each letter in
 * turn: first its header, then the lines, then the marks, because the later steps need the
 * header's key. Handlers set in the constructor keep the marks true afterwards: deleting a letter
 * brings back the marks of the one before it, and typing the payment of an interest note carries
 * its date to the entries. The letters shown beside a payment are worked out from the same marks.
 */
#include "settlements/dtmpisma.h"

#include "base/formats.h"
#include "core/closedperiod.h"
#include "core/detailrows.h"
#include "core/program.h"
#include "core/progress.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include "data/documentkinds.h"
#include "entries/storedrows.h"
#include "ledger/dtmksiega.h"
#include "payments/typeddocuments.h"
#include "settlements/notepayments.h"
#include "templates/datagroups.h"
#include "templates/documents.h"
#include <QScopeGuard>

using enum LetterKind;

/// The firm's main account in that currency.
static QString firmAccount(int currency)
{
    // Currency 0 is read as złoty. An account marked as the default comes first, and among equals
    // the one with the lowest key.
    return database()
        .value(R"(SELECT "Konto" FROM bin."BANKACC" WHERE "@IFirma"=?1 AND "@IWaluta"=?2
                  ORDER BY coalesce("Domyślny",0) DESC,"@I")",
               {session().firm().number, currency == 0 ? DM().zlotyId() : currency})
        .toString();
}

bool mayWriteLetters()
{
    return hasRight("GO_WINDYK") || hasRight("KO_WINDYK") || hasRight("KS_WINDYK");
}

QString noticeOfSetOff(int payment)
{
    // The letter has to bear the date of the payment and list either it or the payment it was set
    // off against, so both sides of a set-off lead to the same letter. The first row is the latest
    // one, and the loop returns with it.
    for (
        const auto &[number, day] : rowsOf<QString, QDate>(
            R"(SELECT "o"."Numer","o"."Data" FROM firm."PISMA" AS "o" JOIN firm."PISMAPOZ" AS "r" ON "r"."@IPismo"="o"."@I"
                JOIN firm."PLATNOSC" AS "p" ON "p"."@I"=?1
                WHERE "o"."Rodzaj"=?2 AND "o"."Data"="p"."Data" AND "r"."@IPlatnosc" IN ("p"."@I","p"."@IKomp")
                ORDER BY "o"."Data" DESC,"o"."@I" DESC)",
            {payment, int(Compensation)}))
        return "nr " + number + " z " + formatDate(day);
    return {};
}

TdtmPisma::TdtmPisma() : DataModule("dtmPisma")
{
    // The tables are added in the order of letterKinds(), and number() finds them by the value of
    // the kind, so that order has to follow the values of LetterKind.
    for (const LetterKindFacts &facts : letterKinds()) {
        auto &definitions = m_definitions.emplace_back(
            std::make_unique<QzTable>(*this, "tblDefPism" + QString::number(int(facts.kind)), "DOCTYPE"));
        bindDefinitions(*definitions, {facts.definition, facts.name, {{"", "", facts.pattern, facts.printout}}});
    }
    tblPisma.ownDetails(tblPismaPoz, "@IPismo");
    tblPisma["@Nr"].onChange +=
        [this](Field &nr) { tblPisma["Numer"] = documentNumber(tblPisma["@Uklad"].asString(), nr.asInteger()); };
    // A date that was typed already is kept: the working date just fills an empty one.
    tblPisma["Zaplacono"].onChange += [this](const Field &paid) {
        if (!paid.isNull() && tblPisma["Data zaplaty"].isNull())
            tblPisma["Data zaplaty"] = WorkingDate();
    };
    tblPisma.on.beforePost += [this] {
        if (!tblPisma["Zaplacono"].isNull() && LetterKind(tblPisma["Rodzaj"].asInteger()) != InterestNote)
            throw Error("Zapłatę odsetek wpisuje się przy nocie odsetkowej.");
        // Chosen before the row is written, and used up by notePaid() after the write. A choice
        // that throws thus leaves the letter unstored.
        m_notePayment = chooseNotePayment(tblPisma);
    };
    tblPisma.inside.afterWrite += [this] { notePaid(); };
    tblPisma.on.beforeDelete += [] { // given up, an entry would have its mark back
        dataModule<TdtmKsiega>().tblKsiega.finishEdit();
    };
    // Runs before the line is gone, as its document and payment are read from the current row.
    tblPismaPoz.inside.beforeDelete += [this] { forgetLine(); };
    tblPismaPoz.on.beforeInsert += tblPismaPoz.on.beforeEdit += [] { throw AbortError(); }; // they stand on paper

    dataModule<TdtmPlatnosc>().tblPlatnosc.on.calcFields += [this] { showMarks(); };
    // The right is asked for at each call of the function, not once when the module is made.
    for (const char *group : {"WDK", "PLAT"})
        giveLayoutRows(group, [this]() -> QzTable * { return mayWriteLetters() ? &tblPismaPoz : nullptr; });
}

// --- Issuing

/// The letters are kept, and what a note marks in a document's payments would go when its edit is given up.
static void refuseTypedElsewhere(const std::vector<Letter> &letters, LetterKind kind)
{
    QList<int> contractors, payments;
    for (const Letter &letter : letters) {
        contractors << letter.contractor;
        for (const LetterLine &line : letter.lines)
            payments << line.payment;
    }
    // Interest notes are the kind that also writes to the payments themselves; the others leave
    // their marks in the ledger entries.
    if (kind == InterestNote)
        refuseDocumentsTypedElsewhere(payments);
    refuseContractorsTypedElsewhere(contractors);
}

QList<int> TdtmPisma::issue(const std::vector<Letter> &letters, const LetterTerms &terms)
{
    refuseReader();
    tblPisma.EnsureOpen();
    for (const auto &definitions : m_definitions)
        definitions->EnsureOpen();
    QList<int> keys;
    Progress progress(20, int(letters.size()), factsOf(terms.kind).name, "Wystawianie");
    {
        // The detail table needn't follow the header while a series of letters is being appended.
        const LinkSuspended quiet(tblPisma);
        Transaction together(database(), database().firmFolder());
        // Checked before the first letter is stored, for the whole series at once.
        refuseTypedElsewhere(letters, terms.kind);
        for (const Letter &letter : letters) {
            progress.step();
            keys << store(letter, terms);
        }
        together.commit();
    }
    // When issueAndPrint() calls this, its outer transaction is still open and may yet be given
    // up, so the warning and the refreshed tables wait for the real end.
    Transaction::afterCommit(database(), [this] {
        m_numbers.ShowWarning();
        for (QzTable *shown : {&dataModule<TdtmKsiega>().tblKsiega, &dataModule<TdtmPlatnosc>().tblPlatnosc, &tblPisma})
            shown->showWritten();
    });
    return keys;
}

Printout TdtmPisma::issueAndPrint(const std::vector<Letter> &letters, const LetterTerms &terms)
{
    findDocument(factsOf(terms.kind).printout)->WriteStandardLayout(); // no file is written in the transaction
    // Declared before the transaction, so it runs after that has ended: when printing throws, the
    // letters are rolled back first, and the table is then read without them.
    const auto asStored = qScopeGuard([this] { tblPisma.refresh(); });
    Transaction together(database(), database().firmFolder());
    // Printing comes before the commit, so an error in it leaves no letter stored and no number
    // used.
    Printout printout = print(issue(letters, terms));
    together.commit();
    return printout;
}

int TdtmPisma::store(const Letter &letter, const LetterTerms &terms)
{
    const LetterKindFacts &facts = factsOf(terms.kind);
    // Zero is stored as an empty value. notePaid() relies on it: a note without interest never
    // counts as paid.
    const auto amount = [](Currency value) { return value.isZero() ? QVariant() : QVariant::fromValue(value); };
    tblPisma.append();
    tblPisma["Rodzaj"] = int(terms.kind);
    tblPisma["@IKontrah"] = letter.contractor;
    tblPisma["Data"] = terms.day;
    // The kind decides whether there is a term at all, the terms how long it is: 14 days from
    // 31-01-2014 give 14-02-2014.
    if (facts.daysToPay > 0)
        tblPisma["Termin"] = terms.day.addDays(terms.daysToPay);
    tblPisma["@IWaluta"] = letter.currency;
    for (const auto &[column, value] :
         {std::pair{"Kwota", letter.amount}, {"Odsetki", letter.interest}, {"Pozostaje", letter.remains}})
        tblPisma[column].setValue(amount(value));
    if (terms.kind == Uncollectable)
        tblPisma["Koszty"] = terms.costs;
    // The name and tax number are copied into the letter, so that it can be printed as it was
    // after the contractor's data change. The short name stands in for missing data.
    for (const auto &addressee : database().select(R"(SELECT coalesce("Dane","Skrot"),"Nip" FROM )"
                                                       + sqlNameOf("KONTRAH") + R"( WHERE "@I"=?1)",
                                                   {letter.contractor})) {
        tblPisma["Dane"].setValue(addressee[0]);
        tblPisma["Nip"].setValue(addressee[1]);
    }
    tblPisma["Konto"] = firmAccount(letter.currency);
    // Needs the kind and the date, which are set above, and has to come before the row is posted.
    number();
    tblPisma.post();
    const int key = tblPisma.lastPosted();
    // Written straight to the table, since the handlers of tblPismaPoz refuse a new line. The key
    // exists just after the post above.
    for (const LetterLine &line : letter.lines)
        insertRow("PISMAPOZ",
                  {{"@IPismo", key},
                   {"@IDok", line.document},
                   {"@IPlatnosc", line.payment},
                   {"Strona", line.side},
                   {"Numer", line.number},
                   {"Data", line.issued},
                   {"Termin", line.due},
                   {"Kwota", QVariant::fromValue(line.amount)},
                   {"Data zaplaty", line.paidOn},
                   {"Dni", line.daysLate == 0 ? QVariant() : line.daysLate},
                   {"Stawka", line.rates},
                   {"Odsetki", amount(line.interest)},
                   {"Numer2", line.otherNumber},
                   {"Data2", line.otherIssued}});
    markDocuments(letter, terms, key);
    return key;
}

void TdtmPisma::number()
{
    const int kind = tblPisma["Rodzaj"].asInteger();
    const LetterKindFacts &facts = factsOf(LetterKind(kind));
    // Kinds are numbered apart from each other, within the year of the letter's date rather than
    // of today. Without a definition the key is 0 and the pattern of the kind alone is used.
    const QzTable &definitions = *m_definitions[size_t(kind)];
    const int definition = firstDefinition(facts.definition);
    tblPisma["@IDef"] = definition;
    m_numbers.Rule = {.pattern = facts.pattern, .year = tblPisma["Data"].asDate().year(), .month = 1};
    m_numbers.NumberCashDocument(tblPisma, R"("Rodzaj"=?1)", {kind}, {.date = "Data", .definition = "@IDef"},
                                 definition == 0 ? nullptr : &definitions, {});
}

void TdtmPisma::markDocuments(const Letter &letter, const LetterTerms &terms, int key) const
{
    const LetterKindFacts &facts = factsOf(terms.kind);
    for (const LetterLine &line : letter.lines) {
        // The test for an empty date and the marking are one statement, so two users can't both
        // put a payment into a note. No changed row means that another note came first, and the
        // error gives up the whole series.
        if (terms.kind == InterestNote
            && database().exec(R"(UPDATE firm."PLATNOSC" SET "Data wyst.noty ods."=?2,"@INotaOds"=?3
                                  WHERE "@I"=?1 AND "Data wyst.noty ods." IS NULL)",
                               {line.payment, terms.day, key})
                == 0)
            throw Error("Do dokumentu nr " + line.number + " inny użytkownik wystawił właśnie notę odsetkową.");
        // Some kinds have no column in the ledger, and a payment without a document has no entry
        // to mark.
        if (!*facts.entryColumn || line.document == 0)
            continue;
        updateRow("KSIEGA", line.document, {{facts.entryColumn, terms.day}});
        if (terms.kind == InterestNote)
            updateRow("KSIEGA", line.document, {{"Data zapł.noty ods.", QVariant()}}); // of a note before this one
    }
}

// --- What becomes of them

/// An entry whose latest note is paid in full shows when.
void TdtmPisma::notePaid()
{
    if (LetterKind(tblPisma["Rodzaj"].asInteger()) != InterestNote)
        return;
    // The choice is reset as it is used, so that a later change of another note doesn't store the
    // same payment again.
    storeNotePayment(tblPisma, std::exchange(m_notePayment, 0));
    // For interest of 12,50 a payment of 12,00 leaves the date empty, and 12,50 or more fills it.
    // Lowering the amount later empties it again.
    const bool paid =
        !tblPisma["Odsetki"].isNull() && tblPisma["Zaplacono"].asCurrency() >= tblPisma["Odsetki"].asCurrency();
    // The entry has to show the date of this very note: paying a note of January doesn't mark an
    // entry whose latest note is of March. A note just being issued has no lines yet, so nothing
    // is changed for it.
    database().exec(
        R"(UPDATE firm."KSIEGA" SET "Data zapł.noty ods."=?2
                       WHERE "Data wyst.noty ods."=?3
                         AND "@I" IN (SELECT "@IDok" FROM firm."PISMAPOZ" WHERE "@IPismo"=?1))",
        {tblPisma["@I"].value(), paid ? tblPisma["Data zaplaty"].value() : QVariant(), tblPisma["Data"].value()});
}

/// A letter goes with its lines: their documents show the one of that kind before it, or none.
void TdtmPisma::forgetLine() const
{
    const QVariant letter = tblPismaPoz["@IPismo"].value();
    const int document = tblPismaPoz["@IDok"].asInteger(), kind = tblPisma["Rodzaj"].asInteger();
    const LetterKindFacts &facts = factsOf(LetterKind(kind));
    if (facts.kind == InterestNote)
        refuseDocumentsTypedElsewhere({tblPismaPoz["@IPlatnosc"].asInteger()});
    // Naming the letter as well keeps the mark of another note on the same payment. Rows without a
    // document that belong to this note are released along with it.
    database().exec(R"(UPDATE firm."PLATNOSC" SET "Data wyst.noty ods."=NULL,"@INotaOds"=NULL
                       WHERE ("@I"=?1 OR coalesce("@IDoc",0)=0) AND "@INotaOds"=?2)",
                    {tblPismaPoz["@IPlatnosc"].value(), letter});
    if (!*facts.entryColumn || document == 0)
        return;
    // With notes of 10-01 and 10-03 for one document, deleting the later brings back 10-01, with
    // its payment date if it was paid in full. Without an earlier letter of the kind both values
    // are empty.
    const auto before = database().select(
        R"(SELECT "o"."Data",CASE WHEN "o"."Zaplacono">="o"."Odsetki" THEN "o"."Data zaplaty" END
           FROM firm."PISMA" AS "o" JOIN firm."PISMAPOZ" AS "r" ON "r"."@IPismo"="o"."@I"
           WHERE "r"."@IDok"=?1 AND "o"."Rodzaj"=?2 AND "o"."@I"<>?3 ORDER BY "o"."Data" DESC,"o"."@I" DESC LIMIT 1)",
        {document, kind, letter});
    const auto shown = [&](int column) { return before.isEmpty() ? QVariant() : before[0][column]; };
    updateRow("KSIEGA", document, {{facts.entryColumn, shown(0)}});
    if (facts.kind == InterestNote)
        updateRow("KSIEGA", document, {{"Data zapł.noty ods.", shown(1)}});
}

void TdtmPisma::showMarks() const
{
    QzTable &row = dataModule<TdtmPlatnosc>().tblPlatnosc;
    const QzTable &entry = dataModule<TdtmKsiega>().tblKsiega;
    // The marks are read from the current ledger entry, so a payment of any other entry would get
    // those of a strange document.
    if (!entry.active() || entry.isEmpty() || entry["@I"].asInteger() != row["@IDoc"].asInteger())
        return;
    // These dates stand on the entry, which may have several instalments. The due and payment
    // dates of the row go along, to tell whether the letter was about this one.
    if (row["Rodzaj"].asInteger() == 0)
        for (const auto &[mark, column] :
             {std::pair{"P", "Data wyst.przypomn."}, {"W", "Data wyst.wezwania"}, {"N", "Data prot.nieściąg.koszty"}})
            if (isAbout(entry[column].asDate(), row["Termin"].asDate(), row["Data"].asDate()))
                row[mark] = mark;
    if (row["Data wyst.noty ods."].isNull())
        return;
    // A note is recorded on the payment itself, so its amounts come from the letter whose key is
    // there. If that letter isn't found, both count as 0.
    const auto note = database().select(R"(SELECT "Odsetki","Zaplacono" FROM firm."PISMA" WHERE "@I"=?1)",
                                        {row["@INotaOds"].value()});
    const auto amount = [&](int column) {
        return note.isEmpty() ? 0 : Currency::fromDouble(note[0][column].toDouble());
    };
    row["O"] = interestNoteMark(amount(0), amount(1));
}
