#include "entries/storedrows.h"

#include "base/mapped.h"
#include "core/fieldhelpers.h"
#include "core/opendatabase.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include "engine/condition.h"
#include "engine/statement.h"
#include "entries/closeddeclarations.h"
#include <algorithm>

using From = Position::From;

QVariant valueOrNull(Currency amount)
{
    return amount.isZero() ? QVariant() : QVariant::fromValue(amount);
}

// --- The entry

template <typename Source> static EntryFacts readFacts(const Source &entry)
{
    return {EntryKind(entry["Rodzaj"].asInteger()), DM().IsFullAccounting(), entry["@IKontrah"].asInteger() != 0};
}

EntryFacts factsOf(const Row &entry)
{
    return readFacts(entry);
}

EntryFacts factsOf(const QzTable &entries)
{
    return readFacts(entries);
}

template <typename Source> static VatEntry readVatEntry(const Source &entry)
{
    return {.kind = EntryKind(entry["Rodzaj"].asInteger()),
            .mode = entry["Sposob rozlicz. vat"].asInteger(),
            .dates = {.receiptOrSale = entry["Data otrzym./sprzed."].asDate(),
                      .due = entry["Termin"].asDate(),
                      .issued = entry["Data wystawienia"].asDate(),
                      .settlement = entry["Termin rozlicz. vat"].asDate(),
                      .sold = entry["Data sprzedazy"].asDate()},
            .buyerIsTaxpayer = entry["NabywcaPodatnikiem"].asBoolean(),
            .euService = entry["WewExpUsl"].asBoolean(),
            .goodsImport33a = entry["ImpTow"].asBoolean()};
}

VatEntry vatEntryOf(const Row &entry)
{
    return readVatEntry(entry);
}

VatEntry vatEntryOf(const QzTable &entries)
{
    return readVatEntry(entries);
}

// --- Positions

static constexpr const char *positionColumns[]{"@IKsiega", "@I",     "Kolumna",          "Vat%",         "Cel",
                                               "UE",       "R",      "@IRejestr",        "@NettoBrutto", "Netto",
                                               "Vat",      "Brutto", "Vat nieodliczany", "NettoWaluta",  "BruttoWaluta",
                                               "@IVatOf"};

/// The row on which a SELECT of these columns stands.
struct PositionRow {
    const Statement &stored;
    RowValue operator[](std::string_view name) const
    {
        return RowValue(stored.value(int(std::ranges::find(positionColumns, name) - positionColumns)));
    }
};

/// From anything whose values are asked by their column's name.
template <typename Source> static Position readPosition(const Source &row)
{
    const QString from = row["@NettoBrutto"].asString();
    return {.id = row["@I"].asInteger(),
            .column = row["Kolumna"].isNull() ? -1 : row["Kolumna"].asInteger(),
            .rate = vatRateOf(row["Vat%"].asInteger()),
            .purpose = Purpose(row["Cel"].asInteger()),
            .eu = !row["UE"].isNull() && row["UE"].asInteger() == 0,
            .settled = row["R"].asInteger() == 0,
            .branch = row["@IRejestr"].asInteger(),
            .from = from == "N" ? From::Net
                : from == "B"   ? From::Gross
                : from == "V"   ? From::Vat
                                : From::Nothing,
            .net = row["Netto"].asCurrency(),
            .vat = row["Vat"].asCurrency(),
            .gross = row["Brutto"].asCurrency(),
            .vatNotDeducted = row["Vat nieodliczany"].asCurrency(),
            .netForeign = row["NettoWaluta"].asCurrency(),
            .grossForeign = row["BruttoWaluta"].asCurrency(),
            .vatOf = row["@IVatOf"].isNull() ? std::nullopt : std::optional(row["@IVatOf"].asInteger())};
}

Position positionOf(const QzTable &positions)
{
    return readPosition(positions);
}

static constexpr std::pair<const char *, Currency Position::*> amountColumns[]{
    {"Netto", &Position::net},
    {"Vat", &Position::vat},
    {"Brutto", &Position::gross},
    {"Vat nieodliczany", &Position::vatNotDeducted},
    {"NettoWaluta", &Position::netForeign},
    {"BruttoWaluta", &Position::grossForeign},
};

static QString textOf(From from)
{
    return from == From::Net ? "N" : from == From::Gross ? "B" : from == From::Vat ? "V" : "";
}

void writePosition(QzTable &row, const Position &position)
{
    const Position before = positionOf(row);
    for (const auto &[column, amount] : amountColumns)
        setFieldOrNull(row[column], position.*amount);
    if (position.from != before.from)
        row["@NettoBrutto"] = textOf(position.from);
    if (position.purpose != before.purpose)
        row["Cel"] = int(position.purpose);
}

ColumnValues valuesOf(const Position &position)
{
    ColumnValues values{{"Kolumna", position.column},    {"Vat%", int(position.rate)},
                        {"Cel", int(position.purpose)},  {"UE", position.eu ? 0 : 1},
                        {"R", position.settled ? 0 : 1}, {"@NettoBrutto", textOf(position.from)}};
    for (const auto &[column, amount] : amountColumns)
        values.emplaceBack(column, valueOrNull(position.*amount));
    return values;
}

