/*
 * Reads and writes stored VAT-7 and VAT-12 declarations with one set of templates, which differ in
 * the table and in two columns for the kind of period. The list from columnsOf ties each amount to
 * its column, and reading, selecting and writing all go through it, so the three can't disagree
 * about the columns. On top of that, a changed surplus at the end of a year is checked against
 * what the next year's first declaration took over.
 */
#include "vat/storeddeclarations.h"

#include "base/formats.h"
#include "core/messages.h"
#include "core/opendatabase.h"
#include "entries/storedrows.h"

template <typename Figures> static constexpr bool isVat7 = std::is_same_v<Figures, Vat7Figures>;
template <typename Figures> static const QString tableOf = isVat7<Figures> ? "VAT7" : "VAT12";

template <typename Figures> DeclarationRow<Figures> declarationOf(const Row &row)
{
    DeclarationRow<Figures> declaration;
    declaration.id = row["@I"].asInteger();
    declaration.period = {row["Rok"].asInteger(), row["Miesiac"].asInteger(),
                          row["@VAT7K"].asBoolean()       ? VatDeclaration::Quarterly
                              : row["@VAT7D"].asBoolean() ? VatDeclaration::WithAdvances
                                                          : VatDeclaration::Monthly};
    declaration.closed = row["Closed"].asBoolean();
    declaration.typedOver = typedOverFrom(row["@Wpisane"].asString());
    declaration.isFromBefore = row["@Wpisane"].asString() == typedOverUnknown;
    // The list points into `declaration.figures`, so writing through it fills the declaration
    // itself.
    for (const ColumnAmount &column : columnsOf(declaration.figures))
        *column.amount = row[column.name].asCurrency();
    return declaration;
}

template <typename Figures>
std::vector<DeclarationRow<Figures>> storedDeclarations(const QString &condition, const QVariantList &values)
{
    QStringList columns{"@I", "Rok", "Miesiac", "Closed", "@Wpisane"};
    if (isVat7<Figures>)
        columns << "@VAT7K"
                << "@VAT7D";
    // Serves only to get the column names; its amounts are never read.
    Figures figures;
    for (const ColumnAmount &column : columnsOf(figures))
        columns << column.name;
    std::vector<DeclarationRow<Figures>> declarations;
    // The condition becomes part of the SQL, while its ?1 and the like are filled from `values`.
    // Rows come back oldest first, and callers rely on that when they take front() as the first
    // declaration of a year.
    for (const QVariantList &stored :
         database().select(QString(R"(SELECT "%1" FROM firm."%2" WHERE %3 ORDER BY "Rok","Miesiac")")
                               .arg(columns.join("\",\""), tableOf<Figures>, condition),
                           values)) {
        Row row;
        // Values are matched to names by position, so `columns` must not change between the query
        // and this loop.
        for (qsizetype i = 0; i < columns.size(); ++i)
            row.set(columns[i], stored[i]);
        declarations.push_back(declarationOf<Figures>(row));
    }
    return declarations;
}

template <typename Figures> ColumnValues amountsOf(const DeclarationRow<Figures> &declaration)
{
    ColumnValues values{{"@Wpisane", declaration.typedOver.isEmpty() ? QVariant() : toText(declaration.typedOver)}};
    // A copy, because columnsOf hands out pointers to amounts that can be changed, and the
    // declaration is const.
    Figures figures = declaration.figures;
    for (const auto &[column, amount, keepsZero] : columnsOf(figures))
        values.emplaceBack(column, keepsZero ? QVariant::fromValue(*amount) : valueOrNull(*amount));
    return values;
}

template <typename Figures>
void storeDeclaration(const DeclarationRow<Figures> &declaration, const ColumnValues &others)
{
    const auto &[year, month, kind] = declaration.period;
    ColumnValues values = amountsOf(declaration) + others;
    // QDate counts months from 1, so a month of 0 gives 1 January here and 11 gives 1 December.
    values << ColumnValues{{"Rok", year}, {"Miesiac", month}, {"@Data", QDate(year, month + 1, 1)}};
    if (isVat7<Figures>)
        values << ColumnValues{{"@VAT7K", kind == VatDeclaration::Quarterly},
                               {"@VAT7D", kind == VatDeclaration::WithAdvances}};
    // An id of 0 means not stored yet. The declaration is const and keeps that 0 after the insert,
    // so storing the same object again would insert a second row.
    if (declaration.id == 0)
        insertRow(tableOf<Figures>, values);
    else
        updateRow(tableOf<Figures>, declaration.id, values);
}

void warnOfNextYear(const Vat7Row &last)
{
    const auto next = storedDeclarations<Vat7Figures>(R"("Rok"=?1)", {last.period.year + 1});
    // The test for empty must come first, as front() needs an element. An open declaration, a
    // typed surplus or an equal one needs no warning; if 300 was taken over and `last` now carries
    // 500, a closed one does.
    if (next.empty() || !next.front().closed || next.front().typedOver.contains("Vz_poprz")
        || next.front().figures.Vz_poprz == carriedOn(last))
        return;
    WarningMsg("Deklaracja za okres " + next.front().period.text() + " jest zamknięta, a przejęła nadwyżkę "
               + formatMoney(next.front().figures.Vz_poprz) + ". Teraz deklaracja za okres " + last.period.text()
               + " przenosi " + formatMoney(carriedOn(last)) + ". Otwórz następną deklarację i skoryguj ją.");
}

// The template bodies are in this file alone, so other files can link only to the types
// instantiated here.
template Vat7Row declarationOf<Vat7Figures>(const Row &);
template Vat12Row declarationOf<Vat12Figures>(const Row &);
template std::vector<Vat7Row> storedDeclarations<Vat7Figures>(const QString &, const QVariantList &);
template std::vector<Vat12Row> storedDeclarations<Vat12Figures>(const QString &, const QVariantList &);
template ColumnValues amountsOf(const Vat7Row &);
template ColumnValues amountsOf(const Vat12Row &);
template void storeDeclaration(const Vat7Row &, const ColumnValues &);
template void storeDeclaration(const Vat12Row &, const ColumnValues &);
