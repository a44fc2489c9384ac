/*
 * Lists a vehicle's costs by months and makes or opens the internal document that books a month.
 * `FormShow` fits the wording to the firm's accounting and moves to the month of the working
 * period. The button and the grid's menu both lead to `showDocument` and are both enabled by
 * `mayShowDocument`. A month without a document is booked by `bookCosts` after a question;
 * `followRow` then brings the button and the number's field in line with the row.
 */
#include "vehicles/windows/kosztyprzeb.h"

#include "base/polish.h"
#include "core/messages.h"
#include "core/session.h"
#include "data/dm.h"
#include "internal/windows/dw.h"
#include "ui/controls/amountsblock.h"
#include "ui/controls/controllooks.h"
#include "ui/controls/dbcontrols.h"
#include "ui/controls/entryparts.h"
#include "ui/controls/guarded.h"
#include "ui/controls/icons.h"
#include "vehicles/costdocument.h"
#include "vehicles/pages.h"
#include <QMenu>

TfrmKosztyPrzeb::TfrmKosztyPrzeb(QWidget *parent)
    : VehicleRecordWindow(dataModule<VehicleRecords>().tblKosztPrzeb, "KOSZTY", parent)
{
    setObjectName("frmKosztyPrzeb");
    setWindowIcon(themeIcon("view-financial-category"));
    HelpTopic = "908";
    IniSection = "KosztySam";
    DocumentWindowCode = "POK";
    // The months of a year come with its first trip or invoice, so none are added or removed by
    // hand here.
    CanInsert = CanDelete = false;
    ListWidth = 1000;
    LGrid->setColumns({{"Rok", 50},
                       {"Miesiac", 90, "Miesiąc"},
                       {"Przejazdy", 90},
                       {"Rachunki", 90},
                       {"Koszty", 90},
                       {"PrzejazdyN", 155},
                       {"RachunkiN", 150},
                       {"KosztyN", 150},
                       {"Nr Dowodu", 90}});
    LGrid->changeColumn("Miesiac", [](GridColumn &column) { column.alignment = Qt::AlignLeft; });
    m_document =
        addButton({.icon = "document-new", .hint = "Utwórz dowód wewnętrzny", .click = [this] { showDocument(); }});
    addControl("Okres", shownField(Source, "Okres"));
    addFields({{"&Nr dowodu", "Nr Dowodu"}});
    addControl({},
               amountsBlock(entryFields(), Source, "Kwoty", {"Miesięcznie", "Narastająco"},
                            {{"Przejazdy", {"=Przejazdy", "=PrzejazdyN"}},
                             {"Rachunki", {"=Rachunki", "=RachunkiN"}},
                             {"&Koszty", {"Koszty", "=KosztyN"}}}));
}

/// Where the firm keeps full accounts, the document is a booking voucher.
void TfrmKosztyPrzeb::FormShow()
{
    const bool voucher = DM().IsFullAccounting();
    // Each kind of accounting has its own section, as the titles of the columns differ too.
    IniSection = voucher ? "KosztySamFK" : "KosztySam";
    m_document->setToolTip(voucher ? "Utwórz dekret (PK)" : "Utwórz dowód wewnętrzny");
    setLabel(*entryFields().control("Nr Dowodu"), voucher ? "&Nr dekretu" : "&Nr dowodu");
    LGrid->changeColumn("Nr Dowodu", [=](GridColumn &column) { column.title = voucher ? "Nr dekretu" : "Nr dowodu"; });
    VehicleRecordWindow::FormShow();
    const QDate month = WorkingPeriodEnd();
    Table->Locate("Rok;Miesiac", {month.year(), month.month()}); // and not on January, whose costs are booked
    // Called once more after the move, so that the button and the number's field suit the month
    // found.
    followRow();
}

// --- The internal document

bool TfrmKosztyPrzeb::mayShowDocument() const
{
    // The tests of the table come first, since the rest needs a row to look at. A document that
    // exists may be opened even when `mayBookCosts` would refuse a new one.
    return Table->active() && !Table->isEmpty() && !Table->isEditing() && (hasDocument() || mayBookCosts(m_records));
}

