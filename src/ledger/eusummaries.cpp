#include "ledger/eusummaries.h"

#include "base/countries.h"
#include "core/opendatabase.h"
#include "core/qztable.h"
#include "data/codes.h"
#include <QHash>

static EuTransaction transactionOf(EntryKind entry)
{
    return entry == EntryKind::EuSupply     ? EuTransaction::Delivery
        : entry == EntryKind::EuAcquisition ? EuTransaction::Acquisition
                                            : EuTransaction::Service;
}

/// The periods' rows of the VAT registers with their entries and contractors.
static const QString tradeWithEu = R"(
    FROM firm."KSIEGA" AS k JOIN %1 AS c ON c."@I"=k."@IKontrah" JOIN firm."KSIEGVAT" AS v ON v."@IKsiega"=k."@I"
    WHERE k."Rodzaj" IN (?1,?2,?3) AND v."Data Vat" BETWEEN ?4 AND ?5 AND v."UE"=0)";

static QList<QVariantList> selectTrade(const QString &columns, const QString &order, const DeclarationPeriod &period)
{
    const EntryKind services = period.year < 2010 ? EntryKind::EuSupply : EntryKind::ServiceExport;
    return database().select(
        "SELECT " + columns + tradeWithEu.arg(QzTable("KONTRAH").SqlName()) + order,
        {int(EntryKind::EuSupply), int(EntryKind::EuAcquisition), int(services), period.from(), period.to()});
}

/// The number is the same for each way to type it.
static QString numberOf(const EuContractor &contractor)
{
    return EuNumberWithout(EuCountryCode(contractor.country.value_or(-1)), contractor.nip.toUpper());
}

static EuContractor contractorOf(const QVariant &country, const QVariant &nip)
{
    return {country.isNull() ? std::nullopt : std::optional(country.toInt()), nip.toString()};
}

QList<EuSummary> EuSummariesOf(const DeclarationPeriod &period)
{
    QList<EuSummary> summaries;
    QHash<QString, qsizetype> places;
    for (const QVariantList &row :
         selectTrade(R"(k."Rodzaj", c."Kraj", c."Nip", sum(v."Netto"))",
                     R"( GROUP BY k."Rodzaj", c."Kraj", c."Nip" ORDER BY k."Rodzaj", c."Nip", c."Kraj")", period)) {
        const EntryKind kind = EntryKind(row[0].toInt());
        const auto net = row[3].isNull() ? std::nullopt : std::optional(Currency::fromDouble(row[3].toDouble()));
        if (kind == EntryKind::EuAcquisition && net.value_or(0).isZero())
            continue; // only its deduction is in this period
        const EuSummary summary{transactionOf(kind), contractorOf(row[1], row[2]), net};
        const QString key = row[0].toString() + ' ' + row[1].toString() + ' ' + numberOf(summary.contractor);
        if (const auto known = places.constFind(key); known != places.cend()) {
            std::optional<Currency> &sum = summaries[*known].net;
            sum = sum.value_or(0) + net.value_or(0);
            continue;
        }
        places.insert(key, summaries.size());
        summaries.push_back(summary);
    }
    return summaries;
}

QStringList EuContractorsWithoutNumber(const DeclarationPeriod &period)
{
    QStringList names;
    for (const QVariantList &row :
         selectTrade(R"(DISTINCT c."Skrot", c."Kraj", c."Nip", c."@I")", R"( ORDER BY c."Skrot", c."@I")", period))
        if (numberOf(contractorOf(row[1], row[2])).isEmpty())
            names << row[0].toString();
    return names;
}
