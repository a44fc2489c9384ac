#include "vehicles/windows/kosztyprzeb.h"

#include "base/polish.h"
#include "core/messages.h"
#include "core/session.h"
#include "internal/ksdm.h"
#include "internal/windows/dw.h"
#include "ui/controls/amountsblock.h"
#include "ui/controls/controllooks.h"
#include "ui/controls/dbcontrols.h"
#include "ui/controls/guarded.h"
#include "ui/controls/icons.h"
#include "vehicles/costdocument.h"
#include "vehicles/pages.h"
#include <QAction>
#include <QMenu>

TfrmKosztyPrzeb::TfrmKosztyPrzeb(QWidget *parent)
    : VehicleRecordWindow(dataModule<VehicleRecords>().tblKosztPrzeb, "KOSZTY", parent)
{
    setObjectName("frmKosztyPrzeb");
    setWindowIcon(themeIcon("view-financial-category-expense"));
    HelpTopic = "908";
    IniSection = "KosztySam";
    DocumentWindowCode = "POK";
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
    m_document =
        AddButton({.icon = "document-new", .hint = "Utwórz dowód wewnętrzny", .click = [this] { showDocument(); }});
    AddEntry("Okres:", shownField(Source, "Okres"));
    AddFields({{"&Nr dowodu:", "Nr Dowodu"}});
    AddEntry({},
             amountsBlock(Fields(), Source, "Kwoty", {"Miesięcznie", "Narastająco"},
                          {{"Przejazdy", {"=Przejazdy", "=PrzejazdyN"}},
                           {"Rachunki", {"=Rachunki", "=RachunkiN"}},
                           {"&Koszty", {"Koszty", "=KosztyN"}}}));
}

// --- The internal document

bool TfrmKosztyPrzeb::mayShowDocument() const
{
    return Table->active() && !Table->isEmpty() && !Table->isEditing() && (hasDocument() || MayBookCosts(m_records));
}

/// Makes it when there is none yet.
void TfrmKosztyPrzeb::showDocument()
{
    const QString month = PolishUpperCase((*Table)["Okres"].asString());
    const bool isNew = !hasDocument();
    if (isNew
        && ConfirmMsg("Utworzyć dowód wewnętrzny z kosztami za miesiąc " + month + "?", Buttons::YesNo, Answer::Yes)
            != Answer::Yes)
        return;
    const int document = isNew ? BookCosts(m_records) : (*Table)["@IDowodu"].asInteger();
    FollowRow();
    showInternalDocument(document);
    if (const QzTable &documents = dataModule<TKsDM>().tblDowWew;
        documents.active() && (documents.isEmpty() || documents["@I"].asInteger() != document))
        InfoMsg(isNew ? "Utworzono dowód wewnętrzny z kosztami za miesiąc " + month
                        + ", ale nie można go pokazać, gdyż nie należy do wybranego okresu przeglądania."
                      : "W wybranym okresie przeglądania nie można znaleźć dowodu wewnętrznego z kosztami za miesiąc "
                        + month);
}

void TfrmKosztyPrzeb::GridPopupMenuPopup()
{
    VehicleRecordWindow::GridPopupMenuPopup();
    GridPopupMenu->addSeparator();
    addEntry(*GridPopupMenu, "Dowód wewnętrzny", [this] { showDocument(); })->setEnabled(mayShowDocument());
}

// --- The list

void TfrmKosztyPrzeb::SetDate()
{
    if (Table->active())
        RecomputeSums();
}

void TfrmKosztyPrzeb::AfterCallStatus()
{
    const QDate end = WorkingPeriodEnd().isNull() ? WorkingDate() : WorkingPeriodEnd();
    Table->PropertiesFilter = "[Rok]=" + QString::number(end.year());
    if (WorkingDate().year() == end.year())
        Table->PropertiesFilter += " AND [Miesiac]<=" + QString::number(WorkingDate().month());
}

void TfrmKosztyPrzeb::FollowRow()
{
    VehicleRecordWindow::FollowRow();
    if (Table->active() && !Table->isEmpty())
        setControlReadOnly(*Fields().control("Nr Dowodu"), hasDocument());
    m_document->setEnabled(mayShowDocument());
}

QString TfrmKosztyPrzeb::SumText(const Field &field, Currency sum) const
{
    return field.name() == "Rok" || field.name() == "Miesiac" ? QString() : VehicleRecordWindow::SumText(field, sum);
}

void TfrmKosztyPrzeb::PrintMenuPopup()
{
    VehicleRecordWindow::PrintMenuPopup();
    addEntry(*PrintMenu, "Ewidencja kosztów", [this] {
        ShowPrintout(CostRecord(m_records));
    })->setEnabled(!Table->isEmpty());
}
