#include "vehicles/windows/recordwindow.h"

#include "base/formats.h"
#include "core/messages.h"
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
    m_next = DateInWorkingPeriod();
    m_fromStored = false;
}

/// The date itself, or the nearest one in the period of work, which the user is told.
static QDate dateInPeriod(QDate date)
{
    const QDate begin = WorkingPeriodBegin(), end = WorkingPeriodEnd();
    if (WorkingPeriodKind() == Everything || date.isNull() || DateInPeriod(date, begin, end))
        return date;
    const QDate inside = date < begin ? begin : end;
    WarningMsg("Bieżąca data (" + formatDate(date) + ") nie mieści się w okresie przeglądania (" + formatDate(begin)
               + " - " + formatDate(end) + "). Zostanie użyta data " + formatDate(inside) + ".");
    return inside;
}

void TfrmPF::tableMessage(QzTable &table, TableMessage message)
{
    VehicleRecordWindow::tableMessage(table, message);
    if (&table != Table || !isVisible())
        return;
    if (message == TableMessage::NewRecord)
        table["Data"] = m_next;
    else if (message == TableMessage::AfterInsert)
        NoteDayOutsidePeriod(table["Data"]);
    else if (message == VehicleMessage::DateTyped)
        correctDate();
    else if (message == TableMessage::BeforePost) {
        m_next = table["Data"].asDate();
        m_fromStored = true;
    } else if (message == TableMessage::BeforeCancel && !m_fromStored)
        m_next = DateInWorkingPeriod();
}

/// A row outside the period would vanish from the list.
void TfrmPF::correctDate()
{
    const QDate typed = (*Table)["Data"].asDate();
    if (const QDate inside = dateInPeriod(typed); inside != typed)
        (*Table)["Data"] = inside;
}
