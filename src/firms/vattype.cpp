// The periods of a firm's VAT status, which the firm card edits as a part of the firm.

#include "core/fieldhelpers.h"
#include "core/messages.h"
#include "core/repair.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "entries/taxedshare.h"
#include "entries/vatperiods.h"
#include "firms/dtmfirms.h"
#include "firms/periods.h"
#include "firms/vatofdocuments.h"

namespace {

/// The row as a period.
VatPeriod periodOf(const QzTable &row)
{
    VatPeriod period{row["Od"].asDate(), row["Do"].asDate(), row["EnableVat"].asBoolean()};
    period.declaration = row["Vat7K"].asBoolean() ? VatDeclaration::Quarterly
        : row["Vat7D"].asBoolean()                ? VatDeclaration::WithAdvances
                                                  : VatDeclaration::Monthly;
    if (!row["ProcSO"].isNull())
        period.taxedShare = row["ProcSO"].asCurrency();
    return period;
}

/// The firm's other periods: the stored ones without that of the row being edited.
std::vector<VatPeriod> othersThan(const QzTable &row)
{
    std::vector<VatPeriod> others = vatPeriodsOf(row["@IFirma"].asInteger());
    if (row.state() == DatasetState::Edit)
        std::erase_if(others, [&](const VatPeriod &one) { return one.from == row["Od"].oldValue().toDate(); });
    return others;
}

/// Since 1 January of the year in which the firm's books begin.
QDate startOfBooks(int firm)
{
    const QString folder = database().root() + "/DANE." + QString::number(firm);
    const QDate first = database().tableExists(folder, "KSIEGA")
        ? database()
              .value(QString(R"(SELECT min("Data wystawienia") FROM %1."KSIEGA")").arg(database().schema(folder)))
              .toDate()
        : QDate();
    return QDate(first.isValid() ? first.year() : 2000, 1, 1);
}

/// A database of a time before there were periods gets one for each firm, with the firm's present status.
void fillFromFirms()
{
    const auto isFilled = [] { return hasRows(R"(bin."VATTYPE")"); };
    if (isFilled())
        return;
    QList<QVariantList> periods;
    for (const auto &[firm, vatPayer, quarterly, withAdvances] :
         rowsOf<int, bool, bool, bool>(R"(SELECT "@I",coalesce("EnableVat",1),"VAT7K","Vat7D" FROM bin."FIRM")"))
        periods.append({firm, startOfBooks(firm), vatPayer, quarterly, withAdvances,
                        quarterly          ? 1
                            : withAdvances ? 2
                                           : 0});
    Transaction together(database(), database().installationFolder());
    if (isFilled()) // by a colleague who came at the same moment
        return;
    for (const QVariantList &period : std::as_const(periods))
        database().exec(R"(INSERT INTO bin."VATTYPE"("@I","@IFirma","Od","EnableVat","Vat7K","Vat7D","Vat7Typ")
                           VALUES(next_key('bin','VATTYPE'),?1,?2,?3,?4,?5,?6))",
                        period);
    together.commit();
}

/// The status that a firm has from now on; without periods it is a VAT payer that declares monthly.
VatPeriod lastPeriod(int firm)
{
    const std::vector<VatPeriod> periods = vatPeriodsOf(firm);
    return periods.empty() ? VatPeriod() : periods.back();
}

bool declares(const VatPeriod &period, VatDeclaration declaration)
{
    return period.vatPayer && period.declaration == declaration;
}

/// The firm's row shows it, for all who ask for the present status. Written with the period: the firm's own edit may
/// end much later, or never.
void storeStatus(int firm)
{
    const VatPeriod last = lastPeriod(firm);
    database().exec(
        R"(UPDATE bin."FIRM" SET "EnableVat"=?2,"VAT7K"=?3,"Vat7D"=?4 WHERE "@I"=?1)",
        {firm, last.vatPayer, declares(last, VatDeclaration::Quarterly), declares(last, VatDeclaration::WithAdvances)});
}

} // namespace

