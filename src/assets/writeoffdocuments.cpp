// The way of write-offs into the ledger: internal documents, which are booked there like all others.

#include "assets/srdm.h"

#include "assets/writeoffquestions.h"
#include "assets/writeofftext.h"
#include "base/formats.h"
#include "base/polish.h"
#include "base/text.h"
#include "core/condmessages.h"
#include "core/messages.h"
#include "core/opendatabase.h"
#include "core/progress.h"
#include "data/dm.h"
#include "internal/generated.h"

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
            WriteOffDescription(number, name, month, book.isSeparate())};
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

} // namespace

int TSrDM::CreateWriteOffDocument(TRokMiesiac from, TRokMiesiac to)
{
    const int event = eventOfWriteOffs();
    int last = 0;
    Transaction together(database(), folderOf("AMORTST"));
    const AssetBook book(tblST["@I"].asInteger()); // inside: two computers can't book one write-off
    for (const BookMonth &row : book.months())
        if (row.month() >= from && row.month() <= to && waitsForDocument(row))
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
    for (const int asset : ShownAssets(assets)) {
        const AssetBook book(asset);
        const int place = book.find(month);
        if (place < 0)
            continue;
        const BookMonth &row = book.months()[std::size_t(place)];
        const bool missing = row.isMissing(BalanceTrack) || row.isMissing(TaxTrack);
        if (!missing && !(booked && waitsForDocument(row)))
            continue;
        if (!missing || !book.lacksEarlier(month, BothTracks)
            || ShowCondWarning(24, FillQuestion(book, month), CondKind::Question) == Answer::Yes)
            chosen << asset;
    }
    if (chosen.isEmpty())
        return InfoMsg("Za miesiąc " + PolishUpperCase(MonthName(month.miesiac)) + ' ' + QString::number(month.rok)
                       + " nie ma już odpisów do wykonania.");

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
        for (const BookMonth &row : book.months())
            if (booked && row.month() >= first && row.month() <= month && waitsForDocument(row))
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
