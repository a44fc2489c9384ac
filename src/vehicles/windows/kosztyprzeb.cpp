#include "vehicles/windows/kosztyprzeb.h"

#include "core/session.h"
#include "ui/controls/amountsblock.h"
#include "ui/controls/controllooks.h"
#include "ui/controls/dbcontrols.h"
#include "ui/controls/guarded.h"
#include "ui/controls/icons.h"
#include "vehicles/pages.h"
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
    AddEntry("Okres:", shownField(Source, "Okres"));
    AddFields({{"&Nr dowodu:", "Nr Dowodu"}});
    AddEntry({},
             amountsBlock(Fields(), Source, "Kwoty", {"Miesięcznie", "Narastająco"},
                          {{"Przejazdy", {"=Przejazdy", "=PrzejazdyN"}},
                           {"Rachunki", {"=Rachunki", "=RachunkiN"}},
                           {"&Koszty", {"Koszty", "=KosztyN"}}}));
}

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
        setControlReadOnly(*Fields().control("Nr Dowodu"), (*Table)["@IDowodu"].asInteger() > 0);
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
