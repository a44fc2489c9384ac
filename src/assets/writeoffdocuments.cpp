// The way of write-offs into the ledger: internal documents, which are booked there like all others.

#include "assets/writeoffs.h"

#include "assets/writeoffquestions.h"
#include "assets/writeofftext.h"
#include "base/formats.h"
#include "base/text.h"
#include "core/closedperiod.h"
#include "core/condmessages.h"
#include "core/messages.h"
#include "core/progress.h"
#include "core/requiredvalues.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include "entries/books.h"
#include "internal/generated.h"
#include <numeric>
#include <set>

namespace {

/// A month of an asset that goes into a document.
struct WriteOff {
    int row; ///< in AMORTST
    QString number, name;
    Currency amount; ///< what is cost
    QString description;
};
using WriteOffs = QList<WriteOff>;

WriteOff writeOffOf(const AssetBook &book, const BookMonth &month)
{
    return {month.id, book.card()["Nr ewidencyjny"].asString(), book.card()["Nazwa"].asString().simplified(),
            month.tracks[TaxTrack].writtenOff.value_or(Currency()), WriteOffDescription(book, month)};
}

/// Written off in both tracks, as far as both have something planned, and in no document yet. Nothing has to be booked
/// for 0.
bool waitsForDocument(const BookMonth &month)
{
    const auto &tax = month.tracks[TaxTrack].writtenOff;
    return !month.isBooked() && !month.isMissing(BalanceTrack) && tax && !tax->isZero();
}

int eventOfWriteOffs()
{
    return eventNamed("Odpis amortyzacyjny środka trwałego");
}

void nameDocument(int row, const StoredInternalDocument &document)
{
    updateRow("AMORTST", row, {{"@I_NR_DOWODU", document.id}, {"Nr dowodu", document.number}});
}

/// One document for all of them.
StoredInternalDocument CreateWriteOffDocument(TRokMiesiac month, int event, const WriteOffs &writeOffs)
{
    Currency amount;
    QString joint;
    for (const WriteOff &one : writeOffs) {
        amount += one.amount;
        joint += PadRight(one.number, 20) + ' ' + PadRight(one.name, 40) + ' ' + PadLeft(formatAmount(one.amount), 14)
            + '\r';
    }
    const int column = otherCostsColumnOf(Books::Kind(DM().CurrentFirmValue("Ksiegowosc").toInt()));
    return storeInternalDocument(
        {.kind = InternalKind::Depreciation,
         .date = month.LastDayDate(),
         .event = event,
         .description = "za miesiąc " + MonthName(month.miesiac) + ' ' + QString::number(month.rok),
         .content = writeOffs.size() == 1 ? writeOffs.first().description : joint,
         .positions = {{column, amount}}},
        [&](const StoredInternalDocument &document) {
            for (const WriteOff &one : writeOffs)
                nameDocument(one.row, document);
        });
}

/// The document that still has a write-off which was taken back.
std::optional<StoredInternalDocument> holderOf(const BookMonth &row)
{
    const int document = -row.document.value_or(0);
    if (document > 0)
        for (const auto &[number] :
             rowsOf<QString>(R"(SELECT "Nr dowodu" FROM firm."DOWWEW" WHERE "@I"=?1)", {document}))
            return StoredInternalDocument{document, number};
    return {};
}

/// January of the first year that the firm's ledger has, or of the run's. What was written off before was cost in other
/// books.
TRokMiesiac beginOfBooks(TRokMiesiac run)
{
    const QDate first = database()
                            .value(R"(SELECT "Data wpisu" FROM firm."KSIEGA"
                                      WHERE "Data wpisu" IS NOT NULL AND ("Przychod"<>0 OR "Rozchod"<>0)
                                      ORDER BY "Data wpisu" LIMIT 1)")
                            .toDate();
    return {first.isValid() ? std::min(first.year(), run.rok) : run.rok, 1};
}

/// The documents that a run of write-offs makes: gathered and asked about before anything is written.
class Booking {
public:
    explicit Booking(TRokMiesiac month) : m_month(month), m_begin(beginOfBooks(month)) { }

