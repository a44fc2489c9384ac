#include "ledger/advances.h"

#include "base/formats.h"
#include "core/fieldhelpers.h"
#include "core/messages.h"
#include "core/typedrows.h"
#include "data/currencies.h"
#include "ledger/columns.h"
#include "ledger/dtmksiega.h"
#include <QScopedValueRollback>

/// The final invoice has the whole amount as revenue, or as cost: so an advance stands in the VAT register alone.
static void warnOfAdvanceInLedger(const QzTable &advance)
{
    const Currency revenue = advance["Przychod"].asCurrency(), cost = advance["Rozchod"].asCurrency();
    if (advance["@IZalKoncowa"].asInteger() == 0 || (revenue.isZero() && cost.isZero()))
        return;
    const bool sale = !revenue.isZero();
    WarningMsg("Faktura zaliczkowa nr " + advance["Nr dowodu"].asString() + " jest już w "
               + (sale ? "przychodach" : "kosztach") + " (" + formatAmount(sale ? revenue : cost)
               + " zł). Jeśli faktura końcowa też ma tę kwotę w " + (sale ? "przychodach" : "kosztach")
               + ", liczy się ona podwójnie: zmień wtedy w fakturze zaliczkowej kolumnę na \""
               + LedgerColumnName(sale ? salesRegisterColumn : purchaseRegisterColumn) + "\".");
}

bool hasUntaxedPosition(int entry)
{
    return !database()
                .value(R"(SELECT 1 FROM firm."KSIEGPOZ" WHERE "@IKsiega"=?1 AND "Vat%"=?2 LIMIT 1)",
                       {entry, int(VatRate::Np)})
                .isNull();
}

namespace {

/// What an advance has in the VAT register.
struct TaxedPart {
    int rate, purpose, branch;
    Currency net, vat, gross;

    bool operator==(const TaxedPart &) const = default;
};

std::vector<TaxedPart> taxedParts(const QString &positions, const QVariantList &values)
{
    std::vector<TaxedPart> parts;
    for (const auto &[rate, purpose, branch, net, vat, gross] : rowsOf<int, int, int, Currency, Currency, Currency>(
             R"(SELECT "Vat%",coalesce("Cel",0),coalesce("@IRejestr",0),sum("Netto"),sum("Vat"),sum("Brutto")
                FROM firm."KSIEGPOZ" WHERE "Vat"<>0 AND )"
                 + positions + " GROUP BY 1,2,3 ORDER BY 1,2,3",
             values))
        parts.push_back({rate, purpose, branch, net, vat, gross});
    return parts;
}
std::vector<TaxedPart> taxedParts(int advance)
{
    return taxedParts(R"("@IKsiega"=?1)", {advance});
}

/// The VAT of its advances that a final invoice doesn't take off yet; below 0 when it takes off more. One with a part
/// without VAT was typed for what was still to be taxed.
Currency vatTwice(int finalInvoice)
{
    const auto sum = [finalInvoice](const QString &condition) {
        return std::get<0>(
            rowsOf<Currency>(R"(SELECT sum("Vat") FROM firm."KSIEGPOZ" WHERE )" + condition, {finalInvoice})[0]);
    };
    return hasUntaxedPosition(finalInvoice)
        ? Currency()
        : sum(R"("@IKsiega" IN (SELECT "@I" FROM firm."KSIEGA" WHERE "@IZalKoncowa">0 AND "@IZalKoncowa"=?1))")
            + sum(R"("@IKsiega"=?1 AND "Netto"<0 AND "Kolumna" IN )" + registerOnlyColumns.sql());
}

/// The positions that take the advance off its final invoice, in the VAT register alone, so that its revenue or cost
/// stays whole. They replace those that were made for it before.
void takeOff(int advance, const std::vector<TaxedPart> &parts, int finalInvoice)
{
    auto &ledger = dataModule<TdtmKsiega>();
    QzTable &entry = ledger.tblKsiega, &position = ledger.tblKsgPoz;
    entry.EnsureOpen();
    const PositionKept here(entry);
    if (!entry.Locate("@I", {finalInvoice}))
        throw Error("Faktura końcowa nie należy do wybranego okresu przeglądania.");
    const QScopedValueRollback unasked(entry.BeforePostConfirmation, false),
        uncancelled(entry.BeforeCancelConfirmation, false), undeleted(position.BeforeDeleteConfirmation, false);
    EditWithRetry(entry);
    const bool sale = isSale(ledger.current.Kind());
    const auto changeWhole = [&entry](Currency gross) {
        if (!entry["Kwota brutto"].isNull())
            entry["Kwota brutto"] = entry["Kwota brutto"].asCurrency() + gross;
    };
    try {
        while (position.Locate("@IAdvance", {advance})) {
            changeWhole(-position["Brutto"].asCurrency());
            position.remove();
        }
        for (const TaxedPart &part : parts) {
            position.append();
            position["Kolumna"] = sale ? salesRegisterColumn : purchaseRegisterColumn;
            position["Vat%"] = part.rate;
            position["Cel"] = part.purpose;
            if (part.branch > 0)
                position["@IRejestr"] = part.branch;
            position["Netto"] = -part.net;
            if (position["Vat"].asCurrency() != -part.vat) {
                position["Vat"] = -part.vat;
                position["Brutto"] = -part.gross;
            }
            position["@IAdvance"] = advance;
            PostWithFieldCheck(position);
            changeWhole(-part.gross);
        }
        PostWithFieldCheck(entry);
    } catch (...) {
        if (position.isEditing())
            position.cancel();
        entry.cancel();
        throw;
    }
}

