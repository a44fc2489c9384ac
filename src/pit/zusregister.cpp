#include "pit/zusregister.h"

#include "base/dates.h"
#include "core/detailrows.h"
#include "core/typedrows.h"
#include "pit/sources.h"

Contributions contributionsPaid(int owner, QDate from, QDate to)
{
    Contributions paid;
    for (const auto &[type, amount, deducted] :
         rowsOf<int, Currency, Currency>(R"(SELECT "Typ",sum("Paid"),sum("DoOdliczenia") FROM bin."ZUSOWNER"
                              WHERE "@IOwner"=?1 AND "Rodzaj"=?2 AND "Data" BETWEEN ?3 AND ?4 GROUP BY "Typ")",
                                         {owner, int(ContributionRow::Payment), from, to})) {
        if (type == SocialInsurance)
            paid.social = amount;
        if (type == LabourFund)
            paid.labourFund = amount;
        if (type == HealthInsurance) {
            paid.health = amount;
            paid.healthDeducted = deducted;
        }
    }
    return paid;
}

static Currency &partOf(Contributions &all, int type)
{
    return type == SocialInsurance ? all.social : type == HealthInsurance ? all.health : all.labourFund;
}

/// By the register, or by the owner's card while the month isn't reckoned there.
static Contributions leftToPay(const Row &owner, QDate month)
{
    Contributions left, paid;
    bool isReckoned = false;
    for (const auto &[type, row, due, payment] : rowsOf<int, ContributionRow, Currency, Currency>(
             R"(SELECT "Typ","Rodzaj",sum("ToPay"),sum("Paid") FROM bin."ZUSOWNER"
                WHERE "@IOwner"=?1 AND "Rok"=?2 AND "MC"=?3 GROUP BY "Typ","Rodzaj")",
             {owner["@I"].value(), month.year(), month.month()})) {
        isReckoned = isReckoned || row == ContributionRow::Due;
        partOf(row == ContributionRow::Due ? left : paid, type) =
            row == ContributionRow::Due ? positive(due - payment) : payment;
    }
    if (isReckoned)
        return left;
    Contributions due = contributionsDue(owner, month);
    for (const int type : contributionTypesOf(owner))
        partOf(left, type) = positive(partOf(due, type) - partOf(paid, type));
    return left;
}

/// Whether the contributions of the month are paid with this declaration. It may deduct none: those of the month before
/// were none.
static bool belongTo(const Row &declaration, int owner, QDate month)
{
    const std::vector<IncomeSource> sources = SourcesOf(owner);
    const QDate begun = firstBusinessDay(sources), ended = lastBusinessDay(sources);
    if (begun > EndOfMonthDate(month) || (ended.isValid() && ended < month)) // an unknown beginning is long ago
        return false;
    const RowValue linear = declaration["@PIT5L"];
    const TaxKind settlement = linear.isNull() ? TaxKind::Pit28 : linear.asBoolean() ? TaxKind::Pit5L : TaxKind::Pit5;
    return deductsContributions(settlement, sources, month,
                                modeAt(TaxModesOf(owner).income, YearStartDate(month)).linear);
}

Contributions contributionsToPay(const Row &owner, const Row &declaration)
{
    const QDate month(declaration["Rok"].asInteger(), declaration["Miesiac"].asInteger() + 1, 1);
    if (UsesZusRegisterAt(owner, month))
        return leftToPay(owner, month);
    const auto isAsProposed = [&](const QString &column) {
        return declaration[column].asCurrency() == declaration["Default" + column].asCurrency();
    };
    const bool isProposed = isAsProposed("O0_spoleczne") && isAsProposed("L0_zdrowotne");
    if (declaration["@PIT28K"].asBoolean()) { // a quarter deducts three months, and each is paid by itself
        if (firstBusinessDay(SourcesOf(owner["@I"].asInteger())) > EndOfMonthDate(month))
            return {};
        const Contributions ofMonth = contributionsDue(owner, month);
        const bool deducts = declaration["O0_spoleczne"].asCurrency().sign() > 0
            || declaration["L0_zdrowotne"].asCurrency().sign() > 0
            || (isProposed && belongTo(declaration, owner["@I"].asInteger(), month));
        return deducts ? Contributions{.social = ofMonth.social, .health = ofMonth.health} : Contributions();
    }
    const Currency proposedHealth = declaration["L0_zdrowotne_zapl"].asCurrency();
    Contributions due{.social = declaration["O0_spoleczne"].asCurrency(), .health = proposedHealth};
    if (proposedHealth.isZero() && declaration["L0_zdrowotne"].asCurrency().sign() > 0) // the tax gives back a part
        due.health = std::max(contributionsDue(owner, month).health, declaration["L0_zdrowotne"].asCurrency());
    if (!owner["ZusDataZapl"].asBoolean())
        return due;
    const Contributions ofMonth = contributionsDue(owner, month);
    if (isProposed && belongTo(declaration, owner["@I"].asInteger(), month))
        return {.social = ofMonth.social, .health = ofMonth.health};
    if (due.social.sign() > 0 && due.social == declaration["DefaultO0_spoleczne"].asCurrency())
        due.social = ofMonth.social;
    if (!proposedHealth.isZero())
        due.health = ofMonth.health;
    return due;
}

