// The way of write-offs into the ledger: internal documents, which are booked there like all others.

#include "assets/srdm.h"

#include "assets/writeoffquestions.h"
#include "assets/writeofftext.h"
#include "base/formats.h"
#include "base/text.h"
#include "core/condmessages.h"
#include "core/messages.h"
#include "core/progress.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include "internal/generated.h"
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
    const QString number = book.card()["Nr ewidencyjny"].asString(),
                  name = book.card()["Nazwa"].asString().simplified();
    return {month.id, number, name, month.tracks[TaxTrack].writtenOff.value_or(Currency()),
            WriteOffDescription(number, name, month, DM().SeparateDepreciationOn() || book.isSeparate())};
}

/// Written off in both tracks, and in no document yet. Nothing has to be booked for 0.
bool waitsForDocument(const BookMonth &month)
{
    const auto &tax = month.tracks[TaxTrack].writtenOff;
    return month.document == 0 && month.tracks[BalanceTrack].writtenOff && tax && !tax->isZero();
}

int eventOfWriteOffs()
{
    return EventNamed("Odpis amortyzacyjny środka trwałego");
}

/// One document for all of them.
StoredInternalDocument storeDocument(TRokMiesiac month, int event, const WriteOffs &writeOffs)
{
    Currency amount;
    QString joint;
    for (const WriteOff &one : writeOffs) {
        amount += one.amount;
        joint += PadRight(one.number, 20) + ' ' + PadRight(one.name, 40) + ' ' + PadLeft(formatAmount(one.amount), 14)
            + '\r';
    }
    const int column = costColumn(DM().CurrentFirmValue("Ksiegowosc").toInt());
    return StoreInternalDocument(
        {.kind = InternalKind::Depreciation,
         .date = month.LastDayDate(),
         .event = event,
         .description = "za miesiąc " + MonthName(month.miesiac) + ' ' + QString::number(month.rok),
         .content = writeOffs.size() == 1 ? writeOffs.first().description : joint,
         .positions = {{column, amount}}},
        [&](const StoredInternalDocument &document) {
            for (const WriteOff &one : writeOffs)
                UpdateRow("AMORTST", one.row, {{"@I_NR_DOWODU", document.id}, {"Nr dowodu", document.number}});
        });
}

QList<BookMonth> waiting(const AssetBook &book, TRokMiesiac from, TRokMiesiac to)
{
    QList<BookMonth> rows;
    for (const BookMonth &row : book.months())
        if (row.month() >= from && row.month() <= to && waitsForDocument(row))
            rows << row;
    return rows;
}

/// Write-offs that were taken back leave their documents as they are. Booked again, they would be cost twice: the user
/// hears of documents that hold more than the write-offs that name them. False: don't book.
bool mayBookAgain(const std::set<TRokMiesiac> &months)
{
    QStringList left;
    for (const TRokMiesiac month : months)
        for (const auto &[number, amount] : rowsOf<QString, Currency>(
                 R"(SELECT "d"."Nr dowodu",-"d"."Kwota"-coalesce("w"."Booked",0) FROM firm."DOWWEW" AS "d"
                    LEFT JOIN (SELECT "@I_NR_DOWODU" AS "Document",sum("Amortyzacja P") AS "Booked" FROM firm."AMORTST"
                               WHERE "Rok"=?1 AND "Miesiac"=?2 GROUP BY "@I_NR_DOWODU") AS "w" ON "w"."Document"="d"."@I"
                    WHERE "d"."Rodzaj"=?3 AND "d"."Data" BETWEEN ?4 AND ?5 ORDER BY "d"."Nr kolejny","d"."@I")",
                 {month.rok, month.miesiac, int(InternalKind::Depreciation), month.FirstDayDate(),
                  month.LastDayDate()}))
            if (amount.sign() > 0)
                left << "- nr " + number + " za " + ShoutedMonth(month) + ": " + formatAmount(amount);
    return left.isEmpty()
        || confirmed("Odpisy, które zostały usunięte, są nadal ujęte na dowodach wewnętrznych:\r" + left.join('\r')
                     + "\rNowy dowód zaliczyłby je do kosztów drugi raz. Najpierw usuń tamte dowody.\r\r"
                       "Utworzyć mimo to nowy dowód?");
}

} // namespace

