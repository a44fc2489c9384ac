/*
 * Decides which document each detail row belongs to when several had one number, by matching sums
 * of the details with amounts stored in the documents. detailTables() says what is compared,
 * readFamily() loads the documents and details of one number, and Sharing searches for a division
 * in which each document's sums fit. share() writes the result or, failing one, moves the details
 * to a number that no document has. restoreOldKeys() uses the same search to find the entry for
 * positions whose number is in no entry.
 */
#include "import/olddetails.h"

#include "core/typedrows.h"
#include "engine/catalogue.h"
#include "engine/database.h"
#include <QFileInfo>
#include <bit>
#include <cmath>

namespace {

// `link` is the column of `table` that holds the master's "@I". The amounts are finished SQL
// expressions, quotes included, while the names in `same` are bare and get quoted in readFamily().
struct Details {
    const char *master, *table, *link;
    QStringList ofMaster; ///< amounts that the sum of a column below can be
    QStringList amounts;
    QList<std::pair<const char *, const char *>> same; ///< columns of both that are equal, where they are filled
};

// restoreOldKeys() takes the first element and names KSIEGA and KSIEGPOZ itself, so that pair has
// to stay in front.
const QList<Details> &detailTables()
{
    const QStringList ofEntry{R"("PozSumaNetto")",
                              R"("VatSumaNetto")",
                              R"("VatToPay")",
                              R"("Kwota brutto")",
                              R"(coalesce("@PB",0)-coalesce("@RB",0))",
                              R"("Przychod")",
                              R"("Rozchod")",
                              R"(coalesce("Sprzedaz Netto",0)+coalesce("Zakup Netto",0))",
                              R"(coalesce("Sprzedaz Brutto",0)+coalesce("Zakup Brutto",0))"};
    static const QList<Details> all{
        {"KSIEGA", "KSIEGPOZ", "@IKsiega", ofEntry, {R"("Netto")", R"("Brutto")"}, {{"Data wpisu", "Data wpisu"}}},
        {"KSIEGA",
         "KSIEGVAT",
         "@IKsiega",
         ofEntry,
         {R"("Netto")", R"("Vat")", R"(coalesce("Netto",0)+coalesce("Vat",0))"},
         {}},
        {"KSIEGA",
         "PLATNOSC",
         "@IDoc",
         ofEntry,
         {R"("ToPay")"},
         {{"Nr_faktury", "Nr dowodu"}, {"DataW", "Data wystawienia"}, {"@IKontrah", "@IKontrah"}}},
        {"DOWWEW", "DWPOZ", "@IDW", {R"("Kwota")"}, {R"("Kwota")"}, {}},
        {"KASA", "KP", "@IKB", {R"("Obrot_WN")", R"("Obrot_MA")"}, {R"("Obrot_WN")", R"("Obrot_MA")"}, {}},
    };
    return all;
}

// Whole grosze can be compared exactly: 19.99 becomes 1999, though 19.99 * 100 falls just short of
// it as a double. NULL counts as 0.
OldAmounts amountsOf(const QVariantList &row, qsizetype from, qsizetype count)
{
    OldAmounts amounts;
    for (const QVariant &value : row.sliced(from, count))
        amounts << std::llround(value.toDouble() * 100);
    return amounts;
}

/// Looks for a way to share details among documents, within a number of steps.
class Sharing {
public:
    Sharing(const QList<OldAmounts> &documents, const QList<OldDetail> &details, bool someHaveNone)
        : m_documents(documents), m_details(details), m_someHaveNone(someHaveNone), m_owners(details.size(), -1)
    {
    }

    std::optional<QList<int>> find()
    {
        constexpr int mostToMix = 16;
        // Runs of neighbours are tried first, from the last document backwards. Free mixing comes
        // second and only for up to 16 details, as the ways multiply: 16 details and 3 documents
        // have 43,046,721. Both share one count of steps, so a long first search leaves less for
        // the second.
        const bool found =
            inRows(int(m_documents.size()) - 1, m_details.size()) || (m_details.size() <= mostToMix && mixed(0));
        return found ? std::optional(m_owners) : std::nullopt;
    }

private:
    bool canBe(qsizetype detail, int owner) const { return m_details[detail].owners.contains(owner); }