/// Months are booked in their order: who leaves one out loses its cost.
bool TfrmKosztyPrzeb::confirmsNewDocument(const QString &month) const
{
    QString question = "Utworzyć dowód wewnętrzny z kosztami za miesiąc " + month + "?";
    const QStringList left = monthsLeftBehind(m_records);
    if (!left.isEmpty())
        question += "\r\rKoszty za wcześniejsze miesiące (" + left.join(", ")
            + ") nie mają jeszcze dowodu i potem nie będzie można go utworzyć.";
    // When January and February are left behind, the question names both and No becomes the
    // default answer, so that a hasty Enter doesn't lose their costs.
    return ConfirmMsg(question, Buttons::YesNo, left.isEmpty() ? Answer::Yes : Answer::No) == Answer::Yes;
}

/// Makes it when there is none yet.
void TfrmKosztyPrzeb::showDocument()
{
    const QString month = PolishUpperCase((*Table)["Okres"].asString());
    // Remembered before booking, because the row may have its document afterwards, while the
    // message below must still tell a new one from an old one.
    const bool isNew = !hasDocument();
    if (isNew && !confirmsNewDocument(month))
        return;
    // Either way this is the document's key, so both cases are shown by the same call.
    const int document = isNew ? bookCosts(m_records) : (*Table)["@IDowodu"].asInteger();
    followRow();
    // The text is for a document that lies outside the period being viewed: a new one was made all
    // the same, and the user has to be told so.
    showInternalDocument(document,
                         isNew ? "Utworzono dowód wewnętrzny z kosztami za miesiąc " + month
                                 + ", ale nie można go pokazać, gdyż nie należy do wybranego okresu przeglądania."
                               : "W wybranym okresie przeglądania nie można znaleźć dowodu wewnętrznego z kosztami za "
                                 "miesiąc "
                                 + month);
}

void TfrmKosztyPrzeb::GridPopupMenuPopup()
{
    VehicleRecordWindow::GridPopupMenuPopup();
    GridPopupMenu->addSeparator();
    // Whether the entry can be used is decided as the menu opens, for the row that is current
    // then.
    addEntry(*GridPopupMenu, DM().IsFullAccounting() ? "Dekret (PK)" : "Dowód wewnętrzny", [this] {
        showDocument();
    })->setEnabled(mayShowDocument());
}

// --- The list

void TfrmKosztyPrzeb::SetDate()
{
    if (Table->active())
        RecomputeSums();
}

void TfrmKosztyPrzeb::AfterCallStatus()
{
    // With a working date in May 2024 and a period ending that month, the filter is year 2024 and
    // months up to 5. A period ending in December 2023 shows the whole of 2023. Without a period
    // the working date stands in for its end.
    const QDate end = WorkingPeriodEnd().isNull() ? WorkingDate() : WorkingPeriodEnd();
    Table->PropertiesFilter = "[Rok]=" + QString::number(end.year());
    if (WorkingDate().year() == end.year())
        Table->PropertiesFilter += " AND [Miesiac]<=" + QString::number(WorkingDate().month());
}

void TfrmKosztyPrzeb::followRow()
{
    VehicleRecordWindow::followRow();
    // A number can be typed only while the month has no document. An empty list has no row to ask,
    // so the field is then left as it was.
    if (Table->active() && !Table->isEmpty())
        setControlReadOnly(*entryFields().control("Nr Dowodu"), hasDocument());
    // Outside the condition, so that the button is switched off for an empty list too.
    m_document->setEnabled(mayShowDocument());
}

void TfrmKosztyPrzeb::PrintMenuPopup()
{
    VehicleRecordWindow::PrintMenuPopup();
    // The record is put together when the entry is chosen, not when the menu opens.
    addEntry(*PrintMenu, "Ewidencja kosztów", [this] {
        ShowPrintout(costRecord(m_records));
    })->setEnabled(!Table->isEmpty());
}
