#include "pit/closing.h"

#include "base/dates.h"
#include "base/formats.h"
#include "base/polish.h"
#include "core/detailrows.h"
#include "core/latestday.h"
#include "core/opendatabase.h"
#include "core/session.h"
#include "core/tablehelpers.h"
#include "core/typedrows.h"
#include "data/codes.h"
#include "data/typednow.h"
#include "firms/dtmowners.h"
#include "firms/firmfiles.h"
#include "internal/baddebtcosts.h"
#include "internal/generators.h"
#include "ledger/advances.h"
#include "ledger/laterrates.h"
#include "ledger/offers.h"
#include "ledger/undeductedvat.h"
#include "ledger/vatperiods.h"
#include "pit/assetsofbooks.h"
#include "pit/zusregister.h"
#include <algorithm>

/// Those whose amounts the ledger lacks; one with a number typed into "Lp" was entered there by hand.
static QStringList unbookedDocuments(const QString &folder, QDate from, QDate until)
{
    if (!database().tableExists(folder, "DOWWEW"))
        return {};
    const QString firm = database().schema(folder);
    const LedgerColumns taxed = revenueColumns | ledgerCostColumns | LedgerColumns{rentalCostsColumn};
    return numbersOf("SELECT \"Nr dowodu\" FROM " + firm + R"(."DOWWEW" AS "d" WHERE "Data" BETWEEN ?1 AND ?2
                         AND coalesce("@I_KSIEGI",0)=0 AND "Lp" IS NULL AND EXISTS(SELECT 1 FROM )"
                         + firm
                         + R"(."DWPOZ" AS "p" WHERE "p"."@IDW"="d"."@I" AND "p"."Kwota"<>0 AND "p"."@IKolumna" IN )"
                         + taxed.sql() + R"()
                         ORDER BY "Data","@I")",
                     {from, until});
}

/// Typed while the firm's card had other books: this settlement doesn't read those columns.
static QStringList documentsOfOtherBooks(const IncomeSource &source, const DateSpan &days)
{
    QStringList columns;
    for (int column = 0; column <= remarkColumn; ++column)
        if (revenueColumns.has(column) && !columnsOf(source.books).has(column))
            columns << QString::number(column);
    const QString firm = database().schema(folderOfFirm(source.firm));
    return numbersOf("SELECT k.\"Nr dowodu\" FROM " + firm + R"(."KSIEGA" AS k WHERE k."Data wpisu" BETWEEN ?1 AND ?2
                 AND EXISTS(SELECT 1 FROM )"
                         + firm + R"(."KSIEGPOZ" AS p WHERE p."@IKsiega"=k."@I" AND p."Netto"<>0 AND p."Kolumna" IN ()"
                         + columns.join(',') + R"()) ORDER BY k."Data wpisu",k."@I")",
                     {days.from, days.to});
}

/// They are in the VAT register alone: their revenue comes with the summary.
static QStringList salesWithoutSummary(const QString &folder, int year, QDate until)
{
    return numbersOf("SELECT \"Nr dowodu\" FROM " + database().schema(folder)
                         + R"(."KSIEGA" WHERE "Sprzedaz_okresowa"=1 AND "Tylko rejestr VAT"=1
                                AND coalesce("@IDowod",0)=0 AND "Data wpisu" BETWEEN ?1 AND ?2 ORDER BY "Data wpisu","@I")",
                     {QDate(year, 1, 1), until});
}

/// Most advances wait for their delivery. Of a whole year, no invoice that may be their final one shall be forgotten.
static QStringList forgottenAdvances(const QString &folder, QDate end)
{
    if (!database().tableExists(folder, "KSIEGA"))
        return {};
    const QString ledger = database().schema(folder) + R"(."KSIEGA")";
    const bool isYear = end.month() == 12;
    return numbersOf("SELECT a.\"Nr dowodu\" FROM " + ledger + " AS a WHERE " + isOpenAdvance("a", ledger)
                         + R"( AND a."Data wpisu"<=?1 AND )"
                         + possibleFinalInvoice(R"(a."Data wpisu")", "?1", isYear, ledger)
                         + R"( IS NOT NULL ORDER BY a."Data wpisu",a."@I")",
                     {end});
}