/// Its VAT and its debt would count twice when the final invoice was typed with the whole amount.
void offerToTakeOff(const QzTable &advance)
{
    const int finalInvoice = advance["@IZalKoncowa"].asInteger();
    if (finalInvoice == 0 || isForeignCurrency(advance["@IWaluta"].asInteger()) || vatTwice(finalInvoice) <= 0)
        return;
    const std::vector<TaxedPart> parts = taxedParts(advance["@I"].asInteger());
    Currency vat;
    for (const TaxedPart &part : parts)
        vat += part.vat;
    // Typed whole, as it should be, it needs this; whoever took something off already may have meant it all.
    const bool takesOff = hasRows(R"(firm."KSIEGPOZ" WHERE "@IKsiega"=?1 AND "Netto"<0)", {finalInvoice});
    if (!vat.isZero()
        && ConfirmMsg(
               "VAT z faktury zaliczkowej nr " + advance["Nr dowodu"].asString() + " (" + formatAmount(vat)
                   + " zł) jest już w rejestrze. Jeśli fakturę końcową wpisano na całą kwotę, VAT i kwota do zapłaty "
                     "liczą się podwójnie.\r\rOdjąć zaliczkę w fakturze końcowej?",
               Buttons::YesNo, takesOff ? Answer::No : Answer::Yes)
            == Answer::Yes)
        takeOff(advance["@I"].asInteger(), parts, finalInvoice);
}

struct TakenOff {
    int advance, finalInvoice;
};

/// The final invoices that take off another amount than the advance has now, or one that isn't theirs any more.
std::vector<TakenOff> outdated(int entry)
{
    std::vector<TakenOff> found;
    for (const auto &[advance, finalInvoice, settledBy] : rowsOf<int, int, int>(
             R"(SELECT DISTINCT p."@IAdvance",p."@IKsiega",k."@IZalKoncowa" FROM firm."KSIEGPOZ" p
                LEFT JOIN firm."KSIEGA" k ON k."@I"=p."@IAdvance"
                WHERE p."@I" IN (SELECT "@I" FROM firm."KSIEGPOZ" WHERE "@IAdvance">0 AND "@IAdvance"=?1
                                 UNION SELECT "@I" FROM firm."KSIEGPOZ" WHERE "@IAdvance">0 AND "@IKsiega"=?1)
                ORDER BY 1,2)",
             {entry})) {
        std::vector<TaxedPart> asked = settledBy == finalInvoice ? taxedParts(advance) : std::vector<TaxedPart>();
        for (TaxedPart &part : asked)
            part = {part.rate, part.purpose, part.branch, -part.net, -part.vat, -part.gross};
        if (asked != taxedParts(R"("@IKsiega"=?1 AND "@IAdvance"=?2)", {finalInvoice, advance}))
            found.push_back({advance, finalInvoice});
    }
    return found;
}

QString numberOf(int entry)
{
    return database().value(R"(SELECT "Nr dowodu" FROM firm."KSIEGA" WHERE "@I"=?1)", {entry}).toString();
}

} // namespace

void offerToFollowAdvance(int entry)
{
    for (const auto &[advance, finalInvoice] : outdated(entry)) {
        const QString number = numberOf(advance);
        if (ConfirmMsg("W fakturze końcowej nr " + numberOf(finalInvoice) + " odjęto zaliczkę"
                           + (number.isEmpty() ? QString() : " nr " + number)
                           + " w innej kwocie, niż trzeba odjąć teraz. Bez poprawki VAT i kwota do zapłaty będą "
                             "nieprawidłowe.\r\rPoprawić fakturę końcową?",
                       Buttons::YesNo, Answer::Yes)
            == Answer::Yes) {
            const int settledBy =
                database().value(R"(SELECT "@IZalKoncowa" FROM firm."KSIEGA" WHERE "@I"=?1)", {advance}).toInt();
            takeOff(advance, settledBy == finalInvoice ? taxedParts(advance) : std::vector<TaxedPart>(), finalInvoice);
        }
    }
}

void bindAdvances(QzTable &advances)
{
    advances.SetOutTableName("ZALICZKI");
    advances.setFilterLayer("view", "[Zaliczka]=True");
    advances.BeforeDeleteConfirmation = false;
    advances["@IZalKoncowa"].onChange += [&advances](const Field &) { // a choice is all that is to be stored
        if (advances.Silent())
            return;
        const int before = advances["@IZalKoncowa"].oldValue().toInt();
        PostWithFieldCheck(advances);
        offerToFollowAdvance(advances["@I"].asInteger());
        if (before > 0 && advances["@IZalKoncowa"].asInteger() != before && vatTwice(before) < 0)
            InfoMsg("Jeśli w fakturze końcowej odjęto tę zaliczkę, usuń tam pozycję z minusem.");
        warnOfAdvanceInLedger(advances);
        offerToTakeOff(advances);
    };
    advances.on.beforeInsert += [] { throw Error("W tym oknie nie można dopisywać nowych dowodów."); };
}

void openAdvancesOf(int finalInvoice)
{
    database().exec(R"(UPDATE firm."KSIEGA" SET "@IZalKoncowa"=NULL WHERE "@IZalKoncowa">0 AND "@IZalKoncowa"=?1)",
                    {finalInvoice});
}

void releaseAdvances(const CurrentEntry &entry)
{
    if (!entry.isCorrected() || !(entry.differs("@IKontrah") || entry.differs("Zaliczka")))
        return;
    SetFieldIfChanged(entry.tblKsiega["@IZalKoncowa"], 0);
    openAdvancesOf(entry.id());
}
