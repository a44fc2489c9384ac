// The write-offs of a month for all assets.

#include "assets/srdm.h"

#include "assets/writeoffquestions.h"
#include "base/polish.h"
#include "core/condmessages.h"
#include "core/messages.h"
#include "core/opendatabase.h"
#include "core/progress.h"

void TSrDM::WriteOffMonth(const QzTable &assets, TRokMiesiac month)
{
    CheckNoPendingOperation();
    ReenableCondWarning(24);
    QList<int> chosen; // all questions come before the writing
    for (const int asset : ShownAssets(assets)) {
        const AssetBook book(asset);
        const int place = book.find(month);
        if (place < 0)
            continue;
        const BookMonth &row = book.months()[std::size_t(place)];
        if (!row.isMissing(BalanceTrack) && !row.isMissing(TaxTrack))
            continue;
        if (!book.lacksEarlier(month, BothTracks)
            || ShowCondWarning(24, FillQuestion(book, month), CondKind::Question) == Answer::Yes)
            chosen << asset;
    }
    if (chosen.isEmpty())
        return InfoMsg("Za miesiąc " + PolishUpperCase(MonthName(month.miesiac)) + ' ' + QString::number(month.rok)
                       + " nie ma już odpisów do wykonania.");

    Progress progress(20, int(chosen.size()), "Odpisy amortyzacyjne", "Odpisy amortyzacyjne");
    Transaction together(database(), folderOf("AMORTST"));
    for (const int asset : chosen) {
        AssetBook book(asset);
        progress.step(book.card()["Nr ewidencyjny"].asString() + " - " + book.card()["Nazwa"].asString());
        if (progress.broken())
            throw AbortError();
        book.writeOff(month, BothTracks);
        book.store();
    }
    together.commit();
    tblST.RefreshKeepPosition();
    showChangedPlan();
}