/// "FIRMA: nr 1, 2": the first ones of many.
static QString numbered(const QString &firm, const QStringList &numbers)
{
    constexpr int shown = 10;
    return firm + ": nr " + numbers.mid(0, shown).join(", ")
        + (numbers.size() > shown ? QString(" … (razem %1)").arg(numbers.size()) : QString());
}

/// "Styczeń 300,00": the sums of a column of write-offs. `condition` finds them in "%1" as "a".
static QStringList writeOffs(const QString &folder, int year, int untilMonth, const QString &amount,
                             const QString &condition)
{
    QStringList months;
    if (!database().tableExists(folder, "AMORTST"))
        return months;
    const QString table = database().schema(folder) + R"(."AMORTST")";
    for (const auto &[month, sum] :
         rowsOf<int, Currency>(QString(R"(SELECT a."Miesiac",sum(a."%2") FROM %1 AS a
                                          WHERE a."Rok"=?1 AND a."Miesiac"<=?2 AND )"
                                       + condition + R"( GROUP BY a."Miesiac" ORDER BY a."Miesiac")")
                                   .arg(table, amount),
                               {year, untilMonth}))
        months << MonthName(month) + ' ' + formatAmount(sum);
    return months;
}

static QStringList missingWriteOffs(const QString &folder, int year, int untilMonth)
{
    return writeOffs(folder, year, untilMonth, "Plan P", R"(a."Plan P">0 AND a."Amortyzacja P" IS NULL)");
}

/// Carried out, but in no internal document: it was deleted, or its user put it off. Before the first one, of the asset
/// or of them all, they were booked by hand or by an earlier program.
static QStringList writeOffsWithoutDocument(const QString &folder, int year, int untilMonth)
{
    return writeOffs(folder, year, untilMonth, "Amortyzacja P",
                     R"(a."Amortyzacja P">0 AND (a."@I_NR_DOWODU"=0 OR (a."@I_NR_DOWODU" IS NULL
                        AND EXISTS(SELECT 1 FROM %1 AS b WHERE b."@I_NR_DOWODU" IS NOT NULL
                                   AND (b."Rok"<a."Rok" OR (b."Rok"=a."Rok" AND b."Miesiac"<=a."Miesiac"))
                                   AND (b."@I_ST"=a."@I_ST" OR NOT EXISTS(SELECT 1 FROM %1 AS c
                                        WHERE c."@I_ST"=a."@I_ST" AND c."@I_NR_DOWODU" IS NOT NULL))))))");
}

/// "WX 12345: Styczeń 200,00". Behind a month that has its document none can be made any more.
static QStringList missingTripCosts(const QString &folder, int year, int untilMonth)
{
    QStringList vehicles;
    if (!database().tableExists(folder, "KOSPRZEB"))
        return vehicles;
    const QString firm = database().schema(folder);
    int last = 0;
    for (const auto &[vehicle, number, month, cost] : rowsOf<int, QString, int, Currency>(
             R"(SELECT s."@I",s."Nr rej",k."Miesiac",k."Koszty" FROM )" + firm + R"(."KOSPRZEB" AS k JOIN )" + firm
                 + R"(."SAM" AS s ON s."@I"=k."@ISamochodu"
                    WHERE s."Prywatny"=1 AND k."Rok"=?1 AND k."Miesiac"<=?2 AND coalesce(k."Koszty",0)<>0
                      AND k."Miesiac">coalesce((SELECT max(d."Miesiac") FROM )"
                 + firm + R"(."KOSPRZEB" AS d WHERE d."@ISamochodu"=s."@I" AND d."Rok"=?1
                                                 AND (d."@IDowodu">0 OR d."Nr Dowodu" IS NOT NULL)),0)
                    ORDER BY s."Nr rej",s."@I",k."Miesiac")",
             {year, untilMonth})) {
        const QString ofMonth = MonthName(month) + ' ' + formatAmount(cost);
        if (std::exchange(last, vehicle) == vehicle)
            vehicles.last() += ", " + ofMonth;
        else
            vehicles << number + ": " + ofMonth;
    }
    return vehicles;
}

/// The law asked for them from 2013 to 2015, and they need payments: who keeps none has no corrections of VAT, either.
static bool correctsUnpaidCosts(const IncomeSource &source, int year)
{
    return source.books == Books::Ledger && year >= 2013 && year <= 2015
        && !database().value(R"(SELECT 1 FROM bin."FIRM" WHERE "@I"=?1 AND "AutoVatDebt"=1)", {source.firm}).isNull();
}

