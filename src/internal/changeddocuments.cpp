#include "internal/changeddocuments.h"

#include "base/formats.h"
#include "core/messages.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "internal/generators_p.h"
#include "internal/ksdm.h"
#include "ledger/booking.h"
#include "ledger/dtmksiega.h"
#include "ledger/storedrows.h"

using namespace generators;

namespace {

struct MadeDocument {
    InternalKind kind;
    QString number;
    QDate date;
    Currency amount; ///< revenue less costs
    DocumentPeriod period;
    int entry; ///< in the ledger; 0: it isn't booked
};

std::optional<MadeDocument> madeDocument(int id)
{
    const auto found = rowOf<InternalKind, QString, QDate, Currency, QDate, QDate, int>(
        R"(SELECT "Rodzaj","Nr dowodu","Data","Kwota","DataOd","DataDo","@I_KSIEGI" FROM firm."DOWWEW" WHERE "@I"=?1)",
        {id});
    if (!found)
        return {};
    const auto &[kind, number, date, amount, from, to, entry] = *found;
    const bool isOfEarlierVersion = !from.isValid() || !to.isValid();
    if (kind == InternalKind::SalesSummary && isOfEarlierVersion) // which noted no period
        return MadeDocument{kind, number, date, amount, {date, QDate(1900, 1, 1), QDate(9999, 12, 31)}, entry};
    if ((kind != InternalKind::SalesSummary && kind != InternalKind::FarmPurchases) || isOfEarlierVersion)
        return {};
    return MadeDocument{kind, number, date, amount, {date, from, to}, entry};
}

/// What it would hold if it were made now.
Summary summaryNow(int id, const MadeDocument &document)
{
    return document.kind == InternalKind::SalesSummary
        ? salesSummary(salesIn(id, document.period))
        : farmPurchasesSummary(linesOf(farmPurchasesIn(id, document.period)));
}

/// The position of a document, and that of its entry in the ledger, while both are as the program made them.
struct OnlyPositions {
    int ofDocument = 0;
    std::optional<StoredPosition> inLedger;
};

std::optional<OnlyPositions> onlyPositions(int id, const MadeDocument &document)
{
    const auto positions =
        rowsOf<int, int, Currency>(R"(SELECT "@I","@IKolumna","Kwota" FROM firm."DWPOZ" WHERE "@IDW"=?1)", {id});
    if (positions.size() != 1)
        return {};
    const auto &[position, column, amount] = positions.front();
    if (document.entry <= 0)
        return OnlyPositions{position, {}};
    const auto booked = PositionsOf(document.entry);
    if (booked.size() != 1 || booked[0].position.column != column || booked[0].position.gross != amount)
        return {};
    return OnlyPositions{position, booked[0]};
}

} // namespace

QString ChangedDocument::text() const
{
    return number + ": o " + formatMoney(surplus.abs()) + (surplus > 0 ? " za dużo" : " za mało");
}

std::optional<ChangedDocument> changeOf(int id)
{
    const auto document = madeDocument(id);
    if (!document)
        return {};
    const Currency now = summaryNow(id, *document).positions.front().amount;
    const bool isCost = document->kind == InternalKind::FarmPurchases;
    const Currency surplus = (isCost ? -document->amount : document->amount) - now;
    if (surplus.isZero())
        return {};
    const bool isClosed = document->date <= session().dates().generalClose;
    return ChangedDocument{id, "nr " + document->number + " z dnia " + formatDate(document->date), surplus,
                           !now.isZero() && !isClosed && onlyPositions(id, *document), document->entry > 0};
}

std::vector<ChangedDocument> changedDocuments(InternalKind kind, QDate from, QDate to)
{
    std::vector<ChangedDocument> found;
    for (const auto &[id] : rowsOf<int>(R"(SELECT "@I" FROM firm."DOWWEW"
                WHERE "Rodzaj"=?1 AND "DataOd"<=?3 AND "DataDo">=?2 ORDER BY "Data","@I")",
                                        {int(kind), from, to}))
        if (const auto changed = changeOf(id))
            found.push_back(*changed);
    return found;
}

void FollowEntries(int id)
{
    RefuseWhileEntryIsTyped("Nie można poprawić dowodu wewnętrznego");
    Transaction together(database(), database().firmFolder());
    const auto document = madeDocument(id);
    const auto only = document ? onlyPositions(id, *document) : std::nullopt;
    if (!only)
        throw Error("Dowód wewnętrzny zmieniono tymczasem. Spróbuj jeszcze raz.");
    CheckClosedPeriod(RowOperation::Post, false, document->date);
    const Summary now = summaryNow(id, *document);
    const InternalPosition &position = now.positions.front();
    UpdateRow("DWPOZ", only->ofDocument, {{"Kwota", QVariant::fromValue(position.amount)}});
    UpdateRow("DOWWEW", id,
              {{"Tresc", now.content}, {"Kwota", QVariant::fromValue(totalOf(now.positions, document->date).amount)}});
    if (document->kind == InternalKind::SalesSummary)
        releaseOtherSales(id, document->period);
    else
        linkFarmPurchases(id, farmPurchasesIn(id, document->period));
    if (auto booked = only->inLedger) {
        booked->position = changeAmount(booked->position, Typed::Gross, position.amount, ExchangeRate());
        UpdatePositionAmounts({*booked});
        dataModule<TdtmKsiega>().details.storeSettled(document->entry);
    }
    Transaction::afterCommit(database(), [] {
        dataModule<TKsDM>().ShowWritten();
        dataModule<TdtmKsiega>().numbers.ShowWritten();
    });
    together.commit();
}

void OfferToFollow(int document)
{
    const auto changed = changeOf(document);
    if (!changed)
        return;
    const QString told = "W dowodzie wewnętrznym " + changed->number + " jest teraz o "
        + formatMoney(changed->surplus.abs()) + (changed->surplus > 0 ? " za dużo." : " za mało.");
    if (!changed->canFollow)
        return WarningMsg(told + " Żeby to poprawić, usuń ten dowód i wystaw go ponownie.");
    if (ConfirmMsg(told + "\r\rPoprawić go teraz" + (changed->isBooked ? " razem z jego wpisem w księdze?" : "?"))
        == Answer::Yes)
        FollowEntries(document);
}
