/*
 * Compares the books of the current firm with the journals of all stations. Attempts are gathered
 * by document and set against what the database holds, and faultOf() decides by mark and time
 * whether that state may be the last one. Then the books are checked against themselves, by
 * disagreements() and by the questions, whose rows are faults. The session has to be in the firm
 * in question, and the stations must have stopped, since the tables are read one after another.
 */
#include "verdict.h"

#include "core/session.h"
#include "support/agreement.h"
#include <map>

namespace {

using Attempt = StationsStory::Attempt;

// The mark is the one that the typist wrote into the document with his attempt; by it the two are
// matched.
struct StoredDocument {
    QString number, mark;
    QStringList positions;
};

std::map<int, StoredDocument> storedDocuments()
{
    std::map<int, StoredDocument> documents;
    for (const auto &[entry, number, mark] :
         rowsOf<int, QString, QString>(R"(SELECT "@I","Nr dowodu","Zdarzenie2" FROM firm."KSIEGA")"))
        documents[entry] = {number, mark, {}};
    for (const auto &[entry, net] : rowsOf<int, Currency>(R"(SELECT "@IKsiega","Netto" FROM firm."KSIEGPOZ")"))
        if (const auto document = documents.find(entry); document != documents.end()) // others are strays
            document->second.positions << net.toString();
    // Sorted as text like the typist's lists, otherwise another order of rows would count as a
    // fault.
    for (auto &[entry, document] : documents)
        document.positions.sort();
    return documents;
}

/// Each document is as the last one left it who was told that it is stored, or somebody after him who never heard.
QString faultOf(const StoredDocument *stored, const std::vector<Attempt> &attempts)
{
    // 0 stands for none, so real times have to be above it.
    double latest = 0; // begin of the last change that was told to be stored
    for (const Attempt &attempt : attempts)
        if (attempt.outcome == Attempt::Stored)
            latest = std::max(latest, attempt.begun);
    // Whether it may have come last. Stored from 10 to 12 and from 11 to 15 give latest = 11: both
    // pass, since they overlapped and either may have won. One that ended at 9 doesn't. An unknown
    // one has no end to go by, so it must have begun after latest.
    const auto isLast = [&](const Attempt &attempt) {
        return attempt.outcome == Attempt::Unknown ? attempt.begun > latest : attempt.ended >= latest;
    };
    // A document may be missing if nobody was told that it is stored, or if a deletion that wasn't
    // refused may have been the last change.
    if (!stored)
        return latest == 0
                || std::ranges::any_of(attempts,
                                       [&](const Attempt &attempt) {
                                           return attempt.document.isDeleted && isLast(attempt)
                                               && attempt.outcome != Attempt::Refused;
                                       })
            ? QString()
            : "is missing";
    // Also catches a document that no journal mentions, as its list of attempts is empty.
    const auto made = std::ranges::find(attempts, stored->mark, &Attempt::mark);
    if (made == attempts.end())
        return "is by nobody";
    // Before the question of time: a refused attempt must not be in the books, however late it
    // came.
    if (made->outcome == Attempt::Refused)
        return "is there, though its user was told that it isn't stored";
    // Somebody was told later that his change is stored, yet the books show an earlier one.
    if (!isLast(*made))
        return "is as it was before";
    if (made->document.positions != stored->positions)
        return "has the positions " + stored->positions.join(' ') + " in place of "
            + made->document.positions.join(' ');
    return {};
}

/// Each of these answers what is wrong, a row for each fault.
const std::pair<const char *, const char *> questions[]{
    {"two documents of one number",
     R"(SELECT "Nr dowodu",count(*) FROM firm."KSIEGA" GROUP BY "Nr dowodu" HAVING count(*)>1)"},
    {"two internal invoices of one number",
     R"(SELECT "@IFWew","@NrFWew" FROM firm."KSIEGA" WHERE "FWew"=1 GROUP BY "@IFWew","@NrFWew" HAVING count(*)>1)"},
    {"two receipts of one number",
     R"(SELECT "@IKB","@Nr" FROM firm."KP" GROUP BY "@IKB","@Nr","Rodzaj" HAVING count(*)>1)"},
    {"a document without positions",
     R"(SELECT "@I","Nr dowodu" FROM firm."KSIEGA" WHERE "@I" NOT IN (SELECT "@IKsiega" FROM firm."KSIEGPOZ"))"},
    {"VAT of no document",
     R"(SELECT "@I","@IKsiega" FROM firm."KSIEGVAT" WHERE "@IKsiega" NOT IN (SELECT "@I" FROM firm."KSIEGA"))"},
    {"a payment of no document",
     R"(SELECT "@I","@IDoc" FROM firm."PLATNOSC" WHERE "@IDoc" NOT IN (SELECT "@I" FROM firm."KSIEGA"))"},
    {"other VAT than its positions", // sales and purchases: others have it on both sides
     R"(SELECT k."@I",k."Nr dowodu" FROM firm."KSIEGA" k WHERE k."Rodzaj" IN (1,5)
        AND (SELECT coalesce(sum("Vat"),0) FROM firm."KSIEGPOZ" WHERE "@IKsiega"=k."@I")
         <> (SELECT coalesce(sum("Vat"),0) FROM firm."KSIEGVAT" WHERE "@IKsiega"=k."@I"))"},
    {"asks for another amount than its positions make", // what was paid too much is asked back
     R"(SELECT k."@I",k."Nr dowodu" FROM firm."KSIEGA" k WHERE k."Rodzaj" IN (1,5)
        AND (SELECT coalesce(sum("Brutto"),0) FROM firm."KSIEGPOZ" WHERE "@IKsiega"=k."@I")
         <> (SELECT abs(coalesce(sum(CASE WHEN "Rodzaj"=1 THEN -"ToPay" ELSE "ToPay" END),0))
             FROM firm."PLATNOSC" WHERE "@IDoc"=k."@I"))"},
    {"half-typed work that nobody comes back for", "SELECT master,id FROM firm.lidvar_halftyped"},
};

} // namespace

