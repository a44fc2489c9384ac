#include "pit/windows/zustransfers.h"

#include "base/dates.h"
#include "core/fieldhelpers.h"
#include "core/messages.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include "pit/zusregister.h"
#include "transfers/declarationtransfers.h"
#include "transfers/newamounts.h"

ZusTransfers::ZusTransfers() : DataModule("zusTransfers")
{
    QzTable &owner = DM().OwnerT;
    owner.on.beforePost += [this, &owner] {
        m_before.reset();
        if (owner.state() == DatasetState::Edit && !owner.Silent())
            m_before = StoredRows("OWNERS", R"("@I"=?1)", {owner["@I"].value()}).value(0);
    };
    owner.on.afterPost += [this] {
        if (m_before)
            follow();
        m_before.reset();
    };
}

namespace {

/// Months of the register that have what the former card asked for. What was typed there stays.
QList<QDate> reckonedBefore(const Row &owner, const Row &before, QDate since)
{
    QList<QDate> months;
    for (const auto &[year, number, social, health, labourFund] :
         rowsOf<int, int, std::optional<Currency>, std::optional<Currency>, std::optional<Currency>>(
             R"(SELECT "Rok","MC",sum(CASE WHEN "Typ"=51 THEN "ToPay" END),sum(CASE WHEN "Typ"=52 THEN "ToPay" END),
                  sum(CASE WHEN "Typ"=53 THEN "ToPay" END)
                FROM bin."ZUSOWNER" WHERE "@IOwner"=?1 AND "Rodzaj"=?2 AND "Rok"*12+"MC">=?3 GROUP BY "Rok","MC"
                ORDER BY "Rok","MC")",
             {owner["@I"].value(), int(Due), since.year() * 12 + since.month()})) {
        const QDate month(year, number, 1);
        const Contributions then = contributionsDue(before, month, true), now = contributionsDue(owner, month, true);
        const std::array parts{std::tuple(social, then.social, now.social), std::tuple(health, then.health, now.health),
                               std::tuple(labourFund, then.labourFund, now.labourFund)};
        const auto isReckoned = [](const auto &part) {
            return std::get<0>(part).value_or(std::get<1>(part)) == std::get<1>(part);
        };
        const auto isOther = [](const auto &part) {
            return std::get<0>(part) && std::get<1>(part) != std::get<2>(part);
        };
        if (UsesZusRegisterAt(owner, month) && std::ranges::all_of(parts, isReckoned)
            && std::ranges::any_of(parts, isOther))
            months << month;
    }
    return months;
}

/// A year is reckoned at once, and transfers pay what stands there.
void reckonAnew(const Row &owner, const QList<QDate> &months, QList<ContributionsChange> &changes)
{
    const auto name = [](QDate month) {
        return MonthName(month.month()).toLower() + ' ' + QString::number(month.year());
    };
    if (months.isEmpty()
        || ConfirmMsg(
               "W ewidencji składek ZUS są jeszcze składki z poprzedniej karty ("
                   + (months.size() == 1 ? name(months.first()) : name(months.first()) + " - " + name(months.last()))
                   + "), a z niej biorą się przelewy.\r\rNaliczyć je według zmienionej karty?",
               Buttons::YesNo, Answer::Yes)
            != Answer::Yes)
        return;
    for (const QDate first : months)
        for (const auto &[month, more] : ComputeZusContributions(owner, first, first, true))
            changes << ContributionsChange{
                owner["NIP"].asString(), month.year(), month.month(), more.social, more.health, more.labourFund};
}

} // namespace

void ZusTransfers::follow() const
{
    const Row owner = CurrentRow(DM().OwnerT);
    const QDate last = StartOfMonthDate(WorkingDate());
    QList<ContributionsChange> changes;
    for (QDate month = last.addMonths(-2); month <= last; month = month.addMonths(1)) { // earlier ones are paid
        if (UsesZusRegisterAt(owner, month))
            continue;
        const Contributions before = contributionsDue(*m_before, month, true),
                            now = contributionsDue(owner, month, true);
        if (now.social != before.social || now.health != before.health)
            changes << ContributionsChange{.nip = owner["NIP"].asString(),
                                           .year = month.year(),
                                           .month = month.month(),
                                           .social = now.social - before.social,
                                           .health = now.health - before.health};
    }
    reckonAnew(owner, reckonedBefore(owner, *m_before, last.addMonths(-2)), changes);
    if (!changes.isEmpty())
        followContributions(changes, firmsThatPayFor(owner["@I"].asInteger()));
}
