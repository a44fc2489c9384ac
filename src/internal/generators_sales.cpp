// Sales that are only in the VAT register come into the ledger with a summary.

#include "internal/generators_p.h"

#include "base/formats.h"
#include "core/typedrows.h"
#include "data/codes.h"

using namespace generators;

/// What a summary holds of a sale "k", where it is marked for one.
static const QString isForSummary = R"("k"."Sprzedaz_okresowa"=1 AND "k"."Tylko rejestr VAT"=1)";
static QString amountInSummary()
{
    return R"((coalesce("k"."Sprzedaz Netto",0)+CASE WHEN "k"."Rodzaj"=)"
        + QString::number(int(EntryKind::ServiceExport)) + R"( OR ("k"."NabywcaPodatnikiem"=1 AND "k"."Rodzaj" IN )"
        + saleKinds.sql() + R"() THEN coalesce("k"."SprzedazNettoNp",0) ELSE 0 END))";
}

static std::vector<SummaryLine> salesWithoutSummary(const DocumentPeriod &period)
{
    std::vector<SummaryLine> sales;
    for (const auto &[number, date, amount, buyer] : rowsOf<QString, QDate, Currency, QString>(
             R"(SELECT "k"."Nr dowodu","k"."Data wpisu",)" + amountInSummary()
                 + R"(,"c"."Skrot" FROM firm."KSIEGA" AS "k" LEFT JOIN )" + contractors()
                 + R"( AS "c" ON "c"."@I"="k"."@IKontrah" WHERE )" + isForSummary
                 + R"( AND coalesce("k"."@IDowod",0)=0 AND "k"."Data wpisu" BETWEEN ?1 AND ?2
                    ORDER BY "k"."Data wpisu","k"."Nr dowodu","k"."@I")",
             {period.from, period.to}))
        sales.push_back({number, date, buyer, amount});
    return sales;
}

StoredInternalDocument makeSalesSummary(const DocumentPeriod &period)
{
    const auto reckon = [&] {
        refuseSecond(documentsNamed(R"(SELECT "@IDowod" FROM firm."KSIEGA" WHERE "Sprzedaz_okresowa"=1
                                       AND "Data wpisu" BETWEEN ?1 AND ?2)",
                                    period),
                     "dowód wewnętrzny z zestawieniem sprzedaży", "dowody wewnętrzne z zestawieniem sprzedaży");
        const auto sales = salesWithoutSummary(period);
        if (sales.empty())
            throw Error("W wybranym okresie nie ma wpisów z zaznaczonym polem ZEST.SPRZEDAŻY");
        const Summary summary = salesSummary(sales);
        if (summary.positions[0].amount.isZero())
            throw Error("W wybranym okresie są wpisy z zaznaczonym polem ZEST.SPRZEDAŻY, ale ich łączna kwota jest "
                        "zerowa.");
        return documentOf(InternalKind::SalesSummary, period, summary);
    };
    return make("Zestawienie sprzedaży", reckon, [&](const StoredInternalDocument &document) {
        database().exec(R"(UPDATE firm."KSIEGA" SET "@IDowod"=?1 WHERE "Sprzedaz_okresowa"=1 AND "Tylko rejestr VAT"=1
                           AND coalesce("@IDowod",0)=0 AND "Data wpisu" BETWEEN ?2 AND ?3)",
                        {document.id, period.from, period.to});
    });
}
