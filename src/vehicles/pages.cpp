/*
 * Writes the printed records of a vehicle as HTML pages: trips and invoices by month, and its
 * costs for a year so far. The first two hand their query and a writer to one template, which
 * splits the rows by month and calls the writer for each page in order of time. The costs make a
 * single page straight from the year's amounts. A page is opened with its head and styles, gets
 * its heading and table, and ends with its save. The trips also carry the highest odometer reading
 * from page to page.
 */
#include "vehicles/pages.h"

#include "base/formats.h"
#include "base/yearmonth.h"
#include "core/progress.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include "print/books/frame.h"
#include "vehicles/records.h"

namespace {

// The class gives a DIV its margins and the id its font and alignment. The headings below name
// both in their markup, so a selector changed here must be changed there too.
constexpr StyleRule styles[] = {
    {".Naglowek", "margins 2px 2px 1px 1px"},     {".NaglowekNrMP", "margins 5px 5px 2px 11px"},
    {".NaglowekMies", "margins 5px 5px 3px 7px"}, {".NaglowekG", "margins 5px 5px 10px 7px"},
    {"#IdNaglowek", "font-size x-small"},         {"#IdNaglowekNrMP", "font-size small; text-align center"},
    {"#IdNaglowekG", "text-align center"},        {"#IdWartosc", "font-size x-small"},
    {".Wartosc", "margins 2px 2px 1px 1px"},
};

Page openPage(Printout &printout, const char *prefix, int number, const Html &title)
{
    Page page(printout, prefix, number);
    page.head(title);
    // The styles go between head and body. The caller writes the content and has to call save
    // itself.
    writeStyles(page, styles, borderRules, page.colours().colour(FixedBgDark), false);
    page.body();
    return page;
}

/// "125 cm3 - motocykl"
QString capacityOf(const QzTable &vehicle)
{
    const QString text = vehicle["PojemnoscTxt"].asString(), engine = vehicle["Pojemnosc"].displayText();
    if (text.isEmpty())
        return engine;
    // The typed capacity stands alone unless the engine's label speaks of a motorcycle, so "1600"
    // becomes "1600 cm3". Without a typed one the label is all that is shown.
    return text + " cm3" + (engine.contains("moto") ? " - " + engine : QString());
}

void writeHeading(Page &page, const Html &title, const QzTable &vehicle)
{
    const QString make = vehicle["Marka"].asString(), capacity = capacityOf(vehicle);
    page.line(Html("<DIV class=\"NaglowekG\" id=\"IdNaglowekG\">") + title + "</DIV>");
    const auto comma = [](const QString &after) { return after.isEmpty() ? Html() : Html(","); };
    page.line(Html("<DIV class=\"NaglowekNrMP\" id=\"IdNaglowekNrMP\">Marka: <B>") + make + "</B>" + comma(make)
              + " Pojemność: <B>" + capacity + "</B>" + comma(capacity) + " Nr rejestracyjny: <B>"
              + vehicle["Nr rej"].asString() + "</B></DIV>");
}

/// A column of a record: its heading, width in percent, and how the cells under it lie.
struct Column {
    Html title;
    double width;
    const char *align;
};

void headingCell(Page &page, Cell cell, const Html &text)
{
    // An empty align means centred, and NoBg the light background. The first character is read, so
    // align must not be a null pointer.
    cell.align = *cell.align ? cell.align : "center";
    cell.bg = cell.bg == NoBg ? CellBgLight : cell.bg;
    page.cell(cell, headingText(text));
}

// Ends a table with an empty row across it. The number of columns has to include the optional
// ones, or the row spans just a part.
void closeTable(Page &page, int columns)
{
    page.line("<TR>");
    page.cell({.css = "stylT", .colspan = columns}, "<DIV></DIV>");
    page.line("</TR>");
    page.line("</TABLE>");
}

/// The vehicle's rows of the period of work by month, each as a page of its own. They begin with their day. `write`
/// gets the rows of one month and the number of its page.
template <typename... Columns, typename Write>
Printout monthlyPages(int kind, const QString &select, const VehicleRecords &records, const Write &write)
{
    // The query takes the vehicle as ?1 and the period as ?2 and ?3, and after the date its
    // columns must come in the order of the template's types. An open side of the period becomes
    // the year 1 or 9999, so that BETWEEN still works.
    const WorkDates &dates = session().dates();
    const auto rows = rowsOf<QDate, Columns...>(select,
                                                {records.tblSam["@I"].value(),
                                                 dates.periodBegin.isNull() ? QDate(1, 1, 1) : dates.periodBegin,
                                                 dates.periodEnd.isNull() ? QDate(9999, 12, 31) : dates.periodEnd});
    // The map puts the months in order of time, while the rows in each keep the order of the
    // query. A month without rows gets no page.
    std::map<TRokMiesiac, std::vector<std::tuple<QDate, Columns...>>> months;
    for (const auto &row : rows)
        months[TRokMiesiac::of(std::get<0>(row))].push_back(row);
    Printout printout(kind);
    Progress progress(5, int(months.size()), "Przygotowanie dokumentów", "Przygotowanie");
    for (const auto &[month, ofMonth] : months) {
        // When the step is refused, the months left are dropped and the printout is returned with
        // the pages made so far.
        if (!progress.step())
            break;
        const int number = printout.addDocument(monthText(month));
        write(printout, number, month, ofMonth);
    }
    return printout;
}

Html number(double value)
{
    return NumberOrText("&nbsp;", false, value);
}

// --- Trips

void writeFirm(Page &page)
{
    page.line("<table cellpadding=\"0\" width=\"100%\" cellspacing=0>");
    page.line("<tr>");
    page.line(Html("    <td align=left Valign=TOP width=33% style=\"font-size:12pt;line-height:110%\"><B>")
              + Html::lines(DM().CurrentFirmValue("NazwaPelna").toString()) + " </B></td>");
    page.line("    <td style=\"font-size:12pt\" align=right Valign=BOTTOM></td>");
    page.line("</tr>");
    page.line("</table>");
}

// The caption spans the middle cell and its two narrow neighbours, and so stays centred under the
// white field, whose row is 96 high to leave room for the stamp.
void writeSignature(Page &page)
{
    page.line("<table width=100% FRAME=\"void\" cellspacing=0 cellpadding=2>");
    for (int i = 0; i < 3; ++i)
        page.line("  <br>");
    page.line(Html("<tr><td width=30%>&nbsp;</td><td width=5% HEIGHT=96></td><td width=30% ")
              + page.colours().attribute(FixedBgWhite) + ">&nbsp;</td><td width=5%></td></tr>");
    page.line("<tr><td>&nbsp;</td><td colspan=3 align=center>Zatwierdził (pieczątka/podpis)</td></tr>");
    page.line("<tr><td>&nbsp;</td><td>&nbsp;</td></tr>");
    page.line("</table>");
}

/// Day, readings before and after, user and address, route, purpose, length, rate, value, remarks.
using Trip = std::tuple<QDate, std::optional<double>, double, QString, QString, QString, QString, double,
                        std::optional<Currency>, Currency, QString>;

// Writes the table of one month's trips. Two flags, fixed for the page, add the columns for
// odometer readings and for rate and value. The methods that write rows consult them, and the
// cells of a row have to add up to columns(), so a new column means a change in headings, trips,
// sums and readings alike.
class TripPage {
public:
    TripPage(Page &page, bool readings, bool costs) : m_page(page), m_readings(readings), m_costs(costs) { }

