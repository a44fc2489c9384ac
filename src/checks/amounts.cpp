#include "checks/amounts.h"

#include "base/formats.h"
#include "checks/questions.h"
#include "core/requiredvalues.h"
#include "currencies/currencies.h"
#include "data/dm.h"
#include "entries/currententry.h"

void checkRateKnown(const CurrentEntry &entry)
{
    if (entry.isForeign() && std::min(entry.tblKsiega["Kurs"].asCurrency(), entry.tblKsiega["KursV"].asCurrency()) <= 0)
        throw wrongField("Kurs",
                         "Nieokreślony kurs waluty. Wpisz kurs, po którym ten dokument jest przeliczany na złote.");
}

void askAboutFarRates(const CurrentEntry &entry)
{
    if (entry.modes.ImportMode || !entry.isForeign() || entry.IsOpeningBalance())
        return;
    const int currency = entry.tblKsiega["@IWaluta"].asInteger();
    const QDate issued = entry.tblKsiega["Data wystawienia"].asDate();
    TdtmWaluty::askAboutFarRate(entry.tblKsiega, "Kurs", currency, issued);
    if (entry.tblKsiega["KursV"].asCurrency() != entry.tblKsiega["Kurs"].asCurrency())
        TdtmWaluty::askAboutFarRate(entry.tblKsiega, "KursV", currency, issued);
}

/// It is revenue only with the till's takings, or with a summary.
static QString missingRevenue(const CurrentEntry &entry)
{
    const auto isTicked = [&entry](const char *column) { return entry.tblKsiega[column].asBoolean(); };
    const Currency net = entry.tblKsiega["Sprzedaz Netto"].asCurrency();
    if (!isTicked("Tylko rejestr VAT") || net <= 0 || isTicked("Paragon_fiskalny") || isTicked("Sprzedaz_okresowa")
        || isTicked("Zaliczka") || DM().IsFullAccounting())
        return {};
    const Books::Kind books = booksOfFirm().kind;
    return QString("Ta sprzedaż jest tylko w rejestrze VAT")
        + (mayHaveReceipt(entry.kind(), books) ? " i nie ma zaznaczonego \"Paragon fisk.\"" : "")
        + (mayBeSummedUp(entry.kind(), books) ? " ani \"Zest.sprzedaży\"" : "") + ", więc " + formatMoney(net)
        + " nie będzie z niej w przychodach.\r\rZatwierdzić?";
}

static QString otherTotal(const CurrentEntry &entry)
{
    const Field &whole = entry.tblKsiega["Kwota brutto"];
    const Currency rest = entry.tblKsiega["Pozostalo"].asCurrency();
    if (whole.isNull() || rest.isZero())
        return {};
    return QString("Suma ") + (entry.isVatLedger() && !entry.IsCurrencyVatInPln() ? "brutto " : "")
        + "wpisanych pozycji (" + formatAmount(whole.asCurrency() - rest) + ") nie zgadza się z zadaną kwotą ogółem ("
        + formatAmount(whole.asCurrency()) + "). Kontynuować?";
}

const QList<Question> amountQuestions{
    {saleKinds, {"Tylko rejestr VAT"}, missingRevenue},
    {EntryKinds::all(), {}, otherTotal},
};
