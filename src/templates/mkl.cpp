#include "templates/mkl.h"

#include "base/formats.h"
#include "base/polish.h"
#include "core/session.h"
#include "core/sharedfiles.h"
#include "core/usersettings.h"
#include "print/page.h"
#include "templates/datagroups.h"
#include "templates/datatags.h"
#include <QRegularExpression>
#include <QSet>

namespace {

const struct {
    const char *tag;
    const char *description;
    QString MklFontTags::*markup;
} fontTags[] = {
    {"#AON#", "Początek pogrubienia", &MklFontTags::boldOn},
    {"#AOF#", "Koniec pogrubienia", &MklFontTags::boldOff},
    {"#SON#", "Początek małego pisma", &MklFontTags::smallOn},
    {"#SOF#", "Koniec małego pisma", &MklFontTags::smallOff},
};

const struct {
    const char *tag;
    const char *description;
    CellBg fill;
} fillTags[] = {
    {"#bgBiały#", "Białe tło komórki", CellBgWhite},         {"#bgJasny#", "Jasne tło komórki", CellBgLight},
    {"#bgPośredni#", "Pośrednie tło komórki", CellBgNormal}, {"#bgCiemny#", "Ciemne tło komórki", CellBgDark},
    {"#bgCzarny#", "Czarne tło komórki", CellBgBlack},       {"#_bgBiały#", "Tło zawsze białe", FixedBgWhite},
    {"#_bgJasny#", "Tło zawsze jasne", FixedBgLight},        {"#_bgPośredni#", "Tło zawsze pośrednie", FixedBgGrey},
    {"#_bgCiemny#", "Tło zawsze ciemne", FixedBgDark},
};
const QString frameColourTag = "#_KolorRamki#";
const QString copyTag = "#OryginałKopia#";

const struct {
    const char *tag;
    const char *description;
    const char *markup;
} breakTags[] = {
    {"#NowaStrona#", "Dalszy ciąg na nowej stronie", "<DIV style=\"page-break-after:always\"></DIV>"},
    {"#PB#", "Początek części, której strona nie dzieli", "<DIV style=\"page-break-inside:avoid\">"},
    {"#KB#", "Koniec części, której strona nie dzieli", "</DIV>"},
};

TagValues commonValues(const PageColours &colours)
{
    TagValues values{{frameColourTag, Html::markup(colours.colour(FixedBgDark))}};
    const MklFontTags fonts = mklFontTags();
    for (const auto &font : fontTags)
        values.insert(font.tag, Html::markup(fonts.*font.markup));
    for (const auto &fill : fillTags)
        values.insert(fill.tag, colours.attribute(fill.fill));
    for (const auto &mark : breakTags)
        values.insert(mark.tag, Html::markup(mark.markup));
    return values;
}

} // namespace

QList<Tag> MKLCommonTags()
{
    QList<Tag> tags;
    for (const auto &font : fontTags)
        tags << Tag{font.tag, font.description};
    for (const auto &fill : fillTags)
        tags << Tag{fill.tag, fill.description};
    tags.append({frameColourTag, "Kolor ramek, do użycia w stylach"});
    for (const auto &mark : breakTags)
        tags << Tag{mark.tag, mark.description};
    return tags + LayoutText::counters();
}

const Html TMKL::unmarkedCopy = "Oryginał / Kopia";

QString TMKL::townAndDate(const QString &dateTag)
{
    return R"(#IF F_Miejscowość=""##ELSE##F_Miejscowość#, #ENDIF#)" + dateTag;
}

TMKL::TMKL(int documentNumber, QString documentName, QString outputPrefix, PageSettings standard)
    : number(documentNumber), name(std::move(documentName)), m_prefix(std::move(outputPrefix)),
      m_standard(std::move(standard))
{
    AddTag("#HTMLTitle#", "Tytuł pliku HTML");
    AddTag("#TytułDokumentu#", "Tytuł dokumentu");
    AddTag("#AktualnaData#", "Bieżąca data");
    AddTag(copyTag, "Oryginał, kopia albo duplikat");
}

void TMKL::AddTag(const QString &tag, const QString &description)
{
    if (m_values.contains(tag))
        throw Error("Tag " + tag + " w obiekcie " + PolishUpperCase(name) + " jest zdublowany.");
    m_tags.append({tag, description});
    m_values.insert(tag, {});
}

void TMKL::SetTagValue(const QString &tag, const Html &value, const Html &byDefault)
{
    if (!m_values.contains(tag))
        throw Error("Nie znaleziono taga " + tag + " w obiekcie " + PolishUpperCase(name));
    m_values[tag] = value.text().trimmed().isEmpty() ? byDefault : value;
}

Html TMKL::piece(const QString &text, LayoutValues values) const
{
    values.tags.insert(m_common);
    return Html::markup(LayoutText(text).render(values));
}