    // The last reading comes in as the highest of the pages before and goes out raised by this
    // one, say 1200 after January and 1500 after February. A month that reaches no further shows
    // the earlier figure.
    void write(const std::vector<Trip> &trips, double &lastReading)
    {
        writeHeadings();
        std::optional<double> firstReading;
        double sum = 0;
        Currency value;
        int lp = 0;
        for (const Trip &trip : trips) {
            writeTrip(++lp, trip);
            const auto &[day, before, after, user, address, route, purpose, length, rate, worth, remarks] = trip;
            sum += length;
            value += worth;
            // Takes the lowest, as the trips are ordered by date and need not be by reading. A
            // trip without a reading before it is skipped rather than counted as 0.
            if (before)
                firstReading = std::min(firstReading.value_or(*before), *before);
            lastReading = std::max(lastReading, after);
        }
        writeSums(sum, value);
        if (m_readings)
            writeReadings(firstReading.value_or(0), lastReading);
        closeTable(m_page, columns());
    }

private:
    // Number, date, route, purpose, length, user and remarks make the 7 that are there in any
    // case; both options together make 11.
    int columns() const { return 7 + (m_readings ? 2 : 0) + (m_costs ? 2 : 0); }
    // With readings, the cell to the left is the last of theirs and has "stylLTR", so the length
    // takes the style without L.
    const char *lengthCss() const { return m_readings ? "stylT" : "stylLT"; }