    // Sums the details that the document has at the moment, kind by kind. One kind that fits one
    // told amount is enough: {10000, 12300} and {5000, 6150} make {15000, 18450}, and a document
    // that tells just 18450 accepts them. A document without details passes if it tells only zeros
    // or if m_someHaveNone allows it.
    bool addsUp(int document) const
    {
        OldAmounts sums;
        for (qsizetype i = 0; i < m_details.size(); ++i)
            if (m_owners[i] == document)
                for (qsizetype kind = 0; kind < m_details[i].amounts.size(); ++kind)
                    kind < sums.size() ? void(sums[kind] += m_details[i].amounts[kind])
                                       : void(sums << m_details[i].amounts[kind]);
        // A sum of 0 proves nothing, as it would fit every empty amount. Signs are left out, so
        // -15000 fits 15000.
        const auto isTold = [&](qint64 sum) {
            return sum != 0 && std::ranges::any_of(m_documents[document], [&](qint64 told) {
                       return std::abs(told) == std::abs(sum);
                   });
        };
        const bool isEmpty = std::ranges::all_of(m_documents[document], [](qint64 told) { return told == 0; });
        return sums.isEmpty() ? isEmpty || m_someHaveNone : std::ranges::any_of(sums, isTold);
    }

    /// Each document's are together, in the documents' order. The last ones may have none.
    bool inRows(int document, qsizetype end)
    {
        if (document < 0)
            return end == 0;
        // Starts with no details for this document and adds one from behind at each turn; what
        // lies before `begin` goes to the earlier documents. With details of 10, 20 and 30 and two
        // documents that tell 30 each, the last one takes the 30, and the first then takes the 20
        // and the 10. A run can't skip a detail, so one that the document can't have ends it.
        for (qsizetype begin = end; ++m_steps < mostSteps; --begin) {
            if (addsUp(document) && inRows(document - 1, begin))
                return true;
            if (begin == 0 || !canBe(begin - 1, document))
                break;
            m_owners[begin - 1] = document;
        }
        // addsUp() goes by m_owners, so a failed try must leave no marks before `end`. Those from
        // `end` on belong to later documents and stay.
        std::fill(m_owners.begin(), m_owners.begin() + end, -1);
        return false;
    }

    // Gives this detail each possible owner in turn and goes on with the next one. Sums are
    // checked only when all details have an owner, since later ones can still change them.
    bool mixed(qsizetype detail)
    {
        if (detail == m_details.size()) {
            for (int document = 0; document < m_documents.size(); ++document)
                if (!addsUp(document))
                    return false;
            return true;
        }
        for (const int owner : m_details[detail].owners) {
            m_owners[detail] = owner;
            if (++m_steps < mostSteps && mixed(detail + 1))
                return true;
        }
        m_owners[detail] = -1;
        return false;
    }

