#include "ledger/advances.h"

#include "base/formats.h"
#include "core/detailrows.h"
#include "core/exceptions.h"
#include "core/fieldhelpers.h"
#include "core/messages.h"
#include "core/typedrows.h"
#include "data/currencies.h"
#include "ledger/columns.h"
#include "ledger/dtmksiega.h"
#include "ledger/vatperiods.h"
#include <QScopeGuard>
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
               + LedgerColumnName(sale ? salesRegisterColumn : purchaseRegisterColumn) + "\"."
               + (advance["KasaBank"].isNull() ? ""
                                               : " Jej płatność jest w raporcie albo skompensowana: usuń przedtem jej "
                                                 "skojarzenie (okno Rozrachunki) i skojarz ją potem ponownie."));
}

QString isOpenAdvance(const QString &entry, const QString &ledger)
{
    const QString isOpen = R"(%1."Zaliczka"<>0 AND coalesce(%1."@IZalKoncowa",0)=0)";
    return '(' + isOpen.arg(entry)
        + QString(R"( AND coalesce((SELECT abs(sum(coalesce("o"."@PB",0)-coalesce("o"."@RB",0))) FROM %2 AS "o"
                                    WHERE "o"."@IKontrah"=%1."@IKontrah" AND "o"."Rodzaj"=%1."Rodzaj" AND %3),1)
                      >0.001))")
              .arg(entry, ledger, isOpen.arg(R"("o")"));
}

QString possibleFinalInvoice(const QString &from, const QString &to, bool withSmaller, const QString &ledger)
{
    return QString(R"((SELECT min(i."@I") FROM %1 AS i
                       WHERE i."@IKontrah"=a."@IKontrah" AND coalesce(i."Zaliczka",0)=0
                         AND coalesce(i."Sprzedaz Netto",0)+coalesce(i."Zakup Netto",0)>=0
                         AND i."Data wpisu" BETWEEN %2 AND %3 AND i."Data wpisu">=a."Data wpisu"
                         AND (i."Rodzaj" IN %4)=(a."Rodzaj" IN %4) AND (i."Rodzaj" IN %5)=(a."Rodzaj" IN %5)%6))")
        .arg(ledger, from, to, saleKinds.sql(), purchaseKinds.sql(),
             withSmaller ? ""
                         : R"( AND (abs(coalesce(i."Do zaplaty",0))>0.001 OR coalesce(i."@PB",0)+coalesce(i."@RB",0)
                                 >=coalesce(a."@PB",0)+coalesce(a."@RB",0)))");
}

bool hasUntaxedPosition(int entry)
{
    return !database()
                .value(R"(SELECT 1 FROM firm."KSIEGPOZ" WHERE "@IKsiega"=?1 AND "Vat%"=?2 LIMIT 1)",
                       {entry, int(VatRate::Np)})
                .isNull();
}

namespace {

/// What an advance has in the VAT register, and its final invoice takes off: in zł, but in the currency that both have.
struct AdvancePart {
    int rate, purpose, branch;
    Currency net, vat, gross;
    int contract; ///< which its user may change in the final invoice

    AdvancePart operator-() const { return {rate, purpose, branch, -net, -vat, -gross, contract}; }
    bool operator==(const AdvancePart &other) const { return asTuple() == other.asTuple(); }

private:
    std::tuple<int, int, int, Currency, Currency, Currency> asTuple() const
    {
        return {rate, purpose, branch, net, vat, gross};
    }
};

/// By rates, purposes and branches alone.
std::vector<AdvancePart> ofAllContracts(const std::vector<AdvancePart> &parts)
{
    std::vector<AdvancePart> sums;
    for (const AdvancePart &part : parts) {
        if (!sums.empty()
            && std::tie(sums.back().rate, sums.back().purpose, sums.back().branch)
                == std::tie(part.rate, part.purpose, part.branch)) {
            sums.back().net += part.net;
            sums.back().vat += part.vat;
            sums.back().gross += part.gross;
        } else {
            sums.push_back(part);
        }
    }
    return sums;
}

/// "" for zł, else the end of the names of its columns.
QString currencyOfBoth(int advance, int finalInvoice)
{
    const QVariant currency = database().value(
        R"(SELECT a."@IWaluta" FROM firm."KSIEGA" a JOIN firm."KSIEGA" f ON f."@IWaluta"=a."@IWaluta"
           WHERE a."@I"=?1 AND f."@I"=?2)",
        {advance, finalInvoice});
    return isForeignCurrency(currency.toInt()) ? "Waluta" : "";
}

