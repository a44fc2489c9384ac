// Internal invoices: the buyer of goods and services from abroad issues one to himself, numbered by a definition.

#include "core/fieldhelpers.h"
#include "core/messages.h"
#include "core/session.h"
#include "data/documentkinds.h"
#include "ledger/dtmksiega.h"
#include <QScopedValueRollback>

static constexpr int invoiceKind = 5; ///< of definitions
static const QStringList invoiceFields{"@NrFWew", "@UkladFWew", "@AutoUkladFWew", "@IFWew"};

void TdtmKsiega::bindInternalInvoices()
{
    bindDefinitions(tblFWewType, {invoiceKind, "Faktura wewnętrzna", {{"", "", "FW/#/RRRR", 261}}});
    tblKsiega["FWew"].onChange += [this](Field &) { internalInvoiceTyped(); };
}

static const char noDefinition[] =
    "Nieokreślona definicja faktury wewnętrznej (menu Ustawienia - Definicje dokumentów).";

static int invoiceType()
{
    return firstDefinition(invoiceKind);
}

void TdtmKsiega::internalInvoiceTyped()
{
    if (m_completing || tblKsiega.Silent())
        return;
    if (!tblKsiega["FWew"].asBoolean()) {
        ClearFields(tblKsiega, invoiceFields);
        return;
    }
    if (invoiceType() == 0)
        tblKsiega.NotifyWindow(LedgerMessage::NoInternalInvoiceType); // which may let the user define one
    const int type = invoiceType();
    if (type == 0) {
        if (tblKsiega.isEditing())
            tblKsiega["FWew"] = false;
        throw Error(noDefinition);
    }
    tblKsiega["@IFWew"] = type;
    numberInternalInvoice(tblKsiega);
}

void TdtmKsiega::IssueInternalInvoice()
{
    if (invoiceType() == 0)
        tblKsiega.NotifyWindow(LedgerMessage::NoInternalInvoiceType);
    IssueInternalInvoiceOf(tblKsiega["@I"].asInteger());
    m_internalInvoices.ShowWarning();
    tblKsiega.refresh();
}

void TdtmKsiega::IssueInternalInvoiceOf(int id)
{
    if (invoiceType() == 0)
        throw Error(noDefinition);
    QzTable entry("KSIEGA"); // the entry itself stays as it is: a closed period is no hindrance
    entry.setSqlLayer("entry", R"("@I"=?)", {id});
    entry.open();
    if (entry.isEmpty())
        throw Error("Nie odnaleziono wpisu, do którego ma być wystawiona faktura wewnętrzna.");
    EditWithRetry(entry);
    entry["FWew"] = true;
    entry["@IFWew"] = invoiceType();
    numberInternalInvoice(entry);
    PostWithFieldCheck(entry);
}

/// A number that was issued stays, also when one before it became free: it stands on paper.
bool TdtmKsiega::keepsInternalInvoice(bool sameMonth) const
{
    const auto isAsBefore = [this](const char *column) {
        const Field &field = tblKsiega[column];
        return field.value() == field.oldValue();
    };
    return sameMonth && tblKsiega.state() == DatasetState::Edit && tblKsiega["@NrFWew"].asInteger() != 0
        && isAsBefore("FWew") && isAsBefore("@IFWew") && isAsBefore("@NrFWew");
}

/// Shows the number; it is given for good in the transaction that stores the entry.
void TdtmKsiega::numberInternalInvoice(QzTable &entry)
{
    if (!entry["FWew"].asBoolean())
        return;
    tblFWewType.EnsureOpen();
    m_internalInvoices.NumberByDefinition(entry,
                                          {.date = "Data wpisu",
                                           .automatic = "@AutoUkladFWew",
                                           .pattern = "@UkladFWew",
                                           .number = "@NrFWew",
                                           .definition = "@IFWew"},
                                          &tblFWewType);
}

bool TdtmKsiega::MayHaveInternalInvoice() const
{
    using enum EntryKind;
    const EntryKind kind = Kind();
    return kind == EuAcquisition || kind == ServiceImport || kind == BuyerIsTaxpayer
        || (kind == GoodsImport && tblKsiega["ImpTow"].asBoolean());
}

void TdtmKsiega::askForInternalInvoice()
{
    if (!MayHaveInternalInvoice() || tblKsiega["FWew"].asBoolean())
        return;
    if (ImportMode ? ImportMarksInternalInvoices : confirmed("Wystawić fakturę wewnętrzną?")) {
        tblKsiega["FWew"] = true;
        ImportInternalInvoiceCount += ImportMode;
    }
}
