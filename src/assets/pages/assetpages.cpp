/*
 * Builds four printed lists from the tables of the asset module and from queries on write-offs and
 * operations. Each goes through listOf, which opens the pages, prints the title, lets a callback
 * write the rows and closes the pages. Within a callback, Totals formats the amounts of a row and
 * adds them up in the same step, so its closing row has to be asked for after the last asset or
 * month. The two lists of a year also share one choice of assets and one collection of write-offs,
 * read once before the rows.
 */
#include "assets/pages/assetpages.h"

#include "assets/srdm.h"
#include "base/formats.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "print/listpages.h"

namespace {

using Column = ListPages::Column;
using Entry = ListPages::Entry;

int year()
{
    return firstWorkingDay().year();
}

/// In one line: twelve months beside each other are narrow.
Entry sum(Currency value)
{
    return {.text = formatAmount(value), .alignment = Qt::AlignRight};
}

// A zero leaves the cell empty, which keeps wide tables readable. The closing row of Totals uses
// sum instead, so a column that adds up to nothing still shows its zero.
Entry amount(Currency value)
{
    return value.isZero() ? Entry{} : sum(value);
}

Entry date(const Field &field)
{
    return {formatDate(field.asDate()), Qt::AlignHCenter};
}

/// A list under its title; `write` gives the rows.
Printout listOf(int kind, const QString &title, const QString &shownRows, bool landscape, const QList<Column> &columns,
                const std::function<void(ListPages &)> &write)
{
    // The pages write into this printout, so it is made before them and returned only after end().
    Printout printout(kind, {.landscape = landscape, .fontSize = 8});
    ListPages pages(printout, PrintoutKindName(kind), columns, true);
    pages.begin(Html("<H3 align=\"center\">") + title + "</H3>", shownRows);
    write(pages);
    pages.end();
    return printout;
}

/// Sums over columns of amounts, from the first one on; the last row of a list.
class Totals {
public:
    // `before` is the number of columns ahead of the first amount; the label of the closing row
    // spans exactly these. A column added there must be counted here too, or the sums stand under
    // the wrong captions.
    explicit Totals(int before) : m_before(before) { }

    // Rows of 100 and 0, then 50 and 20, return the cells 100 and empty, then 50 and 20, and leave
    // the sums 150 and 20.
    QList<Entry> add(const QList<Currency> &amounts)
    {
        // Each call must bring the same number of amounts in the same order: a shorter list would
        // cut off the sums gathered so far at its end.
        m_sums.resize(amounts.size());
        QList<Entry> entries;
        for (qsizetype i = 0; i < amounts.size(); ++i) {
            m_sums[i] += amounts[i];
            entries << amount(amounts[i]);
        }
        return entries;
    }
    // Without any add before it this holds the label alone, as the sums get their number from the
    // first row added.
    QList<Entry> row() const
    {
        QList<Entry> entries{{.text = "Razem", .alignment = Qt::AlignRight, .columns = m_before, .fill = CellBgLight}};
        for (const Currency value : m_sums) {
            entries << sum(value);
            entries.last().fill = CellBgLight;
        }
        return entries;
    }

private:
    int m_before;
    QList<Currency> m_sums;
};

/// Each asset that was in the books in the year, while its fields read it.
void forEachOfYear(const std::function<void(const QzTable &asset)> &visit)
{
    const QzTable &assets = dataModule<TSrDM>().tblST;
    for (int row = 0; row < assets.recordCount(); ++row) {
        const RowPeek peek(assets, row);
        const QDate accepted = assets["Data przyjecia"].asDate(), disposed = assets["Data likwidacji"].asDate();
        // For 2024 an asset accepted in 2020 is visited if it was never disposed of, or was in
        // 2024 or 2025, but not if that was in 2023. One accepted in 2025 or without a date of
        // acceptance is passed over.
        if (accepted.isValid() && accepted.year() <= year() && (disposed.isNull() || disposed.year() >= year()))
            visit(assets);
    }
}

struct YearOfAsset {
    std::array<Currency, 12> months; ///< done, or else planned
    Currency done; ///< in the year
    Currency before; ///< in the years before it
};

// Two queries fill one table: the months of the year, then the sums of earlier years. An asset
// with neither has no entry, and callers get zeros for it through value().
QHash<int, YearOfAsset> writeOffsOfYear()
{
    QHash<int, YearOfAsset> assets;
    for (
        const auto &[id, month, amount, done] : rowsOf<int, int, Currency, Currency>(
            R"(SELECT "@I_ST","Miesiac",coalesce("Amortyzacja P","Plan P"),"Amortyzacja P" FROM firm."AMORTST" WHERE "Rok"=?1)",
            {year()})) {
        // A month takes what was posted, and its plan only where nothing was; `done` takes the
        // posted part alone. With January posted at 100 and February just planned at 100, the
        // months hold 100 each and `done` is 100.
        YearOfAsset &asset = assets[id];
        // The clamp keeps the index within the array, so at() can't throw: a month 0 would count
        // as January and 13 as December.
        asset.months.at(std::size_t(std::clamp(month, 1, 12) - 1)) += amount;
        asset.done += done;
    }
    for (const auto &[id, before] : rowsOf<int, Currency>(
             R"(SELECT "@I_ST",sum("Amortyzacja P") FROM firm."AMORTST" WHERE "Rok"<?1 GROUP BY "@I_ST")", {year()}))
        assets[id].before = before;
    // An asset whose rows all lie in earlier years got its entry in the loop above, with twelve
    // empty months and only `before` filled.
    return assets;
}

/// What its operations say of an asset up to the end of the year.
struct Operations {
    Currency takenOver, improvements, value;
    QString document, disposal;
};

Operations operationsOf(int asset)
{
    Operations found;
    // Operations after 31 December of the year are left out, so a later improvement or disposal
    // doesn't show in the register of an earlier year. Since they come by date, a later acceptance
    // or disposal replaces the text of an earlier one.
    for (const Row &row :
         storedRows("OPERACST", R"("@I_ST"=?1 AND "Data"<=?2 ORDER BY "Data","@I")", {asset, QDate(year(), 12, 31)})) {
        const AssetOperation operation = operationOf(row, TaxTrack);
        if (changesValue(operation.kind)) {
            // An improvement counts here and again in `improvements`: the register prints both the
            // whole value and the part of it that improvements made.
            found.value += operation.value;
            found.takenOver += operation.depreciation;
        }
        if (operation.kind == OperationKind::Acceptance)
            found.document = row["Numer dokumentu"].asString();
        if (operation.kind == OperationKind::Improvement)
            found.improvements += operation.value;
        if (isDisposal(operation.kind)) {
            // The name of the kind is looked up by its number, so the values listed in the
            // catalogue must stand in the order of OperationKind. A number beyond the list gives
            // an empty name.
            const QStringList &kinds = Catalogue::instance().find("OPERACST")->column("Rodzaj")->values;
            found.disposal = formatDate(operation.date) + ' ' + kinds.value(int(operation.kind)) + '\n'
                + row["Przyczyny likwidacji"].asString();
        }
    }
    return found;
}

} // namespace