/// By rates, of what has VAT; where nothing has any, of what isn't in the ledger.
std::vector<AdvancePart> partsOf(const QString &currency, const QString &positions, const QVariantList &values)
{
    const QString vat = currency.isEmpty() ? R"("Vat")" : R"("BruttoWaluta"-"NettoWaluta")";
    std::vector<AdvancePart> parts;
    for (const QString &condition : {QString(R"("Vat"<>0)"), R"("Kolumna" IN )" + registerOnlyColumns.sql()}) {
        for (const auto &[rate, purpose, branch, contract, net, vat, gross] :
             rowsOf<int, int, int, int, Currency, Currency, Currency>(
                 QString(R"(SELECT "Vat%",coalesce("Cel",0),coalesce("@IRejestr",0),coalesce("@IKontrakt",0),
                                   sum("Netto%1"),sum(%2),sum("Brutto%1")
                            FROM firm."KSIEGPOZ" WHERE %3 AND %4 GROUP BY 1,2,3,4 ORDER BY 1,2,3,4)")
                     .arg(currency, vat, condition, positions),
                 values))
            parts.push_back({rate, purpose, branch, net, vat, gross, contract});
        if (!parts.empty())
            break;
    }
    return parts;
}
/// As it was typed, whatever the firm is by now.
bool isWithVat(int entry)
{
    return hasRows(R"(firm."KSIEGPOZ" WHERE "@IKsiega"=?1 AND "Vat"<>0 AND coalesce("@IAdvance",0)=0)", {entry})
        || VatStatusAt(database().value(R"(SELECT "Data wpisu" FROM firm."KSIEGA" WHERE "@I"=?1)", {entry}).toDate())
               .vatPayer;
}

/// Whoever paid VAT before, but not any more, takes it off with the rest.
std::vector<AdvancePart> partsOf(int advance, int finalInvoice)
{
    std::vector<AdvancePart> parts = partsOf(currencyOfBoth(advance, finalInvoice), R"("@IKsiega"=?1)", {advance});
    if (!isWithVat(finalInvoice))
        for (AdvancePart &part : parts)
            part = {int(VatRate::Np), int(Purpose::Bo), part.branch, part.gross, {}, part.gross, part.contract};
    return parts;
}
/// The same as its final invoice has it.
std::vector<AdvancePart> partsToTakeOff(int advance, int finalInvoice)
{
    std::vector<AdvancePart> parts = partsOf(advance, finalInvoice);
    std::ranges::transform(parts, parts.begin(), std::negate());
    return parts;
}

// --- What a final invoice has of its advances

/// Columns of what is taken off.
constexpr LedgerColumns registerAlone{salesRegisterColumn, purchaseRegisterColumn};

/// For SQL, of a position of a final invoice: linked to its advance, or typed by hand.
const QString takesOff =
    R"((coalesce("@IAdvance",0)=0 AND "Netto"<0 OR "@IAdvance">0 AND "Kolumna" IN )" + registerAlone.sql() + ')';
/// Typed with the rest to pay alone, it has the advance in the ledger, too: there its revenue or cost is whole.
const QString completes = R"(("@IAdvance">0 AND "Kolumna" NOT IN )" + registerAlone.sql() + ')';

/// With the whole amount, or with the rest that is to be paid, as its VAT summary has it.
enum class FinalAmount { AsBefore, Whole, Rest };

bool isCompleted(int finalInvoice, int advance)
{
    return hasRows(R"(firm."KSIEGPOZ" WHERE "@IKsiega"=?1 AND "@IAdvance"=?2 AND )" + completes,
                   {finalInvoice, advance});
}

/// Where what was paid in advance is revenue or cost: with the largest amount of its rate. None in a register alone.
struct LedgerPlace {
    int column, contract;
};
std::optional<LedgerPlace> placeInLedger(int finalInvoice, int rate)
{
    const auto place = rowOf<int, int>(
        R"(SELECT "Kolumna",coalesce("@IKontrakt",0) FROM firm."KSIEGPOZ"
           WHERE "@IKsiega"=?1 AND coalesce("@IAdvance",0)=0 AND "Netto">0 AND "Kolumna" NOT IN )"
            + (registerAlone | LedgerColumns{remarkColumn}).sql()
            + R"( ORDER BY CASE WHEN "Vat%"=?2 THEN 0 ELSE 1 END,"Netto" DESC,"@I" LIMIT 1)",
        {finalInvoice, rate});
    return place ? std::optional(LedgerPlace{std::get<0>(*place), std::get<1>(*place)}) : std::nullopt;
}

Currency sumOf(const QString &amount, int entry)
{
    return std::get<0>(
        *rowOf<Currency>(QString(R"(SELECT sum("%1") FROM firm."KSIEGPOZ" WHERE "@IKsiega"=?1)").arg(amount), {entry}));
}
Currency vatOf(int entry)
{
    return sumOf("Vat", entry);
}

