#pragma once

#include "assets/depreciation.h"
#include "assets/typedplans.h"
#include "base/row.h"
#include "core/detailrows.h"
#include <array>
#include <set>
#include <vector>

/// The two ways in which an asset is written off: by the books, and for taxes. Columns of the second end with " P".
enum Track { BalanceTrack = 0, TaxTrack = 1 };
/// A set of them.
enum TrackMask { NoTrack = 0, InBalance = 1, InTax = 2, BothTracks = 3 };
inline TrackMask maskOf(Track track)
{
    return TrackMask(1 << track);
}
inline TrackMask operator|(TrackMask a, TrackMask b)
{
    return TrackMask(int(a) | int(b));
}
inline constexpr std::array tracks{BalanceTrack, TaxTrack};

/// A month of an asset as it is stored.
struct BookMonth {
    int id = 0; ///< "@I" of its row in AMORTST; 0 while it has none
    /// The internal document that books its write-off; below 0 it holds one that was taken back, and 0 is one that is
    /// gone.
    std::optional<int> document;
    QString documentNumber;
    std::array<PlanMonth, 2> tracks;

    TRokMiesiac month() const { return tracks[BalanceTrack].month; }
    bool isWrittenOff(TrackMask mask) const; ///< in one of these
    bool isMissing(Track track) const; ///< something is planned and not written off
    bool isBooked() const { return document.value_or(0) > 0; }
    void leaveDocument(); ///< which stays as it is
    bool operator==(const BookMonth &) const = default;
};

/// The depreciation of one asset: read whole, changed as values and written whole, with what its card shows of it.
/// While the tracks aren't kept separately, the tax track is the same as the balance track, and what is done to one is
/// done to both.
///
///     AssetBook book(asset);
///     book.writeOff({2024, 3}, InBalance);
///     book.store(); // plans the later months anew
class AssetBook {
public:
    explicit AssetBook(int asset);

    const int asset;
    const Row &card() const { return m_card; }
    QString shoutedName() const; ///< "SKROT" in capitals, as messages name it
    bool isSeparate() const;
    bool hasEqualTracks() const; ///< nothing is lost when they become one
    const std::vector<BookMonth> &months() const { return m_months; }
    int find(TRokMiesiac month) const; ///< its place; -1 for none
    const QList<AssetOperation> &operations(Track track) const { return m_operations[track]; }
    TrackMask widened(TrackMask mask) const; ///< both when the tracks are one

    /// Whether earlier months lack their write-off in one of these tracks. A plan of 0 is no write-off to wait for.
    bool lacksEarlier(TRokMiesiac month, TrackMask mask) const;
    /// Throws when more is written off than these rows of OPERACST leave, which take the place of the stored ones.
    void refuseBelowWrittenOff(const QList<Row> &operations) const;
    bool hasLater(TRokMiesiac month, TrackMask mask) const; ///< write-offs after that month
    std::vector<BookMonth> bookedFrom(TRokMiesiac month) const; ///< those that internal documents book
    std::set<int> documents() const; ///< all that were made for its write-offs; some may be gone

    /// Writes off what is planned up to that month; answers the first month that lacked it.
    std::optional<TRokMiesiac> writeOff(TRokMiesiac month, TrackMask mask);
    /// Takes back the write-offs from that month on, with their links to documents; answers whether there were any.
    bool undoFrom(TRokMiesiac month, TrackMask mask);

    /// In these tracks the plan of the month is what the user typed into its row, or none of his own any more.
    void takeTyped(TRokMiesiac month, TrackMask mask);
    /// Plans all months that are not written off, and reckons the sums of all.
    void plan();
    /// Whether the declining balance still declines in that year; it comes to the straight line and stays there.
    bool declinesIn(int year, Track track) const;
    bool canBePlanned() const; ///< a month's write-off is more than 0 in one track
    /// Plans, and writes rows and card in one transaction. Only what differs is written.
    void store();
    /// The same for rows of an earlier program, whose documents stay as they were printed.
    void renew();

private:
    DepreciationTerms terms(Track track) const;
    QList<PlanMonth> decided(Track track) const;
    ColumnValues reckoned(Track track) const;
    ColumnValues fromOperations() const;
    void takeOperations(const QList<Row> &rows);
    Currency writtenOffBeyond(QList<Row> operations, Track track) const;
    void storeCard();
    void followWriteOffs(const Row &before) const;
    void followInDocuments() const;
    void dropZeros();

    bool m_disposalsFollow = true;
    Row m_card;
    QList<Row> m_operationRows;
    std::array<QList<AssetOperation>, 2> m_operations;
    std::vector<BookMonth> m_months;
    std::vector<BookMonth> m_stored;
    TypedPlans m_typed;
};

AssetOperation operationOf(const Row &row, Track track); ///< a row of OPERACST
/// The status that an asset has after its operations. One that is in use keeps what the user said of it.
int statusAfter(const QList<AssetOperation> &operations, int status);

/// Share of `part` in `whole`, in percent; none for a `whole` of 0.
QVariant percentOf(Currency part, Currency whole);