/// Of another firm it is only known that there are some: an instalment whose day came after the last document that
/// corrects its purchase.
static QStringList unpaidCosts(const QString &folder, int year, QDate end)
{
    if (!database().tableExists(folder, "PLATNOSC") || !database().tableExists(folder, "DWPOZ"))
        return {};
    const QString firm = database().schema(folder);
    const QDate first(year, 1, 1), last = std::min(end, LatestDay());
    QStringList numbers;
    int named = 0;
    for (const auto &[entry, number, issued, entered, due, corrected] :
         rowsOf<int, QString, QDate, QDate, QDate, QDate>(
             R"(SELECT k."@I",k."Nr dowodu",k."Data wystawienia",k."Data wpisu",p."Termin",
                       (SELECT max(coalesce(w."DataDo",w."Data")) FROM )"
                 + firm + R"(."DWPOZ" AS d JOIN )" + firm + R"(."DOWWEW" AS w ON w."@I"=d."@IDW"
                        WHERE d."@IKsiegaPitDebt"=k."@I")
                FROM )"
                 + firm + R"(."PLATNOSC" AS p JOIN )" + firm + R"(."KSIEGA" AS k ON k."@I"=p."@IDoc"
                WHERE p."Rodzaj"=1 AND p."ToPay">0 AND p."Termin" IS NOT NULL AND (coalesce(p."Paid",0)=0 OR p."Data">?1)
                  AND k."Data wpisu" BETWEEN ?2 AND ?1
                  AND EXISTS(SELECT 1 FROM )"
                 + firm + R"(."KSIEGPOZ" AS z WHERE z."@IKsiega"=k."@I" AND z."Netto">0 AND z."Kolumna" IN )"
                 + ledgerCostColumns.sql() + R"() ORDER BY k."Data wpisu",k."@I",p."@I")",
             {last, QDate(2013, 1, 1)})) {
        const QDate day = overdueFrom({entry, entered, issued}, due);
        if (day >= first && day <= last && corrected < day && std::exchange(named, entry) != entry)
            numbers << number;
    }
    return numbers;
}

/// Of a firm that another settlement takes: that one isn't there for the period, nor is it to be by the owner's card.
static QStringList untaxedDocuments(const IncomeSource &source, int owner, const DateSpan &days)
{
    const TaxModes modes = TaxModesOf(owner);
    const bool isLumpSum = source.books == Books::LumpSum || source.books == Books::RentalAtLumpSum;
    const auto holds = [&](const auto &mode) {
        return mode.period.from <= days.to && (mode.period.to.isNull() || mode.period.to >= days.from);
    };
    const bool isPaid =
        isLumpSum ? std::ranges::any_of(modes.lumpSum, holds) : std::ranges::any_of(modes.income, holds);
    const QString folder = folderOfFirm(source.firm);
    if (isPaid || !source.isActiveIn(days) || !database().tableExists(folder, "KSIEGA")
        || hasRows("bin." + quotedName(isLumpSum ? "PIT28" : "PIT5")
                       + R"( WHERE "@IOwner"=?1 AND "Rok"=?2 AND "Miesiac">=?3)",
                   {owner, days.from.year(), days.from.month() - 1}))
        return {};
    const QString firm = database().schema(folder);
    return numbersOf("SELECT k.\"Nr dowodu\" FROM " + firm
                         + R"(."KSIEGA" AS k WHERE k."Data wpisu" BETWEEN ?1 AND ?2 AND EXISTS(SELECT 1 FROM )" + firm
                         + R"(."KSIEGPOZ" AS p WHERE p."@IKsiega"=k."@I" AND p."Netto"<>0 AND p."Kolumna" IN )"
                         + revenueColumns.sql() + R"() ORDER BY k."Data wpisu",k."@I")",
                     {days.from, days.to});
}