Printout depreciationPlanPages()
{
    const TSrDM &module = dataModule<TSrDM>();
    const QzTable &asset = module.tblST, &months = module.tblAmortST;
    const QString title =
        "PLAN AMORTYZACJI BILANSOWEJ\n" + asset["Nr ewidencyjny"].asString() + "  " + asset["Skrot"].asString();
    return listOf(
        208, title, {}, false,
        {{"Miesiąc", 22}, {"Plan", 18}, {"Odpis", 18}, {"Amortyzacja narastająco", 22}, {"Wartość księgowa", 20}},
        [&](ListPages &pages) {
            Totals totals(1);
            for (int row = 0; row < months.recordCount(); ++row) {
                const RowPeek peek(months, row);
                const auto value = [&](const char *column) { return months[column].asCurrency(); };
                QList<Entry> entries{{months["Okres"].asString()}};
                entries += totals.add({value("Plan"), value("Amortyzacja")});
                // What is written off so far is not stored but derived: a value of 1200 with 1100
                // left in the books prints 100.
                const Currency left = value("Plan. wartosc ksiegowa");
                pages.row(entries << amount(value("Wartosc BZ") - left) << amount(left));
            }
            // The last two columns are running figures whose sum would mean nothing, so one empty
            // cell covers both.
            pages.row(totals.row() << Entry{.columns = 2, .fill = CellBgLight});
        });
}

Printout depreciationTablePages(const QString &shownRows)
{
    // The widths fill the sheet: 20 for the asset, twelve times 6 for the months and 8 for the sum
    // make 100.
    QList<Column> columns{{"Środek trwały", 20}};
    for (int month = 1; month <= 12; ++month)
        columns.append({MonthRoman(month), 6});
    columns.append({"Razem", 8});
    return listOf(209, QString("TABELA AMORTYZACYJNA ŚRODKÓW TRWAŁYCH za rok %1").arg(year()), shownRows, true, columns,
                  [](ListPages &pages) {
                      const QHash<int, YearOfAsset> years = writeOffsOfYear();
                      Totals totals(1);
                      forEachOfYear([&](const QzTable &asset) {
                          const YearOfAsset ofYear = years.value(asset["@I"].asInteger());
                          // Twelve months and their sum make thirteen amounts, one for each column
                          // after the first. The sum is taken over the months and not from `done`,
                          // so it includes what is only planned and agrees with the row it closes.
                          QList<Currency> amounts(ofYear.months.begin(), ofYear.months.end());
                          Currency sum;
                          for (const Currency month : ofYear.months)
                              sum += month;
                          pages.row(
                              QList<Entry>{{asset["Nr ewidencyjny"].asString() + '\n' + asset["Skrot"].asString()}}
                              + totals.add(amounts << sum));
                      });
                      pages.row(totals.row());
                  });
}

