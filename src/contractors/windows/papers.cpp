#include "contractors/windows/papers.h"

#include "contractors/kdm.h"
#include "contractors/printout.h"
#include "core/opendatabase.h"
#include "core/session.h"
#include "data/dm.h"
#include "print/page.h"
#include "templates/documents.h"
#include "ui/controls/guarded.h"
#include <QMenu>

namespace {

constexpr int envelopeKind = 801, labelKind = 802;

struct Addressee {
    QString code, address;
};

/// The highlighted contractors, or the current one.
QList<Addressee> addressees()
{
    const QzTable &contractors = dataModule<TKDM>().KontrT;
    const QString select =
        R"(SELECT "Skrot",coalesce("Dane do korespondencji","Dane","Skrot") FROM )" + contractors.sqlName() + " WHERE ";
    auto rows = database().select(select + currentUserMark() + R"( ORDER BY "Skrot","@I")");
    if (rows.isEmpty())
        rows = database().select(select + R"("@I"=?1)", {contractors["@I"].value()});
    QList<Addressee> found;
    for (const QVariantList &row : rows)
        found.append({row[0].toString(), row[1].toString().trimmed()});
    return found;
}

Printout plainPages(int kind, const PageSettings &settings)
{
    Printout printout(kind, settings);
    printout.frame.header = printout.frame.footer = false;
    return printout;
}

struct Envelope {
    const char *name;
    int height, width; ///< millimetres, the flap above
};
const Envelope envelopes[]{
    {"DL (110 x 220 mm)", 110, 220}, {"C6 (114 x 162 mm)", 114, 162}, {"C5 (162 x 229 mm)", 162, 229}};

/// Sender at the top left, addressee in the right lower quarter, as the post wants them.
void printEnvelopes(const Envelope &envelope)
{
    constexpr int margin = 10;
    Printout printout = plainPages(envelopeKind,
                                   {.leftMargin = margin,
                                    .rightMargin = margin,
                                    .topMargin = margin,
                                    .bottomMargin = margin,
                                    .landscape = true,
                                    .fontSize = 12});
    printout.paper = QSizeF(envelope.height, envelope.width);
    for (const Addressee &to : addressees()) {
        const int document = printout.addDocument(to.code);
        Page page(printout, "_kp", document);
        page.head("Koperta");
        page.body();
        page.line(
            Html::markup(QString(R"(<DIV style="height:%1mm; font-size:9pt;">)").arg(envelope.height / 2 - margin))
            + Html::lines(DM().CurrentFirmValue("NazwaPelna").toString().trimmed()) + "</DIV>");
        page.line(Html::markup(QString(R"(<DIV style="margin-left:%1mm;">)").arg(envelope.width / 2 - margin))
                  + Html::lines(to.address) + "</DIV>");
        page.save();
    }
    ShowPrintout(std::move(printout));
}

/// Three columns of eight on a sheet of A4.
void printLabels()
{
    constexpr qsizetype columns = 3, onSheet = 24;
    Printout printout =
        plainPages(labelKind, {.leftMargin = 0, .rightMargin = 0, .topMargin = 0, .bottomMargin = 0, .fontSize = 10});
    printout.paper = QSizeF(210, 297);
    const QList<Addressee> all = addressees();
    for (qsizetype first = 0; first < all.size(); first += onSheet) {
        Page page(printout, "_et", 1, int(first / onSheet) + 1);
        page.head("Etykiety");
        page.body();
        page.line(R"(<TABLE width="100%" cellspacing=0 cellpadding=0>)");
        for (qsizetype at = first; at < std::min(first + onSheet, all.size()); ++at) {
            if (at % columns == 0)
                page.line("<TR valign=top>");
            page.line(Html(R"(<TD style="width:69.5mm; height:37mm;"><DIV style="padding:5mm 4mm 0mm 6mm;">)")
                      + Html::lines(all[at].address) + "</DIV></TD>");
            if (at % columns == columns - 1 || at + 1 == all.size())
                page.line("</TR>");
        }
        page.line("</TABLE>");
        page.save();
    }
    ShowPrintout(std::move(printout));
}

} // namespace

void addContractorPapers(QMenu &menu)
{
    const QList<ListedLayout> layouts = printMenuLayouts(contractorCard);
    const auto print = [](const QString &file) {
        return [file] { ShowPrintout(PrintDocument(contractorCard, file, &dataModule<TKDM>().KontrT)); };
    };
    if (layouts.size() < 2) {
        addEntry(menu, "Pełne dane kontrahenta", print({}));
    } else {
        QMenu *cards = menu.addMenu("Pełne dane kontrahenta");
        for (const ListedLayout &layout : layouts)
            addEntry(*cards, layout.caption, print(layout.file));
    }
    QMenu *papers = menu.addMenu("Koperty");
    for (const Envelope &envelope : envelopes)
        addEntry(*papers, envelope.name, [&envelope] { printEnvelopes(envelope); });
    addEntry(menu, "Etykiety (3 x 8 na A4)", printLabels);
}
