/*
 * Adds up the rows of the VAT registers by month, one row for each combination of properties that
 * declarations tell apart. They come either from a query or, where the file keeps sums of months,
 * from texts that `toText` wrote and `rowsFrom` reads back. Triggers tie those texts to the
 * tables, so a property added to the query also has to reach the key in `addRow`, both text
 * functions and the triggers' lists of columns. Entries and debt corrections are read apart and
 * joined by `+` where both are asked for.
 */
#include "ledger/registerrows.h"

#include "core/remembered.h"
#include "core/settings.h"
#include "core/sharedfiles.h"
#include "engine/numberrows.h"
#include "ledger/carpurpose.h"
#include "ledger/keptsums.h"
#include "ledger/storedrows.h"
#include <algorithm>
#include <tuple>

/// Adds a row to the one that counts alike. A month has few kinds of them, and SQLite would sort all its rows to find
/// these.
static void addRow(std::vector<RegisterRow> &month, const RegisterRow &row)
{
    // Everything but the amounts belongs to the key: a property left out here would let rows that
    // are declared differently run together. Alike rows of 100 and 50 net become one of 150.
    const auto kindOf = [](const RegisterRow &one) {
        return std::tuple(one.entry, one.kind, one.rate, one.purpose, one.buyerIsTaxpayer, one.euService,
                          one.goodsImport, one.service28b, one.fixedAssetSale, one.carPurpose);
    };
    const auto alike = std::ranges::find(month, kindOf(row), kindOf);
    if (alike == month.end())
        return month.push_back(row);
    alike->net += row.net;
    alike->vat += row.vat;
}

/// Those of some stretches of days in one year. `condition` chooses rows of KSIEGVAT, which it calls "v".
static YearRegisters readRegisters(const QString &books, const QList<QVariantList> &stretches, const QString &condition,
                                   const QHash<int, int> &besideCars = {})
{
    // The entry's number is read only where cars matter. Otherwise a constant stands in its place,
    // so that it doesn't split the sums by entry.
    const QString car = besideCars.isEmpty() ? "0" : R"(CASE WHEN v."Cel"=4 THEN v."@IKsiega" ELSE 0 END)";
    const QString sql =
        QString(R"(SELECT CAST(substr(v."Data Vat",6,2) AS INTEGER),k."Rodzaj",v."Rodzaj",v."Vat%",v."Cel",
                          k."NabywcaPodatnikiem",k."WewExpUsl",k."ImpTow",k."ImpUsl28b",k."SprzedazST",%1,
                          v."Netto",v."Vat"
                   FROM %2."KSIEGVAT" AS v JOIN %2."KSIEGA" AS k ON k."@I"=v."@IKsiega"
                   WHERE v."Data Vat" BETWEEN ?1 AND ?2 AND coalesce(k."Paragon_fiskalny",0)=0 AND %3)")
            .arg(car, books, condition);
    YearRegisters months;
    // The month comes from the sixth and seventh characters of the date, without the year.
    // Stretches of two years would therefore be mixed in the same twelve places.
    for (const auto &[month, entry, kind, rate, purpose, buyerIsTaxpayer, euService, goodsImport, service28b,
                      fixedAssetSale, carEntry, net, vat] :
         numberRows<int, EntryKind, int, int, Purpose, bool, bool, bool, bool, bool, int, Currency, Currency>(
             database(), sql, stretches, NumberRows::Summed)) {
        RegisterRow row{.entry = entry,
                        .kind = vatKindOf(kind),
                        .rate = vatRateOf(rate),
                        .purpose = purpose,
                        .net = net,
                        .vat = vat,
                        .buyerIsTaxpayer = buyerIsTaxpayer,
                        .euService = euService,
                        .goodsImport = goodsImport,
                        .service28b = service28b,
                        .fixedAssetSale = fixedAssetSale};
        // The 0 of other rows isn't found, so only a car's row gets the purpose of the purchases
        // beside it.
        if (const auto beside = besideCars.find(carEntry); beside != besideCars.end())
            row.carPurpose = Purpose(*beside);
        addRow(months[std::size_t(month - 1)], row);
    }
    return months;
}

