// Internal invoices: the buyer of goods and services from abroad issues one to himself, numbered by a definition.

#include "core/fieldhelpers.h"
#include "core/messages.h"
#include "ledger/dtmksiega.h"
#include <QScopedValueRollback>

static const QStringList invoiceFields{"@NrFWew", "@UkladFWew", "@AutoUkladFWew", "@IFWew"};

void TdtmKsiega::bindInternalInvoices()
{
    tblFWewType.setFilterLayer("kind", "[Rodzaj]=5");
    tblKsiega["FWew"].onChange += [this](Field &) { internalInvoiceTyped(); };
}

static int invoiceType()
{
    return database().value(R"(SELECT min("@I") FROM firm."DOCTYPE" WHERE "Rodzaj"=5)").toInt();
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
        tblKsiega["FWew"] = false;
        throw Error("Nieokreślona definicja faktury wewnętrznej (menu Ustawienia - Definicje dokumentów).");
    }
    tblKsiega["@IFWew"] = type;
    numberInternalInvoice();
}

/// Shows the number; it is given for good in the transaction that stores the entry.
void TdtmKsiega::numberInternalInvoice()
{
    if (!tblKsiega["FWew"].asBoolean())
        return;
    tblFWewType.EnsureOpen();
    m_internalInvoices.NumberByDefinition(tblKsiega,
                                          {.date = "Data wpisu",
                                           .automatic = "@AutoUkladFWew",
                                           .pattern = "@UkladFWew",
                                           .number = "@NrFWew",
                                           .definition = "@IFWew"},
                                          &tblFWewType);
}

void TdtmKsiega::askForInternalInvoice()
{
    using enum EntryKind;
    const EntryKind kind = Kind();
    const bool due = kind == EuAcquisition || kind == ServiceImport || kind == BuyerIsTaxpayer
        || (kind == GoodsImport && tblKsiega["ImpTow"].asBoolean());
    if (!due || tblKsiega["FWew"].asBoolean())
        return;
    if (ImportMode ? ImportMarksInternalInvoices : confirmed("Wystawić fakturę wewnętrzną?")) {
        tblKsiega["FWew"] = true;
        ImportInternalInvoiceCount += ImportMode;
    }
}