    void writeHeadings()
    {
        QList<double> widths{2, 7, 15, 15};
        if (m_readings)
            widths << 5 << 5;
        widths << 5;
        if (m_costs)
            widths << 5 << 6;
        // With both options the widths add up to 85 and leave 15 for the remarks, which are given
        // as 0; with neither it is 69 and 31.
        widths << (m_costs ? 20 : 25) << 0;
        m_page.line("<TABLE width=\"100%\" frame=\"void\" cellspacing=0 cellpadding=0>");
        addWidths(m_page, widths);

        // The readings have a second row of headings, "przed" and "po", under their common title.
        // The other headings then span both rows, or the second row would start at the wrong
        // column.
        const int rows = m_readings ? 2 : 1;
        m_page.line("<TR>");
        for (const Html &title : {Html("Lp"), Html("Data"), Html("Trasa"), Html("Cel<br>wyjazdu")})
            headingCell(m_page, {.css = "stylLT", .rowspan = rows}, title);
        if (m_readings)
            headingCell(m_page, {.css = "stylLTR", .colspan = 2}, "Stan licznika");
        headingCell(m_page, {.css = lengthCss(), .rowspan = rows}, "Długość<br>trasy");
        if (m_costs)
            for (const Html &title : {Html("Stawka"), Html("Wartość")})
                headingCell(m_page, {.css = "stylLT", .rowspan = rows}, title);
        headingCell(m_page, {.css = "stylLT", .rowspan = rows}, "Użytkownik");
        headingCell(m_page, {.css = "stylLTR", .rowspan = rows}, "Uwagi");
        m_page.line("</TR>");
        if (!m_readings)
            return;
        m_page.line("<TR>");
        headingCell(m_page, {.css = "stylLT"}, "przed");
        headingCell(m_page, {.css = "stylLTR"}, "po");
        m_page.line("</TR>");
    }

    void writeTrip(int lp, const Trip &trip)
    {
        const auto &[day, before, after, user, address, route, purpose, length, rate, worth, remarks] = trip;
        m_page.line("<TR>");
        valueCell(m_page, "stylLT", "center", lp);
        valueCell(m_page, "stylLT", "center", Html("<nobr>") + formatDate(day) + "</nobr>");
        valueCell(m_page, "stylLT", "left", Html::lines(route));
        valueCell(m_page, "stylLT", "left", purpose);
        if (m_readings) {
            valueCell(m_page, "stylLT", "right", number(before.value_or(0)));
            valueCell(m_page, "stylLTR", "right", number(after));
        }
        valueCell(m_page, lengthCss(), "right", number(length));
        if (m_costs) {
            // The rate can be missing while the value is there; its cell stays empty then.
            valueCell(m_page, "stylLT", "right", rate ? Html(plainNumber(*rate)) : Html());
            valueCell(m_page, "stylLT", "right", amountHtml(worth));
        }
        valueCell(m_page, "stylLT", "left", Html(user) + " " + Html::lines(address));
        valueCell(m_page, "stylLTR", "left", Html::lines(remarks));
        m_page.line("</TR>");
    }

    static QString plainNumber(Currency rate) { return rate.toString(0).replace(u'.', formats().decimalPoint); }

    // The title spans the columns before the length: 4, or 6 with the readings. The first blank
    // cell stands for the rate when costs are shown and for the user when not. With both options
    // that fills 6 + 5 = 11 columns, with neither 4 + 3 = 7, as many as columns() tells.
    void writeSums(double length, Currency value)
    {
        writeSpace();
        m_page.line("<TR>");
        headingCell(m_page,
                    {.css = m_readings ? "stylLTR" : "stylLT",
                     .colspan = m_readings ? 6 : 4,
                     .align = "left",
                     .bg = FixedBgWhite},
                    "Podsumowanie");
        valueCell(m_page, lengthCss(), "right", number(length));
        valueCell(m_page, "stylLT", "", {});
        if (m_costs) {
            valueCell(m_page, "stylLT", "right", amountHtml(value));
            valueCell(m_page, "stylLT", "", {});
        }
        valueCell(m_page, "stylLTR", "", {});
        m_page.line("</TR>");
    }