/// Which rows of KSIEGVAT they are.
static QString rowsOf(RegisterPart part, const QString &row)
{
    // The same condition serves the query and the triggers, with another name for the row, so that
    // both agree on what belongs to a part. An empty "Debt" counts as 0.
    return part == RegisterPart::Entries ? QString(R"(coalesce(%1."Debt",0)=0)").arg(row)
                                         : QString(R"(%1."Debt"=1)").arg(row);
}

// --- Sums of months that the file keeps

static constexpr bool RegisterRow::*marks[]{&RegisterRow::buyerIsTaxpayer, &RegisterRow::euService,
                                            &RegisterRow::goodsImport, &RegisterRow::service28b,
                                            &RegisterRow::fixedAssetSale};

// A row becomes eleven numbers: four codes, five marks and the two raw amounts, with spaces
// between them and semicolons between rows. `carPurpose` isn't among them, so what is kept can't
// serve where the net amounts of cars are declared whole.
static QString toText(const std::vector<RegisterRow> &rows)
{
    QStringList texts;
    for (const RegisterRow &row : rows) {
        QStringList numbers;
        for (const int code : {int(row.entry), int(row.kind), int(row.rate), int(row.purpose)})
            numbers << QString::number(code);
        for (const auto mark : marks)
            numbers << QString::number(int(row.*mark));
        texts << numbers.join(' ') + ' ' + QString::number(row.net.raw()) + ' ' + QString::number(row.vat.raw());
    }
    return texts.join(';');
}

// Reads by position, so the order must stay that of `toText`: 0 to 3 are codes, 4 to 8 marks, 9
// and 10 amounts. `marks[2]`, for instance, stands at 6. An empty text gives no rows.
static std::vector<RegisterRow> rowsFrom(const QString &text)
{
    std::vector<RegisterRow> rows;
    for (const QString &one : text.split(';', Qt::SkipEmptyParts)) {
        const QStringList numbers = one.split(' ');
        RegisterRow row{.entry = EntryKind(numbers[0].toInt()),
                        .kind = VatGroup::Kind(numbers[1].toInt()),
                        .rate = VatRate(numbers[2].toInt()),
                        .purpose = Purpose(numbers[3].toInt()),
                        .net = Currency::fromRaw(numbers[9].toLongLong()),
                        .vat = Currency::fromRaw(numbers[10].toLongLong())};
        for (int i = 0; i < 5; ++i)
            row.*marks[i] = numbers[4 + i] == "1";
        addRow(rows, row); // each day that was read ahead has its own
    }
    return rows;
}

// Each trigger names the months whose sums a change makes void, as seven characters like
// "2015-03". A row that moves from March to April touches both. The lists of columns must name
// whatever `readRegisters` reads from either table, or a change of it would leave an outdated sum
// in place.
static MonthSums keptSums(const QString &name, RegisterPart part)
{
    return {
        name,
        {
            {"row added", R"(INSERT ON "KSIEGVAT" WHEN )" + rowsOf(part, "new"), R"(month=substr(new."Data Vat",1,7))"},
            {"row deleted", R"(DELETE ON "KSIEGVAT" WHEN )" + rowsOf(part, "old"),
             R"(month=substr(old."Data Vat",1,7))"},
            {"row changed",
             R"(UPDATE OF "@IKsiega","Rodzaj","Vat%","Cel","Netto","Vat","Data Vat","Debt" ON "KSIEGVAT")",
             R"(month=substr(old."Data Vat",1,7) OR month=substr(new."Data Vat",1,7))"},
            {"entry added", R"(INSERT ON "KSIEGA")",
             R"(month IN (SELECT substr("Data Vat",1,7) FROM "KSIEGVAT" WHERE "@IKsiega"=new."@I"))"},
            {"entry deleted", R"(DELETE ON "KSIEGA")",
             R"(month IN (SELECT substr("Data Vat",1,7) FROM "KSIEGVAT" WHERE "@IKsiega"=old."@I"))"},
            {"entry changed",
             R"(UPDATE OF "@I","Rodzaj","NabywcaPodatnikiem","WewExpUsl","ImpTow","ImpUsl28b","SprzedazST",
                    "Paragon_fiskalny" ON "KSIEGA")",
             R"(month IN (SELECT substr("Data Vat",1,7) FROM "KSIEGVAT" WHERE "@IKsiega" IN (old."@I",new."@I")))"},
        },
        [part](const QString &folder, const QList<QVariantList> &stretches) {
            MonthSums::Months texts;
            std::ranges::transform(readRegisters(database().schema(folder), stretches, rowsOf(part, "v")),
                                   texts.begin(), toText);
            return texts;
        }};
}

