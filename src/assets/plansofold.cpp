// Plans that came over from an earlier program are brought into the form that this one reads: a row for each month from
// the acceptance on, one for both tracks, with sums that go on from month to month.

#include "assets/plansofold.h"

#include "assets/assetbook.h"
#include "core/progress.h"
#include "core/repair.h"
#include "core/session.h"
#include "core/typedrows.h"

static void renewPlans()
{
    const auto assets = rowsOf<int>(R"(SELECT DISTINCT "@I_ST" FROM firm."AMORTST" ORDER BY 1)");
    Progress progress(21, int(assets.size()), "Aktualizowanie danych", "ŚRODKI TRWAŁE - plan amortyzacji");
    for (const auto &[asset] : assets) {
        if (progress.broken())
            throw AbortError();
        progress.step();
        AssetBook(asset).renew();
    }
}

/// A firm whose assets all have one track doesn't ask about the other.
static void dropUnusedTrack()
{
    const int separate = database().value(R"(SELECT max("Oddzielna amortyzacja") FROM firm."ST")").toInt();
    const bool any = !database().value(R"(SELECT 1 FROM firm."ST" LIMIT 1)").isNull();
    if (any && separate == 0)
        database().exec(R"(UPDATE bin."FIRM" SET "OddzielnaAmortyzacja"=0 WHERE "@I"=?1)", {session().firm().number});
}

void renewOldAssets()
{
    const QString books = database().firmFolder();
    try {
        onceInBooks(books, "CheckAmortBoZw", renewPlans);
    } catch (const AbortError &) { // a break only puts the rest off
    }
    onceInBooks(books, "CheckFirmOddzielnaAmo", dropUnusedTrack);
}
