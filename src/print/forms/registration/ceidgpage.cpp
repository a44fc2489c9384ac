#include "print/forms/registration/ceidgpage.h"


void CeidgPage::heading(const char *css, const char *top, const Html &title, std::optional<bool> marked,
                        const Html &beside)
{
    const Html text = Html("<B>") + title + "</B>";
    p.fullRow({{.look = {.css = "stylLTR", .bg = CellBgLight, .style = top},
                .content = div(
                    css, (marked ? mark(*marked, text) : text) + (beside.isEmpty() ? Html() : blanks(6) + beside))}});
}

void CeidgPage::section(const Html &title, std::optional<bool> marked, const Html &beside)
{
    heading("Naglowek", "border-top-width:2px;", title, marked, beside);
}

void CeidgPage::part(const Html &title, std::optional<bool> marked, const Html &beside)
{
    heading("Naglowek", "", title, marked, beside);
}

void CeidgPage::line(const std::vector<CeidgBox> &boxes)
{
    std::vector<FormCell> cells;
    int from = 0;
    for (size_t i = 0; i < boxes.size(); ++i) {
        const bool last = i + 1 == boxes.size();
        const int to = last ? 100 : boxes[i].to ? boxes[i].to : from + (100 - from) / int(boxes.size() - i);
        cells.push_back({.to = to,
                         .look = {.css = last ? "stylLTR" : "stylLT", .height = "20", .bg = CellBgWhite},
                         .content = div("Naglowek",
                                        boxes[i].label
                                            + (boxes[i].value.isEmpty() ? Html()
                                                                        : Html(" <SPAN class=\"WartoscT\">")
                                                       + boxes[i].value + "</SPAN>"))});
        from = to;
    }
    p.fullRow(std::move(cells));
}

void CeidgPage::text(const Html &text, int height)
{
    p.fullRow({{.look = {.css = "stylLTR", .height = height ? QString::number(height) : QString(), .bg = CellBgWhite},
                .content = div("Naglowek", text)}});
}

void CeidgPage::address(const QByteArray &whose, const Html &country, const std::vector<CeidgBox> &more, int first)
{
    int number = first;
    const auto box = [&](const Html &label, const char *part, int to = 0) {
        return CeidgBox{Html(number++) + ". " + label + ":", value(whose + '.' + part), to};
    };
    std::vector<CeidgBox> region;
    if (!country.isEmpty())
        region.push_back({Html(number++) + ". " + country, value(whose + ".country"), 20});
    region.push_back(box("Województwo", "voivodeship", 47));
    region.push_back(box("Powiat", "county", 74));
    region.push_back(box("Gmina", "municipality"));
    line(region);
    // Braces keep the order, and with it the numbers.
    line({box("Miejscowość", "town", 35), box("Ulica", "street", 66), box("Nr nieruchomości", "houseNo", 85),
          box("Nr lokalu", "flatNo")});
    std::vector<CeidgBox> last = {box("Kod pocztowy", "postCode", 25),
                                  box("Poczta", "postOffice", more.empty() ? 100 : 55)};
    for (const CeidgBox &other : more)
        last.push_back({Html(number++) + ". " + other.label, other.value, other.to});
    line(last);
}

void CeidgPage::activities(int first, int last, int before, bool printed)
{
    std::vector<CeidgBox> boxes;
    for (int number = first; number <= last; ++number) {
        const QByteArray code = QByteArray::number(before + number);
        const Html label = Html(number) + ". ";
        const Html symbol = printed && has("edPKD" + code) ? value("edPKD" + code) : Html("_ _ _ _ _");
        const Html strike = Html("<SPAN style=\"font-size:xx-small;font-weight:normal;\"> Wykreślenie ")
            + mark(printed && on("chkPKD" + code + "Wykr")) + "</SPAN>";
        boxes.push_back({number == 1 ? mark(printed, label) : label, number == 1 ? symbol : symbol + strike});
    }
    line(boxes);
}

void CeidgPage::account(const QByteArray &which, const std::vector<CeidgBox> &more, const Html &bank,
                        const Html &country)
{
    line({{country, "&nbsp;", 35}, {bank, value(which + ".Bank")}});
    line({{"3. Posiadacz rachunku:", value(which + ".holder")}});
    std::vector<CeidgBox> last = {{"4. Nr rachunku (26 znaków):", value(which + ".number"), more.size() > 1 ? 52 : 75}};
    last.insert(last.end(), more.begin(), more.end());
    line(last);
}

void CeidgPage::signatures()
{
    const auto row = [this](const Html &left, const Html &right, const char *top, const QString &height) {
        p.fullRow(
            {{.to = 50,
              .look = {.css = *top ? "stylLT" : "stylL", .align = "center", .valign = "bottom", .height = height},
              .content = div("Naglowek", left)},
             {.look = {.css = *top ? "stylLTR" : "stylLR", .align = "center", .valign = "bottom", .height = height},
              .content = div("Naglowek", right)}});
    };
    row("&nbsp;", "&nbsp;", "top", "30");
    row("Miejscowość i data złożenia wniosku", "Własnoręczny podpis wnioskodawcy/pełnomocnika", "", {});
}

void CeidgPage::foot(int page)
{
    const auto cell = [](int to, const char *align, const Html &text) {
        return FormCell{.to = to, .look = {.css = "stylT", .align = align}, .content = div("Naglowek", text)};
    };
    p.fullRow({cell(35, "left", "CEIDG-1 (wersja 1.04)"), cell(65, "center", Html("Strona ") + page + " z 4"),
               cell(100, "right", "CEIDG-1")});
}

Html CeidgPage::value(const QByteArray &name, bool printed) const
{
    const QVariant value = printed ? p.values()[name].value() : QVariant();
    if (value.metaType() == QMetaType::fromType<QDate>() && !value.isNull())
        return Html(value.toDate().toString("yyyy.MM.dd"));
    return NbspIfEmpty(FieldToHtml(value));
}