    // Bounds the time of one search. Running out gives the same answer as finding no way.
    static constexpr int mostSteps = 50'000;
    const QList<OldAmounts> &m_documents;
    const QList<OldDetail> &m_details;
    bool m_someHaveNone;
    QList<int> m_owners;
    int m_steps = 0;
};

/// Those that a detail's own words name, or all.
QList<int> ownersOf(const QVariantList &detail, const QList<QVariantList> &documents, qsizetype detailFrom,
                    qsizetype documentFrom, qsizetype count)
{
    QList<int> owners;
    for (int i = 0; i < documents.size(); ++i)
        owners << i;
    // Each fact narrows the owners that the earlier ones left. If a payment's number fits
    // documents 0 and 2 and its date only 2, the result is {2}; a contractor that fits only 0 then
    // changes nothing. A fact that is NULL or fits none of them is passed over, so it can't empty
    // the list.
    for (qsizetype fact = 0; fact < count; ++fact) {
        QList<int> same;
        for (const int owner : owners)
            if (const QVariant &told = detail[detailFrom + fact];
                !told.isNull() && told == documents[owner][documentFrom + fact])
                same << owner;
        if (!same.isEmpty())
            owners = same;
    }
    return owners;
}

/// Some documents and what is said to be theirs.
struct Family {
    // `documents` and `told` run in parallel, and so do `keys` and `details`. The owners in
    // `details` are indexes into `documents`, not keys.
    QList<int> documents;
    QList<OldAmounts> told;
    QList<int> keys; ///< of the details
    QList<OldDetail> details;
};

Family readFamily(Database &draft, const QString &folder, const Details &kind, int number, const QList<int> &documents)
{
    const QString schema = draft.schema(folder) + '.';
    // Both queries select the key, then the amounts, then the facts, and the offsets below rely on
    // it. For PLATNOSC the facts begin at column 2 of a payment and at column 10 of an entry,
    // after its key and nine amounts.
    QStringList ofDetail{"\"@I\""}, ofMaster{"\"@I\""};
    ofDetail << kind.amounts;
    ofMaster << kind.ofMaster;
    for (const auto &[detailColumn, masterColumn] : kind.same) {
        ofDetail << quotedName(detailColumn);
        ofMaster << quotedName(masterColumn);
    }
    Family family;
    QList<QVariantList> masters;
    // One query each keeps the order of `documents`, in which Sharing looks for runs. A number
    // without a row drops out, hence the keys are taken from the rows.
    for (const int document : documents)
        masters += draft.select(
            QString(R"(SELECT %1 FROM %2 WHERE "@I"=?1)").arg(ofMaster.join(','), schema + quotedName(kind.master)),
            {document});
    for (const QVariantList &master : masters) {
        family.documents << master[0].toInt();
        family.told << amountsOf(master, 1, kind.ofMaster.size());
    }
    for (const QVariantList &row :
         draft.select(QString(R"(SELECT %1 FROM %2 WHERE %3=?1 ORDER BY "@I")")
                          .arg(ofDetail.join(','), schema + quotedName(kind.table), quotedName(kind.link)),
                      {number})) {
        family.keys << row[0].toInt();
        family.details.append(
            {amountsOf(row, 1, kind.amounts.size()),
             ownersOf(row, masters, 1 + kind.amounts.size(), 1 + kind.ofMaster.size(), kind.same.size())});
    }
    return family;
}

/// Details of one number in one table.
void share(Database &draft, const QString &folder, const Details &kind, int number, const QList<int> &documents,
           FaultList &faults)
{
    const Family family = readFamily(draft, folder, kind, number, documents);
    if (family.details.isEmpty())
        return;
    const QString place = QFileInfo(folder).fileName() + '/' + kind.table;
    const auto owners = shareOldDetails(family.told, family.details);
    // Without a division all details of the number go to this key, even those that could be told
    // by themselves.
    const int nobody = owners ? 0 : draft.nextKey(folder, kind.master);
    const QString update = QString(R"(UPDATE %1.%2 SET %3=?2 WHERE "@I"=?1)")
                               .arg(draft.schema(folder), quotedName(kind.table), quotedName(kind.link));
    for (qsizetype i = 0; i < family.keys.size(); ++i) {
        const int owner = owners ? family.documents[(*owners)[i]] : nobody;
        if (owner == number)
            continue;
        draft.exec(update, {family.keys[i], owner});
        faults.add(place,
                   owners
                       ? QString("pozycja %1 należy do dokumentu %2, a nie %3: tak zgadzają się ich dane")
                             .arg(family.keys[i])
                             .arg(owner)
                             .arg(number)
                       : QString("nie wiadomo, do którego z dokumentów o numerze %1 należy pozycja %2. Nie należy do "
                                 "żadnego (numer %3)")
                             .arg(number)
                             .arg(family.keys[i])
                             .arg(owner));
    }
}

} // namespace

std::optional<QList<int>> shareOldDetails(const QList<OldAmounts> &documents, const QList<OldDetail> &details)
{
    // If the facts leave one owner for each detail, that settles it and the amounts aren't looked
    // at. An empty list of details gives an empty result here, too.
    if (std::ranges::all_of(details, [](const OldDetail &one) { return one.owners.size() == 1; }))
        return mapped(details, [](const OldDetail &one) { return one.owners.first(); });
    // The first search demands details for each document that tells an amount. Only if it fails
    // may some go without, with a fresh count of steps.
    const auto all = Sharing(documents, details, false).find();
    return all ? all : Sharing(documents, details, true).find();
}