/// The VAT of its advances that a final invoice doesn't take off yet; below 0 when it takes off more. Where the net
/// amount of one, or of all that its contractor paid for it, stands without VAT, it was typed for what was still to be
/// taxed.
Currency vatTwice(int finalInvoice)
{
    const QString untaxed = R"(firm."KSIEGPOZ" WHERE "@IKsiega"=?1 AND "Vat%"=)" + QString::number(int(VatRate::Np));
    const auto [without, advances, vat, takenOff] = *rowOf<Currency, Currency, Currency, Currency>(
        R"(WITH advance AS (SELECT a."@IZalKoncowa">0 AS settled,sum(p."Netto") AS net,sum(p."Vat") AS vat
                            FROM firm."KSIEGA" f
                            JOIN firm."KSIEGA" a ON a."@IKontrah"=f."@IKontrah" AND a."Zaliczka"<>0
                             AND coalesce(a."@IZalKoncowa",0) IN (0,f."@I")
                            JOIN firm."KSIEGPOZ" p ON p."@IKsiega"=a."@I" AND p."Vat"<>0
                            WHERE f."@I"=?1 GROUP BY a."@I",a."@IZalKoncowa")
           SELECT (SELECT sum("Netto") FROM )"
            + untaxed + R"(),(SELECT sum(net) FROM advance),
                  (SELECT sum(vat) FROM advance WHERE settled AND net NOT IN (SELECT coalesce("Netto",0) FROM )"
            + untaxed + R"()),
                  (SELECT sum("Vat") FROM firm."KSIEGPOZ" WHERE "@IKsiega"=?1 AND "Kolumna" IN )"
            + registerOnlyColumns.sql() + " AND " + takesOff + ")",
        {finalInvoice});
    return !without.isZero() && without == advances ? Currency() : vat + takenOff;
}

/// The positions that take the advance off its final invoice, in the VAT register alone, so that its revenue or cost
/// is whole: where it was typed with the rest alone, the advance is added there. They replace those that were made for
/// it before.
void replaceTakenOff(int advance, const std::vector<AdvancePart> &parts, int finalInvoice, FinalAmount typed)
{
    const bool isRest =
        typed == FinalAmount::Rest || (typed == FinalAmount::AsBefore && isCompleted(finalInvoice, advance));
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
    const bool isInCurrency = !currencyOfBoth(advance, finalInvoice).isEmpty();
    const char *const whole = ledger.current.IsCurrencyVatInPln() ? "NettoWaluta"
        : ledger.current.isForeign()                              ? "BruttoWaluta"
                                                                  : "Brutto";
    const auto changeWhole = [&entry](Currency by) {
        if (!entry["Kwota brutto"].isNull())
            entry["Kwota brutto"] = entry["Kwota brutto"].asCurrency() + by;
    };
    try {
        while (position.Locate("@IAdvance", {advance})) {
            changeWhole(-position[whole].asCurrency());
            position.remove();
        }
        const auto add = [&](const AdvancePart &part, int column, int contract) {
            position.append();
            position["Kolumna"] = column;
            position["Vat%"] = part.rate;
            position["Cel"] = part.purpose;
            if (part.branch > 0)
                position["@IRejestr"] = part.branch;
            SetFieldOrNull(position["@IKontrakt"], contract);
            using Amounts = std::vector<std::pair<const char *, Currency>>;
            const Amounts inZloty{{"Netto", part.net}, {"Vat", part.vat}, {"Brutto", part.gross}},
                inCurrency{{"NettoWaluta", part.net}, {"BruttoWaluta", part.gross}}; // its VAT follows from the rate
            for (const auto &[column, amount] : isInCurrency ? inCurrency : inZloty)
                position[column] = amount; // each typed, each converted: in a currency they may differ by a cent
            position["@IAdvance"] = advance;
            PostWithFieldCheck(position);
            changeWhole(position[whole].asCurrency());
        };
        for (const AdvancePart &part : parts) {
            if (const auto place = isRest ? placeInLedger(finalInvoice, part.rate) : std::nullopt)
                add(part, place->column, part.contract > 0 ? part.contract : place->contract);
            add(-part, sale ? salesRegisterColumn : purchaseRegisterColumn, part.contract);
        }
        PostWithFieldCheck(entry);
    } catch (...) {
        if (position.isEditing())
            position.cancel();
        entry.cancel();
        throw;
    }
}

QString numberOf(int entry)
{
    return database().value(R"(SELECT "Nr dowodu" FROM firm."KSIEGA" WHERE "@I"=?1)", {entry}).toString();
}