    /// `first`: where the run begins to write that asset off.
    void add(const AssetBook &book, std::optional<TRokMiesiac> first)
    {
        const TRokMiesiac since = bookedSince(book, first.value_or(m_month));
        m_names[book.asset] = book.shoutedName();
        for (const BookMonth &row : book.months()) {
            if (row.month() < m_begin || row.month() > m_month || !waitsForDocument(row))
                continue;
            const bool isOfRun = row.month() == m_month || (first && row.month() >= *first);
            if (!isOfRun && (row.month() < since || isClosed(row.month())))
                continue;
            if (const auto holder = holderOf(row)) {
                m_held[book.asset].emplace(row.month(), *holder);
                m_doneAgain[holder->id].push_back(*row.tracks[TaxTrack].writtenOff);
            } else if (isOfRun) {
                m_chosen[book.asset].insert(row.month());
            } else {
                m_leftOut[book.asset].insert(row.month());
                m_leftOutAmount += *row.tracks[TaxTrack].writtenOff;
            }
        }
    }
    bool makesDocuments() const { return !m_chosen.empty(); }
    bool isEmpty() const { return m_chosen.empty() && m_held.empty(); }
    QString question() const
    {
        const QList<TRokMiesiac> chosen = months(m_chosen);
        return "Utworzyć dowód wewnętrzny z odpisem za miesiąc " + shoutedMonth(chosen.last()) + "? "
            + (chosen.size() == 1 ? "Do księgi wpisze go"
                                  : "Powstaną też dowody za " + span(chosen.first(), chosen[chosen.size() - 2])
                       + ". Do księgi wpisze je")
            + " potem „Księguj” w oknie Dowody wewnętrzne.";
    }
    void makeNoDocuments() { m_chosen.clear(), m_leftOut.clear(); }

    /// Offers what earlier runs left out, too.
    void askWhatToBook()
    {
        askAboutHeld();
        refuseClosedMonths();
        if (m_leftOut.empty())
            return;
        const QList<TRokMiesiac> earlier = months(m_leftOut);
        if (confirmed("Wcześniejsze odpisy (" + span(earlier.first(), earlier.last()) + ") na kwotę "
                      + formatAmount(m_leftOutAmount)
                      + " nie są ujęte na żadnym dowodzie wewnętrznym.\rJeżeli zaksięgowano je inaczej, nowe dowody "
                        "zaliczyłyby je do kosztów drugi raz.\rUtworzyć dowody także za te miesiące?"))
            for (const auto &[asset, ofAsset] : m_leftOut)
                m_chosen[asset].insert(ofAsset.begin(), ofAsset.end());
    }
    bool contains(int asset) const { return m_chosen.contains(asset) || m_held.contains(asset); }

    /// As it is stored now: two computers can't book one write-off.
    void take(const AssetBook &book)
    {
        if (const auto held = m_held.find(book.asset); held != m_held.end())
            for (const BookMonth &row : book.months())
                if (const auto document = held->second.find(row.month());
                    document != held->second.end() && waitsForDocument(row))
                    nameDocument(row.id, document->second);
        const auto chosen = m_chosen.find(book.asset);
        if (chosen != m_chosen.end())
            for (const BookMonth &row : book.months())
                if (chosen->second.contains(row.month()) && waitsForDocument(row))
                    m_writeOffs[row.month()] << writeOffOf(book, row);
    }
    /// Answers the last document; 0 for none.
    int store(int event, bool joint) const
    {
        int last = 0;
        for (const auto &[month, writeOffs] : m_writeOffs)
            if (joint)
                last = CreateWriteOffDocument(month, event, writeOffs).id;
            else
                for (const WriteOff &one : writeOffs)
                    last = CreateWriteOffDocument(month, event, {one}).id;
        return last;
    }

private:
    using Months = std::map<int, std::set<TRokMiesiac>>; ///< by asset

