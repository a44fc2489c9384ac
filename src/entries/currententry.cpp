#include "entries/currententry.h"

#include "currencies/currencies.h"
#include "data/dm.h"
#include "data/vatmodes.h"
#include "data/vatrates.h"
#include "entries/vatperiods.h"

bool CurrentEntry::isVatLedger() const
{
    return modes.VatWindowActive && tblKsiega.Window ? *modes.VatWindowActive
                                                     : VatStatusAt(tblKsiega["Data wpisu"].asDate()).vatPayer;
}

bool CurrentEntry::hasPositions() const
{
    return !database()
                .value(R"(SELECT 1 FROM firm."KSIEGPOZ" WHERE "@IKsiega"=?1 LIMIT 1)", {tblKsiega["@I"].value()})
                .isNull();
}

bool CurrentEntry::IsOpeningBalance() const
{
    return DM().IsFullAccounting() && kind() == EntryKind::OpeningBalance;
}

QDate CurrentEntry::dayOfVatRate() const
{
    return vatRateDay(kind(), tblKsiega["Data otrzym./sprzed."].asDate(), tblKsiega["Data wystawienia"].asDate());
}

std::optional<Books::Method> CurrentEntry::methodOfCorrected() const
{
    const int corrected = tblKsiega["@KorektaDoI"].asInteger();
    return corrected > 0 && kind() == EntryKind::Purchase ? methodOfPurchase(corrected) : std::nullopt;
}

bool CurrentEntry::IsSaleOrPurchase() const
{
    return kind() == EntryKind::Sale || kind() == EntryKind::Purchase;
}

bool CurrentEntry::isFromFarmer() const
{
    return tblKsiega["Sposob rozlicz. vat"].asInteger() == farmerInvoiceMode;
}

// --- Its currency

bool CurrentEntry::isForeign() const
{
    return isForeignCurrency(tblKsiega["@IWaluta"].asInteger());
}

bool CurrentEntry::IsCurrencyVatInPln() const
{
    return IsSaleOrPurchase() && tblKsiega["IsVat"].asBoolean() && tblKsiega["VatInPLN"].asBoolean() && isForeign();
}

ExchangeRate CurrentEntry::exchange() const
{
    return {tblKsiega["Kurs"].asCurrency(), dataModule<TdtmWaluty>().unitOf(tblKsiega["@IWaluta"].asInteger())};
}

// --- What it names

static QVariant valueOf(const QString &dictionary, const char *column, const Field &id)
{
    return database().value(QString(R"(SELECT "%1" FROM %2 WHERE "@I"=?1)").arg(column, dictionary), {id.value()});
}

QVariant CurrentEntry::ofEvent(const char *column) const
{
    return valueOf(sqlNameOf("ZDARZEN"), column, tblKsiega["@IZdarzenie1"]);
}

QVariant CurrentEntry::ofContractor(const char *column) const
{
    return valueOf(sqlNameOf("KONTRAH"), column, tblKsiega["@IKontrah"]);
}

// --- What may be chosen for it

Choices CurrentEntry::kinds() const
{
    return offeredKinds(booksOfFirm());
}

Choices CurrentEntry::columns() const
{
    return offeredColumns(booksOfFirm(), kind());
}

Choices CurrentEntry::rates() const
{
    return offeredRates(booksOfFirm(), kind(), tblKsiega["NabywcaPodatnikiem"].asBoolean());
}

bool CurrentEntry::differs(const QString &column) const
{
    return tblKsiega[column].value() != tblKsiega[column].oldValue();
}