/// After an invoice was stored, which stands whether the final one can follow or not: that may be paid already. Answers
/// whether it did; else its user was told.
bool takeOff(int advance, const std::vector<AdvancePart> &parts, int finalInvoice,
             FinalAmount typed = FinalAmount::AsBefore)
{
    try {
        replaceTakenOff(advance, parts, finalInvoice, typed);
        return true;
    } catch (const Error &refused) {
        if (refused.isSystemText && refused.kind != ErrorKind::RecordLocked) // somebody else has it open
            throw;
        WarningMsg("Faktura końcowa nr " + numberOf(finalInvoice)
                   + " nie została poprawiona, więc VAT i kwota do zapłaty są w niej nieprawidłowe."
                   + (refused.kind == ErrorKind::Aborted ? QString() : "\r\r" + reasonOf(refused))
                   + "\r\rJeśli ma powiązane zapłaty, odłącz je w rozrachunkach (prawy klawisz myszy, Usuń "
                     "skojarzenie). Potem otwórz ją i zapisz: program zapyta o poprawkę jeszcze raz.");
        return false;
    }
}

// --- Who belongs together

/// An advance and the final invoice that settles it, or did so before.
struct SettledAdvance {
    int advance, finalInvoice;
    bool isSettled;
    QString misfit; ///< why they can't belong together; empty when they can
};

std::vector<SettledAdvance> settledAdvancesOf(int entry)
{
    const auto side = [](EntryKind kind) { return int(isSale(kind)) - int(isPurchase(kind)); };
    std::vector<SettledAdvance> found;
    for (const auto &[advance, finalInvoice, settledBy, isAdvance, isAnother, contractor, finalContractor, kind,
                      finalKind] :
         rowsOf<int, int, int, bool, bool, int, int, EntryKind, EntryKind>(
             R"(SELECT a."@I",f."@I",a."@IZalKoncowa",a."Zaliczka",f."Zaliczka",a."@IKontrah",f."@IKontrah",
                       a."Rodzaj",f."Rodzaj" FROM firm."KSIEGA" a
                JOIN firm."KSIEGA" f
                  ON f."@I"=CASE WHEN a."@IZalKoncowa">0 THEN a."@IZalKoncowa" ELSE a."@ISettledBefore" END
                WHERE a."@I" IN (SELECT "@I" FROM firm."KSIEGA" WHERE "@I"=?1
                    UNION SELECT "@I" FROM firm."KSIEGA" WHERE "@IZalKoncowa">0 AND "@IZalKoncowa"=?1
                    UNION SELECT "@I" FROM firm."KSIEGA" WHERE "@ISettledBefore">0 AND "@ISettledBefore"=?1)
                ORDER BY 1)",
             {entry})) {
        const char *misfit = !isAdvance     ? "pierwsza nie jest już zaliczkowa"
            : isAnother                     ? "druga też jest zaliczkowa"
            : contractor != finalContractor ? "mają różnych kontrahentów"
            : side(kind) != side(finalKind) ? "mają różny rodzaj wpisu"
                                            : "";
        found.push_back({advance, finalInvoice, settledBy > 0, misfit});
    }
    return found;
}

/// It is open again, and remembers where it was settled.
void part(int advance)
{
    database().exec(R"(UPDATE firm."KSIEGA" SET "@ISettledBefore"="@IZalKoncowa","@IZalKoncowa"=0 WHERE "@I"=?1)",
                    {advance});
}

void rejoin(int advance)
{
    database().exec(R"(UPDATE firm."KSIEGA" SET "@IZalKoncowa"="@ISettledBefore","@ISettledBefore"=NULL WHERE "@I"=?1)",
                    {advance});
}

bool isTakenOff(int advance, int finalInvoice)
{
    return hasRows(R"(firm."KSIEGPOZ" WHERE "@IKsiega"=?1 AND "@IAdvance"=?2 AND )" + takesOff,
                   {finalInvoice, advance});
}

QString questionToTakeOff(int advance, Currency vat, Currency gross, bool isLarger, bool isWithVat)
{
    if (!isWithVat && gross > 0)
        return "Faktury zaliczkowej nr " + numberOf(advance) + " (" + formatAmount(gross)
            + " zł) nie odjęto w fakturze końcowej. Jeśli wpisano ją na całą kwotę, kwota do zapłaty jest za "
              "duża.\r\rOdjąć zaliczkę w fakturze końcowej?";
    const bool hasVat = !vat.isZero();
    const QString of = hasVat ? "VAT z " : "Kwota z ", counted = hasVat ? "VAT" : "kwota w rejestrze",
                  inRegister = " nr " + numberOf(advance) + " (" + formatAmount(hasVat ? vat : gross)
        + " zł) jest już w rejestrze. ";
    if (gross < 0)
        return of + "korekty zaliczki" + inRegister
            + "Jeśli w fakturze końcowej odjęto całą zaliczkę, bez tej korekty, " + counted
            + " i kwota do zapłaty są za małe.\r\rUwzględnić korektę w fakturze końcowej?";
    return of + "faktury zaliczkowej" + inRegister + "Jeśli fakturę końcową wpisano na całą kwotę, " + counted
        + " i kwota do zapłaty liczą się podwójnie.\r\r"
        + (isLarger ? "Zaliczka jest większa od tej faktury. Jeśli rozliczają ją też następne, odpowiedz \"Nie\" i "
                      "dopisz tu pozycję z minusem na samą część, która do niej należy.\r\r"
                    : "")
        + "Odjąć zaliczkę w fakturze końcowej?";
}

