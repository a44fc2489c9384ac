/*
 * Works out the columns that a ledger entry shows beside its stored ones: what was paid, what is
 * left, days overdue, marks and numbers. `showCalculated` writes them as values into the current
 * row, while `tellCalculated` hands SQL for the same columns to their lookups. The rules therefore
 * stand here twice, and a change to one side has to be made on the other. Foreign sales and
 * purchases with VAT in zł take a way of their own in both, as their totals come from the rows of
 * PLATNOSC.
 */
#include "ledger/calculatedfields.h"

#include "base/formats.h"
#include "core/fieldhelpers.h"
#include "core/numbering.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "currencies/currencies.h"
#include "data/dm.h"
#include "data/vatmodes.h"
#include "entries/storedrows.h"
#include "entries/totals.h"
#include <QRegularExpression>

/// What the whole document asks for, above 0 what the firm receives. Where VAT has instalments of its own, in zł, only
/// these tell how much is in each currency.
static DualAmount totalToPay(const QzTable &entry, bool vatInPln)
{
    // The sides are subtracted, so a document that the firm has to pay comes out negative: "@PB" 0
    // and "@RB" 123 give -123.
    if (!vatInPln)
        return {sumOf(entry, {"@PB"}) - sumOf(entry, {"@RB"}), sumOf(entry, {"@PBWal"}) - sumOf(entry, {"@RBWal"})};
    DualAmount whole;
    for (const auto &[side, toPay, toPayForeign, currency] : rowsOf<int, Currency, Currency, int>(
             R"(SELECT "Rodzaj","ToPay","ToPayWaluta","@IWalutaToPay" FROM firm."PLATNOSC" WHERE "@IDoc"=?1)",
             {entry["@I"].value()})) {
        // A row in zł adds nothing to the foreign total. Instalments of 100 EUR (420 zł) and of
        // 96.60 zł VAT make 516.60 zł and 100 EUR.
        const bool inCurrency = isForeignCurrency(currency); // which is another one while it is being changed
        const DualAmount asked{toPay, inCurrency ? toPayForeign : 0};
        whole += side == 0 ? asked : -asked;
    }
    return whole;
}

/// What the positions hold of the document's total, which is in its currency.
static Currency booked(const QzTable &entry, bool foreign, bool vatInPln)
{
    // Only net amounts are comparable with the total here: the total is in the document's
    // currency, the VAT in zł.
    if (vatInPln)
        return sumOf(entry, {"SprzedazNettoWaluta", "SprzedazNettoNpWaluta", "ZakupNettoWaluta", "ZakupNettoNpWaluta"});
    // Asked for documents in zł only; a foreign one with a receipt is summed in its currency
    // below.
    if (!foreign && entry["Paragon_fiskalny"].asBoolean()) // what was paid with the receipt is left out of settlements
        return sumOf(entry, {"Sprzedaz Brutto", "SprzedazNettoNp", "@U"});
    return foreign ? sumOf(entry, {"@PBWal", "@RBWal", "@U"}) : sumOf(entry, {"@PB", "@RB", "@U"});
}

static void showPayments(QzTable &entry, bool vatInPln)
{
    const EntryKind kind = EntryKind(entry["Rodzaj"].asInteger());
    const Currency left = entry["Do zaplaty"].asCurrency();
    const DualAmount whole = totalToPay(entry, vatInPln);
    setFieldOrNull(entry["@DoZaplaty"], whole.pln);
    setFieldOrNull(entry["@DoZaplatyWaluta"], whole.foreign);
    if (hasInstalments(factsOf(entry))) {
        // Paid is what was asked for less what is left, not a sum of payments. The exchange
        // difference corrects the zł side alone: 420 asked, 0 left and a difference of -10 give
        // 410.
        setFieldOrNull(entry["Zaplacono"], whole.pln - left + entry["RoznicaKurs"].asCurrency());
        setFieldOrNull(entry["ZaplaconoWaluta"], whole.foreign - entry["DoZaplatyWaluta"].asCurrency());
    }
    if (isSale(kind))
        setFieldOrNull(entry["Dlug"], left);
    if (isPurchase(kind))
        setFieldOrNull(entry["Wierzytelnosc"], left);
    const QDate due = entry["Termin"].asDate();
    // The term is shown as long as anything is left, whatever its sign.
    if (!left.isZero())
        entry["Termin platnosci"] = due;
    // Days count only for a positive rest, and from the day after the term: due on the 10th, with
    // the 13th as working date, gives 3. On the 10th itself nothing is set.
    if (left > 0 && due.isValid() && due < WorkingDate())
        entry["DniPoTerminie"] = int(due.daysTo(WorkingDate()));
}

