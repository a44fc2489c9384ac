#include "vehicles/windows/recordwindow.h"

#include "base/formats.h"
#include "core/messages.h"
#include "core/session.h"
#include "ui/controls/guarded.h"
#include "ui/controls/icons.h"
#include <QKeyEvent>

VehicleRecordWindow::VehicleRecordWindow(QzTable &table, const QString &title, QWidget *parent)
    : TLPRForm(parent), m_records(dataModule<VehicleRecords>()), m_title(title)
{
    setWindowTitle(title);
    Table = &table;
    PeriodMode = Period::Working;
    StatementsOffered = true;
}

void VehicleRecordWindow::FormShow()
{
    m_records.tblSam.EnsureOpen();
    nameVehicle();
    TLPRForm::FormShow();
}

void VehicleRecordWindow::FormClose()
{
    TLPRForm::FormClose();
    if (onClosed)
        onClosed();
}

void VehicleRecordWindow::FormDeactivate()
{
    TLPRForm::FormDeactivate();
    if (onLeft)
        onLeft();
}

void VehicleRecordWindow::FollowRow()
{
    TLPRForm::FollowRow();
    nameVehicle();
}

void VehicleRecordWindow::nameVehicle()
{
    const QzTable &vehicles = m_records.tblSam;
    if (!vehicles.active())
        return;
    const QString caption = m_title + " - " + vehicles["Skrot nazwy"].asString();
    if (caption == BaseCaption)
        return;
    BaseCaption = caption;
    setWindowTitle(caption);
}

bool VehicleRecordWindow::FormKeyDown(QKeyEvent &key)
{
    return (vehicleKeys && vehicleKeys(key)) || TLPRForm::FormKeyDown(key);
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
    m_next = WorkingDate();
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
    if (message == TableMessage::BeforeInsert && !m_fromStored)
        m_next = dateInPeriod(m_next);
    else if (message == TableMessage::NewRecord)
        table["Data"] = m_next;
    else if (message == VehicleMessage::DateTyped)
        correctDate();
    else if (message == TableMessage::BeforePost) {
        m_next = table["Data"].asDate();
        m_fromStored = true;
    } else if (message == TableMessage::BeforeCancel && !m_fromStored)
        m_next = WorkingDate();
}

/// A row outside the period would vanish from the list.
void TfrmPF::correctDate()
{
    const QDate typed = (*Table)["Data"].asDate();
    if (const QDate inside = dateInPeriod(typed); inside != typed)
        (*Table)["Data"] = inside;
}