Contributions contributionsRecorded(const Row &owner, const Row &declaration)
{
    const int year = declaration["Rok"].asInteger(), month = declaration["Miesiac"].asInteger() + 1;
    Contributions recorded;
    if (UsesZusRegisterAt(owner, QDate(year, month, 1)))
        for (const auto &[type, paid] : rowsOf<int, Currency>(
                 R"(SELECT "Typ",sum("Paid") FROM bin."ZUSOWNER" WHERE "@IOwner"=?1 AND "Rodzaj"=?2 AND "Rok"=?3
                    AND "MC"=?4 GROUP BY "Typ")",
                 {owner["@I"].value(), int(ContributionRow::Payment), year, month}))
            partOf(recorded, type) = paid;
    return recorded;
}

QList<int> contributionTypesOf(const Row &owner)
{
    QList<int> types;
    if (owner["Ilosc_skladek"].asInteger() > 0)
        types << SocialInsurance;
    if (owner["Ilosc_skladek_zdrow"].asInteger() > 0)
        types << HealthInsurance;
    if (owner["CzyZUS53"].asBoolean())
        types << LabourFund;
    return types;
}

void allocatePayments(int owner, int year, int month, int type)
{
    database().exec(
        R"(UPDATE bin."ZUSOWNER" AS due SET
             "Paid"=(SELECT sum("Paid") FROM bin."ZUSOWNER" p WHERE p."Rodzaj"=?5 AND p."@IOwner"=?1 AND p."Rok"=?2
                       AND p."MC"=?3 AND p."Typ"=?4),
             "Saldo"=round(coalesce("ToPay",0)
               -coalesce((SELECT sum("Paid") FROM bin."ZUSOWNER" p WHERE p."Rodzaj"=?5 AND p."@IOwner"=?1 AND p."Rok"=?2
                            AND p."MC"=?3 AND p."Typ"=?4),0),2)
           WHERE "Rodzaj"=?6 AND "@IOwner"=?1 AND "Rok"=?2 AND "MC"=?3 AND "Typ"=?4)",
        {owner, year, month, type, int(ContributionRow::Payment), int(ContributionRow::Due)});
}

void ComputeZusContributions(const Row &owner, QDate first, QDate last, bool overwrite)
{
    const int id = owner["@I"].asInteger();
    std::vector<std::pair<QDate, Contributions>> months; // reckoned before the transaction: parameters may be missing
    for (QDate month = first; month <= last; month = month.addMonths(1))
        months.emplace_back(month, contributionsDue(owner, month));

    Transaction together(database(), database().installationFolder());
    for (const auto &[month, due] : months)
        for (const int type : contributionTypesOf(owner)) {
            const Currency amount = type == SocialInsurance ? due.social
                : type == HealthInsurance                   ? due.health
                                                            : due.labourFund;
            const ColumnValues values{
                {"ToPay", QVariant::fromValue(amount)},
                {"DoOdliczenia", type == HealthInsurance ? QVariant::fromValue(due.healthDeducted) : QVariant()}};
            const QVariant stored =
                database().value(R"(SELECT "@I" FROM bin."ZUSOWNER" WHERE "@IOwner"=?1 AND "Rodzaj"=?2
                                    AND "Rok"=?3 AND "MC"=?4 AND "Typ"=?5)",
                                 {id, int(ContributionRow::Due), month.year(), month.month(), type});
            if (stored.isNull())
                InsertRow("ZUSOWNER",
                          values
                              + ColumnValues{{"@IOwner", id},
                                             {"Rodzaj", int(ContributionRow::Due)},
                                             {"Rok", month.year()},
                                             {"MC", month.month()},
                                             {"Typ", type},
                                             {"Closed", false}});
            else if (overwrite)
                UpdateRow("ZUSOWNER", stored.toInt(), values);
            allocatePayments(id, month.year(), month.month(), type);
        }
    together.commit();
}