/// Behind the last share in their firm: they are in nobody's tax.
static QStringList documentsOfNobody(const IncomeSource &source, const DateSpan &days)
{
    const QString folder = folderOfFirm(source.firm);
    if (source.isActiveIn(days) || !database().tableExists(folder, "KSIEGA")
        || hasRows(R"(bin."UDZIAL" AS u JOIN bin."PRZYCH" AS p ON p."@I"=u."@IPrzych"
                      WHERE p."@IFirma"=?1 AND u."Udzial">0 AND coalesce(u."Od",?2)<=?3 AND coalesce(u."Do",?3)>=?2)",
                   {source.firm, days.from, days.to}))
        return {};
    const QString firm = database().schema(folder);
    const LedgerColumns taxed = revenueColumns | ledgerCostColumns | LedgerColumns{rentalCostsColumn};
    return numbersOf("SELECT k.\"Nr dowodu\" FROM " + firm
                         + R"(."KSIEGA" AS k WHERE k."Data wpisu" BETWEEN ?1 AND ?2 AND EXISTS(SELECT 1 FROM )" + firm
                         + R"(."KSIEGPOZ" AS p WHERE p."@IKsiega"=k."@I" AND p."Netto"<>0 AND p."Kolumna" IN )"
                         + taxed.sql() + R"() ORDER BY k."Data wpisu",k."@I")",
                     {days.from, days.to});
}

/// Also by an earlier stocktaking, when nothing was bought or sold after it: a business that ended has no other.
static bool isStockKnownAt(QDate day, const FirmBooks &books)
{
    if (books.stocktakings.empty())
        return false;
    const QDate after = books.stocktakings.back().date.addDays(1);
    return after > day || (books.sum(after, day, goodsColumns) <= 0 && books.sum(after, day, revenueColumns) <= 0);
}