static void showMarks(QzTable &entry)
{
    const auto isSet = [&](const char *column) { return !entry[column].isNull(); };
    if (isSet("Data wyst.przypomn."))
        entry["P"] = "P";
    if (isSet("Data wyst.wezwania"))
        entry["W"] = "W";
    if (isSet("Data prot.nieściąg.koszty"))
        entry["N"] = "N";
    // The capital letter stands for a note that isn't paid yet, the small one for a paid note.
    if (isSet("Data wyst.noty ods."))
        entry["O"] = isSet("Data zapł.noty ods.") ? "o" : "O";
}

/// "12-03-2013 / FV 7/2013 / HURTOWNIA"
static QString describe(int entry)
{
    // The LEFT JOIN keeps an entry whose contractor isn't found; it is then described by its day
    // and number.
    const auto rows = rowsOf<QDate, QString, QString>(
        R"(SELECT "k"."Data wpisu","k"."Nr dowodu","c"."Skrot" FROM firm."KSIEGA" AS "k"
                                           LEFT JOIN )"
            + sqlNameOf("KONTRAH") + R"( AS "c" ON "c"."@I"="k"."@IKontrah" WHERE "k"."@I"=?1)",
        {entry});
    if (rows.empty())
        return {};
    const auto &[entered, number, contractor] = rows.front();
    return formatDate(entered) + " / " + number + " / " + contractor;
}

// A column whose condition fails is not touched, and nothing here clears it.
void showCalculated(QzTable &entry)
{
    const int currency = entry["@IWaluta"].asInteger();
    const bool foreign = isForeignCurrency(currency);
    const EntryKind kind = EntryKind(entry["Rodzaj"].asInteger());
    // Decided once and handed down, because the total to pay and the booked part have to follow
    // the same case.
    const bool vatInPln = foreign && (kind == EntryKind::Sale || kind == EntryKind::Purchase)
        && entry["IsVat"].asBoolean() && entry["VatInPLN"].asBoolean();

    entry["@Rodzaj"] = entry["Rodzaj"].displayText();
    entry["Kiedy VAT"] = entry["Sposob rozlicz. vat"].displayText();
    entry["Zdarzenie"] = entry["Zdarzenie"].displayText();
    showPayments(entry, vatInPln);
    showMarks(entry);
    // A total of 0 still counts as given; only a null one leaves this out. With 1230 in the
    // document and 1000 in the positions, 230 remain to be booked.
    if (!entry["Kwota brutto"].isNull())
        setFieldOrNull(entry["Pozostalo"], entry["Kwota brutto"].asCurrency() - booked(entry, foreign, vatInPln));
    if (const int number = entry["@NrFWew"].asInteger(); number != 0)
        entry["NumerFWew"] = documentNumber(entry["@UkladFWew"].asString(), number);
    entry["Mnoznik"] = foreign ? dataModule<TdtmWaluty>().unitOf(currency) : 1;
    if (isSale(kind))
        setFieldOrNull(entry["Netto zal."], entry["Sprzedaz Netto"].asCurrency());
    // Costs are shown as negative: a net purchase of 500 gives -500.
    if (isPurchase(kind))
        setFieldOrNull(entry["Netto zal."], -entry["Zakup Netto"].asCurrency());
    if (const int corrected = entry["@KorektaDoI"].asInteger(); corrected > 0)
        entry["KorektaDo"] = describe(corrected);
}