Printout assetRegisterPages(const QString &shownRows)
{
    return listOf(
        210, QString("EWIDENCJA ŚRODKÓW TRWAŁYCH ORAZ WARTOŚCI NIEMATERIALNYCH I PRAWNYCH za rok %1").arg(year()),
        shownRows, true,
        {{"Lp", 3},
         {"Data nabycia", 7},
         {"Data przyjęcia", 7},
         {"Dokument", 6},
         {"Nazwa", 16},
         {"KŚT", 4},
         {"Stawka %", 5},
         {"Wartość początkowa", 9},
         {"Odpis za rok", 8},
         {"Odpisy narastająco", 9},
         {"Wartość zaktualizowana", 9},
         {"Ulepszenia", 8},
         {"Likwidacja, przyczyna", 12}},
        [](ListPages &pages) {
            const QHash<int, YearOfAsset> years = writeOffsOfYear();
            // Seven columns stand before the first amount, five amounts follow, and the disposal
            // closes the row. The entries below, the amounts and the captions above have to change
            // together.
            Totals totals(7);
            int ordinal = 0;
            forEachOfYear([&](const QzTable &asset) {
                const int id = asset["@I"].asInteger();
                const YearOfAsset ofYear = years.value(id);
                const Operations operations = operationsOf(id);
                // The earliest of the asset's documents of kind 0 gives the date, whether or not
                // it is joined to an operation.
                const QDate bought =
                    database()
                        .value(R"(SELECT min("Data") FROM firm."DOKST" WHERE "@I_ST"=?1 AND "Rodzaj"=0)", {id})
                        .toDate();
                const QList<Entry> entries{{QString::number(++ordinal), Qt::AlignRight},
                                           {formatDate(bought), Qt::AlignHCenter},
                                           date(asset["Data przyjecia"]),
                                           {operations.document},
                                           {asset["Nr ewidencyjny"].asString() + '\n' + asset["Nazwa"].asString()},
                                           {asset["Numer KST"].asString(), Qt::AlignHCenter},
                                           {formatAmount(asset["Stawka % P"].asCurrency()), Qt::AlignRight}};
                // The third amount adds earlier years, this year and what was taken over with the
                // asset: 300, 120 and 80 print as 500. Planned months play no part in it.
                pages.row(entries
                          + totals.add({asset["Wartosc poczatkowa P"].asCurrency(), ofYear.done,
                                        ofYear.before + ofYear.done + operations.takenOver, operations.value,
                                        operations.improvements})
                          + QList<Entry>{{operations.disposal.trimmed()}});
            });
            pages.row(totals.row() << Entry{.fill = CellBgLight});
        });
}

// Takes every row of the table without a test of the year, unlike the two lists above.
Printout assetListPages(const QString &shownRows)
{
    return listOf(211, "WYKAZ ŚRODKÓW TRWAŁYCH na dzień " + formatDate(WorkingDate()), shownRows, false,
                  {{"Nr ewid.", 12},
                   {"Nazwa", 26},
                   {"Grupa", 13},
                   {"Lokalizacja", 13},
                   {"Osoba odpowiedzialna", 14},
                   {"Wartość", 11},
                   {"Wartość księgowa", 11}},
                  [](ListPages &pages) {
                      const QzTable &assets = dataModule<TSrDM>().tblST;
                      Totals totals(5);
                      for (int row = 0; row < assets.recordCount(); ++row) {
                          const RowPeek peek(assets, row);
                          QList<Entry> entries;
                          // These five fields fill the first five columns in order, which is the 5
                          // given to Totals.
                          for (const char *column : {"Nr ewidencyjny", "Nazwa", "Grupa", "Lokalizacja", "Osoba"})
                              entries.append({assets[column].asString()});
                          // A disposed asset keeps its row, but its "Wartość" is left empty and
                          // adds nothing to the total.
                          const bool gone = !assets["Data likwidacji"].isNull();
                          pages.row(entries
                                    + totals.add({gone ? Currency() : assets["Wartosc zaktualizowana"].asCurrency(),
                                                  assets["Wartosc ksiegowa"].asCurrency()}));
                      }
                      pages.row(totals.row());
                  });
}
