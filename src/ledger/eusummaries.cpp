#include "ledger/eusummaries.h"

#include "core/opendatabase.h"
#include "core/qztable.h"
#include "data/codes.h"

static EuTransaction transactionOf(EntryKind entry)
{
    return entry == EntryKind::EuSupply     ? EuTransaction::Delivery
        : entry == EntryKind::EuAcquisition ? EuTransaction::Acquisition
                                            : EuTransaction::Service;
}

QList<EuSummary> EuSummariesOf(const DeclarationPeriod &period)
{
    const QString sql = R"(
        SELECT k."Rodzaj", c."Kraj", c."Nip", sum(v."Netto")
        FROM firm."KSIEGA" AS k JOIN %1 AS c ON c."@I"=k."@IKontrah" JOIN firm."KSIEGVAT" AS v ON v."@IKsiega"=k."@I"
        WHERE k."Rodzaj" IN (?1,?2,?3) AND v."Data Vat" BETWEEN ?4 AND ?5 AND v."UE"=0
        GROUP BY k."Rodzaj", c."Kraj", c."Nip" ORDER BY k."Rodzaj", c."Nip", c."Kraj")";
    const EntryKind services = period.year < 2010 ? EntryKind::EuSupply : EntryKind::ServiceExport;
    QList<EuSummary> summaries;
    for (const QVariantList &row : database().select(
             sql.arg(QzTable("KONTRAH").SqlName()),
             {int(EntryKind::EuSupply), int(EntryKind::EuAcquisition), int(services), period.from(), period.to()}))
        summaries.push_back(
            {.kind = transactionOf(EntryKind(row[0].toInt())),
             .contractor = {.country = row[1].isNull() ? std::nullopt : std::optional(row[1].toInt()),
                            .nip = row[2].toString()},
             .net = row[3].isNull() ? std::nullopt : std::optional(Currency::fromDouble(row[3].toDouble()))});
    return summaries;
}
