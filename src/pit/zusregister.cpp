#include "pit/zusregister.h"

#include "base/dates.h"
#include "base/formats.h"
#include "core/detailrows.h"
#include "core/typedrows.h"
#include "firms/earliercard.h"
#include "pit/sources.h"

Contributions contributionsPaid(int owner, QDate from, QDate to)
{
    Contributions paid;
    for (const auto &[type, amount, deducted] :
         rowsOf<int, Currency, Currency>(R"(SELECT "Typ",sum("Paid"),sum("DoOdliczenia") FROM bin."ZUSOWNER"
                              WHERE "@IOwner"=?1 AND "Rodzaj"=?2 AND "Data" BETWEEN ?3 AND ?4 GROUP BY "Typ")",
                                         {owner, int(Payment), from, to})) {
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
    for (const auto &[type, row, due, payment] : rowsOf<int, int, Currency, Currency>(
             R"(SELECT "Typ","Rodzaj",sum("ToPay"),sum("Paid") FROM bin."ZUSOWNER"
                WHERE "@IOwner"=?1 AND "Rok"=?2 AND "MC"=?3 GROUP BY "Typ","Rodzaj")",
             {owner["@I"].value(), month.year(), month.month()})) {
        isReckoned = isReckoned || row == Due;
        partOf(row == Due ? left : paid, type) = row == Due ? positive(due - payment) : payment;
    }
    if (isReckoned)
        return left;
    Contributions due = contributionsDue(owner, month);
    for (const int type : contributionTypesOf(cardOn(owner, month)))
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
    if (!cardOn(owner, month)["ZusDataZapl"].asBoolean())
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
                 {owner["@I"].value(), int(Payment), year, month}))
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

bool RegisteredDue::is(const Contributions &due) const
{
    return social.value_or(due.social) == due.social && health.value_or(due.health) == due.health
        && labourFund.value_or(due.labourFund) == due.labourFund;
}

std::map<int, std::map<QDate, RegisteredDue>> registeredDue(QDate since)
{
    std::map<int, std::map<QDate, RegisteredDue>> months;
    for (const auto &[owner, year, month, type, due] : rowsOf<int, int, int, int, Currency>(
             R"(SELECT "@IOwner","Rok","MC","Typ","ToPay" FROM bin."ZUSOWNER"
                WHERE "Rodzaj"=?1 AND "MC" BETWEEN 1 AND 12 AND "Rok"*12+"MC">=?2)",
             {int(Due), since.year() * 12 + since.month()})) {
        RegisteredDue &known = months[owner][QDate(year, month, 1)];
        (type == SocialInsurance ? known.social : type == HealthInsurance ? known.health : known.labourFund) = due;
    }
    return months;
}

QStringList outdatedContributions(const Row &owner, QDate from, QDate to)
{
    QStringList months;
    const auto all = registeredDue(from);
    const auto own = all.find(owner["@I"].asInteger());
    if (own == all.end())
        return months;
    for (const auto &[month, known] : own->second) {
        if (month > to || !UsesZusRegisterAt(owner, month))
            continue;
        const Contributions now = contributionsDue(owner, month, true);
        if (!known.is(now))
            months << MonthName(month.month()) + ' ' + QString::number(month.year()) + ": "
                    + formatMoney(known.social.value_or(0) + known.health.value_or(0) + known.labourFund.value_or(0))
                    + ", a powinno być "
                    + formatMoney((known.social ? now.social : Currency()) + (known.health ? now.health : Currency())
                                  + (known.labourFund ? now.labourFund : Currency()));
    }
    return months;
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
        {owner, year, month, type, int(Payment), int(Due)});
}

std::vector<std::pair<QDate, Contributions>> ComputeZusContributions(const Row &owner, QDate first, QDate last,
                                                                     bool overwrite)
{
    const int id = owner["@I"].asInteger();
    std::vector<std::pair<QDate, Contributions>> months;
    for (QDate month = first; month <= last; month = month.addMonths(1))
        months.emplace_back(month, contributionsDue(owner, month));

    std::vector<std::pair<QDate, Contributions>> changes;
    Transaction together(database(), database().installationFolder());
    for (const auto &[month, due] : months) {
        Contributions change;
        for (const int type : contributionTypesOf(cardOn(owner, month))) {
            const Currency amount = type == SocialInsurance ? due.social
                : type == HealthInsurance                   ? due.health
                                                            : due.labourFund;
            const ColumnValues values{
                {"ToPay", QVariant::fromValue(amount)},
                {"DoOdliczenia", type == HealthInsurance ? QVariant::fromValue(due.healthDeducted) : QVariant()}};
            const auto stored =
                rowOf<int, Currency>(R"(SELECT "@I","ToPay" FROM bin."ZUSOWNER" WHERE "@IOwner"=?1 AND "Rodzaj"=?2
                                                          AND "Rok"=?3 AND "MC"=?4 AND "Typ"=?5)",
                                     {id, int(Due), month.year(), month.month(), type});
            if (!stored) {
                InsertRow("ZUSOWNER",
                          values
                              + ColumnValues{{"@IOwner", id},
                                             {"Rodzaj", int(Due)},
                                             {"Rok", month.year()},
                                             {"MC", month.month()},
                                             {"Typ", type},
                                             {"Closed", false}});
            } else if (overwrite) {
                const auto &[row, before] = *stored;
                UpdateRow("ZUSOWNER", row, values);
                partOf(change, type) = amount - before;
            }
            allocatePayments(id, month.year(), month.month(), type);
        }
        if (change != Contributions())
            changes.emplace_back(month, change);
    }
    together.commit();
    return changes;
}