// Both objects are made once, at the first call, and live until the program ends, so the reference
// stays valid. Their names keep the two parts apart in storage.
const MonthSums &keptRegisters(RegisterPart part)
{
    static const MonthSums entries = keptSums("registers", RegisterPart::Entries),
                           debts = keptSums("debts", RegisterPart::DebtCorrections);
    return part == RegisterPart::Entries ? entries : debts;
}

/// With the net amounts of cars as they are.
static YearRegisters readPart(const QString &folder, int year, RegisterPart part)
{
    // Where the file keeps no sums, the whole year is read from the rows themselves, with the same
    // condition, so both ways give the same kinds of rows.
    if (!MonthSums::areKept(folder))
        return readRegisters(database().schema(folder), {{QDate(year, 1, 1), QDate(year, 12, 31)}}, rowsOf(part, "v"));
    YearRegisters months;
    std::ranges::transform(keptRegisters(part).ofYear(folder, year), months.begin(), rowsFrom);
    return months;
}

YearRegisters registersOfYear(int year, RegisterPart part)
{
    const QString folder = database().firmFolder();
    // Debt corrections leave here, before the setting about cars is asked: it has no effect on
    // them, and they aren't remembered in `entries`.
    if (part == RegisterPart::DebtCorrections)
        return readPart(folder, year, part);
    // The net amount of a car is declared whole where the user wants it, in the place of the entry's other purchases.
    const bool wholeCars = ProgIniReadBool(u"Ksiega", u"WholeNettoFromCar");
    static Remembered<std::pair<int, bool>, YearRegisters> entries;
    // The setting is part of the key, so switching it doesn't bring back the other result. With
    // whole cars the rows are read directly, because only the query can tell one car's entry from
    // another.
    return entries.get({year, wholeCars}, changesOf({"KSIEGA", "KSIEGVAT", "KSIEGPOZ"}), [&] {
        const QDate from(year, 1, 1), to(year, 12, 31);
        return wholeCars ? readRegisters("firm", {{from, to}}, rowsOf(part, "v"), purposesBesideCars(from, to))
                         : readPart(folder, year, part);
    });
}

YearRegisters registersOfYear(int year)
{
    return registersOfYear(year, RegisterPart::Entries) + registersOfYear(year, RegisterPart::DebtCorrections);
}

// `one` is a copy, which is filled up and returned. Rows that count alike in both are added
// together, not listed twice.
YearRegisters operator+(YearRegisters one, const YearRegisters &other)
{
    for (std::size_t month = 0; month < one.size(); ++month)
        for (const RegisterRow &row : other[month])
            addRow(one[month], row);
    return one;
}

// For any firm by its number, not just the current one, and with the net amounts of cars as they
// are. A firm without the table gives no rows.
std::vector<RegisterRow> RegisterRowsOf(int firm, int year)
{
    const QString folder = database().root() + "/DANE." + QString::number(firm);
    if (!database().tableExists(folder, "KSIEGVAT"))
        return {};
    // The months are only strung together: the same kind of row can occur once for each month, so
    // whoever needs a yearly figure has to add them up.
    std::vector<RegisterRow> rows;
    for (const auto &month :
         readPart(folder, year, RegisterPart::Entries) + readPart(folder, year, RegisterPart::DebtCorrections))
        rows.insert(rows.end(), month.begin(), month.end());
    return rows;
}

// The period has to lie in the year of `year`, since only its months are looked at. A quarter from
// April to June takes the places 3 to 5, and alike rows of different months stay apart.
std::vector<RegisterRow> rowsOfPeriod(const YearRegisters &year, const DeclarationPeriod &period)
{
    std::vector<RegisterRow> rows;
    for (int month = period.from().month(); month <= period.to().month(); ++month)
        rows.insert(rows.end(), year[month - 1].begin(), year[month - 1].end());
    return rows;
}