UnfinishedBooks unfinishedBooks(const TaxYear &year, const TaxPeriod &period)
{
    const QDate end = EndOfMonthDate(period.date());
    UnfinishedBooks found;
    for (const IncomeSource &source : year.sources()) {
        const bool counts = std::ranges::any_of(year.items(), [&](const TaxItem &item) {
            return item.source == source.id && item.month == period.month && !item.stock;
        });
        if (!counts) {
            const DateSpan days{period.date().addMonths(period.quarterly ? -2 : 0), end};
            if (const QStringList untaxed = untaxedDocuments(source, year.owner(), days); !untaxed.isEmpty())
                found.untaxed << numbered(source.name, untaxed);
            if (const QStringList left = documentsOfNobody(source, days); !left.isEmpty())
                found.ofNobody << numbered(source.name, left);
            continue;
        }
        const QDate closed =
            database().value(R"(SELECT "CloseDate" FROM bin."FIRM" WHERE "@I"=?1)", {source.firm}).toDate();
        if (closed.isNull() || closed < end)
            found.open << source.name;
        const QString folder = folderOfFirm(source.firm);
        if (const QStringList advances = forgottenAdvances(folder, end); !advances.isEmpty())
            found.withAdvances << numbered(source.name, advances);
        if (const QStringList unbooked = unbookedDocuments(folder, {year.year(), 1, 1}, end); !unbooked.isEmpty())
            found.withUnbookedDocuments << source.name + ": nr " + unbooked.join(", ");
        const bool hasCosts = source.books == Books::Ledger || source.books == Books::Rental;
        if (const QStringList missing = missingWriteOffs(folder, year.year(), end.month());
            !missing.isEmpty() && hasCosts)
            found.withoutWriteOffs << source.name + ": " + missing.join(", ");
        if (const QStringList unbooked = writeOffsWithoutDocument(folder, year.year(), end.month());
            !unbooked.isEmpty() && hasCosts)
            found.withUnbookedWriteOffs << source.name + ": " + unbooked.join(", ");
        if (const QStringList missing = missingTripCosts(folder, year.year(), end.month());
            !missing.isEmpty() && hasCosts)
            found.withoutTripCosts << source.name + ", " + missing.join("; ");
        const QDate begin = period.date().addMonths(period.quarterly ? -2 : 0);
        const DateSpan yearSoFar{{year.year(), 1, 1}, end};
        const bool isOpenFirm = source.firm == session().firm().number;
        if (correctsUnpaidCosts(source, end.year())) {
            if (isOpenFirm) {
                found.withoutCostCorrections = missingCostCorrections({end, begin, end});
                found.overdueAssets = overdueAssets({end, begin, end});
            } else if (const QStringList unpaid = unpaidCosts(folder, end.year(), end); !unpaid.isEmpty())
                found.othersWithoutCostCorrections << numbered(source.name, unpaid);
        }
        if (isOpenFirm)
            found.withEarlierRates = {doubtAboutLaterRates({year.year(), 1, 1}, end),
                                      doubtAboutLaterRatesOfMoney({year.year(), 1, 1}, end)};
        if (isOpenFirm && hasCosts) {
            found.withoutFarmVat = missingFarmVat({year.year(), 1, 1}, end);
            found.withChangedDifferences = changedDifferences({year.year(), 1, 1}, end);
            found.withoutDifference = missingExchangeDifference({year.year(), 1, 1}, end);
        }
        if (database().tableExists(folder, "KSIEGA")) {
            if (const QStringList others = documentsOfOtherBooks(source, {begin, end}); !others.isEmpty())
                found.withOtherColumns << numbered(source.name, others);
            if (const QStringList sales = salesWithoutSummary(folder, year.year(), end); !sales.isEmpty())
                found.withoutSummary << numbered(source.name, sales);
            if (const QStringList changed = changedSalesSummaries(folder, {year.year(), 1, 1}, end); !changed.isEmpty())
                found.withChangedSummaries << source.name + ": " + changed.join(", ");
            if (const QStringList bought = boughtAssetsNotListed(folder, yearSoFar); !bought.isEmpty() && hasCosts)
                found.withoutAssets << numbered(source.name, bought);
            const AssetSales sales = unmatchedAssetSales(folder, yearSoFar);
            if (!sales.stillListed.isEmpty() && hasCosts)
                found.withSoldAssets << numbered(source.name, sales.stillListed);
            if (!sales.notInvoiced.isEmpty())
                found.withoutAssetSales << source.name + ": " + sales.notInvoiced.join("; ");
            if (const QStringList rests = restsNotBooked(folder, {begin, end}); !rests.isEmpty() && hasCosts)
                found.withoutRests << source.name + ": " + rests.join("; ");
            if (const QStringList assets = assetsWithDeductedVat(folder, yearSoFar); !assets.isEmpty() && hasCosts)
                found.withDeductedVat << source.name + ": " + assets.join("; ");
            if (const QStringList corrected = isOpenFirm ? correctedWithoutAsking(folder) : QStringList();
                !corrected.isEmpty())
                found.withoutAskedAssets << numbered(source.name, corrected);
            if (hasCosts && vatStatusAt(VatPeriodsOf(source.firm), end).vatPayer)
                if (const VatOutsideCosts outside = vatOutsideCosts(folder, begin, end); !outside.vat.isZero())
                    found.withVatOutsideCosts
                        << numbered(source.name + ", " + formatMoney(outside.vat), outside.numbers);
            if (const QStringList lost = writeOffsTakenBack(folder, yearSoFar); !lost.isEmpty() && hasCosts)
                found.withWriteOffsTakenBack << source.name + ": nr " + lost.join(", ");
            if (const QStringList lowered = purchaseCorrectionsNotTaken(folder, yearSoFar);
                !lowered.isEmpty() && hasCosts)
                found.withUncorrectedAssets << numbered(source.name, lowered);
        }
        if (const auto uneven = source.partnership ? FirstUnevenShares(source.firm, {begin, end}) : std::nullopt)
            found.withUnevenShares << source.name + ": od " + formatDate(uneven->first) + " łącznie "
                    + formatAmount(Currency::fromDouble(uneven->second)) + '%';
        const FirmBooks books(source.firm, year.year());
        const auto isTaken = [&](const StockOnHand &stock) { return stock.date >= begin && stock.date <= end; };
        if (std::ranges::any_of(books.stocktakings, isTaken)) {
            const QDate first = books.stocktakings.front().date;
            if (first > QDate(year.year(), 1, 1) && first != source.begun)
                found.withoutOpeningStock << source.name;
        }
        if (end == QDate(year.year(), 12, 31)) {
            const bool hasGoods =
                !books.stocktakings.empty() || !books.sum(QDate(year.year(), 1, 1), end, goodsColumns).isZero();
            if (source.books == Books::Ledger && hasGoods && !isStockKnownAt(end, books))
                found.withoutClosingStock << source.name;
            if (books.stockBefore && *books.stockBefore != books.stocktakings.front().value)
                found.withOtherOpeningStock << source.name + ": " + formatMoney(*books.stockBefore) + " i "
                        + formatMoney(books.stocktakings.front().value);
        }
    }
    return found;
}

