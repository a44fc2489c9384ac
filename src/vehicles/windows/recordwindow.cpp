#include "vehicles/windows/recordwindow.h"

#include "core/session.h"
#include "core/workdates.h"

VehicleRecordWindow::VehicleRecordWindow(QzTable &table, const QString &title, QWidget *parent)
    : RecordForm(table, dataModule<VehicleRecords>().tblSam, "Skrot nazwy", title, parent),
      m_records(dataModule<VehicleRecords>())
{
    PeriodMode = Period::Working;
}

// --- Dates of new rows

void TfrmPF::FormShow()
{
    proposeWorkingDate();
    VehicleRecordWindow::FormShow();
}

void TfrmPF::SetDate()
{
    proposeWorkingDate();
    VehicleRecordWindow::SetDate();
}

void TfrmPF::proposeWorkingDate()
{
    m_next = nearestOpenDay(WorkingDate());
    m_fromStored = false;
}

void TfrmPF::tableMessage(QzTable &table, TableMessage message)
{
    VehicleRecordWindow::tableMessage(table, message);
    if (&table != Table || !isVisible())
        return;
    if (message == TableMessage::NewRecord)
        table["Data"] = m_next;
    else if (message == TableMessage::AfterInsert)
        noteDayOutsidePeriod(table["Data"]);
    else if (message == VehicleMessage::DateTyped)
        correctDate();
    else if (message == TableMessage::BeforePost) {
        m_next = table["Data"].asDate();
        m_fromStored = true;
    } else if (message == TableMessage::BeforeCancel && !m_fromStored)
        m_next = nearestOpenDay(WorkingDate());
}

/// A row outside the period would vanish from the list.
void TfrmPF::correctDate()
{
    const QDate typed = (*Table)["Data"].asDate();
    if (const QDate inside = keepInPeriod(typed, "Bieżąca data"); inside != typed)
        (*Table)["Data"] = inside;
}
