/*
 * Gathers a year's VAT rows into monthly lists, in which rows that count alike are summed.
 * `readRegisters` lets the database group them and `addRow` merges what is still alike.
 * `registersOfYear` serves the current firm and remembers the entries' part, while
 * `registerRowsOf` reads a firm by its number and drops the division into months. `rowsOfPeriod`
 * picks the months of a declaration from a year already read.
 */
#include "entries/vatregister.h"

#include "core/remembered.h"
#include "core/settings.h"
#include "core/typedrows.h"
#include "entries/cars.h"
#include "entries/storedrows.h"
#include <algorithm>
#include <tuple>

/// Adds a row to the one that counts alike. A month has few kinds of them, and SQLite would sort all its rows to find
/// these.
static void addRow(std::vector<RegisterRow> &month, const RegisterRow &row)
{
    // Everything that tells rows apart, thus all but the amounts. A field added to `RegisterRow`
    // belongs here as well, otherwise rows that differ only in it are merged and the first one's
    // value stands for both.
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

/// `part` chooses rows of KSIEGVAT.
static YearRegisters readRegisters(const QString &folder, int year, RegisterPart part,
                                   const QHash<int, int> &besideCars = {})
{
    // Rows with this "Cel" keep the number of their entry, so that grouping doesn't blend entries
    // whose cars need different purposes. For other rows, or without a map, it is 0 and they group
    // together.
    const QString car = besideCars.isEmpty() ? "0" : R"(CASE WHEN v."Cel"=4 THEN v."@IKsiega" ELSE 0 END)";
    // The numbers after GROUP BY are places in the column list, and the tuple below follows the
    // same order. A new column has to be fitted into all three.
    const QString sql =
        QString(R"(SELECT CAST(substr(v."Data Vat",6,2) AS INTEGER),k."Rodzaj",v."Rodzaj",v."Vat%",v."Cel",
                          k."NabywcaPodatnikiem",k."WewExpUsl",k."ImpTow",k."ImpUsl28b",k."SprzedazST",%1,
                          sum(v."Netto"),sum(v."Vat")
                   FROM %2."KSIEGVAT" AS v JOIN %2."KSIEGA" AS k ON k."@I"=v."@IKsiega"
                   WHERE v."Data Vat" BETWEEN ?1 AND ?2 AND coalesce(k."Paragon_fiskalny",0)=0 AND %3
                   GROUP BY 1,2,3,4,5,6,7,8,9,10,11)")
            .arg(car, database().schema(folder),
                 part == RegisterPart::Entries ? R"(coalesce(v."Debt",0)=0)" : R"(v."Debt"=1)");
    YearRegisters months;
    for (const auto &[month, entry, kind, rate, purpose, buyerIsTaxpayer, euService, goodsImport, service28b,
                      fixedAssetSale, carEntry, net, vat] :
         rowsOf<int, EntryKind, int, int, Purpose, bool, bool, bool, bool, bool, int, Currency, Currency>(
             sql, {QDate(year, 1, 1), QDate(year, 12, 31)})) {
        // Also keeps the index below within the twelve months.
        if (month < 1 || month > 12)
            continue; // the day is none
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
        // Entries with the same purpose have separate rows up to here; `addRow` joins them again.
        if (const auto beside = besideCars.find(carEntry); beside != besideCars.end())
            row.carPurpose = Purpose(*beside);
        addRow(months[std::size_t(month - 1)], row);
    }
    return months;
}

YearRegisters registersOfYear(int year, RegisterPart part)
{
    const QString folder = database().firmFolder();
    // Corrections are read anew at each call and without the map of cars.
    if (part == RegisterPart::DebtCorrections)
        return readRegisters(folder, year, part);
    // The net amount of a car is declared whole where the user wants it, in the place of the entry's other purchases.
    const bool wholeCars = ProgIniReadBool(u"Ksiega", u"WholeNettoFromCar");
    // The setting is part of the key because it changes the rows: without it, switching the
    // setting would still bring the registers of the old one.
    static Remembered<std::pair<int, bool>, YearRegisters> entries;
    return entries.get({year, wholeCars}, changesOf({"KSIEGA", "KSIEGVAT", "KSIEGPOZ"}), [&] {
        const QDate from(year, 1, 1), to(year, 12, 31);
        return readRegisters(folder, year, part, wholeCars ? purposesBesideCars(from, to) : QHash<int, int>());
    });
}

YearRegisters registersOfYear(int year)
{
    return registersOfYear(year, RegisterPart::Entries) + registersOfYear(year, RegisterPart::DebtCorrections);
}

// `one` is a copy and becomes the result. An entry row of 1000 net and 230 VAT and a correction of
// -1000 and -230 of the same kind end as one row with zeros.
YearRegisters operator+(YearRegisters one, const YearRegisters &other)
{
    for (std::size_t month = 0; month < one.size(); ++month)
        for (const RegisterRow &row : other[month])
            addRow(one[month], row);
    return one;
}

std::vector<RegisterRow> registerRowsOf(int firm, int year)
{
    const QString folder = database().root() + "/DANE." + QString::number(firm);
    // A firm without this table gives an empty list, from which `taxedShareOf` concludes that
    // there is no share.
    if (!database().tableExists(folder, "KSIEGVAT"))
        return {};
    std::vector<RegisterRow> rows;
    // The months are strung together without merging, so a kind of row can occur once for each
    // month.
    for (const auto &month : readRegisters(folder, year, RegisterPart::Entries)
             + readRegisters(folder, year, RegisterPart::DebtCorrections))
        rows.insert(rows.end(), month.begin(), month.end());
    return rows;
}

std::vector<RegisterRow> rowsOfPeriod(const YearRegisters &year, const DeclarationPeriod &period)
{
    std::vector<RegisterRow> rows;
    if (!period.from().isValid()) // as somebody wrote it by another tool
        return rows;
    // Takes the months from one year's registers, so the period must lie within that year. April
    // to June reads the indexes 3 to 5.
    for (int month = period.from().month(); month <= period.to().month(); ++month)
        rows.insert(rows.end(), year[month - 1].begin(), year[month - 1].end());
    return rows;
}
