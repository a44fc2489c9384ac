// Plans that came over from an earlier program are brought into the form that this one reads: a row for each month from
// the acceptance on, one for both tracks, with sums that go on from month to month.

#include "assets/plansofold.h"

#include "assets/assetbook.h"
#include "core/progress.h"
#include "core/session.h"
#include "core/settings.h"
#include "core/typedrows.h"

static const QString planKey = "CheckAmortBoZw", separateKey = "CheckFirmOddzielnaAmo";

/// Done when the last asset is: a break only puts the rest off.
static void renewPlans()
{
    const auto assets = rowsOf<int>(R"(SELECT DISTINCT "@I_ST" FROM firm."AMORTST" ORDER BY 1)");
    Progress progress(21, int(assets.size()), "Aktualizowanie danych", "ŚRODKI TRWAŁE - plan amortyzacji");
    for (const auto &[asset] : assets) {
        if (progress.broken())
            return;
        progress.step();
        AssetBook(asset).renew();
    }
    ProgIniWriteBool(session().firm().section(), planKey, true);
}

/// A firm whose assets all have one track doesn't ask about the other.
static void dropUnusedTrack()
{
    const int separate = database().value(R"(SELECT max("Oddzielna amortyzacja") FROM firm."ST")").toInt();
    const bool any = !database().value(R"(SELECT 1 FROM firm."ST" LIMIT 1)").isNull();
    if (any && separate == 0)
        database().exec(R"(UPDATE bin."FIRM" SET "OddzielnaAmortyzacja"=0 WHERE "@I"=?1)", {session().firm().number});
    ProgIniWriteBool(session().firm().section(), separateKey, true);
}

void renewOldAssets()
{
    const QString section = session().firm().section();
    if (!ProgIniReadBool(section, planKey))
        renewPlans();
    if (!ProgIniReadBool(section, separateKey))
        dropUnusedTrack();
}