static QString named(const QStringList &names)
{
    return "\r- " + names.join("\r- ");
}

namespace {

struct Doubts {
    QStringList texts;

    void tell(const QString &what, const QStringList &found, const QString &how = {})
    {
        if (!found.isEmpty())
            texts << what + named(found) + (how.isEmpty() ? how : "\r\r" + how);
    }
};

// In the order of what they can cost: tax that is too low has to be paid later, with interest.

void tellIncomeLacks(Doubts &doubts, const UnfinishedBooks &books)
{
    doubts.tell("Przychodu z tych dokumentów nie ma w żadnym podatku dochodowym, bo według karty właściciela (Podatki) "
                "nie płaci on już tego, do którego należy ta firma:",
                books.untaxed, "Jeżeli wpisano je w złej firmie, wpisz je we właściwej i usuń tam.");
    doubts.tell(
        "Tych dokumentów nie ma w niczyim podatku dochodowym, bo w ich dniach nikt nie ma już udziału w firmie:",
        books.ofNobody, "Popraw datę „Do” ostatniego udziału w oknie Udziałowcy (karta firmy).");
    doubts.tell("Przychodu z tych dokumentów brakuje w tym rozliczeniu, bo stoi w kolumnach innej formy opodatkowania:",
                books.withOtherColumns, "Popraw ich kolumny w księdze (F6).");
    doubts.tell("Tej sprzedaży nie ma jeszcze w przychodach, bo czeka na zestawienie sprzedaży:", books.withoutSummary,
                "Tworzy je „DW - Zestawienie sprzedaży” w oknie księgi.");
    doubts.tell("W tych zestawieniach sprzedaży jest inny przychód niż w ich sprzedaży, bo poprawiono ją później:",
                books.withChangedSummaries, "Poprawia je „DW - Zestawienie sprzedaży” w oknie księgi.");
    doubts.tell("W księdze nie ma sprzedaży tych środków trwałych za cenę wpisaną w oknie Środki trwałe, więc może jej "
                "brakować w przychodach:",
                books.withoutAssetSales);
    doubts.tell("Udziały wspólników nie dają razem 100%, więc część dochodu zostanie nieopodatkowana albo opodatkowana "
                "dwa razy:",
                books.withUnevenShares, "Poprawia się je w oknie Udziałowcy (karta firmy).");
}

void tellStock(Doubts &doubts, const UnfinishedBooks &books)
{
    doubts.tell("Nie ma remanentu z 31 grudnia, więc w kosztach są też towary, których firma nie sprzedała:",
                books.withoutClosingStock, "Wpisuje się go w księdze (Ins, R).");
    doubts.tell("Remanent z 31 grudnia poprzedniego roku różni się od remanentu z 1 stycznia, a różnicy nie ma w "
                "dochodzie żadnego z tych lat:",
                books.withOtherOpeningStock, "Popraw w księdze (F6) ten, który jest błędny.");
    doubts.tell(
        "Koszty tego roku nie uwzględniają różnicy między remanentem początkowym i następnym, bo nie ma początkowego:",
        books.withoutOpeningStock,
        "Wpisz remanent początkowy, a jeżeli to pierwszy rok działalności, datę jej rozpoczęcia na karcie firmy.");
}

void tellWrongCosts(Doubts &doubts, const UnfinishedBooks &books)
{
    if (const Currency missing = books.withoutCostCorrections; !missing.isZero())
        doubts.texts << "W kosztach bieżącej firmy "
                + (missing > 0 ? "brakuje " + formatMoney(missing) : "jest o " + formatMoney(-missing) + " za dużo")
                + ", bo nie skorygowano ich o zakupy, których nie zapłacono w terminie albo które zapłacono po "
                  "korekcie.\r\rRobi to „DW - Złe długi - korekta kosztów” w oknie księgi.";
    doubts.tell("Za te zakupy innych firm nie zapłacono w ciągu 30 dni od terminu, a ich kosztów nie skorygowano:",
                books.othersWithoutCostCorrections,
                "Otwórz tę firmę i zrób w jej księdze „DW - Złe długi - korekta kosztów”.");
    doubts.tell(overdueAssetsAre, books.overdueAssets,
                "Odpisy amortyzacyjne od niezapłaconej części nie są kosztem, dopóki nie zapłacisz. Koszty poprawia "
                "się zwykłym dowodem wewnętrznym.");
    doubts.tell("Te dowody wewnętrzne mają w kosztach odpisy amortyzacyjne, których nie ma już w oknie Środki trwałe:",
                books.withWriteOffsTakenBack,
                "Usuń ich wpisy z księgi i te dowody, a potem wykonaj odpisy za te miesiące jeszcze raz.");
    doubts.tell("To sprzedaż środków trwałych, których nie zdjęto jeszcze z ewidencji w oknie Środki trwałe, więc ich "
                "odpisy biegną dalej, a w kosztach brakuje tego, czego nie odpisano:",
                books.withSoldAssets, "Wpisuje się ją tam wśród operacji środka.");
    doubts.tell("Wartość tych środków trwałych obejmuje odliczony VAT, więc odpisy są za wysokie:",
                books.withDeductedVat, "Popraw ją w operacji przyjęcia środka, a po odpisach operacją \"Korekta\".");
    doubts.tell("Te faktury obniżają cenę środków trwałych, ale wartość żadnego z nich się nie zmieniła, więc odpisy "
                "są za wysokie:",
                books.withUncorrectedAssets,
                "Dodaj je w oknie Środki trwałe do dokumentów środka, a potem wpisz jego operację \"Korekta\".");
    doubts.tell("Te faktury środków trwałych poprawiono, ale program przerwano, zanim zapytał o wartość środka:",
                books.withoutAskedAssets, "Otwórz je w księdze do poprawienia i zatwierdź jeszcze raz: wtedy zapyta.");
    if (const Currency missing = books.withoutFarmVat; !missing.isZero())
        doubts.texts << "W kosztach bieżącej firmy "
                + (missing > 0 ? "brakuje " + formatMoney(missing) + " VAT z faktur RR, którego nie można odliczyć."
                               : "jest o " + formatMoney(-missing)
                           + " za dużo VAT z faktur RR, bo poprawiono je albo skorygowano.")
                + "\r\rPoprawia to „DW - VAT RR w koszty” w oknie księgi (F3), w miesiącu tego VAT. Jeżeli taki dowód "
                  "już jest, program go poprawi.";
    doubts.tell("Różnice kursowe w tych dowodach wewnętrznych nie zgadzają się z zapłatami i pieniędzmi w walucie, "
                "które poprawiono później:",
                books.withChangedDifferences,
                "Usuń te dowody i wystaw je ponownie („DW - Różnice kursowe” w oknie księgi).");
    doubts.texts << books.withEarlierRates;
}

void tellMissingCosts(Doubts &doubts, const UnfinishedBooks &books)
{
    doubts.tell("Nie zaksięgowano jeszcze dowodów wewnętrznych, więc ich kwot brakuje w tym rozliczeniu:",
                books.withUnbookedDocuments, "Wpisuje je do księgi „Księguj” w oknie Dowody wewnętrzne.");
    doubts.tell("Nieodpisanej wartości tych sprzedanych środków trwałych nie ma jeszcze w kosztach:",
                books.withoutRests, "Wpisuje się ją zwykłym dowodem wewnętrznym (Dowody).");
    doubts.tell("Te zakupy stoją w księdze w kolumnie ST, a nie ma ich w wartości żadnego środka trwałego, więc w "
                "kosztach nie będzie odpisów od nich:",
                books.withoutAssets, "Wpisuje się je w oknie Środki trwałe.");
    doubts.tell("Nie dokonano jeszcze planowanych odpisów amortyzacyjnych, więc brakuje ich w kosztach:",
                books.withoutWriteOffs, "Wykonuje je „Dokonaj odpisów za miesiąc...” w oknie Środki trwałe.");
    doubts.tell("Tych odpisów amortyzacyjnych dokonano, ale nie ma ich na żadnym dowodzie wewnętrznym, więc brakuje "
                "ich w kosztach, chyba że zaksięgowano je inaczej:",
                books.withUnbookedWriteOffs, "Dowód tworzy „Dokonaj odpisów za miesiąc...” w oknie Środki trwałe.");
    doubts.tell("VAT z tych zakupów nie jest odliczany, a nie ma go też w kosztach, chyba że zaksięgowano go osobno:",
                books.withVatOutsideCosts,
                "Jeżeli jest kosztem, wpisz go do księgi dowodem wewnętrznym, jednym za wszystkie.");
    doubts.tell("Kosztów przejazdów pojazdami prywatnymi nie ma jeszcze w księdze:", books.withoutTripCosts,
                "Dowód z nimi tworzy „Utwórz dowód wewnętrzny” w oknie Zestawienie kosztów (Pojazdy).");
    if (books.withoutDifference.isValid())
        doubts.texts << "Różnic kursowych od " + formatDate(books.withoutDifference)
                + " nie ma jeszcze w księdze bieżącej firmy.\r\rDowód z nimi tworzy „DW - Różnice kursowe” w oknie "
                  "księgi.";
}

void tellUnfinished(Doubts &doubts, const UnfinishedBooks &books)
{
    doubts.tell("W wymienionych niżej firmach występują nierozliczone zaliczki:", books.withAdvances,
                "Jeżeli ich faktury końcowe są już w księdze, rozlicza je tam „Rozliczenie faktur zaliczkowych” (F3).");
    const QString open = "Okres rozliczany w tej deklaracji jest niezamknięty w ";
    const QString how = "Zamyka się go datą zamknięcia w oknie Daty (F12).";
    if (books.open.size() == 1)
        doubts.texts << open + "firmie " + books.open.front() + ". " + how;
    else
        doubts.tell(open + "firmach:", books.open, how);
}

} // namespace

