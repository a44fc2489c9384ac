#pragma once

#include "core/relations.h"
#include "core/typedrows.h"
#include "ledger/dtmksiega.h"
#include "maintenance/coherence.h"

/// Where the books of the current firm disagree with themselves, a line each: sums, links, numbers and use counters of
/// all entries, however many have kept them and whatever happened.
inline QStringList disagreements()
{
    auto &books = dataModule<TdtmKsiega>();
    books.tblKsiega.EnsureOpen();
    books.finishPutOff();
    QStringList found;
    const QString uses = R"(SELECT "@I","@UC" FROM firm."KONTRAH" ORDER BY "@I")";
    const auto before = database().select(uses);
    RebuildUseCounters([](int) {}, [](const QString &, const QString &) {}, true);
    const auto counted = database().select(uses);
    for (qsizetype i = 0; i < counted.size(); ++i)
        if (before.value(i) != counted[i])
            found << QString("contractor %1 is used %2 times, not %3")
                         .arg(counted[i][0].toString(), counted[i][1].toString(), before.value(i).value(1).toString());
    for (const CoherenceCheck &check : coherenceChecks())
        if (const int count = check.count())
            found << check.name + ' ' + QString::number(count);
    for (const auto &[entry, number, rank] : rowsOf<int, int, int>(
             R"(SELECT "@I","Lp","rank" FROM (SELECT "@I","Lp",row_number() OVER (ORDER BY "Data wpisu","@I") AS "rank"
                                              FROM firm."KSIEGA") AS ranked WHERE "Lp" IS DISTINCT FROM "rank")"))
        found << QString("entry %1 has the number %2, not %3").arg(entry).arg(number).arg(rank);
    return found;
}
