#include "print/forms/pit/forecast.h"

#include "base/row.h"
#include "print/forms/formtable.h"

namespace {

/// Where the fifteen columns end.
constexpr std::array ends = {3, 18, 23, 30, 37, 42, 49, 56, 63, 70, 77, 83, 89, 95, 100};

/// A heavy line stands before the groups of columns.
FormCell cell(size_t column, const Html &content, const char *css = "stylLT", const char *align = "right")
{
    const bool first = column == 2 || column == 5 || column == 8 || column == 11;
    return {.to = ends[column],
            .look = {.css = column + 1 == ends.size() ? "stylLTR" : css,
                     .align = align,
                     .bg = CellBgWhite,
                     .style = first ? "border-left-width:3px;" : ""},
            .content = Html("<DIV style=\"font-size:xx-small;margin:0px 2px 0px 2px;\">") + content + "</DIV>"};
}

void heading(FormTable &table, const ForecastYears &years)
{
    const auto title = [](size_t first, size_t last, const Html &text, int rows = 1) {
        FormCell head = cell(first, text, "stylLT", "center");
        head.to = ends[last];
        head.look.css = last + 1 == ends.size() ? "stylLTR" : "stylLT";
        head.look.rowspan = rows;
        head.look.bg = CellBgLight;
        return head;
    };
    const Html year = years.forecast;
    table.row({title(0, 0, "Lp.", 3), title(1, 1, "Właściciel", 3), title(2, 4, years.base),
               title(5, 7, years.forecast - 1), title(8, 10, Html("Prognoza wysokości podatku w roku ") + year),
               title(11, 14, Html("Zaliczka dla formy uproszczonej ") + year)});
    table.row({title(2, 2, "Typ", 2), title(3, 3, "Dochód", 2), title(4, 4, "Podatek", 2), title(5, 5, "Typ", 2),
               title(6, 6, "Dochód", 2), title(7, 7, "Podatek", 2), title(8, 8, "Dochód", 2), title(9, 9, "PIT-5", 2),
               title(10, 10, "PIT-5L", 2), title(11, 12, "PIT-5"), title(13, 14, "PIT-5L")});
    table.row({title(11, 11, "Rok"), title(12, 12, "Miesiąc"), title(13, 13, "Rok"), title(14, 14, "Miesiąc")});
}

void line(FormTable &table, int number, const OwnerIncome &owner, const OwnerForecast &f)
{
    const auto amount = [](Currency value, bool bold = false) {
        const Html text = CurrencyOrText("0,00", false, value);
        return bold ? Html("<B>") + text + "</B>" : text;
    };
    const auto type = [](bool linear) { return linear ? Html("PIT5L") : Html("PIT5"); };
    const bool scaleAdvance = f.linearAdvances >= f.scaleAdvances && f.scaleAdvances.sign() > 0,
               linearAdvance = f.scaleAdvances >= f.linearAdvances && f.linearAdvances.sign() > 0;
    const Html mark = f.lossInLast ? Html("<SUP>**</SUP>") : f.projected ? Html("<SUP>*</SUP>") : Html();
    const Html contents[] = {number,
                             owner.name,
                             type(owner.baseLinear),
                             amount(owner.base),
                             amount(f.baseTax),
                             type(owner.lastLinear),
                             amount(f.last) + mark,
                             amount(f.lastTax),
                             amount(f.income),
                             amount(f.scaleTax, f.linearTax >= f.scaleTax),
                             amount(f.linearTax, f.scaleTax >= f.linearTax),
                             amount(f.scaleAdvances, scaleAdvance),
                             amount(f.scaleAdvances.share(1, 12), scaleAdvance),
                             amount(f.linearAdvances, linearAdvance),
                             amount(f.linearAdvances.share(1, 12), linearAdvance)};
    std::vector<FormCell> cells;
    for (size_t i = 0; i < std::size(contents); ++i)
        cells.push_back(cell(i, contents[i], "stylLT", i == 1 ? "left" : "right"));
    table.row(std::move(cells));
}

Html assumption(Currency growth)
{
    if (growth.isZero())
        return "przy założeniu, że dochód nie zmieni się.";
    const Html percent = RowValue(QVariant::fromValue(growth.abs())).asString().replace(u'.', u',');
    return (growth.sign() > 0 ? Html("przy założeniu zwiększenia się dochodu o <B>")
                              : Html("przy założeniu zmniejszenia dochodu o <B>"))
        + percent + "%.</B>";
}

} // namespace

QString WriteOwnersPitForecastPage(Printout &printout, int document, const std::vector<OwnerIncome> &owners,
                                   const ForecastYears &years)
{
    Page page(printout, "_wst", document);
    page.head("Właściciele - prognoza PIT");
    WriteFormPageStyles(page);
    page.body();
    page.line(Html("<DIV style=\"text-align:center;margin-bottom:7px;\">Prognozy wysokości podatków PIT na rok <B>")
              + years.forecast + "</B> " + assumption(years.growth) + "</DIV>");

    FormTable table;
    heading(table, years);
    bool projected = false, loss = false;
    int number = 0;
    for (const OwnerIncome &owner : owners) {
        const OwnerForecast f = forecastOf(owner, years);
        projected |= f.projected && f.last.sign() > 0;
        loss |= f.lossInLast;
        line(table, ++number, owner, f);
    }
    table.row({{.look = {.css = "stylT", .style = "border-top-width:3px;"}, .content = "<DIV></DIV>"}});
    table.write(page);

    const auto note = [&page](const Html &text) {
        page.line(Html("<DIV style=\"font-size:xx-small;\"><I>") + text + "</I></DIV>");
    };
    if (projected)
        note(Html("<SUP>*</SUP> - Właściciel nie ma zaewidencjonowanego dochodu w grudniu ") + (years.forecast - 1)
             + ". Przyjęto dochód przybliżony wg metody "
             + (years.seasonal ? Html("sezonowej.") : Html("proporcjonalnej.")));
    if (loss)
        note(Html("<SUP>**</SUP> - Właściciel miał stratę w roku ") + (years.forecast - 1)
             + ". Nie ma możliwości obliczenia dochodu przybliżonego wg metody sezonowej.");
    return page.save();
}