int TSrDM::CreateWriteOffDocument(TRokMiesiac from, TRokMiesiac to)
{
    std::set<TRokMiesiac> months;
    for (const BookMonth &row : waiting(AssetBook(tblST["@I"].asInteger()), from, to))
        months.insert(row.month());
    if (!mayBookAgain(months))
        return 0;
    const int event = eventOfWriteOffs();
    int last = 0;
    Transaction together(database(), folderOf("AMORTST"));
    const AssetBook book(tblST["@I"].asInteger()); // inside: two computers can't book one write-off
    for (const BookMonth &row : waiting(book, from, to))
        last = storeDocument(row.month(), event, {writeOffOf(book, row)}).id;
    together.commit();
    showChangedPlan();
    return last;
}

bool TSrDM::MayCreateWriteOffDocument(TRokMiesiac month) const
{
    const AssetBook book(tblST["@I"].asInteger());
    const int place = book.find(month);
    return place >= 0 && waitsForDocument(book.months()[std::size_t(place)]);
}

void TSrDM::WriteOffMonth(const QzTable &assets, TRokMiesiac month, WriteOffDocuments documents)
{
    CheckNoPendingOperation();
    const bool booked = documents != WriteOffDocuments::None;
    if (booked)
        CheckClosedPeriod(RowOperation::Post, false, month.LastDayDate());
    ReenableCondWarning(24);
    QList<int> chosen; // all questions come before the writing
    std::set<TRokMiesiac> months; // that get documents
    for (const int asset : ShownAssets(assets)) {
        AssetBook book(asset);
        const int place = book.find(month);
        if (place < 0)
            continue;
        const BookMonth &row = book.months()[std::size_t(place)];
        const bool missing = row.isMissing(BalanceTrack) || row.isMissing(TaxTrack);
        if (!missing && !(booked && waitsForDocument(row)))
            continue;
        if (missing && book.lacksEarlier(month, BothTracks)
            && ShowCondWarning(24, FillQuestion(book, month), CondKind::Question) != Answer::Yes)
            continue;
        chosen << asset;
        const TRokMiesiac first = book.writeOff(month, BothTracks).value_or(month);
        for (const BookMonth &booking : waiting(book, first, month))
            months.insert(booking.month());
    }
    if (chosen.isEmpty())
        return InfoMsg("Za miesiąc " + ShoutedMonth(month) + " nie ma już odpisów do wykonania.");
    if (booked && !mayBookAgain(months))
        return;

    const int event = booked ? eventOfWriteOffs() : 0;
    std::map<TRokMiesiac, WriteOffs> toBook;
    Progress progress(20, int(chosen.size()), "Odpisy amortyzacyjne", "Odpisy amortyzacyjne");
    Transaction together(database(), folderOf("AMORTST"));
    for (const int asset : chosen) {
        AssetBook book(asset);
        progress.step(book.card()["Nr ewidencyjny"].asString() + " - " + book.card()["Nazwa"].asString());
        if (progress.broken())
            throw AbortError();
        const TRokMiesiac first = book.writeOff(month, BothTracks).value_or(month);
        book.store();
        if (booked)
            for (const BookMonth &row : waiting(book, first, month))
                toBook[row.month()] << writeOffOf(book, row);
    }
    for (const auto &[of, writeOffs] : toBook)
        if (documents == WriteOffDocuments::Joint)
            storeDocument(of, event, writeOffs);
        else
            for (const WriteOff &one : writeOffs)
                storeDocument(of, event, {one});
    together.commit();
    tblST.RefreshKeepPosition();
    showChangedPlan();
}
