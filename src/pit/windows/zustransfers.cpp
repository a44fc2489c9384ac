#include "pit/windows/zustransfers.h"

#include "base/dates.h"
#include "core/detailrows.h"
#include "core/firstlines.h"
#include "core/messages.h"
#include "core/session.h"
#include "data/dm.h"
#include "data/parameters.h"
#include "engine/condition.h"
#include "firms/earliercard.h"
#include "pit/zusregister.h"
#include "transfers/declarationtransfers.h"
#include "transfers/newamounts.h"
#include <ranges>

ZusTransfers::ZusTransfers() : DataModule("zusTransfers")
{
    QzTable &owner = DM().OwnerT, &parameters = dataModule<TdtmParam>().tblParam;
    owner.on.beforePost += [this, &owner] {
        m_before.clear();
        if (owner.state() == DatasetState::Edit && !owner.Silent())
            remember(StoredRows("OWNERS", R"("@I"=?1)", {owner["@I"].value()}));
    };
    owner.on.afterPost += [this] { follow("poprzedniej karty"); };
    parameters.on.beforePost += [this] {
        m_before.clear();
        remember(StoredRows("OWNERS", "1=1", {}));
    };
    parameters.on.afterPost += [this] { follow("poprzednich parametrów naliczania"); };
}

namespace {

/// The first month whose transfers may wait: earlier ones are paid.
QDate firstUnpaid()
{
    return StartOfMonthDate(WorkingDate()).addMonths(-2);
}

std::map<int, std::map<QDate, RegisteredDue>> registered()
{
    return registeredDue(std::min(firstUnpaid(), YearStartDate(WorkingDate())));
}

/// What owners have to pay for a month, by their cards and the parameters as they stand. These are read once.
class DueContributions {
public:
    Contributions of(const Row &owner, QDate month)
    {
        const auto known = m_rates.find(month);
        const ContributionRates &rates = known == m_rates.end()
            ? m_rates.emplace(month, contributionRates(month, true)).first->second
            : known->second;
        return reckonContributions(cardOn(owner, month), rates);
    }

private:
    std::map<QDate, ContributionRates> m_rates;
};

QString name(QDate month)
{
    return MonthName(month.month()).toLower() + ' ' + QString::number(month.year());
}

struct Outdated {
    Row owner;
    QList<QDate> months; ///< of the register
    QList<ContributionsChange> changes; ///< of months that transfers may wait for
};

/// A year is reckoned at once, and transfers pay what stands there.
bool isToBeReckonedAnew(const std::vector<Outdated> &owners, const QString &changed)
{
    QStringList lines;
    for (const auto &[owner, months, changes] : owners)
        if (!months.isEmpty())
            lines << owner["Nazwisko"].asString() + ' ' + owner["Imię"].asString() + ": " + name(months.first())
                    + (months.size() == 1 ? QString() : " - " + name(months.last()));
    return !lines.isEmpty()
        && ConfirmMsg("W ewidencji składek ZUS są jeszcze składki z " + changed + ":\r" + firstLines(lines)
                          + "\r\rZ niej biorą się przelewy. Naliczyć te składki na nowo?",
                      Buttons::YesNo, Answer::Yes)
        == Answer::Yes;
}

} // namespace

void ZusTransfers::remember(const QList<Row> &owners)
{
    const auto months = registered();
    DueContributions due;
    for (const Row &owner : owners) {
        const int id = owner["@I"].asInteger();
        std::map<QDate, Contributions> &before = m_before[id];
        if (const auto own = months.find(id); own != months.end())
            for (const auto &[month, amounts] : own->second)
                before[month] = due.of(owner, month);
        for (int later = 0; later < 3; ++later)
            before[firstUnpaid().addMonths(later)] = due.of(owner, firstUnpaid().addMonths(later));
    }
}

void ZusTransfers::follow(const QString &changed)
{
    const auto before = std::exchange(m_before, {});
    if (before.empty())
        return;
    auto months = registered();
    DueContributions due;
    std::vector<Outdated> outdated;
    const auto ids = std::views::keys(before);
    const auto [condition, values] = keyCondition(R"("@I")", QList<int>(ids.begin(), ids.end()));
    for (const Row &owner : StoredRows("OWNERS", condition, values)) {
        const int id = owner["@I"].asInteger();
        Outdated one{owner, {}, {}};
        for (const auto &[month, then] : before.at(id)) {
            const Contributions now = due.of(owner, month);
            if (now == then)
                continue;
            if (!UsesZusRegisterAt(owner, month)) {
                if (month >= firstUnpaid())
                    one.changes << ContributionsChange{.nip = owner["NIP"].asString(),
                                                       .year = month.year(),
                                                       .month = month.month(),
                                                       .social = now.social - then.social,
                                                       .health = now.health - then.health};
            } else if (const RegisteredDue &known = months[id][month]; known.is(then) && !known.is(now)) {
                one.months << month;
            }
        }
        if (!one.months.isEmpty() || !one.changes.isEmpty())
            outdated.push_back(std::move(one));
    }
    const bool isReckonedAnew = isToBeReckonedAnew(outdated, changed);
    for (auto &[owner, months, changes] : outdated) {
        if (isReckonedAnew)
            for (const QDate first : std::as_const(months))
                for (const auto &[month, more] : ComputeZusContributions(owner, first, first, true))
                    changes << ContributionsChange{
                        owner["NIP"].asString(), month.year(), month.month(), more.social, more.health,
                        more.labourFund};
        if (!changes.isEmpty())
            followContributions(changes, firmsThatPayFor(owner["@I"].asInteger()));
    }
}