    // Spans of 4, 1, 3 and 1 fill the 9 columns of a page with readings; the two blank cells make
    // up the 11 of one that has costs as well.
    void writeReadings(double first, double last)
    {
        writeSpace();
        m_page.line("<TR>");
        headingCell(m_page, {.css = "stylLTR", .colspan = 4, .align = "left", .bg = FixedBgWhite},
                    "Stan licznika na początek okresu:");
        valueCell(m_page, "stylT", "right", number(first));
        m_page.cell({.css = "stylLT", .colspan = 3, .align = "right", .valign = "top", .bg = FixedBgWhite},
                    valueText("na koniec okresu:"));
        valueCell(m_page, m_costs ? "stylLT" : "stylLTR", "right", number(last));
        if (m_costs) {
            valueCell(m_page, "stylLT", "", {});
            valueCell(m_page, "stylLTR", "", {});
        }
        m_page.line("</TR>");
    }

    void writeSpace()
    {
        m_page.line("<TR>");
        m_page.cell({.css = "stylT", .colspan = columns(), .height = "5"}, "<DIV></DIV>");
        m_page.line("</TR>");
    }

    Page &m_page;
    const bool m_readings, m_costs;
};

} // namespace

Printout tripRecord(const VehicleRecords &records)
{
    const QzTable &vehicle = records.tblSam;
    double lastReading = 0; // the highest so far, also of the months before
    // These types follow the query column by column and, with the date before them, make up Trip.
    // A change of one needs the same change in the others. A trip without a user shows the
    // vehicle's owner.
    return monthlyPages<std::optional<double>, double, QString, QString, QString, QString, double,
                        std::optional<Currency>, Currency, QString>(
        231, R"(SELECT p."Data",p."StanPrzed",p."StanPo",
                       coalesce(u."Uzytkownik",(SELECT "Wlasciciel" FROM firm."SAM" WHERE "@I"=?1)),u."Adres",
                       p."Trasa",c."Cel",p."Dlugosc",p."Stawka",p."Wartosc",p."Uwagi"
                FROM firm."PRZEJ" p LEFT JOIN firm."CELE" c ON c."@I"=p."@ICelu"
                LEFT JOIN firm."UZYTSAM" u ON u."@I"=p."@IUzytkownik"
                WHERE p."@ISamochodu"=?1 AND p."Data" BETWEEN ?2 AND ?3 ORDER BY p."Data",p."NrLp",p."@I")",
        records, [&](Printout &printout, int number, TRokMiesiac, const std::vector<Trip> &trips) {
            Page page = openPage(printout, "_kp", number, "Ewidencja przejazdów");
            writeFirm(page);
            writeHeading(page,
                         Html("EWIDENCJA PRZEJAZDÓW za okres od <B>") + formatDate(WorkingPeriodBegin()) + "</B> do <B>"
                             + formatDate(WorkingPeriodEnd()) + "</B>",
                         vehicle);
            // The last reading is handed on by reference, which works because the months arrive in
            // order of time.
            TripPage(page, vehicle["Vat100Procent"].asBoolean(), vehicle["Prywatny"].asBoolean())
                .write(trips, lastReading);
            writeSignature(page);
            page.save();
        });
}

// --- Invoices

Printout invoiceRecord(const VehicleRecords &records)
{
    // The left join keeps an invoice that has no kind.
    return monthlyPages<QString, QString, Currency, QString>(
        232, R"(SELECT f."Data",r."Rodzaj",f."Dowod",f."Kwota",f."Uwagi" FROM firm."FAKTSAM" f
                LEFT JOIN firm."RODZZAK" r ON r."@I"=f."@IRodzaju"
                WHERE f."@ISamochodu"=?1 AND f."Data" BETWEEN ?2 AND ?3 ORDER BY f."Data",f."@I")",
        records, [&](Printout &printout, int number, TRokMiesiac month, const auto &invoices) {
            constexpr int columns = 5;
            Page page = openPage(printout, "_zf", number, "Zestawienia faktur");
            writeHeading(page, Html("ZESTAWIENIE FAKTUR za miesiąc <B>") + monthText(month) + "</B>", records.tblSam);
            page.line("<TABLE width=\"100%\" frame=\"void\" cellspacing=0 cellpadding=0>");
            addWidths(page, {12, 30, 18, 14, 0});
            page.line("<TR>");
            for (const Html &title : {Html("Data"), Html("Rodzaj"), Html("Dowód"), Html("Kwota")})
                headingCell(page, {.css = "stylLT"}, title);
            headingCell(page, {.css = "stylLTR"}, "Uwagi");
            page.line("</TR>");
            Currency sum;
            for (const auto &[day, kind, document, amount, remarks] : invoices) {
                page.line("<TR>");
                valueCell(page, "stylLT", "center", formatDate(day));
                valueCell(page, "stylLT", "left", kind);
                valueCell(page, "stylLT", "left", document);
                valueCell(page, "stylLT", "right", amountHtml(amount));
                valueCell(page, "stylLTR", "left", Html::lines(remarks));
                page.line("</TR>");
                sum += amount;
            }
            page.line("<TR>");
            page.cell({.css = "stylT", .colspan = columns, .height = "5"}, "<DIV></DIV>");
            page.line("</TR>");
            page.line("<TR>");
            // The title lies under date, kind and number; with sum and remarks that makes the 5
            // columns again.
            headingCell(page, {.css = "stylLT", .colspan = 3, .align = "left", .bg = FixedBgWhite}, "Podsumowanie");
            valueCell(page, "stylLT", "right", amountHtml(sum));
            valueCell(page, "stylLTR", "", {});
            page.line("</TR>");
            closeTable(page, columns);
            page.save();
        });
}