// Where the stored columns of KSIEGA can't tell a value, the expression yields NULL instead of a
// guess, as for the unit of a foreign currency.
void tellCalculated(QzTable &entry)
{
    const QString isForeign = QString(R"(coalesce("@IWaluta",0) NOT IN(0,%1))").arg(DM().zlotyId());
    const QString isVatInPln = isForeign + R"( AND "Rodzaj" IN)"
        + EntryKinds{EntryKind::Sale, EntryKind::Purchase}.sql() + R"( AND "IsVat"=1 AND "VatInPLN"=1)";
    // Each run of characters between the signs becomes a column, so "@PB-@RB" turns into
    // coalesce("@PB",0)-coalesce("@RB",0). Without coalesce a single NULL would make the whole sum
    // NULL. Spaces belong to the names, so none may be put around a sign.
    const auto sum = [](const QString &columns) { // "A-B"
        static const QRegularExpression column("([^-+]+)");
        return QString(columns).replace(column, R"(coalesce("\1",0))");
    };
    const auto mark = [](const char *sign, const char *day) {
        return QString(R"(CASE WHEN "%2" IS NULL THEN '' ELSE '%1' END)").arg(sign, day);
    };
    // The %1 has to be the only one left in this text: that of `isForeign` was filled in above.
    const QString paid = "CASE WHEN " + isVatInPln + " THEN NULL ELSE %1 END"; // these are asked for each document
    // In "Pozostalo" the order of the cases matters. VAT in zł implies a foreign currency, so it
    // has to be asked first, and the receipt comes after both, as in `booked`.
    const std::pair<const char *, QString> all[] = {
        {"Zaplacono", paid.arg(sum("@PB-@RB-Do zaplaty+RoznicaKurs"))},
        {"ZaplaconoWaluta", paid.arg(sum("@PBWal-@RBWal-DoZaplatyWaluta"))},
        {"Dlug", sum("Do zaplaty")},
        {"Wierzytelnosc", sum("Do zaplaty")},
        {"Termin platnosci", R"(coalesce("Termin",''))"},
        {"P", mark("P", "Data wyst.przypomn.")},
        {"W", mark("W", "Data wyst.wezwania")},
        {"N", mark("N", "Data prot.nieściąg.koszty")},
        {"O", mark("O", "Data wyst.noty ods.")},
        {"Pozostalo",
         "CASE WHEN " + isVatInPln + " THEN "
             + sum("Kwota brutto-SprzedazNettoWaluta-SprzedazNettoNpWaluta-ZakupNettoWaluta-ZakupNettoNpWaluta")
             + " WHEN " + isForeign + " THEN " + sum("Kwota brutto-@PBWal-@RBWal-@U")
             + R"( WHEN "Paragon_fiskalny"=1 THEN )" + sum("Kwota brutto-Sprzedaz Brutto-SprzedazNettoNp-@U") + " ELSE "
             + sum("Kwota brutto-@PB-@RB-@U") + " END"},
        {"NumerFWew", R"(CASE WHEN coalesce("@NrFWew",0)=0 THEN '' END)"},
        {"Mnoznik", "CASE WHEN " + isForeign + " THEN NULL ELSE 1 END"},
        {"Netto zal.",
         R"(CASE WHEN "Rodzaj" IN )" + saleKinds.sql() + " THEN " + sum("Sprzedaz Netto") + " ELSE -"
             + sum("Zakup Netto") + " END"},
    };
    for (const auto &[field, sql] : all)
        entry[field].lookup.result = sql;
    // The working date is taken once, when this runs, whereas `showPayments` asks for it with each
    // row.
    entry["DniPoTerminie"].lookup = {.key = "Termin",
                                     .fromKey = WorkingDate().toString(Qt::ISODate),
                                     .result = R"(CASE WHEN coalesce("Do zaplaty",0)<=0 THEN 0 END)"};
    for (const auto &[field, code] : {std::pair{"@Rodzaj", "Rodzaj"}, {"Kiedy VAT", "Sposob rozlicz. vat"}})
        entry[field].lookup = {.from = "KSIEGA", .key = "@I", .result = code};
}