/// Whether the final invoice takes off fewer amounts than it has advances.
bool isOneMissing(int finalInvoice)
{
    return hasRows(R"((SELECT count(*) AS "all" FROM firm."KSIEGA" WHERE "@IZalKoncowa"=?1) AS "settled"
                      WHERE "all">(SELECT count(*) FROM firm."KSIEGPOZ" WHERE "@IKsiega"=?1 AND )"
                       + takesOff + ')',
                   {finalInvoice});
}

/// Whether its amounts count twice when the final invoice was typed with the whole amount.
bool countsTwice(int advance, int finalInvoice)
{
    const Currency vat = vatOf(advance);
    return vat.isZero() ? isOneMissing(finalInvoice) : vatTwice(finalInvoice).sign() == vat.sign();
}

bool isInAnotherCurrency(int advance, int finalInvoice)
{
    const QVariant currency = database().value(R"(SELECT "@IWaluta" FROM firm."KSIEGA" WHERE "@I"=?1)", {advance});
    return isForeignCurrency(currency.toInt()) && currencyOfBoth(advance, finalInvoice).isEmpty();
}

/// One in another currency is taken off by hand: a position with minus for each.
void tellToTakeOff(int advance, int finalInvoice)
{
    WarningMsg("Zaliczki nr " + numberOf(advance) + " nie odjęto w fakturze końcowej nr " + numberOf(finalInvoice)
               + ". Jeśli wpisano ją na całą kwotę, ta część liczy się podwójnie w rejestrze VAT i w kwocie do "
                 "zapłaty.\r\rDopisz w niej wtedy pozycję z minusem: z kolumną, stawką i kwotą tej zaliczki.");
}

/// Nothing is taken off a final invoice that has only the rest to pay. But then what was paid in advance is nowhere
/// revenue or cost: its user is asked whether the final invoice shall have it there.
bool isToBeCompleted(int advance, const std::vector<AdvancePart> &parts, int finalInvoice)
{
    const auto outside = rowOf<Currency, bool>(
        R"(SELECT sum(p."Netto"),k."Rodzaj" IN )" + saleKinds.sql()
            + R"( FROM firm."KSIEGA" k JOIN firm."KSIEGPOZ" p ON p."@IKsiega"=k."@I" AND p."Kolumna" IN )"
            + registerAlone.sql() + R"( WHERE k."@I"=?1 GROUP BY k."Rodzaj")",
        {advance});
    const auto place = placeInLedger(finalInvoice, parts.front().rate);
    if (!outside || std::get<Currency>(*outside).isZero() || !place)
        return false;
    const auto [net, sale] = *outside;
    return ConfirmMsg(QString(net < 0 ? "Korekta zaliczki" : "Zaliczka") + " nr " + numberOf(advance) + " ("
                          + formatAmount(net) + " zł netto) nie jest jeszcze w " + (sale ? "przychodach" : "kosztach")
                          + ". Jeśli fakturę końcową wpisano tylko na resztę do zapłaty, trzeba ją tam dopisać.\r\r"
                            "Dopisać ją w fakturze końcowej, w kolumnie \""
                          + LedgerColumnName(place->column) + "\"? "
                          + (isWithVat(finalInvoice) ? "VAT i kwota do zapłaty się nie zmienią."
                                                     : "Kwota do zapłaty się nie zmieni."),
                      Buttons::YesNo, Answer::Yes)
        == Answer::Yes;
}

