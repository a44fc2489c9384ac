// The way of write-offs into the ledger: internal documents, which are booked there like all others.

#include "assets/srdm.h"

#include "assets/writeoffquestions.h"
#include "assets/writeofftext.h"
#include "base/formats.h"
#include "base/text.h"
#include "core/closedperiod.h"
#include "core/condmessages.h"
#include "core/messages.h"
#include "core/progress.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include "internal/generated.h"
#include "ledger/offers.h"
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
    return month.document == 0 && !month.isMissing(BalanceTrack) && tax && !tax->isZero();
}

int eventOfWriteOffs()
{
    return EventNamed("Odpis amortyzacyjny środka trwałego");
}

void nameDocument(int row, const StoredInternalDocument &document)
{
    UpdateRow("AMORTST", row, {{"@I_NR_DOWODU", document.id}, {"Nr dowodu", document.number}});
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
    return StoreInternalDocument(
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

/// An internal document that holds more than the write-offs that name it, because others were taken back.
struct Holder {
    StoredInternalDocument document;
    TRokMiesiac month;
    QString text;
    Currency takenBack;
    Currency doneAgain{}; ///< of what was taken back

    QString line(Currency amount) const
    {
        return "- nr " + document.number + " za " + ShoutedMonth(month) + ": " + formatAmount(amount);
    }
    /// Whether that write-off, done again, is one that was taken back. Its asset may have another number by now, or
    /// another name.
    bool holds(const WriteOff &again) const
    {
        const bool isNamed =
            (!again.number.isEmpty() && text.contains(again.number)) || text.contains(again.name.left(40));
        return isNamed
            && (takenBack == again.amount
                || (takenBack > again.amount && text.contains(' ' + formatAmount(again.amount) + '\r')));
    }
};

QList<Holder> holders(const QString &condition, const QVariantList &values)
{
    QList<Holder> found;
    for (const auto &[id, number, date, text, amount] : rowsOf<int, QString, QDate, QString, Currency>(
             R"(SELECT "d"."@I","d"."Nr dowodu","d"."Data","d"."Tresc",-"d"."Kwota"-coalesce("w"."Booked",0)
                FROM firm."DOWWEW" AS "d"
                LEFT JOIN (SELECT "@I_NR_DOWODU" AS "Document",sum("Amortyzacja P") AS "Booked" FROM firm."AMORTST"
                           WHERE "@I_NR_DOWODU">0 GROUP BY "@I_NR_DOWODU") AS "w" ON "w"."Document"="d"."@I"
                WHERE "d"."Rodzaj"=?1)"
                 + condition + R"( ORDER BY "d"."Data","d"."Nr kolejny","d"."@I")",
             QVariantList{int(InternalKind::Depreciation)} + values))
        if (amount.sign() > 0)
            found << Holder{{id, number}, TRokMiesiac::of(date), text, amount};
    return found;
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
        const TRokMiesiac since = bookedSince(book, m_month);
        m_names[book.asset] = book.shoutedName();
        for (const BookMonth &row : book.months()) {
            if (row.month() < m_begin || row.month() > m_month || !waitsForDocument(row))
                continue;
            const bool isOfRun = row.month() == m_month || (first && row.month() >= *first);
            if ((!isOfRun && (row.month() < since || isClosed(row.month()))) || isHeld(book, row))
                continue;
            if (isOfRun) {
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
        return "Utworzyć dowód wewnętrzny z odpisem za miesiąc " + ShoutedMonth(chosen.last()) + "? "
            + (chosen.size() == 1 ? "Do księgi wpisze go"
                                  : "Powstaną też dowody za " + span(chosen.first(), chosen[chosen.size() - 2])
                       + ". Do księgi wpisze je")
            + " potem „Księguj” w oknie Dowody wewnętrzne.";
    }
    void makeNoDocuments() { m_chosen.clear(), m_leftOut.clear(); }

    /// Offers what earlier runs left out, too. False: the user leaves it all.
    bool mayBook()
    {
        askAboutHeld();
        refuseClosedMonths();
        if (!m_leftOut.empty()) {
            const QList<TRokMiesiac> earlier = months(m_leftOut);
            if (confirmed(
                    "Wcześniejsze odpisy (" + span(earlier.first(), earlier.last()) + ") na kwotę "
                    + formatAmount(m_leftOutAmount)
                    + " nie są ujęte na żadnym dowodzie wewnętrznym.\rJeżeli zaksięgowano je inaczej, nowe dowody "
                      "zaliczyłyby je do kosztów drugi raz.\rUtworzyć dowody także za te miesiące?"))
                for (const auto &[asset, ofAsset] : m_leftOut)
                    m_chosen[asset].insert(ofAsset.begin(), ofAsset.end());
        }
        return mayBookAgain();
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
    QList<Holder> &holdersOf(TRokMiesiac month)
    {
        const auto [found, isNew] = m_holders.try_emplace(month);
        if (isNew)
            found->second =
                holders(R"( AND "d"."Data" BETWEEN ?2 AND ?3)", {month.FirstDayDate(), month.LastDayDate()});
        return found->second;
    }
    /// A write-off that was taken back and done again is still in its document, and belongs to it again.
    bool isHeld(const AssetBook &book, const BookMonth &row)
    {
        const WriteOff again = writeOffOf(book, row);
        for (Holder &holder : holdersOf(row.month()))
            if (holder.holds(again)) {
                holder.takenBack -= again.amount;
                holder.doneAgain += again.amount;
                m_held[book.asset].emplace(row.month(), holder.document);
                return true;
            }
        return false;
    }
    /// Whoever cancelled their cost in another way needs new documents.
    void askAboutHeld()
    {
        QStringList documents;
        for (const auto &[month, ofMonth] : m_holders)
            for (const Holder &holder : ofMonth)
                if (!holder.doneAgain.isZero())
                    documents << holder.line(holder.doneAgain);
        if (documents.isEmpty()
            || agrees("Odpisy, które wykonujesz ponownie, są nadal ujęte na dowodach wewnętrznych:\r"
                      + documents.join('\r')
                      + "\rNowy dowód zaliczyłby je do kosztów drugi raz. Jest potrzebny tylko wtedy, gdy ich koszt "
                        "został wycofany innym dowodem lub wpisem.\r\rPozostawić je na tych dowodach?"))
            return;
        for (const auto &[asset, ofAsset] : m_held)
            for (const auto &[month, document] : ofAsset)
                m_chosen[asset].insert(month);
        m_held.clear();
    }
    /// Other write-offs that were taken back would be cost twice. Who doesn't want that goes on without the documents
    /// of such months. False: the month of the run is one of them.
    bool mayBookAgain()
    {
        QStringList left;
        std::set<TRokMiesiac> doubled;
        for (const TRokMiesiac month : months(m_chosen))
            for (const Holder &holder : holdersOf(month))
                if (!holder.takenBack.isZero()) {
                    left << holder.line(holder.takenBack);
                    doubled.insert(month);
                }
        if (left.isEmpty()
            || confirmed("Odpisy, które zostały usunięte, są nadal ujęte na dowodach wewnętrznych:\r" + left.join('\r')
                         + "\rNowy dowód zaliczyłby je do kosztów drugi raz. Najpierw usuń tamte dowody.\r\r"
                           "Utworzyć mimo to nowy dowód?"))
            return true;
        for (auto &[asset, ofAsset] : m_chosen)
            std::erase_if(ofAsset, [&](TRokMiesiac month) { return doubled.contains(month); });
        std::erase_if(m_chosen, [](const auto &ofAsset) { return ofAsset.second.empty(); });
        return !doubled.contains(m_month);
    }
    static QString span(TRokMiesiac first, TRokMiesiac last)
    {
        return ShoutedMonth(first) + (first == last ? QString() : " - " + ShoutedMonth(last));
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
                    + "\r\rZmień datę zamknięcia (F12) albo wykonaj najpierw odpisy za miesiąc " + ShoutedMonth(last)
                    + " bez dowodów.");
    }
    /// What was written off before an asset's first document was booked by hand, or by an earlier program. Of that only
    /// the year's months are asked about.
    static TRokMiesiac bookedSince(const AssetBook &book, TRokMiesiac month)
    {
        const auto first = std::ranges::find_if(
            book.months(), [](const BookMonth &row) { return row.document != 0 || row.wasBooked; });
        return first == book.months().end() ? TRokMiesiac() : std::min(first->month(), TRokMiesiac{month.rok, 1});
    }

    const TRokMiesiac m_month; ///< of the run
    const TRokMiesiac m_begin; ///< of the books
    Months m_chosen, m_leftOut;
    std::map<int, std::map<TRokMiesiac, StoredInternalDocument>> m_held; ///< by asset: in documents already
    std::map<TRokMiesiac, QList<Holder>> m_holders;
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
    return month < forgotten && book.lacksEarlier(next, BothTracks);
}

} // namespace

QStringList DocumentsOfTakenBack(const QString &asset)
{
    QStringList documents;
    for (const Holder &holder : holders({}, {}))
        if (holder.text.contains(asset))
            documents << holder.line(holder.takenBack);
    return documents;
}

std::optional<int> TSrDM::WriteOffAsset(TrackMask mask)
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
        if (!agrees("Dokonać odpisu za miesiąc " + ShoutedMonth(month) + " dla środka " + book.shoutedName() + "?")
            || (book.lacksEarlier(month, mask) && !agrees(FillQuestion(book, month))))
            return {};
        first = book.writeOff(month, mask);
    }
    Booking booking(month);
    booking.add(book, first);
    if (booking.makesDocuments() && !agrees(booking.question()))
        booking.makeNoDocuments();
    if (!booking.mayBook() || (!first && booking.isEmpty()))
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

