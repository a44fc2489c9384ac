#include "pit/zusregister.h"

#include "core/detailrows.h"
#include "core/typedrows.h"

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

std::optional<Contributions> contributionsToPay(int owner, QDate month)
{
    std::optional<Contributions> left;
    for (const auto &[type, due, paid] :
         rowsOf<int, Currency, Currency>(R"(SELECT "Typ","ToPay","Paid" FROM bin."ZUSOWNER"
                              WHERE "@IOwner"=?1 AND "Rodzaj"=?2 AND "Rok"=?3 AND "MC"=?4)",
                                         {owner, int(Due), month.year(), month.month()})) {
        if (!left)
            left.emplace();
        (type == SocialInsurance       ? left->social
             : type == HealthInsurance ? left->health
                                       : left->labourFund) = positive(due - paid);
    }
    return left;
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
        {owner, year, month, type, int(Payment), int(Due)});
}

void ComputeZusContributions(const Row &owner, QDate first, QDate last, bool overwrite)
{
    const int id = owner["@I"].asInteger();
    std::vector<std::pair<QDate, Contributions>> months;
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
                                 {id, int(Due), month.year(), month.month(), type});
            if (stored.isNull())
                InsertRow("ZUSOWNER",
                          values
                              + ColumnValues{{"@IOwner", id},
                                             {"Rodzaj", int(Due)},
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