/// A credit note for an advance makes what is taken off smaller.
void offerToTakeOff(int advance, int finalInvoice)
{
    if (finalInvoice == 0)
        return;
    const std::vector<AdvancePart> parts = partsOf(advance, finalInvoice);
    if (parts.empty()) // it is revenue or cost already, without VAT
        return;
    const bool isByHand = isInAnotherCurrency(advance, finalInvoice);
    if (isTakenOff(advance, finalInvoice)
        || !(isByHand ? isOneMissing(finalInvoice) : countsTwice(advance, finalInvoice)))
        return;
    const Currency gross = sumOf("Brutto", advance);
    const bool isRest = hasRows(R"(firm."KSIEGPOZ" WHERE "@IKsiega"=?1 AND )" + completes, {finalInvoice});
    const QString inBoth = "Brutto" + currencyOfBoth(advance, finalInvoice); // whatever became of its rate
    const bool isLarger = sumOf(inBoth, advance) > sumOf(inBoth, finalInvoice);
    // Typed whole, as it should be, it needs this; whoever took something off by hand may have meant it all.
    const bool isDoubtful = gross > 0
        && (isLarger || isRest
            || hasRows(R"(firm."KSIEGPOZ" WHERE "@IKsiega"=?1 AND "Netto"<0 AND coalesce("@IAdvance",0)=0)",
                       {finalInvoice}));
    const QString question = questionToTakeOff(advance, vatOf(advance), gross, isLarger, isWithVat(finalInvoice));
    const bool mayBeTyped = !isByHand && !(isRest && gross < 0) && !isCompleted(finalInvoice, advance);
    FinalAmount typed = FinalAmount::AsBefore;
    part(advance); // whoever is cut off before he answers is asked again
    if (mayBeTyped && ConfirmMsg(question, Buttons::YesNo, isDoubtful ? Answer::No : Answer::Yes) == Answer::Yes)
        typed = FinalAmount::Whole;
    else if (isToBeCompleted(advance, parts, finalInvoice))
        typed = FinalAmount::Rest;
    rejoin(advance);
    if (typed != FinalAmount::AsBefore) {
        if (!takeOff(advance, parts, finalInvoice, typed))
            part(advance); // he is asked again next time
    } else if (isByHand) {
        tellToTakeOff(advance, finalInvoice);
    }
}

/// A slip may be put right later, with the same invoices: so the user may leave them as they are.
void askAboutMisfit(const SettledAdvance &pair)
{
    const auto &[advance, finalInvoice, isSettled, misfit] = pair;
    const bool takenOff = isTakenOff(advance, finalInvoice);
    if (ConfirmMsg("Faktura zaliczkowa nr " + numberOf(advance) + " jest rozliczona z fakturą końcową nr "
                       + numberOf(finalInvoice) + ", ale " + misfit
                       + ". Jeśli to pomyłka, odpowiedz \"Nie\" i popraw ją.\r\rUsunąć to rozliczenie"
                       + (takenOff ? " i odjęcie zaliczki w fakturze końcowej?" : "?"),
                   Buttons::YesNo, Answer::Yes)
        != Answer::Yes)
        return;
    part(advance);
    auto refused = qScopeGuard([advance] { rejoin(advance); }); // he is asked again next time
    if (!takenOff || takeOff(advance, {}, finalInvoice))
        refused.dismiss();
}

// --- What is taken off

struct TakenOff {
    int advance, finalInvoice, settledBy;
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
                  AND )"
                 + takesOff + " ORDER BY 1,2",
             {entry})) {
        const auto asked =
            settledBy == finalInvoice ? partsToTakeOff(advance, finalInvoice) : std::vector<AdvancePart>();
        if (ofAllContracts(asked)
            != ofAllContracts(partsOf(currencyOfBoth(advance, finalInvoice),
                                      R"("@IKsiega"=?1 AND "@IAdvance"=?2 AND )" + takesOff, {finalInvoice, advance})))
            found.push_back({advance, finalInvoice, settledBy});
    }
    return found;
}

/// Whoever types another amount into what is taken off makes it his own. Typed back, it follows the advance again.
void linkTypedBack(int advance, int finalInvoice)
{
    if (isTakenOff(advance, finalInvoice))
        return;
    const QString currency = currencyOfBoth(advance, finalInvoice);
    std::vector<AdvancePart> missing = partsToTakeOff(advance, finalInvoice);
    QList<int> typedBack;
    for (const auto &[position] : rowsOf<int>(
             R"(SELECT "@I" FROM firm."KSIEGPOZ" WHERE "@IKsiega"=?1 AND coalesce("@IAdvance",0)=0 AND "Netto"<0
                AND "Kolumna" IN )"
                 + registerOnlyColumns.sql() + R"( ORDER BY "@I")",
             {finalInvoice}))
        if (const auto same = std::ranges::find(missing, partsOf(currency, R"("@I"=?1)", {position}).front());
            same != missing.end()) {
            missing.erase(same);
            typedBack << position;
        }
    if (missing.empty())
        for (const int position : typedBack)
            UpdateRow("KSIEGPOZ", position, {{"@IAdvance", advance}});
}

