#include "checks/missingfields.h"

#include "core/condmessages.h"
#include "core/messages.h"
#include "core/requiredvalues.h"
#include "data/dm.h"
#include "entries/currententry.h"

using enum EntryKind;

void askAboutMissing(const CurrentEntry &entry)
{
    QzTable &tblKsiega = entry.tblKsiega;
    const auto lacks = [&](const char *column) { return tblKsiega[column].isNull(); };
    refuseWithout(tblKsiega, {{"Data wpisu", !lacks("Data wpisu")}}); // no month would show it
    if (!tblKsiega.BeforePostConfirmation)
        return;
    const EntryKind kind = entry.kind();
    const bool hasContractor = tblKsiega["@IKontrah"].asInteger() != 0;
    const bool forSummary = kind == Sale && tblKsiega["Sprzedaz_okresowa"].asBoolean();
    if (!hasContractor && (forSummary || kind == EuSupply || kind == EuAcquisition))
        throw wrongField("Kontrahent", "Nieokreślony kontrahent");
    const bool isDocument = kind != OpeningBalance && kind != ResultTransfer;
    const bool ofSomebody = isPurchase(kind) || isSale(kind) || kind == InternalInvoice; // wages are nobody's
    const bool hasAmounts = !lacks("Przychod") || !lacks("Rozchod") || kind == ResultTransfer || kind == Stocktaking
        || tblKsiega["Tylko rejestr VAT"].asBoolean()
        || DM().IsFullAccounting(); // whose accounts are kept elsewhere: here are its VAT registers
    const RequiredValues values{
        {"Uwagi", kind != InternalDocument || !hasContractor || lacks("@U") || !lacks("Uwagi")},
        {"Kontrahent", !ofSomebody || hasContractor},
        {"Nr dowodu", !isDocument || !lacks("Nr dowodu")},
        {"Data wystawienia", !isDocument || !lacks("Data wystawienia")},
        {"Opis zdarzenia gospodarczego", !tblKsiega["Zdarzenie"].asString().trimmed().isEmpty(), "Zdarzenie1"},
        {"Przychód", hasAmounts},
        {"Rozchód", hasAmounts},
        {"Nieokreślone pozycje wpisu.", entry.hasPositions()}};
    const bool isTakings =
        kind == Sale && !hasContractor && std::ranges::count(values, false, &RequiredValue::given) == 1;
    if (!isTakings)
        return askWithout(tblKsiega, values);
    // A day's takings are nobody's: Enter goes on, and who sells nothing else needn't be asked.
    if (userAgrees(CondMessage::TakingsOfNobody,
                   "Nieokreślone pola w oknie " + tblKsiega.outTableName() + ":\r- Kontrahent\r\r\rKontynuować?"))
        return;
    ReenableCondWarning(CondMessage::TakingsOfNobody); // a "Nie" for ever would let no such sale be stored
    AbortError goesBack;
    goesBack.field = "Kontrahent";
    throw goesBack;
}