QStringList faultsOfBooks(const std::vector<StationsStory> &stories)
{
    // The journals cover several firms, while the tables hold the current one, and entry numbers
    // may repeat between firms.
    const int firm = session().firm().number;
    std::map<int, std::vector<Attempt>> attempts; // by document
    QStringList faults;
    for (const StationsStory &story : stories) {
        for (const Attempt &attempt : story.attempts)
            if (attempt.document.firm == firm)
                attempts[attempt.document.entry].push_back(attempt);
        // A receipt is noted only after it was booked, so there is no doubtful case as with
        // documents.
        for (const auto &[itsFirm, item] : story.cashItems)
            if (itsFirm == firm && !hasRows(R"(firm."KP" WHERE "@I"=?1)", {item}))
                faults << "receipt " + QString::number(item) + " is missing";
    }
    const std::map<int, StoredDocument> stored = storedDocuments();
    // Gives documents without any attempt an empty list, so that the loop below reaches them too;
    // those that have attempts keep them.
    for (const auto &[entry, document] : stored)
        attempts.try_emplace(entry);
    for (const auto &[entry, all] : attempts) {
        const auto document = stored.find(entry);
        // Null for a document that is in the journals but not in the books; faultOf() decides
        // whether that is allowed.
        if (const QString fault = faultOf(document == stored.end() ? nullptr : &document->second, all);
            !fault.isEmpty())
            faults << "document " + QString::number(entry) + ' ' + fault;
    }
    faults += disagreements();
    // Each query gives two columns to name the fault by; a new one has to do the same.
    for (const auto &[fault, sql] : questions)
        for (const QVariantList &row : database().select(sql))
            faults << QString(fault) + ": " + row.value(0).toString() + ' ' + row.value(1).toString();
    return faults;
}