    static QList<TRokMiesiac> months(const Months &ofAssets)
    {
        std::set<TRokMiesiac> all;
        for (const auto &[asset, ofAsset] : ofAssets)
            all.insert(ofAsset.begin(), ofAsset.end());
        return {all.begin(), all.end()};
    }
    /// What is done again in a document adds up to another cost than it has. Of others that were taken back from it and
    /// still are nobody knows the amounts.
    static bool hasOtherCost(int document, const std::vector<Currency> &doneAgain)
    {
        const auto [takenBack, cost] = *rowOf<int, Currency>(
            R"(SELECT (SELECT count(*) FROM firm."AMORTST" WHERE "@I_NR_DOWODU"=-"d"."@I"),
                      -"d"."Kwota"-coalesce((SELECT sum("Amortyzacja P") FROM firm."AMORTST"
                                             WHERE "@I_NR_DOWODU"="d"."@I"),0) FROM firm."DOWWEW" AS "d" WHERE "@I"=?1)",
            {document});
        return takenBack == int(doneAgain.size())
            && std::accumulate(doneAgain.begin(), doneAgain.end(), Currency()) != cost;
    }
    /// A write-off that was taken back and is done again belongs to its document again, unless that has another cost,
    /// or was cancelled in another way.
    void askAboutHeld()
    {
        std::set<int> others;
        for (const auto &[document, doneAgain] : m_doneAgain)
            if (hasOtherCost(document, doneAgain))
                others.insert(document);
        QStringList documents, otherDocuments;
        for (const auto &[asset, ofAsset] : m_held)
            for (const auto &[month, document] : ofAsset)
                (others.contains(document.id) ? otherDocuments : documents)
                    << "- nr " + document.number + " za " + shoutedMonth(month);
        for (QStringList *list : {&documents, &otherDocuments})
            list->removeDuplicates();
        if (!otherDocuments.isEmpty())
            goOnOnlyIfConfirmed(
                "Odpisy, które wykonujesz ponownie, mają teraz inną kwotę niż na swoich dowodach "
                "wewnętrznych:\r"
                + otherDocuments.join('\r')
                + "\rUsuń najpierw te dowody, bo nowe zaliczyłyby odpisy do kosztów drugi raz. Utworzyć "
                  "nowe mimo to?");
        const bool theyStay = documents.isEmpty()
            || agrees("Odpisy, które wykonujesz ponownie, są nadal ujęte na dowodach wewnętrznych:\r"
                      + documents.join('\r')
                      + "\rNowy dowód zaliczyłby je do kosztów drugi raz. Pozostawić je na tych dowodach?");
        for (auto &[asset, ofAsset] : m_held)
            std::erase_if(ofAsset, [&, asset = asset](const auto &held) {
                const bool isBookedAnew = !theyStay || others.contains(held.second.id);
                if (isBookedAnew)
                    m_chosen[asset].insert(held.first);
                return isBookedAnew;
            });
    }
    static QString span(TRokMiesiac first, TRokMiesiac last)
    {
        return shoutedMonth(first) + (first == last ? QString() : " - " + shoutedMonth(last));
    }
    static bool isClosed(TRokMiesiac month)
    {
        const QDate closed = GeneralCloseDate();
        return closed.isValid() && month.LastDayDate() <= closed;
    }
    void refuseClosedMonths() const
    {
        constexpr int mostNamed = 10;
        QStringList lacking;
        TRokMiesiac last;
        for (const auto &[asset, ofAsset] : m_chosen) {
            const auto open = std::ranges::find_if_not(ofAsset, isClosed);
            if (open == ofAsset.begin())
                continue;
            const TRokMiesiac until = *std::prev(open);
            lacking << "\r- " + m_names.at(asset) + " (" + span(*ofAsset.begin(), until) + ')';
            last = std::max(last, until);
        }
        if (lacking.isEmpty())
            return;
        const qsizetype others = lacking.size() - mostNamed;
        throw Error("Nie można utworzyć dowodów wewnętrznych z odpisami za miesiące okresu zamkniętego do "
                    + formatDate(GeneralCloseDate()) + " (włącznie):" + lacking.mid(0, mostNamed).join(QString())
                    + (others > 0 ? "\r- i inne środki: " + QString::number(others) : QString())
                    + "\r\rZmień datę zamknięcia (F12) albo wykonaj najpierw odpisy za miesiąc " + shoutedMonth(last)
                    + " bez dowodów.");
    }
    /// What was written off before an asset's first document was booked by hand, or by an earlier program. Of that only
    /// the months of the year in which the run begins are asked about.
    static TRokMiesiac bookedSince(const AssetBook &book, TRokMiesiac month)
    {
        const auto first =
            std::ranges::find_if(book.months(), [](const BookMonth &row) { return row.document.has_value(); });
        return first == book.months().end() ? TRokMiesiac() : std::min(first->month(), TRokMiesiac{month.rok, 1});
    }

    const TRokMiesiac m_month; ///< of the run
    const TRokMiesiac m_begin; ///< of the books
    Months m_chosen, m_leftOut;
    std::map<int, std::map<TRokMiesiac, StoredInternalDocument>> m_held; ///< by asset: in documents already
    std::map<int, std::vector<Currency>> m_doneAgain; ///< the same by document
    std::map<int, QString> m_names;
    Currency m_leftOutAmount;
    std::map<TRokMiesiac, WriteOffs> m_writeOffs;
};

