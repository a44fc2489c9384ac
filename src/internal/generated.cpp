#include "internal/generated.h"

#include "base/clock.h"
#include "core/closedperiod.h"
#include "core/countedrows.h"
#include "core/session.h"
#include "internal/ksdm.h"
#include "ledger/dtmksiega.h"

int eventNamed(const QString &text)
{
    refuseToCreate(dataModule<TKsDM>().tblDowWew); // an event without its document would stay
    auto &ledger = dataModule<TdtmKsiega>();
    const int event = database()
                          .value("SELECT min(\"@I\") FROM " + ledger.tblZdarzenie.sqlName()
                                     + R"( WHERE upper("Zdarzenie")=upper(?1))",
                                 {text})
                          .toInt();
    return event > 0 ? event : ledger.AddZdarzenie(text);
}

/// Its default contract holds for what the program makes as for what users type.
static int contractOfEvent(int event)
{
    return database()
        .value(R"(SELECT "@IKontrakt" FROM )" + dataModule<TdtmKsiega>().tblZdarzenie.sqlName() + R"( WHERE "@I"=?1)",
               {event})
        .toInt();
}

static QVariant keyOrNull(int key)
{
    return key > 0 ? QVariant(key) : QVariant();
}

static ColumnValues stamps()
{
    return {{"@F7", CurrentUserNumber()}, {"@F7DataCzas", Clock::now()}};
}

StoredInternalDocument storeInternalDocument(const InternalDocument &document,
                                             const std::function<void(const StoredInternalDocument &)> &link)
{
    CheckClosedPeriod(RowOperation::Post, false, document.date);
    const int contract = document.kind == InternalKind::BadDebts ? 0 : contractOfEvent(document.event);
    Transaction together(database(), database().firmFolder());
    const int number = numDowWew(document.date);
    const InternalTotal total = totalOf(document.positions, document.date);
    StoredInternalDocument stored{.number = NrDowoduDW(number, document.date)};
    stored.id = insertCountedRow("DOWWEW",
                                 stamps()
                                     + ColumnValues{{"Data", document.date},
                                                    {"Rodzaj", int(document.kind)},
                                                    {"Nr kolejny", number},
                                                    {"Nr dowodu", stored.number},
                                                    {"Tresc", document.content},
                                                    {"Kwota", QVariant::fromValue(total.amount)},
                                                    {"Kolumna", total.column},
                                                    {"JestOpisWPozycjach", total.described},
                                                    {"@IZdarzenie1", keyOrNull(document.event)},
                                                    {"Zdarzenie2", document.description},
                                                    {"DataOd", document.from},
                                                    {"DataDo", document.to}});
    for (const InternalPosition &position : document.positions)
        insertRow("DWPOZ",
                  stamps()
                      + ColumnValues{{"@IDW", stored.id},
                                     {"@IKolumna", position.column},
                                     {"Kwota", QVariant::fromValue(position.amount)},
                                     {"Opis", position.description.left(position.longestDescription)},
                                     {"@IKontrakt", keyOrNull(position.contract > 0 ? position.contract : contract)},
                                     {"@IKsiegaPitDebt", keyOrNull(position.correctedEntry)}});
    if (link)
        link(stored);
    Transaction::afterCommit(database(), [] { dataModule<TKsDM>().showWritten(); });
    together.commit();
    return stored;
}
