// A field of an asset that is changed by mistake, and put right later, leaves no trace in its plan and its value.

#include "assets/assets.h"
#include "core/detailrows.h"
#include "support/agreeing_user.h"
#include "support/stories.h"
#include <random>

using enum OperationKind;

namespace {

struct AssetChangedBack : Assets, testing::WithParamInterface<int> {
    int below(int limit) { return int(random() % unsigned(limit)); }
    bool isSeparate() const { return assets["Oddzielna amortyzacja"].asBoolean(); }

    void buy()
    {
        assets.append();
        assets["Nazwa"] = "Prasa";
        assets["@I_KST"] = 741;
        assets["Oddzielna amortyzacja"] = below(3) == 0;
        for (const QString column : {"Data przyjecia", "Wartosc poczatkowa", "Metoda", "Odpisy", "Stawka %", "Metoda P",
                                     "Odpisy P", "Stawka % P"})
            if (isSeparate() || !column.endsWith(" P"))
                assets[column].setValue(anyOf(column));
        assets["Wspolczynnik"] = assets["Wspolczynnik P"] = 2;
        assets.post();
        if (below(2))
            addOperation(Improvement, {2014, 8, 20}, 1000 + below(5000));
        if (below(2))
            module.writeOffMonth(assets, {2014, 1 + below(12)}, WriteOffDocuments(below(3)));
        if (below(2))
            module.UndoMonthWriteOffs(assets, {2014, 1}, BothTracks);
        if (below(5) == 0)
            addOperation(Liquidation, {2015, 3, 2});
    }
    QVariant anyOf(const QString &column)
    {
        return column.startsWith("Metoda") ? QVariant(below(5))
            : column.startsWith("Odpisy")  ? QVariant(below(3))
            : column.startsWith("Stawka")  ? QVariant(10 + below(90))
            : column.startsWith("Data")    ? QVariant(QDate(2014, 1, 1).addDays(below(200)))
            : column.startsWith("Wartosc") ? QVariant::fromValue(Currency(3000 + below(12000)))
                                           : QVariant(true);
    }
    static void type(QzTable &table, int row, const QString &column, const QVariant &value)
    {
        table.Locate("@I", {row});
        table.edit();
        table[column].setValue(value);
        table.post();
    }

    /// What users see of it, and which documents its months know. Without a track of its own, the one for taxes is the
    /// same.
    std::string state() const
    {
        QStringList texts;
        for (const auto &[table, order] :
             {std::pair{"ST", R"("@I")"}, {"OPERACST", R"("@I")"}, {"AMORTST", R"("Rok","Miesiac")"}})
            for (const Row &row : storedRows(table, QString("1=1 ORDER BY ") + order, {}))
                for (const ColumnDef &column : Catalogue::instance().find(table)->columns)
                    if ((!column.name.startsWith("@") || column.name == "@I_NR_DOWODU")
                        && (isSeparate() || !column.name.endsWith(" P")))
                        texts << column.name + '=' + row[column.name].asString();
        return texts.join('\n').toStdString();
    }

    std::mt19937 random{unsigned(GetParam())};
};

} // namespace

TEST_P(AssetChangedBack, LeavesNoTrace)
{
    const AgreeingUser agreeing;
    buy();
    const std::pair<QzTable &, const char *> cells[]{
        {assets, "Metoda"},         {assets, "Odpisy"},       {assets, "Metoda P"},
        {assets, "Stawka %"},       {assets, "Stawka % P"},   {assets, "Oddzielna amortyzacja"},
        {assets, "Data przyjecia"}, {operations, "Data"},     {operations, "Wartosc"},
        {operations, "Stawka %"},   {operations, "Wartosc P"}};
    for (int i = 0; i < 12; ++i) {
        const auto &[table, name] = cells[below(std::size(cells))];
        const QString column = name;
        table.first();
        table.moveBy(below(table.recordCount()));
        const int row = table["@I"].asInteger();
        const QVariant right = table[column].value(), wrong = anyOf(column);
        if (right == wrong || (column.endsWith(" P") && !isSeparate()))
            continue;
        const std::string before = state();
        try {
            type(table, row, column, wrong);
        } catch (const Error &) { // refused
            table.cancel();
            continue;
        }
        type(table, row, column, right);
        ASSERT_EQ(state(), before) << name << ": " << right.toString().toStdString() << ", "
                                   << wrong.toString().toStdString();
    }
}

INSTANTIATE_TEST_SUITE_P(Any, AssetChangedBack, testing::Range(1, 1 + stories(30)));
