#include "print/styles.h"
#include "print/page.h"

namespace {

constexpr StyleRule borders[] = {
    {".stylLT", "border-left C solid 1px; border-top C solid 1px"},
    {".stylLTG", "border-left C solid 2px; border-top C solid 2px"},
    {".stylTR", "border-top C solid 1px; border-right C solid 1px"},
    {".stylLTR", "border-left C solid 1px; border-top C solid 1px; border-right C solid 1px"},
    {".stylBLT", "border-bottom C solid 1px; border-left C solid 1px; border-top C solid 1px"},
    {".stylBLTR",
     "border-bottom C solid 1px; border-left C solid 1px; border-top C solid 1px; border-right C solid 1px"},
    {".stylL", "border-left C solid 1px"},
    {".stylLB", "border-left C solid 1px; border-bottom C solid 1px"},
    {".stylT", "border-top C solid 1px"},
    {".stylR", "border-right C solid 1px"},
    {".stylLR", "border-left C solid 1px; border-right C solid 1px"},
    {".styl", "border-color C; border-style solid; border-width 1px"},
    {"#idStylLTR", "border-left C solid 1px; border-top C solid 1px; border-right C solid 1px"},
    {"#idStylRBL", "border-right C solid 1px; border-bottom C solid 1px; border-left C solid 1px"},
    {".stylP", "border-width 0px"},
};

constexpr StyleRule vat7Page[] = {
    {".Naglowek", "margins 7px 1px 0px 0px; font-size xx-small"},
    {".NaglowekG", "margins 7px 1px 0px|1px 0px|1px; font-size small"},
    {".NagKomentarz", "margins 7px 1px 0px 0px; font-size 65%"},
    {".NaglowekC1Item", "margins 1px 1px 0px 0px; font-size xx-small"},
    {".WartoscL", "margin-left 1px; margin-right 1px; font-size 100%|117%; font-weight bold"},
    {".WartoscT", "margin-left 1px; margin-right 1px; font-size small; font-weight bold"},
    {".stylDokZakWartosc", "margin-left 2px; margin-right 2px"},
};

constexpr StyleRule formPage[] = {
    {".Naglowek", "margins 7px 1px 0px 0px; font-size xx-small"},
    {".LegendaMala", "margins 1px 1px 0px 0px; font-size 55%"},
    {".NaglowekG", "margins 7px 1px 1px 1px; font-size small"},
    {".NaglowekPIT5", "margin 1px; font-weight bold; font-size 115%|121%"},
    {".NagKomentarz", "margins 7px 1px 1px 1px; font-size xx-small"},
    {".NaglowekItem", "margins 1px 1px 1px 1px; font-size xx-small"},
    {"#IdCellVal", "margin-right 2%"},
    {"#IdNaglowek", "font-size xx-small"},
    {"#IdNagGlow", "margins 7px 1px 1px 1px; font-weight bold; font-size small"},
    {"#IdCNagGlow", "font-weight bold; font-size x-small"},
    {"#IdCNagPod", "font-size x-small"},
    {"#IdCNagZlGr", "margin-right 5px; font-size xx-small"},
    {".NaglowekC1Item", "margins 1px 1px 1px 1px; font-size xx-small"},
    {".stylLegenda", "margins 5px 1% 1% 1%; text-align justify; font-size x-small"},
    {".WartoscL", "margin-left 1px; margin-right 1px; font-size 100%|117%; font-weight bold"},
    {".WartoscT", "margin-left 1px; margin-right 1px; font-size small; font-weight bold"},
    {".stylDokZakWartosc", "margin-left 2px; margin-right 2px"},
};

/// Its own words for labels and headings stand first, then those that all forms are written in.
constexpr StyleRule nagGlowPage[] = {
    {".NagGlow", "margins 7px 1px 1px 1px; font-size small"},
    {".NagGlowB", "margins 7px 1px 1px 1px; font-weight bold; font-size small"},
    {".NagGlowP", "margins 7px 1px 1px 1px; font-weight bold; font-size 115%"},
    {".Naglowek", "margins 7px 1px 1px 1px; font-size xx-small; line-height 100%"},
    {".NaglowekL", "margins 1px 1px 1px 1px; text-align justify; font-size xx-small; line-height 100%"},
    {".NaglowekLL", "margins 1px 1px 1px 1px; text-align justify; font-size 6pt; line-height 100%"},
    {".NaglowekLS", "margins 1px 1px 1px 1px; text-align right; font-size xx-small; line-height 100%"},
    {".NaglowekLT", "margins 3px 1px 1px 1px; text-align justify; font-size 6pt; line-height 100%"},
    {".NaglowekP", "margins 3px 1px 1px 1px; font-size xx-small"},
    {".NaglowekZ", "margins 1px 1px 1px 1px; font-size xx-small"},
    {".NagKomentarz", "margins 7px 1px 1px 1px; font-size 65%"},
    {"#IdWartosc", "margin-right 2%"},
    {"#IdNagGlowB", "margins 7px 1px 1px 1px; font-weight bold; font-size small"},
    {"#IdNagGlow", "margins 7px 1px 1px 1px; font-size small"},
    {"#IdSubGlow", "font-size 65%"},
    {"#IdCNagGlow", "font-weight bold; font-size x-small"},
    {"#IdCNagPod", "font-size x-small"},
    {"#IdCNagZlGr", "margin-right 5px; font-size 65%"},
    {"#IdNagVB", "margin-top 4px; margin-bottom 4px"},
    {"#IdNagC", "margin-left 3px; margin-right 3px"},
    {".NaglowekC", "margins 1px 1px 1px 1px; font-size xx-small; line-height 100%"},
    {".NagKomentarzC", "font-size 65%; line-height 100%"},
    {".stylLegenda", "margins 5px 1% 2% 2%; text-align justify; font-size x-small"},
    {".WartoscL", "margin-left 1px; margin-right 1px; font-size 90%|117%; font-weight bold"},
    {".WartoscT", "margin-left 1px; margin-right 1px; font-size small; font-weight bold"},
    {".stylDokZakWartosc", "margin-left 2px; margin-right 2px"},
    {".NaglowekG", "margins 7px 1px 1px 1px; font-size small"},
    {".NaglowekItem", "margins 1px 1px 1px 1px; font-size xx-small"},
    {".NaglowekC1Item", "margins 1px 1px 1px 1px; font-size xx-small"},
};

constexpr StyleRule nipPage[] = {
    {".Naglowek", "margins 7px 1px 0px 0px; font-size xx-small"},
    {".NaglowekC", "margins 7px 1px 0px 0px; font-size xx-small"},
    {".NaglowekG", "margins 7px 1px 1px 1px; font-size small"},
    {".NaglowekNIP", "margin 1px; font-weight bold; font-size 121%"},
    {".NagKomentarz", "margins 7px 1px 1px 1px; font-size xx-small"},
    {".NaglowekItem", "margins 1px 1px 1px 1px; font-size xx-small"},
    {".NaglowekOList", "margins 2px 1px 1px 0px; font-size xx-small"},
    {".stylOpis", "margins 7px 2px 0px 0px; text-align justify; font-size xx-small"},
    {"#IdCellVal", "margin-right 2%"},
    {"#IdNagGlow", "margins 7px 1px 1px 1px; font-weight bold; font-size small"},
    {"#IdCNagGlow", "font-weight bold; font-size x-small"},
    {"#IdCNagPod", "font-size x-small"},
    {"#IdCNagZlGr", "margin-right 5px; font-size xx-small"},
    {".NaglowekC1Item", "margins 1px 1px 1px 1px; font-size xx-small"},
    {".stylLegenda", "margins 5px 1% 1% 1%; text-align justify; font-size xx-small"},
    {".WartoscL", "margin-left 1px; margin-right 1px; font-size 117%; font-weight bold"},
    {".WartoscT", "margin-left 1px; margin-right 1px; font-size small; font-weight bold"},
    {".stylDokZakWartosc", "margin-left 2px; margin-right 2px"},
    {".stylLTRB",
     "border-left C solid 1px; border-top C solid 1px; border-right C solid 1px; border-bottom C solid 1px"},
};

/// "0px|1px" is the first on compact pages and the second on others; C is the border colour.
QString chosen(const QString &word, const QString &borderColour, bool compact)
{
    return word == "C" ? borderColour : word.section(u'|', compact ? 0 : -1, compact ? 0 : -1);
}

void writeRule(PageText &page, const StyleRule &rule, const QString &borderColour, bool compact)
{
    page.line(Html::markup("    " + QString(rule.selector) + "{"));
    const auto write = [&page](const QString &name, const QString &value) {
        page.line(Html::markup("      " + name + ":" + value + ";"));
    };
    for (const QString &property : QString(rule.properties).split("; ")) {
        QStringList words = property.split(u' ');
        const QString name = words.takeFirst();
        for (QString &word : words)
            word = chosen(word, borderColour, compact);
        if (name == "margins") {
            static const char *const sides[] = {"margin-left", "margin-right", "margin-top", "margin-bottom"};
            for (int side = 0; side < 4; ++side)
                write(sides[side], words[side]);
        } else {
            write(name, words.join(u' '));
        }
    }
    page.line("    }");
}

} // namespace

const std::span<const StyleRule> borderRules = borders;

void writeStyles(PageText &page, std::span<const StyleRule> rules, std::span<const StyleRule> borders,
                 const QString &borderColour, bool compact)
{
    page.line("  <STYLE type=\"text/css\">");
    for (const StyleRule &rule : rules)
        writeRule(page, rule, borderColour, compact);
    for (const StyleRule &rule : borders)
        writeRule(page, rule, borderColour, compact);
    page.line("  </STYLE>");
}

void WriteVat7PageStyles(PageText &page, const QString &borderColour, bool compact)
{
    writeStyles(page, vat7Page, borders, borderColour, compact);
}

void WriteFormPageStyles(PageText &page, const QString &borderColour, bool compact)
{
    writeStyles(page, formPage, borders, borderColour, compact);
}

void WriteNipFormCss(PageText &page, const QString &borderColour, bool compact)
{
    writeStyles(page, nipPage, borders, borderColour, compact);
}

void WriteFormPageStylesNagGlow(PageText &page, const QString &borderColour, bool compact)
{
    writeStyles(page, nagGlowPage, borders, borderColour, compact);
}