/// Whether something up to that month waits for its write-off. A plan that ended longer ago than a year isn't asked
/// about again in every month.
bool isDue(const AssetBook &book, TRokMiesiac month)
{
    if (book.months().empty())
        return false;
    TRokMiesiac next = month, forgotten = book.months().back().month();
    next.NextMonth();
    ++forgotten.rok;
    return month <= forgotten && book.lacksEarlier(next, BothTracks);
}

} // namespace

std::optional<int> AssetWriteOffs::WriteOffAsset(TrackMask mask)
{
    CheckNoPendingOperation();
    AssetBook book(tblST["@I"].asInteger());
    const TRokMiesiac month{tblAmortST["Rok"].asInteger(), tblAmortST["Miesiac"].asInteger()};
    const int place = book.find(month);
    if (place < 0)
        return {};
    mask = book.widened(mask);
    std::optional<TRokMiesiac> first;
    if (std::ranges::any_of(tracks, [&](Track track) {
            const PlanMonth &row = book.months()[std::size_t(place)].tracks[track];
            return mask & maskOf(track) && row.plan && !row.writtenOff;
        })) {
        if (!agrees("Dokonać odpisu za miesiąc " + shoutedMonth(month) + " dla środka " + book.shoutedName() + "?")
            || (book.lacksEarlier(month, mask) && !agrees(fillQuestion(book, month))))
            return {};
        first = book.writeOff(month, mask);
    }
    Booking booking(month);
    booking.add(book, first);
    if (booking.makesDocuments() && !agrees(booking.question()))
        booking.makeNoDocuments();
    booking.askWhatToBook();
    if (!first && booking.isEmpty())
        return {};

    const int event = booking.makesDocuments() ? eventOfWriteOffs() : 0;
    Transaction together(database(), folderOf("AMORTST"));
    AssetBook now(book.asset); // others may have been quicker
    if (first) {
        now.writeOff(month, mask);
        now.store();
    }
    booking.take(now);
    const int document = booking.store(event, false);
    together.commit();
    tblST.RefreshKeepPosition();
    showChangedPlan();
    return document;
}

void AssetWriteOffs::writeOffMonth(const QzTable &assets, TRokMiesiac month, WriteOffDocuments documents)
{
    CheckNoPendingOperation();
    const bool booked = documents != WriteOffDocuments::None;
    if (booked)
        CheckClosedPeriod(RowOperation::Post, false, month.LastDayDate());
    ReenableCondWarning(CondMessage::EarlierWriteOffs);
    const QList<int> shown = shownAssets(assets);
    std::set<int> due;
    bool isAnyLeft = false; // because its user said so
    Booking booking(month);
    for (const int asset : shown) {
        AssetBook book(asset);
        std::optional<TRokMiesiac> first;
        if (isDue(book, month)) {
            if (book.lacksEarlier(month, BothTracks)
                && !userAgrees(CondMessage::EarlierWriteOffs, fillQuestion(book, month))) {
                isAnyLeft = true;
                continue;
            }
            first = book.writeOff(month, BothTracks);
            due.insert(asset);
        }
        if (booked)
            booking.add(book, first);
    }
    booking.askWhatToBook();
    if (due.empty() && booking.isEmpty()) {
        if (!isAnyLeft)
            InfoMsg("Za miesiąc " + shoutedMonth(month) + " nie ma już odpisów do wykonania.");
        return;
    }

    const int event = booking.makesDocuments() ? eventOfWriteOffs() : 0;
    Progress progress(20, int(shown.size()), "Odpisy amortyzacyjne", "Odpisy amortyzacyjne");
    Transaction together(database(), folderOf("AMORTST"));
    for (const int asset : shown) {
        if (!due.contains(asset) && !booking.contains(asset))
            continue;
        AssetBook book(asset);
        if (!progress.step(book.card()["Nr ewidencyjny"].asString() + " - " + book.card()["Nazwa"].asString()))
            throw AbortError();
        if (due.contains(asset)) {
            book.writeOff(month, BothTracks);
            book.store();
        }
        booking.take(book);
    }
    booking.store(event, documents == WriteOffDocuments::Joint);
    together.commit();
    tblST.RefreshKeepPosition();
    showChangedPlan();
}
