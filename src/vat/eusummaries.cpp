#include "vat/eusummaries.h"

#include "base/countries.h"
#include "base/dates.h"
#include "core/qztable.h"
#include "core/tablehelpers.h"
#include "core/typedrows.h"
#include "data/codes.h"
#include "data/dm.h"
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

template <typename... T>
static std::vector<std::tuple<T...>> tradeOf(const DeclarationPeriod &period, const QString &columns,
                                             const QString &order)
{
    const EntryKind services = period.year < 2010 ? EntryKind::EuSupply : EntryKind::ServiceExport;
    return rowsOf<T...>(
        "SELECT " + columns + tradeWithEu.arg(QzTable("KONTRAH").sqlName()) + order,
        {int(EntryKind::EuSupply), int(EntryKind::EuAcquisition), int(services), period.from(), period.to()});
}

/// The number is the same for each way to type it.
static QString numberOf(const EuContractor &contractor)
{
    return euNumberWithout(euCountryCode(contractor.country.value_or(-1)), contractor.nip.toUpper());
}

QList<EuSummary> euSummariesOf(const DeclarationPeriod &period)
{
    QList<EuSummary> summaries;
    QHash<QString, qsizetype> places;
    for (const auto &[kind, country, nip, net] :
         tradeOf<EntryKind, std::optional<int>, QString, std::optional<Currency>>(
             period, R"(k."Rodzaj", c."Kraj", c."Nip", sum(v."Netto"))",
             R"( GROUP BY k."Rodzaj", c."Kraj", c."Nip" ORDER BY k."Rodzaj", c."Nip", c."Kraj")")) {
        if (kind == EntryKind::EuAcquisition && net.value_or(0).isZero())
            continue; // only its deduction is in this period
        const EuSummary summary{transactionOf(kind), {country, nip}, net};
        const QString key = QString("%1 %2 ").arg(int(kind)).arg(country.value_or(-1)) + numberOf(summary.contractor);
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

bool filesEuSummariesMonthly(QDate day)
{
    const bool isBeforeChange = day < DM().CurrentFirmValue("UEMiesiecznyOd").toDate();
    return day.year() >= 2017 || (day.year() >= 2010 && GetFirmBoolean("UEMiesieczny") != isBeforeChange);
}

QStringList euContractorsWithoutNumber(const DeclarationPeriod &period)
{
    QStringList names;
    for (const auto &[name, country, nip, id] : tradeOf<QString, std::optional<int>, QString, int>(
             period, R"(DISTINCT c."Skrot", c."Kraj", c."Nip", c."@I")", R"( ORDER BY c."Skrot", c."@I")"))
        if (numberOf({country, nip}).isEmpty())
            names << name;
    return names;
}
