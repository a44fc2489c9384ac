#include "checks/closedperiods.h"

#include "base/formats.h"
#include "base/row.h"
#include "checks/internaldocuments.h"
#include "checks/payments.h"
#include "checks/storedchecks.h"
#include "core/closedperiod.h"
#include "core/detailrows.h"
#include "core/messages.h"
#include "core/requiredvalues.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "data/vatmodes.h"
#include "entries/vatperiods.h"

static QVariant numberOfInternal(int document)
{
    return database().value(R"(SELECT "Nr dowodu" FROM firm."DOWWEW" WHERE "@I"=?1)", {document});
}

/// The summary of sales has booked its revenue, and doesn't follow it.
static void askAboutSalesSummary(int internalDocument)
{
    const QVariant number = internalDocument > 0 ? numberOfInternal(internalDocument) : QVariant();
    if (!number.isNull())
        GoOnOnlyIfConfirmed("Ta sprzedaż została już ujęta w zestawieniu sprzedaży, w dowodzie wewnętrznym nr "
                            + number.toString()
                            + ". \rModyfikacja może spowodować, że dowód wewnętrzny będzie zawierał nieprawidłowe "
                              "kwoty. \rCzy na pewno chcesz kontynuować?");
}

static void checkPaymentsOpen(QDate entered)
{
    if (const QDate closed = PaymentsCloseDate(); closed.isValid() && entered <= closed)
        throw Error("Nie możesz poprawić tej pozycji.\rPłatności do wpisów sporządzonych do daty " + formatDate(closed)
                    + " (włącznie) są zamknięte.");
}

void EditChecks::askAboutNewSummary() const
{
    if (!m_entry.isCorrected() || m_entry.modes.PaymentsEditMode)
        return;
    const int summary =
        database().value(R"(SELECT "@IDowod" FROM firm."KSIEGA" WHERE "@I"=?1)", {m_entry.id()}).toInt();
    if (summary != tblKsiega["@IDowod"].oldValue().toInt())
        askAboutSalesSummary(summary);
}

void EditChecks::refuseClosedMeanwhile() const
{
    if (tblKsiega.Silent())
        return;
    if (m_entry.modes.PaymentsEditMode)
        checkPaymentsOpen(tblKsiega["Data wpisu"].oldValue().toDate());
    m_agreed.refuseClosedMeanwhile();
}

void EditChecks::refuseUsedMeanwhile() const
{
    if (tblKsiega.Silent())
        return;
    CheckUnlinked(StoredRows("KSIEGA", R"("@I"=?1)", {m_entry.id()}).value(0));
    m_agreed.refuseClosedMeanwhile();
}

static void askAboutFarmersVat(int vatMode, int internalDocument)
{
    if (vatMode != farmerInvoiceMode)
        return;
    const QVariant number = numberOfInternal(internalDocument);
    if (!number.isNull())
        GoOnOnlyIfConfirmed(
            "Do tego dokumentu został już wystawiony dowód wewnętrzny nr " + number.toString()
            + " zawierający kwotę VAT (RR). \rModyfikacja może spowodować, że dowód wewnętrzny będzie zawierał "
              "nieprawidłowe kwoty. \rCzy na pewno chcesz kontynuować?");
}

/// What can still be typed into an invoice of a closed period.
static QString wayIntoClosed(const CurrentEntry &entry)
{
    const EntryKind kind = entry.Kind();
    const QDate closed = PaymentsCloseDate();
    if (!(isSale(kind) || isPurchase(kind)) || (closed.isValid() && entry.tblKsiega["Data wpisu"].asDate() <= closed))
        return {};
    const bool relief =
        entry.modes.VatWindowActive.value_or(false) && (kind == EntryKind::Sale || kind == EntryKind::Purchase);
    return QString("\r\rNadal można wpisać do niej płatność (Enter, zakładka Płatności)")
        + (relief ? " i korektę VAT od złych długów (Enter, zakładka Rozliczenie VAT, Korekta VAT)." : ".");
}

void EditChecks::checkEdit()
{
    const QDate date = tblKsiega["Data wpisu"].asDate();
    const bool ofPayments = m_entry.modes.PaymentsEditMode;
    if (ofPayments) {
        checkPaymentsOpen(date);
    } else {
        try {
            CheckClosedRow(RowOperation::Edit, tblKsiega);
        } catch (const Error &refused) {
            throw Error(refused.kind, refused.message + wayIntoClosed(m_entry));
        }
    }
    askAboutPitDebts(m_entry.id());
    CheckVatWindow(m_entry);
    m_agreed.clear();
    m_agreed.askAboutEntry(m_entry.id(), m_entry.Kind(), date, ofPayments ? GeneralCloseDate() : QDate());
    if (!ofPayments)
        askAboutSalesSummary(tblKsiega["@IDowod"].asInteger());
    askAboutFarmersVat(tblKsiega["Sposob rozlicz. vat"].asInteger(), tblKsiega["@IDW_VatRR"].asInteger());
}

void CheckVatWindow(const CurrentEntry &entry)
{
    const QzTable &tblKsiega = entry.tblKsiega;
    const QDate date = tblKsiega["Data wpisu"].asDate();
    const auto &window = entry.modes.VatWindowActive;
    const bool payer = VatStatusAt(date).vatPayer;
    if (!window || !tblKsiega.Window || payer == *window)
        return;
    const bool isMoved = entry.isCorrected() && date != tblKsiega["Data wpisu"].oldValue().toDate();
    throw Error("W dniu wpisu (" + formatDate(date) + ") firma " + (payer ? "JEST" : "NIE JEST")
                + " płatnikiem VAT, a okno " + tblKsiega.OutTableName() + ' '
                + (payer ? "nie zawiera informacji dotyczących VAT" : "zawiera informacje dotyczące VAT")
                + ". Zamknij okno, wybierz odpowiedni okres i otwórz je ponownie. O tym, jakie jest to okno, decyduje "
                  "data bieżąca (F12)."
                + (isMoved ? "\r\rDokumentu z innego okresu nie można przenieść na ten dzień: usuń go i wpisz "
                             "ponownie w tamtym oknie."
                           : ""));
}

void EditChecks::CheckPaymentsEdit(const QList<int> &entries)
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

void EditChecks::checkDelete()
{
    RefuseWhenBooked(
        m_entry.id(),
        "Nie można usunąć wpisu, który zawiera płatności zaksięgowane w raporcie kasowym lub bankowym albo "
        "skompensowane z płatnościami do innego dokumentu.");
    CheckClosedRow(RowOperation::Delete, tblKsiega);
    Row links;
    for (const char *column : {"@I", "Powiazanie_ST", "Powiazanie_WYP"})
        links.set(column, tblKsiega[column].value());
    CheckUnlinked(links);
    askAboutSalesSummary(tblKsiega["@IDowod"].asInteger());
    askAboutPitDebts(m_entry.id());
    if (!tblKsiega.DeletingHighlighted())
        m_agreed.clear();
    m_agreed.askAboutEntry(m_entry.id(), m_entry.Kind(), tblKsiega["Data wpisu"].asDate());
}