Layout TMKL::standardLayout() const
{
    const QStringList prologue{"<HTML>",
                               "<HEAD> ",
                               R"(  <META HTTP-EQUIV="content-type" CONTENT="text/html; charset=windows-1250">)",
                               "  <TITLE>#HTMLTitle#</TITLE>",
                               "</HEAD>",
                               "<BODY>",
                               "<!-- TU MOŻNA ZACZĄĆ WŁAŚCIWĄ TREŚĆ DOKUMENTU -->",
                               ""};
    const QStringList epilogue{"", "<!-- TU NALEŻY ZAKOŃCZYĆ WŁAŚCIWĄ TREŚĆ DOKUMENTU -->", "</BODY>", "</HTML>", ""};
    return {.page = m_standard, .text = (prologue + Body() + epilogue).join(u'\n')};
}

void TMKL::WriteStandardLayout() const
{
    const QString file = standardLayoutFile(number);
    if (!hasSharedFile(file) || (!isOwn() && readSharedFile(file) != layoutBytes(standardLayout())))
        saveLayout(number, file, standardLayout());
}

Layout TMKL::load(const QString &file) const
{
    return !isOwn() && samePolishText(file, standardLayoutFile(number)) ? standardLayout() : loadLayout(number, file);
}

void TMKL::check(const Layout &layout, const QString &file) const
{
    const LayoutText text(layout.text);
    QSet<QString> tags, groups;
    QList<Tag> known = m_tags + MKLCommonTags();
    for (const DataGroup *group : offeredGroups(DataGroup::Source)) {
        groups << group->name;
        known += group->tags();
    }
    for (const NamedRows &rows : namedRows(1))
        known += rows.tags();
    for (const Tag &tag : known)
        tags << tag.name;

    const auto check = [&](const QList<LayoutText::Use> &uses, const QSet<QString> &names, const QString &unknown) {
        for (const LayoutText::Use &use : uses)
            if (!names.contains(use.name))
                throw LayoutError("Błąd składni - " + unknown + " (" + use.name + ") w makiecie " + file + " dokumentu "
                                      + name,
                                  use.position, use.length);
    };
    check(text.loops(), groups, "nieznana grupa danych");
    check(text.tags() + text.sums(), tags, "nieznany tag");
}

/// One page with all of them, a line to cut along between two. No copy is divided between sheets.
static QString onOneSheet(const QStringList &pages)
{
    static const QRegularExpression body("<BODY[^>]*>(.*)</BODY>",
                                         QRegularExpression::CaseInsensitiveOption
                                             | QRegularExpression::DotMatchesEverythingOption);
    const auto first = body.match(pages.value(0));
    if (pages.size() < 2 || !first.hasMatch())
        return pages.join(QString());
    QStringList copies;
    for (const QString &page : pages)
        copies << "<DIV style=\"page-break-inside:avoid\">" + body.match(page).captured(1) + "</DIV>";
    return pages[0].left(first.capturedStart(1))
        + copies.join("<DIV style=\"border-top:1px dashed; margin:24px 0\"></DIV>")
        + pages[0].mid(first.capturedEnd(1));
}

Printout TMKL::Render(const Layout &layout, const Dataset *shown, const QList<Html> &copies, const TagValues &values)
{
    Printout printout(number, layout.page);
    printout.settings = printout.defaults; // the preview remembers one setting for all layouts of a document
    printout.frame.header = layout.header;
    printout.frame.footer = layout.footer || !isOwn();
    if (isOwn())
        printout.ownName = name;
    addTo(printout, layout, shown, copies, values);
    return printout;
}

PrintoutDocument &TMKL::addTo(Printout &printout, const Layout &layout, const Dataset *shown, const QList<Html> &copies,
                              const TagValues &own)
{
    // HTML that was pasted from elsewhere names its own character set, which the page will not have.
    static const QRegularExpression charset(R"(<meta [^<>]*charset=["']?\Kutf-8)",
                                            QRegularExpression::CaseInsensitiveOption);
    const LayoutText text(QString(layout.text).replace(charset, "windows-1250"));
    const QString title = isOwn() ? name : PrintoutKindName(number);
    for (Html &value : m_values)
        value = {};
    m_common = commonValues(printout.settings.colours);
    SetTagValue("#HTMLTitle#", title);
    SetTagValue("#TytułDokumentu#", PolishUpperCase(name));
    SetTagValue("#AktualnaData#", formatDate(WorkingDate()));
    FillTags();
    LayoutValues values = FillDataTags(text, shown);
    values.tags.insert(m_values);
    values.tags.insert(own);
    values.tags.insert(m_common);

    QStringList written;
    for (const Html &copy : copies) {
        values.tags[copyTag] = copy;
        written << text.render(values);
    }
    if (sharesSheet())
        written = {onOneSheet(written)};
    PrintoutDocument &document = printout.document(printout.addDocument(name));
    for (const QString &page : std::as_const(written)) {
        const QString file = printout.pageFile(m_prefix, number + document.number - 1, int(document.pages.size()) + 1);
        writePageFile(file, page);
        document.pages.push_back({file, title, {}});
    }
    return document;
}
