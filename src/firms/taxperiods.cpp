// How an owner's income is taxed from when to when, which the owner's card edits as a part of the owner.

#include "base/dates.h"
#include "base/formats.h"
#include "core/fieldhelpers.h"
#include "core/requiredvalues.h"
#include "firms/dtmowners.h"
#include "firms/periods.h"

/// Behind the last one; where that one is open, with the year of work.
static QDate nextPeriodStart(const std::vector<DateSpan> &periods)
{
    return periods.empty() || periods.back().to.isNull() ? firstDayOfWorkYear() : periods.back().to.addDays(1);
}

QStringList lumpSumMethods(bool quarterly)
{
    return {quarterly ? "kwartalnie" : "miesięcznie", "narastająco"};
}

void TdtmOwners::bindTaxPeriods()
{
    tblPitType.setOutTableName("PARAMETRY PODATKU DOCHODOWEGO");
    bindTaxPeriods(tblPitType, {"Pit5L", "Pit5K"});
    showAsWords(tblPitType["Pit5L"], "liniowy", "wg skali");
    showAsWords(tblPitType["Pit5K"], "kwartalna", "miesięczna");
    tblPitType["KwotaUpr"].onValidate += [](Field &advance) {
        if (advance.asCurrency() < 0)
            throw Error(ErrorKind::InvalidValue, "Kwota zaliczki nie może być ujemna.");
    };
    tblPitType.on.afterPost += tblPitType.on.afterDelete += [this] { m_pitTypeChanged = true; };

    tblPit28Type.setOutTableName("PARAMETRY PIT-28");
    bindTaxPeriods(tblPit28Type, {"Pit28K"});
    showAsWords(tblPit28Type["Pit28K"], "kwartalna", "miesięczna");
    tblPit28Type.on.newRecord += [this] { tblPit28Type["Ryczalt"] = tblPit28Type["Udzial"] = 0; };
    const auto methods = [this] { return lumpSumMethods(tblPit28Type["Pit28K"].asBoolean()); };
    for (const char *method : {"Ryczalt", "Udzial"}) {
        Field &field = tblPit28Type[method];
        field.alignment = Qt::AlignLeft | Qt::AlignVCenter;
        field.onGetText = [methods](const Field &value, bool) { return methods().value(value.asInteger()); };
        field.onSetText = [methods](Field &value, const QString &text) { TextToIndexField(value, text, methods()); };
    }

    QzTable &owner = DM().OwnerT;
    owner.giveBackDetails({"PIT5L", "PIT5K", "PIT28K"});
    owner.on.afterEdit += [this] { m_pitTypeChanged = false; };
    owner.KeptDetails = [this] {
        return QString("parametry na zakładce \"%1\"").arg(m_pitTypeChanged ? "Podatek dochodowy" : "PIT-28");
    };
    owner.on.beforeCancel += [this] {
        tblPitType.cancel();
        tblPit28Type.cancel();
    };
}

/// The owner's row repeats the switches of his last period, for all who ask how he is taxed now.
void TdtmOwners::bindTaxPeriods(QzTable &periods, const QStringList &switches)
{
    DM().OwnerT.ownDetails(periods, "@IOwner");
    periods.setIndexName("Od daty");
    periods.on.beforeDelete += [&periods] { // afterwards the owner's change can't be given up
        if (periods.BeforeDeleteConfirmation)
            goOnOnlyIfConfirmed("Na pewno usunąć parametry od " + formatDate(periods["Od"].asDate()) + '?');
    };
    periods.on.beforeInsert += periods.on.beforeEdit += periods.on.beforeDelete += [] { EditWithRetry(DM().OwnerT); };
    periods.on.afterInsert += [&periods, switches] { // counts as typed: a period needs no more to be stored
        periods["Od"] = nextPeriodStart(otherPeriods(periods, "@IOwner"));
        for (const QString &name : switches)
            periods[name] = DM().OwnerT[name].asBoolean(); // as before, until the user says otherwise
    };
    periods.on.beforePost += [&periods] {
        checkPeriod({periods["Od"].asDate(), periods["Do"].asDate()}, otherPeriods(periods, "@IOwner"),
                    "obowiązywania parametrów");
    };
    periods.inside.changed += [&periods, switches] {
        for (const QString &name : switches) {
            const QString last = R"(SELECT "%1" FROM %2 WHERE "@IOwner"=?1 ORDER BY "Od" DESC)";
            periods.setInOwner(name, database().value(last.arg(name, periods.sqlName()), {periods.ownerId()}).toBool());
        }
    };
}