void followAmounts(int entry)
{
    for (const auto &[advance, finalInvoice, settledBy] : outdated(entry)) {
        const bool isRest = isCompleted(finalInvoice, advance);
        const QString told = "W fakturze końcowej nr " + numberOf(finalInvoice)
            + (isRest ? " dopisano zaliczkę" : " odjęto zaliczkę")
            + (hasRows(R"(firm."KSIEGA" WHERE "@I"=?1)", {advance})
                   ? " nr " + numberOf(advance) + " w innej kwocie, niż trzeba " + (isRest ? "dopisać" : "odjąć")
                       + " teraz."
                   : QString(", której faktury już nie ma. Jeśli wpiszesz tę fakturę jeszcze raz, odpowiedz \"Nie\"."));
        if (ConfirmMsg(told + " Bez poprawki "
                           + (isRest ? "przychód albo koszt będzie nieprawidłowy."
                                     : "VAT i kwota do zapłaty będą nieprawidłowe.")
                           + "\r\rPoprawić fakturę końcową?",
                       Buttons::YesNo, Answer::Yes)
            == Answer::Yes)
            takeOff(advance, settledBy == finalInvoice ? partsOf(advance, finalInvoice) : std::vector<AdvancePart>(),
                    finalInvoice);
    }
}

/// What the entry has of its own.
Currency ownAmount(int entry)
{
    return std::get<0>(*rowOf<Currency>(R"(SELECT sum("Netto") FROM firm."KSIEGPOZ" WHERE "@IKsiega"=?1
                                           AND coalesce("@IAdvance",0)=0 AND "@IVatOf" IS NULL)",
                                        {entry}));
}

/// Whoever changes a final invoice by what was paid in advance may type the whole amount now, and the rest before, or
/// the other way round.
void followFinalAmount(int finalInvoice, Currency change)
{
    if (change.isZero())
        return;
    struct TakenOffHere {
        QList<int> advances;
        Currency net; ///< below 0
        bool isRest; ///< it was added as well
    };
    std::vector<TakenOffHere> groups{{{}, {}, false}, {{}, {}, true}}; // all of a kind, and each by itself
    for (const auto &[advance, net] : rowsOf<int, Currency>(
             R"(SELECT "@IAdvance",sum("Netto") FROM firm."KSIEGPOZ" WHERE "@IKsiega"=?1 AND "@IAdvance">0 AND )"
                 + takesOff + R"( GROUP BY "@IAdvance" ORDER BY "@IAdvance")",
             {finalInvoice})) {
        const bool isRest = isCompleted(finalInvoice, advance);
        groups[isRest].advances << advance;
        groups[isRest].net += net;
        groups.push_back({{advance}, net, isRest});
    }
    const auto found = std::ranges::find_if(groups, [change](const TakenOffHere &group) {
        const Currency rounding = Currency::fromGrosze(5);
        return !group.net.isZero() && (group.isRest ? change + group.net : change - group.net).abs() <= rounding;
    });
    if (found == groups.end()
        || ConfirmMsg(
               "Fakturę końcową nr " + numberOf(finalInvoice)
                   + (found->isRest
                          ? " powiększono o kwotę zaliczki, którą dopisano w niej osobno. Jeśli jest teraz wpisana na "
                            "całą kwotę, zaliczka liczy się podwójnie.\r\rUsunąć dopisaną zaliczkę?"
                          : " zmniejszono o kwotę zaliczki, którą już w niej odjęto. Jeśli jest teraz wpisana tylko na "
                            "resztę do zapłaty, zaliczka jest odjęta podwójnie.\r\rDopisać zaliczkę, żeby była odjęta "
                            "raz?"),
               Buttons::YesNo, Answer::Yes)
            != Answer::Yes)
        return;
    for (const int advance : found->advances)
        takeOff(advance, partsOf(advance, finalInvoice), finalInvoice,
                found->isRest ? FinalAmount::Whole : FinalAmount::Rest);
}

/// The final invoice may still take off an advance that was deleted and is typed again.
void replaceDeleted(int advance, int finalInvoice)
{
    const QVariant deleted =
        database().value(R"(SELECT "@ISettledBefore" FROM firm."KSIEGA" WHERE "@I"=?1)", {finalInvoice});
    if (deleted.toInt() == 0)
        return;
    Transaction together(database(), database().firmFolder());
    database().exec(R"(UPDATE firm."KSIEGPOZ" SET "@IAdvance"=?1 WHERE "@IKsiega"=?2 AND "@IAdvance"=?3)",
                    {advance, finalInvoice, deleted});
    database().exec(R"(UPDATE firm."KSIEGA" SET "@ISettledBefore"=NULL WHERE "@I"=?1)", {finalInvoice});
    together.commit();
}

} // namespace

/// Its final invoice takes off none of it. Who typed another amount there meant it.
static bool isWholeVatTwice(const SettledAdvance &pair)
{
    const auto &[advance, finalInvoice, isSettled, misfit] = pair;
    if (isTakenOff(advance, finalInvoice) || partsOf(advance, finalInvoice).empty())
        return false;
    const Currency vat = vatOf(advance), twice = vatTwice(finalInvoice);
    return vat.isZero() ? isOneMissing(finalInvoice) : vat > 0 ? twice >= vat : twice <= vat;
}