QHash<int, std::vector<StoredPosition>> positionsOf(const QList<int> &entries)
{
    static const QString read = [] {
        return "SELECT " + mapped(positionColumns, quotedName).join(',') + R"( FROM firm."KSIEGPOZ" WHERE )";
    }();
    const auto [condition, values] = keyCondition(quotedName("@IKsiega"), entries);
    Statement stored(database(), read + condition + R"( ORDER BY "@I")");
    QHash<int, std::vector<StoredPosition>> positions;
    for (stored.bindAll(values); stored.step();)
        positions[int(stored.integer(0))].push_back({int(stored.integer(1)), readPosition(PositionRow{stored})});
    return positions;
}

std::vector<Position> plainPositionsOf(int entry)
{
    std::vector<Position> positions;
    for (const StoredPosition &stored : positionsOf(entry))
        positions.push_back(stored.position);
    return positions;
}

void updatePositionAmounts(const std::vector<StoredPosition> &positions)
{
    for (const auto &[id, position] : positions) {
        ColumnValues values;
        for (const auto &[column, amount] : amountColumns)
            values.emplaceBack(column, valueOrNull(position.*amount));
        updateRow("KSIEGPOZ", id, values);
    }
}

// --- VAT rows

VatGroup::Kind vatKindOf(int stored)
{
    return stored == 1 ? VatGroup::Kind::Sale : stored == 2 ? VatGroup::Kind::FixedAssets : VatGroup::Kind::Purchase;
}

static int codeOf(VatGroup::Kind kind)
{
    return kind == VatGroup::Kind::Sale ? 1 : kind == VatGroup::Kind::FixedAssets ? 2 : 0;
}

VatRow vatRowOf(const Row &row)
{
    const auto optional = [&](const char *column, auto value) {
        return row[column].isNull() ? std::nullopt : std::optional(value);
    };
    return {{.kind = vatKindOf(row["Rodzaj"].asInteger()),
             .branch = row["@IRejestr"].asInteger(),
             .rate = vatRateOf(row["Vat%"].asInteger()),
             .purpose = optional("Cel", Purpose(row["Cel"].asInteger())),
             .eu = optional("UE", row["UE"].asInteger() == 0)},
            {row["Netto"].asCurrency(), row["Vat"].asCurrency(), row["Brutto"].asCurrency(),
             row["Vat nieodliczany"].asCurrency()},
            row["Data Vat"].asDate()};
}

std::vector<StoredVatRow> vatRowsWhere(const QString &condition, const QVariantList &values)
{
    const QString sql = R"(SELECT "@IKsiega","Debt","Rodzaj","@IRejestr","Vat%","Cel","UE","Netto","Vat","Brutto",
                                  "Vat nieodliczany","Data Vat" FROM firm."KSIEGVAT" WHERE )"
        + condition + R"( ORDER BY "@IKsiega","@I")";
    std::vector<StoredVatRow> rows;
    for (const auto &[entry, isDebt, kind, branch, rate, purpose, eu, net, vat, gross, vatNotDeducted, day] :
         rowsOf<int, bool, int, int, int, std::optional<Purpose>, std::optional<int>, Currency, Currency, Currency,
                Currency, QDate>(sql, values)) {
        VatGroup group{.kind = vatKindOf(kind), .branch = branch, .rate = vatRateOf(rate), .purpose = purpose};
        if (eu)
            group.eu = *eu == 0;
        rows.push_back({entry, isDebt, {group, {net, vat, gross, vatNotDeducted}, day}});
    }
    return rows;
}

static std::vector<VatRow> readVatRows(int entry, const QString &condition)
{
    std::vector<VatRow> rows;
    for (StoredVatRow &stored : vatRowsWhere(R"("@IKsiega"=?1)" + condition, {entry}))
        rows.push_back(std::move(stored.row));
    return rows;
}

std::vector<VatRow> vatRowsOf(int entry)
{
    return readVatRows(entry, R"( AND "Debt" IS NULL)");
}

static std::vector<VatRow> debtRowsOf(int entry)
{
    return readVatRows(entry, R"( AND "Debt"<>0)");
}

ColumnValues valuesOf(const VatRow &row)
{
    const auto &[group, amounts, date] = row;
    return {{"Rodzaj", codeOf(group.kind)},
            {"@IRejestr", group.branch == 0 ? QVariant() : group.branch},
            {"Vat%", int(group.rate)},
            {"Cel", group.purpose ? QVariant(int(*group.purpose)) : QVariant()},
            {"UE", group.eu ? QVariant(*group.eu ? 0 : 1) : QVariant()},
            {"Netto", valueOrNull(amounts.net)},
            {"Vat", valueOrNull(amounts.vat)},
            {"Brutto", valueOrNull(amounts.gross)},
            {"Vat nieodliczany", valueOrNull(amounts.vatNotDeducted)},
            {"Data Vat", date}};
}

void replaceVatRows(int entry, const std::vector<VatRow> &rows)
{
    if (std::ranges::is_permutation(rows, vatRowsOf(entry))) // stored rows keep their places
        return;
    QList<ColumnValues> stored;
    for (const VatRow &row : rows)
        stored << valuesOf(row) + ColumnValues{{"Debt", QVariant()}};
    for (const VatRow &row : debtRowsOf(entry))
        if (isVatClosed(row.date))
            stored << valuesOf(row) + ColumnValues{{"Debt", true}};
    storeDetailRows("KSIEGVAT", "@IKsiega", entry, stored);
}