void shareOldDetails(Database &draft, const QString &folder, const QString &table, const QMap<int, int> &renumbered,
                     FaultList &faults)
{
    QMap<int, QList<int>> doubled; ///< by the number that they had
    // Turns the map round: if 12 and 15 both had 5, it holds 5 with {12, 15}, and the documents
    // below are 5, 12 and 15.
    for (const auto &[fresh, old] : renumbered.asKeyValueRange())
        if (old > 0)
            doubled[old] << fresh;
    Transaction together(draft, folder);
    const UsesCountedByHand later(draft);
    for (const auto &[number, others] : doubled.asKeyValueRange()) {
        const QList<int> documents = QList<int>{number} + others;
        for (const Details &kind : detailTables())
            if (table == kind.master)
                share(draft, folder, kind, number, documents, faults);
        QStringList uses;
        for (const Reference &reference : Catalogue::instance().referencesTo(table)) {
            // References that detailTables() covers were shared above. For the others there are no
            // amounts to compare, so their rows stay with the old number and are only counted for
            // the message.
            const bool isShared = std::ranges::any_of(detailTables(), [&](const Details &kind) {
                return table == kind.master && reference.table == kind.table && reference.column == kind.link;
            });
            if (isShared || !draft.tableExists(folder, reference.table))
                continue;
            const int rows = draft
                                 .value(QString("SELECT count(*) FROM %1.%2 WHERE %3=?1 AND (%4)")
                                            .arg(draft.schema(folder), quotedName(reference.table),
                                                 quotedName(reference.column), reference.when),
                                        {number})
                                 .toInt();
            if (rows > 0)
                uses << QString("%1 (%2)").arg(reference.table).arg(rows);
        }
        if (!uses.isEmpty())
            faults.add(QFileInfo(folder).fileName() + '/' + table,
                       QString("numer %1 miały także pozycje o nowych numerach. To, co do niego się odwołuje, zostało "
                               "przy pierwszej: %2")
                           .arg(number)
                           .arg(uses.join(", ")));
    }
    together.commit();
}

void restoreOldKeys(Database &draft, const QString &folder, const QMap<int, int> &renumbered, FaultList &faults)
{
    const Details &kind = detailTables().first();
    const QString entries = draft.schema(folder) + ".\"KSIEGA\"";
    const QString positions = draft.schema(folder) + ".\"KSIEGPOZ\"";
    const auto numbers = [&](const QString &sql) { return listOf<int>(draft, sql.arg(entries, positions)); };
    const QList<int> lost =
        numbers(R"(SELECT DISTINCT "@IKsiega" FROM %2 WHERE "@IKsiega">0 AND "@IKsiega" NOT IN (SELECT "@I" FROM %1))");
    if (lost.isEmpty())
        return;
    // NOT IN is never true for a list with a NULL in it, so without the IS NOT NULL one position
    // that names no entry would leave no entries here.
    const QList<int> without = numbers(R"(SELECT "@I" FROM %1 WHERE "@I" NOT IN
                                          (SELECT "@IKsiega" FROM %2 WHERE "@IKsiega" IS NOT NULL))");
    const auto isNamed = [&](int entry) { // by its VAT rows, payments and others: then its own number is right
        return std::ranges::any_of(Catalogue::instance().referencesTo("KSIEGA"), [&](const Reference &reference) {
            return reference.table != kind.table && draft.tableExists(folder, reference.table)
                && hasRows(draft,
                           QString("%1.%2 WHERE %3=?1")
                               .arg(draft.schema(folder), quotedName(reference.table), quotedName(reference.column)),
                           {entry});
        });
    };
    Transaction together(draft, folder);
    const UsesCountedByHand later(draft);
    for (const int number : lost) {
        QList<int> candidates;
        // An entry qualifies if its number is one bit off, as 1041 and 17 differ by just 1024, or
        // if it was renumbered from 0; -1 stands for one that wasn't renumbered. Sharing is asked
        // directly because shareOldDetails() accepts a single owner without a look at the amounts,
        // and here the positions' sum has to fit the entry.
        for (const int entry : without)
            if (std::has_single_bit(uint(entry ^ number)) || renumbered.value(entry, -1) == 0)
                if (const Family family = readFamily(draft, folder, kind, number, {entry});
                    Sharing(family.told, family.details, false).find())
                    candidates << entry;
        if (candidates.size() != 1)
            continue;
        // If other tables name the entry, its number has to stay, and the positions are moved to
        // it instead.
        if (isNamed(candidates.first())) {
            if (isNamed(number)) // nobody can tell
                continue;
            draft.exec("UPDATE " + positions + R"( SET "@IKsiega"=?2 WHERE "@IKsiega"=?1)",
                       {number, candidates.first()});
            faults.add(QFileInfo(folder).fileName() + "/KSIEGPOZ",
                       QString("pozycje dokumentu o numerze %1, którego nie ma, należą do dokumentu %2: tak zgadzają "
                               "się ich kwoty")
                           .arg(number)
                           .arg(candidates.first()));
            continue;
        }
        // No other table names this entry, so its key can change without leaving references
        // behind. The number is free, as `lost` holds only those that no entry has.
        draft.exec("UPDATE " + entries + R"( SET "@I"=?2 WHERE "@I"=?1)", {candidates.first(), number});
        faults.add(QFileInfo(folder).fileName() + "/KSIEGA",
                   QString("dokument o numerze %1 ma znów numer %2, który znają jego pozycje")
                       .arg(candidates.first())
                       .arg(number));
    }
    together.commit();
}
