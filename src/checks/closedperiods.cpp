#include "checks/closedperiods.h"

#include "base/formats.h"
#include "checks/internaldocuments.h"
#include "core/closedperiod.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "data/vatmodes.h"

static void checkPaymentsOpen(QDate entered)
{
    refuseReader();
    if (const QDate closed = PaymentsCloseDate(); closed.isValid() && entered <= closed)
        throw Error("Nie możesz poprawić tej pozycji.\rPłatności do wpisów sporządzonych do daty " + formatDate(closed)
                    + " (włącznie) są zamknięte.");
}

/// What can still be typed into an invoice of a closed period.
static QString wayIntoClosed(const CurrentEntry &entry)
{
    const EntryKind kind = entry.kind();
    const QDate closed = PaymentsCloseDate();
    if (!(isSale(kind) || isPurchase(kind)) || (closed.isValid() && entry.tblKsiega["Data wpisu"].asDate() <= closed))
        return {};
    const bool relief =
        entry.modes.VatWindowActive.value_or(false) && (kind == EntryKind::Sale || kind == EntryKind::Purchase);
    return QString("\r\rNadal można wpisać do niej płatność (Enter, zakładka Płatności)")
        + (relief ? " i korektę VAT od złych długów (Enter, zakładka Rozliczenie VAT, Korekta VAT)." : ".");
}

void ClosedPeriods::checkEdit()
{
    const QDate date = tblKsiega["Data wpisu"].asDate();
    const bool ofPayments = m_entry.modes.PaymentsEditMode;
    if (ofPayments) {
        checkPaymentsOpen(date);
    } else {
        try {
            checkClosedRow(RowOperation::Edit, tblKsiega);
        } catch (const Error &refused) {
            throw Error(refused.kind, refused.message + wayIntoClosed(m_entry));
        }
    }
    m_agreed.clear();
    m_agreed.askAboutEntry(m_entry.id(), m_entry.kind(), date, ofPayments ? GeneralCloseDate() : QDate());
}

void ClosedPeriods::checkPost()
{
    const Field &date = tblKsiega["Data wpisu"];
    const bool ofPayments = m_entry.modes.PaymentsEditMode;
    if (!ofPayments || date.asDate() != date.oldValue().toDate()) // what it found there may stay
        checkClosedRow(RowOperation::Post, tblKsiega);
    m_agreed.askAgain();
    m_agreed.askAboutEntry(m_entry.id(), m_entry.kind(), date.asDate(), ofPayments ? GeneralCloseDate() : QDate());
}

void ClosedPeriods::refuseClosedMeanwhile() const
{
    if (tblKsiega.Silent())
        return;
    if (m_entry.modes.PaymentsEditMode)
        checkPaymentsOpen(tblKsiega["Data wpisu"].oldValue().toDate());
    m_agreed.refuseClosedMeanwhile();
}

void ClosedPeriods::checkPaymentsEdit(const QList<int> &entries)
{
    if (tblKsiega.isEditing())
        m_agreed.askAgain();
    else
        m_agreed.clear();
    for (const int entry : entries)
        if (const auto stored = rowOf<QDate, int, int>(
                R"(SELECT "Data wpisu","Sposob rozlicz. vat","@IDW_VatRR" FROM firm."KSIEGA" WHERE "@I"=?1)", {entry});
            stored && !m_entry.isTyped(entry)) {
            const auto &[entered, vatMode, farmersDocument] = *stored;
            checkPaymentsOpen(entered);
            askAboutFarmersVat(vatMode, farmersDocument);
        }
}