AdvancesBefore advancesBefore(int entry)
{
    AdvancesBefore before;
    const std::vector<SettledAdvance> pairs = settledAdvancesOf(entry);
    if (std::ranges::any_of(pairs, [entry](const SettledAdvance &pair) { return pair.finalInvoice == entry; }))
        before.ownAmount = ownAmount(entry);
    for (const SettledAdvance &pair : pairs)
        if (pair.isSettled && isWholeVatTwice(pair))
            before.vatTwice[pair.advance] = !isInAnotherCurrency(pair.advance, pair.finalInvoice);
    return before;
}

static bool isNowVatTwice(const SettledAdvance &pair, const AdvancesBefore &before)
{
    const auto known = before.vatTwice.find(pair.advance);
    return (known == before.vatTwice.end() || (!*known && !isInAnotherCurrency(pair.advance, pair.finalInvoice)))
        && isWholeVatTwice(pair);
}

void followAdvances(int entry, const std::optional<AdvancesBefore> &before)
{
    static bool isFollowing = false; // a final invoice that is corrected here is stored, too
    if (isFollowing)
        return;
    const QScopedValueRollback following(isFollowing, true);
    const std::vector<SettledAdvance> pairs = settledAdvancesOf(entry);
    for (const SettledAdvance &pair : pairs) // first of all: what they take off would stand for others
        if (pair.isSettled && !pair.misfit.isEmpty())
            askAboutMisfit(pair);
    for (const SettledAdvance &pair : pairs) {
        if (!pair.misfit.isEmpty())
            continue;
        if (!pair.isSettled)
            rejoin(pair.advance);
        linkTypedBack(pair.advance, pair.finalInvoice);
        if (!pair.isSettled || (before && isNowVatTwice(pair, *before)))
            offerToTakeOff(pair.advance, pair.finalInvoice);
    }
    followAmounts(entry);
    if (before && before->ownAmount)
        followFinalAmount(entry, ownAmount(entry) - *before->ownAmount);
}

QStringList invoicesWithWrongAdvances(QDate from, QDate to)
{
    QStringList invoices;
    for (const auto &[finalInvoice, name] :
         rowsOf<int, QString>(R"(SELECT f."@I",f."Nr dowodu"||coalesce(' ('||c."Skrot"||')','') FROM firm."KSIEGA" f
                                 LEFT JOIN )"
                                  + sqlNameOf("KONTRAH") + R"( c ON c."@I"=f."@IKontrah"
                                 WHERE f."Data wpisu" BETWEEN ?1 AND ?2
                                   AND f."@I" IN (SELECT "@IKsiega" FROM firm."KSIEGPOZ" WHERE "@IAdvance">0)
                                 ORDER BY f."Data wpisu",f."@I")",
                              {from, to})) {
        QList<int> advances;
        for (const TakenOff &one : outdated(finalInvoice))
            advances << one.advance;
        for (const SettledAdvance &pair : settledAdvancesOf(finalInvoice))
            if (pair.isSettled && !pair.misfit.isEmpty() && !advances.contains(pair.advance)
                && isTakenOff(pair.advance, finalInvoice))
                advances << pair.advance;
        for (const int advance : std::as_const(advances)) {
            const QString number = numberOf(advance);
            invoices << name + ", zaliczka " + (number.isEmpty() ? "usunięta" : number);
        }
    }
    return invoices;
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
        const int advance = advances["@I"].asInteger(), chosen = advances["@IZalKoncowa"].asInteger();
        advances["@ISettledBefore"].clear();
        PostWithFieldCheck(advances);
        replaceDeleted(advance, chosen);
        followAdvances(advance);
        if (before > 0 && chosen != before && vatTwice(before) < 0)
            InfoMsg("Jeśli w fakturze końcowej odjęto tę zaliczkę, usuń tam pozycję z minusem.");
        warnOfAdvanceInLedger(advances);
        offerToTakeOff(advance, chosen);
        advances.ShowWritten();
    };
    advances.on.beforeInsert += [] { throw Error("W tym oknie nie można dopisywać nowych dowodów."); };
}

void partAdvances(int deleted)
{
    database().exec(R"(UPDATE firm."KSIEGA" SET "@ISettledBefore"="@IZalKoncowa","@IZalKoncowa"=NULL
                       WHERE "@IZalKoncowa">0 AND "@IZalKoncowa"=?1)",
                    {deleted});
    database().exec(R"(UPDATE firm."KSIEGA" SET "@ISettledBefore"=?1
                       WHERE "@I"=(SELECT "@IZalKoncowa" FROM firm."KSIEGA" WHERE "@I"=?1))",
                    {deleted});
}