void TdtmFirms::bindVatPeriods()
{
    tblVatType.setOutTableName("PARAMETRY VAT");
    tblVatType.BeforeDeleteConfirmation = false;
    DM().FirmT.ownDetails(tblVatType, "@IFirma");
    DM().FirmT.giveBackDetails({"EnableVat", "VAT7K", "Vat7D"});
    tblVatType.setIndexName("Od daty");
    tblVatType.on.beforeOpen += repair(tblVatType, fillFromFirms);
    tblVatType.on.afterOpen += [this] { bindVatFields(); };
    const auto editFirm = [] {
        if (DM().FirmT.state() == DatasetState::Insert)
            throw Error("Parametry podatku VAT można określić dopiero po zatwierdzeniu firmy.");
        EditWithRetry(DM().FirmT);
    };
    tblVatType.on.beforeInsert += tblVatType.on.beforeEdit += tblVatType.on.beforeDelete += editFirm;
    tblVatType.on.newRecord += [this] { newVatPeriod(); };
    tblVatType.on.afterInsert += [this] {
        // Who asks for a period (Ins) may confirm it as it is proposed. Behind the last one Enter puts a row by itself,
        // which stays only when something is typed into it.
        if (tblVatType.recNo() <= tblVatType.recordCount() || tblVatType.recordCount() == 0)
            tblVatType["EnableVat"] = true;
    };
    tblVatType.on.afterEdit += [this] { m_proposedShare = taxedShareOfYear(); };
    tblVatType.on.beforePost += [this] { checkVatPeriod(periodOf(tblVatType), othersThan(tblVatType)); };
    tblVatType.on.beforePost += tblVatType.on.beforeDelete += [this] {
        if (!m_periodsBefore)
            m_periodsBefore = vatPeriodsOf(DM().FirmT["@I"].asInteger());
    };
    DM().FirmT.on.afterEdit += [this] { m_periodsBefore.reset(); };
    DM().FirmT.on.afterPost += [this] { // a day is often moved in two steps, from one period to the other
        if (const auto before = std::exchange(m_periodsBefore, {}))
            warnOfDocumentsWithOtherVat(DM().FirmT.lastPosted(), *before,
                                        "Ta zmiana dotyczy też dni, z których firma ma już dokumenty");
    };
    tblVatType.inside.afterWrite += [this] { storeStatus(tblVatType["@IFirma"].asInteger()); };
    tblVatType.on.afterPost += [this] {
        vatPeriodsChanged();
        for (const QString &warning : lateDeclarationChanges(vatPeriodsOf(DM().FirmT["@I"].asInteger())))
            WarningMsg(warning);
    };
    tblVatType.on.afterDelete += [this] {
        storeStatus(DM().FirmT["@I"].asInteger());
        vatPeriodsChanged();
    };
}

void TdtmFirms::bindVatFields()
{
    showAsWords(tblVatType["EnableVat"], "tak", "nie");
    showAsWords(tblVatType["Vat7K"], "kwartalna", "miesięczna");
    tblVatType["EnableVat"].onChange += [this](Field &payer) {
        if (payer.asBoolean())
            tblVatType["Vat7Typ"] = int(VatDeclaration::Monthly);
        else
            tblVatType["Vat7Typ"].clear();
    };
    tblVatType["Vat7Typ"].onChange += [this](Field &kind) {
        tblVatType["Vat7K"] = kind.asInteger() == int(VatDeclaration::Quarterly);
        tblVatType["Vat7D"] = kind.asInteger() == int(VatDeclaration::WithAdvances);
    };
    tblVatType["Od"].onChange += [this](Field &) { proposeTaxedShare(); };
}

/// One that was typed stays, whatever day the period begins.
void TdtmFirms::proposeTaxedShare()
{
    Field &share = tblVatType["ProcSO"];
    if (!share.isNull() && share.asCurrency() != m_proposedShare)
        return;
    m_proposedShare = taxedShareOfYear();
    setFieldOrNull(share, m_proposedShare);
}

Currency TdtmFirms::taxedShareOfYear() const
{
    return taxedShareOf(DM().FirmT["@I"].asInteger(), tblVatType["Od"].asDate().year()).value_or(0);
}

void TdtmFirms::newVatPeriod()
{
    const QDate work = firstWorkingDay();
    tblVatType["Od"] = nextVatPeriodStart(vatPeriodsOf(DM().FirmT["@I"].asInteger()), work.year());
    tblVatType["EnableVat"] = true;
}

/// The card shows the status, and can only be confirmed from now on.
void TdtmFirms::vatPeriodsChanged()
{
    QzTable &firm = DM().FirmT;
    const VatPeriod last = lastPeriod(firm["@I"].asInteger());
    EditWithRetry(firm);
    firm.noteDetailsChanged();
    firm["Vat7K"] = declares(last, VatDeclaration::Quarterly);
    firm["Vat7D"] = declares(last, VatDeclaration::WithAdvances);
    firm["EnableVat"] = last.vatPayer;
}