QStringList doubtsBeforeClosing(const TaxYear &year, TaxKind settlement, const Row &row)
{
    const TaxPeriod period = taxPeriodOf(row);
    if (year.isLocked(row)) // only periods up to the month of work are reckoned when the window opens
        throw Error("Ten okres jest późniejszy niż miesiąc, w którym pracujesz, więc jego kwoty mogą być nieaktualne. "
                    "Wybierz go najpierw w oknie Daty (F12) i otwórz to rozliczenie jeszcze raz.");
    const bool isLumpSum = settlement == TaxKind::Pit28;
    if (const auto gap = year.firstGap(); gap && !isLumpSum)
        throw Error(
            QString("W oknie \"DOCHODY DO PIT5%1\" brak pozycji z dochodami z firmy %2 za %3.")
                .arg(settlement == TaxKind::Pit5L ? "L" : "", PolishUpperCase(gap->firm), periodText(gap->period)));
    for (const IncomeSource &source : year.sources())
        AskAboutTyping(period.date().addMonths(period.quarterly ? -2 : 0), EndOfMonthDate(period.date()),
                       folderOfFirm(source.firm));
    const UnfinishedBooks books = unfinishedBooks(year, period);
    Doubts doubts;
    tellIncomeLacks(doubts, books);
    if (!isLumpSum)
        tellStock(doubts, books);
    tellWrongCosts(doubts, books);
    const Row owner = StoredRows("OWNERS", R"("@I"=?1)", {year.owner()}).value(0);
    doubts.tell("Składki w ewidencji ZUS naliczono, zanim zmieniły się karta właściciela albo parametry naliczania:",
                outdatedContributions(owner, QDate(year.year(), 1, 1), EndOfMonthDate(period.date())),
                "Poprawia je „Nalicz składki” w oknie ZUS (zaznacz nadpisywanie), a miesiące z zamkniętym już "
                "podatkiem trzeba przedtem otworzyć.");
    tellMissingCosts(doubts, books);
    QStringList typed;
    for (const auto &[column, name] : {std::pair{"S0_straty", "straty z lat ubiegłych"},
                                       {"O0_straty", "straty z lat ubiegłych"},
                                       {"O0_spoleczne", "składka na ubezpieczenie społeczne"},
                                       {"L0_zdrowotne", "składka na ubezpieczenie zdrowotne"}})
        if (row[column].asCurrency() != row[QString("Default") + column].asCurrency())
            typed << name;
    doubts.tell("Niżej wymienione pola mają wartości różne od domyślnych:", typed);
    tellUnfinished(doubts, books);
    return doubts.texts;
}
