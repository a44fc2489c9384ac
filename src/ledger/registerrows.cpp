#include "ledger/registerrows.h"

#include "core/remembered.h"
#include "core/settings.h"
#include "engine/typedcolumns.h"
#include "ledger/carpurpose.h"
#include "ledger/storedrows.h"
#include <algorithm>
#include <tuple>

/// Adds a row to the one that counts alike. A month has few kinds of them, and SQLite would sort all its rows to find
/// these.
static void addRow(std::vector<RegisterRow> &month, const RegisterRow &row)
{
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

static YearRegisters readRegisters(const QString &books, QDate from, QDate to, const QString &condition = {},
                                   const QHash<int, int> &besideCars = {})
{
    Statement rows(database(),
                   QString(R"(SELECT v."Data Vat",k."Rodzaj",v."Rodzaj",v."Vat%",v."Cel",k."NabywcaPodatnikiem",
                       k."WewExpUsl",k."ImpTow",k."ImpUsl28b",k."SprzedazST",
                       CASE WHEN v."Cel"=4 THEN v."@IKsiega" END,v."Netto",v."Vat"
                FROM %1."KSIEGVAT" AS v JOIN %1."KSIEGA" AS k ON k."@I"=v."@IKsiega"
                WHERE v."Data Vat" BETWEEN ?1 AND ?2 AND coalesce(k."Paragon_fiskalny",0)=0)")
                           .arg(books)
                       + condition);
    rows.bindAll({from, to});
    YearRegisters months;
    while (rows.step()) {
        const auto number = [&rows](int column) { return int(rows.integer(column)); };
        RegisterRow row{.entry = EntryKind(number(1)),
                        .kind = vatKindOf(number(2)),
                        .rate = vatRateOf(number(3)),
                        .purpose = Purpose(number(4)),
                        .net = amountAt(rows, 11),
                        .vat = amountAt(rows, 12),
                        .buyerIsTaxpayer = number(5) != 0,
                        .euService = number(6) != 0,
                        .goodsImport = number(7) != 0,
                        .service28b = number(8) != 0,
                        .fixedAssetSale = number(9) != 0};
        if (const auto beside = besideCars.find(number(10)); beside != besideCars.end())
            row.carPurpose = Purpose(*beside);
        addRow(months[std::size_t(dateAt(rows, 0).month() - 1)], row);
    }
    return months;
}

static YearRegisters readPart(int year, RegisterPart part, bool wholeCars)
{
    const QDate from(year, 1, 1), to(year, 12, 31);
    return readRegisters("firm", from, to,
                         part == RegisterPart::Entries ? R"( AND coalesce(v."Debt",0)=0)" : R"( AND v."Debt"<>0)",
                         wholeCars ? purposesBesideCars(from, to) : QHash<int, int>());
}

YearRegisters registersOfYear(int year, RegisterPart part)
{
    // The net amount of a car is declared whole where the user wants it, in the place of the entry's other purchases.
    const bool wholeCars = ProgIniReadBool(u"Ksiega", u"WholeNettoFromCar");
    const auto read = [=] { return readPart(year, part, wholeCars); };
    if (part == RegisterPart::DebtCorrections)
        return read();
    static Remembered<std::pair<int, bool>, YearRegisters> entries;
    return entries.get({year, wholeCars}, changesOf({"KSIEGA", "KSIEGVAT", "KSIEGPOZ"}), read);
}

YearRegisters registersOfYear(int year)
{
    return registersOfYear(year, RegisterPart::Entries) + registersOfYear(year, RegisterPart::DebtCorrections);
}

YearRegisters operator+(YearRegisters one, const YearRegisters &other)
{
    for (std::size_t month = 0; month < one.size(); ++month)
        for (const RegisterRow &row : other[month])
            addRow(one[month], row);
    return one;
}

std::vector<RegisterRow> RegisterRowsOf(int firm, int year)
{
    const QString folder = database().root() + "/DANE." + QString::number(firm);
    std::vector<RegisterRow> rows;
    if (database().tableExists(folder, "KSIEGVAT"))
        for (const auto &month : readRegisters(database().schema(folder), QDate(year, 1, 1), QDate(year, 12, 31)))
            rows.insert(rows.end(), month.begin(), month.end());
    return rows;
}

std::vector<RegisterRow> rowsOfPeriod(const YearRegisters &year, const DeclarationPeriod &period)
{
    std::vector<RegisterRow> rows;
    for (int month = period.from().month(); month <= period.to().month(); ++month)
        rows.insert(rows.end(), year[month - 1].begin(), year[month - 1].end());
    return rows;
}
