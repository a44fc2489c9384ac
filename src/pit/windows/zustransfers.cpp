#include "pit/windows/zustransfers.h"

#include "base/dates.h"
#include "core/fieldhelpers.h"
#include "core/session.h"
#include "data/dm.h"
#include "pit/contributions.h"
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
    if (!changes.isEmpty())
        followContributions(changes, firmsThatPayFor(owner["@I"].asInteger()));
}
