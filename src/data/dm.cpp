/*
 * Sets up the tables that all firms share and answers other modules' questions about the current
 * firm. That firm is the one the session names, not the row that `FirmT` stands on, which windows
 * may move; locateCurrentFirm brings the two together again. The period of work is likewise the
 * session's, and CheckDateInPeriod moves it there.
 */
#include "data/dm.h"

#include "base/dates.h"
#include "core/messages.h"
#include "core/session.h"
#include "core/tablehelpers.h"

TDM::TDM() : DataModule("DM")
{
    UserT.BeforePostConfirmation = true;
    FirmT.BeforePostConfirmation = true;
    DefPodswT.BeforeDeleteConfirmation = false;
    for (QzTable *dictionary : {&tblMSC, &tblGMN, &tblPOW, &tblWOJ, &tblKraj})
        dictionary->setReadOnly(true);
    BankT.setIndexName("Nazwa banku"); // by name, also where they drop down
    tblMSC.setIndexName("Nazwa miejscowości");
    tblZusy.setIndexName("Nazwa oddziału");
    // Both follow the row of `FirmT`, so moving it changes which accounts and addresses they hold.
    BankAccT.setMaster(&FirmT, "@I", "@IFirma");
    tblADRMPD.setMaster(&FirmT, "@I", "@IFirma");
}

bool TDM::ForeignTradeOn() const
{
    return GetFirmBoolean("Transakcje zagraniczne");
}

bool TDM::ForeignAccountsOn() const
{
    return ForeignTradeOn();
}

// A firm with "Waluty" on but foreign trade off still gets false.
bool TDM::CurrenciesOn() const
{
    return ForeignTradeOn() && GetFirmBoolean("Waluty");
}

bool TDM::AdvancesOn() const
{
    return GetFirmBoolean("Zaliczki");
}

bool TDM::EInvoicesOn() const
{
    return GetFirmBoolean("eFaktury");
}

bool TDM::FarmInvoicesOn() const
{
    return GetFirmBoolean("FakturaRR");
}

// With no firm chosen the value is null, which toInt() makes 0, so the answer is false.
bool TDM::IsFullAccounting() const
{
    return CurrentFirmValue("Ksiegowosc").toInt() == 4;
}

bool TDM::SeparateDepreciationOn() const
{
    return GetFirmBoolean("OddzielnaAmortyzacja");
}

// Asks the database at each call. Without such a row min() is null and the result 0.
int TDM::zlotyId() const
{
    return database().value(R"(SELECT min("@I") FROM bin."WALUTY" WHERE "NAZWA_NUM"=0)").toInt();
}

QVariant TDM::CurrentFirmValue(const QString &column) const
{
    // A column's name can't be bound as a parameter and becomes part of the SQL text, so it is
    // first looked up in the table's definition and taken from there.
    const ColumnDef *definition = FirmT.definition()->column(column);
    if (!definition)
        throw Error("Nieznana kolumna firmy: " + column);
    return database().value(QString(R"(SELECT "%1" FROM bin."FIRM" WHERE "@I"=?1)").arg(definition->name),
                            {session().firm().number});
}

void TDM::locateCurrentFirm()
{
    FirmT.EnsureOpen();
    const int firm = session().firm().number;
    // The restriction to highlighted firms is lifted only when the firm can't be found under it.
    if (firm > 0 && FirmT["@I"].asInteger() != firm && !FirmT.Locate("@I", {firm})) {
        FirmT.SetHighlightedOnly(false);
        FirmT.Locate("@I", {firm});
    }
}

void TDM::SetQuantityFormat(Dataset &dataset, const QString &field) const
{
    // Two decimals give ",0.00;-,0.00" and none ",0;-,0". An empty setting counts as 0; a number
    // outside 0 to 4 leaves the field's format alone.
    if (const int decimals = CurrentFirmValue("PrecyzjaIle").toInt(); decimals >= 0 && decimals <= 4) {
        const QString number = decimals ? ",0." + QString(decimals, u'0') : QString(",0");
        dataset[field].displayFormat = number + ";-" + number;
    }
}

void CheckDateInPeriod(bool silent, QDate date)
{
    // All changes are made to this copy and handed over at once at the end, so a refusal leaves
    // the session's period as it was.
    WorkDates dates = session().dates();
    if (!dates.periodBegin.isValid() || !dates.periodEnd.isValid()
        || DateInRange(date, dates.periodBegin, dates.periodEnd))
        return;
    const QString question = QString("%1 (%2) nie należy do wybranego okresu (%3 - %4). Dostosować okres?")
                                 .arg(date == dates.date ? "Bieżąca data" : "Data", dateToDMY(date),
                                      dateToDMY(dates.periodBegin), dateToDMY(dates.periodEnd));
    if (!silent && !userAgrees(question))
        throw AbortError();
    const DatePeriod period = PeriodToDates(date.year(), date.month(), dates.periodBegin, dates.periodEnd, dates.date);
    // The kind of a one-month period is the month's number: 3 for March.
    dates.periodKind = date.month();
    dates.year = period.year;
    dates.periodBegin = period.from;
    dates.periodEnd = period.to;
    session().setDates(dates);
}