void TSrDM::WriteOffMonth(const QzTable &assets, TRokMiesiac month, WriteOffDocuments documents)
{
    CheckNoPendingOperation();
    const bool booked = documents != WriteOffDocuments::None;
    if (booked)
        CheckClosedPeriod(RowOperation::Post, false, month.LastDayDate());
    ReenableCondWarning(24);
    const QList<int> shown = ShownAssets(assets);
    std::set<int> due;
    bool isAnyLeft = false; // because its user said so
    Booking booking(month);
    for (const int asset : shown) {
        AssetBook book(asset);
        std::optional<TRokMiesiac> first;
        if (isDue(book, month)) {
            if (book.lacksEarlier(month, BothTracks)
                && ShowCondWarning(24, FillQuestion(book, month), CondKind::Question) != Answer::Yes) {
                isAnyLeft = true;
                continue;
            }
            first = book.writeOff(month, BothTracks);
            due.insert(asset);
        }
        if (booked)
            booking.add(book, first);
    }
    if (!booking.mayBook())
        return;
    if (due.empty() && booking.isEmpty()) {
        if (!isAnyLeft)
            InfoMsg("Za miesiąc " + ShoutedMonth(month) + " nie ma już odpisów do wykonania.");
        return;
    }

    const int event = booking.makesDocuments() ? eventOfWriteOffs() : 0;
    Progress progress(20, int(shown.size()), "Odpisy amortyzacyjne", "Odpisy amortyzacyjne");
    Transaction together(database(), folderOf("AMORTST"));
    for (const int asset : shown) {
        if (!due.contains(asset) && !booking.contains(asset))
            continue;
        AssetBook book(asset);
        progress.step(book.card()["Nr ewidencyjny"].asString() + " - " + book.card()["Nazwa"].asString());
        if (progress.broken())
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
