#include "internal/posting.h"

#include "core/closedperiod.h"
#include "engine/othercomputers.h"
#include "internal/ksdm.h"
#include "ledger/booking.h"
#include "ledger/dtmksiega.h"
#include "payments/typeddocuments.h"

bool hasAmount(int document)
{
    return std::ranges::any_of(positionsOfDocument(document),
                               [](const InternalPosition &position) { return !position.amount.isZero(); });
}

int bookInternalDocument(int document)
{
    Transaction together(database(), database().firmFolder());
    refuseTypedRows(database(), database().firmFolder(), "DOWWEW", {document}); // its positions may be half of it
    const Row stored = storedRows("DOWWEW", R"("@I"=?1)", {document}).value(0);
    refuseLeftRows("DOWWEW", {document}, "Dowód wewnętrzny nr " + stored["Nr dowodu"].asString());
    if (const int entry = stored["@I_KSIEGI"].asInteger(); entry > 0)
        return entry;
    if (!stored["Lp"].isNull())
        throw Error("Nie można zaksięgować dowodu, któremu ręcznie określono pole LP W KSIĘDZE.");
    if (!hasAmount(document))
        return 0;
    EntryToBook entry{.entered = stored["Data"].asDate(),
                      .number = stored["Nr dowodu"].asString(),
                      .event = stored["@IZdarzenie1"].asInteger(),
                      .description = stored["Zdarzenie2"].asString(),
                      .others = {{"Powiazanie_DW", 1}}};
    for (const InternalPosition &position : positionsOfDocument(document))
        entry.positions.push_back(
            {.column = position.column, .amount = position.amount, .contract = position.contract});
    refuseToCreate(dataModule<TdtmKsiega>().tblKsiega);
    refuseWhileEntryIsTyped("Nie można zaksięgować dowodu wewnętrznego nr " + entry.number);
    const int booked = bookEntry(entry);
    const QVariant number = database().value(R"(SELECT "Lp" FROM firm."KSIEGA" WHERE "@I"=?1)", {booked});
    updateRow("DOWWEW", document, {{"@I_KSIEGI", booked}, {"Lp", number}});
    Transaction::afterCommit(database(), [] { dataModule<TKsDM>().showWritten(); });
    together.commit();
    return booked;
}