// --- Costs

Printout costRecord(const VehicleRecords &records)
{
    // The table of costs gives just the year and the last month; the amounts are read from the
    // database below.
    const int year = records.tblKosztPrzeb["Rok"].asInteger(), last = records.tblKosztPrzeb["Miesiac"].asInteger();
    Printout printout(233);
    Page page = openPage(printout, "_kp", printout.addDocument(), "Koszty przebiegu");
    const QString period = QString::number(year);
    // A year up to December is titled by the year alone, a shorter one from January to its last
    // month.
    writeHeading(page,
                 Html("ZESTAWIENIE KOSZTÓW POJAZDU za ")
                     + (last == 12 ? Html("rok <B>") + period
                                   : Html("okres <B>") + MonthName(1) + " - " + MonthName(last) + " " + period)
                     + "</B>",
                 records.tblSam);
    page.line("<TABLE width=\"100%\" frame=\"void\" cellspacing=0 cellpadding=0>");
    addWidths(page, {10, 15, 15, 15, 15, 15, 0});
    page.line("<TR>");
    headingCell(page, {.css = "stylLT", .rowspan = 2}, "Miesiąc");
    headingCell(page, {.css = "stylLT", .colspan = 2, .bg = CellBgNormal}, "Przejazdy");
    headingCell(page, {.css = "stylLT", .colspan = 2, .bg = CellBgNormal}, "Faktury");
    headingCell(page, {.css = "stylLTR", .colspan = 2, .bg = CellBgNormal}, "Koszty");
    page.line("</TR>");
    page.line("<TR>");
    // Runs once for trips, invoices and costs; the style differs just for the last column on the
    // right.
    for (const char *css : {"stylLT", "stylLT", "stylLTR"}) {
        headingCell(page, {.css = "stylLT"}, "miesięcznie");
        headingCell(page, {.css = css}, "narastająco");
    }
    page.line("</TR>");

    const VehicleYear months = records.yearOfCosts(year);
    // Each month takes two rows of the table: its own amounts above, the sums since January below
    // and one column to the right. The month's name spans both, so the lower row has six cells and
    // not seven.
    for (int month = 1; month <= last; ++month) {
        const VehicleMonth &m = months[std::size_t(month - 1)];
        const Html cost = amountHtml(m.cost);
        page.line("<TR>");
        page.cell({.css = "stylLT", .rowspan = 2, .align = "left", .valign = "top", .bg = CellBgLight},
                  Html("<DIV class=\"NaglowekMies\" id=\"IdNaglowek\">") + MonthName(month) + "</DIV>");
        for (const Html &text : {amountHtml(m.trips), Html("&nbsp;"), amountHtml(m.invoices), Html("&nbsp;"),
                                 month == last ? Html("<B>") + cost + "</B>" : cost})
            valueCell(page, "stylLT", "right", text);
        valueCell(page, "stylLTR", "right", "&nbsp;");
        page.line("</TR>");
        page.line("<TR>");
        for (const auto &[css, sum] :
             {std::pair{"stylL", m.tripsSum}, {"stylL", m.invoicesSum}, {"stylLR", m.costSum}}) {
            page.cell({.css = "stylL", .bg = CellBgLight}, valueText("&nbsp;"));
            page.cell({.css = css, .align = "right", .valign = "bottom", .bg = CellBgLight},
                      valueText(amountHtml(sum)));
        }
        page.line("</TR>");
    }
    closeTable(page, 7);
    page.save();
    return printout;
}
