// Who has which part of a firm from when to when.

#include "base/dates.h"
#include "base/formats.h"
#include "base/plurals.h"
#include "base/polish.h"
#include "core/messages.h"
#include "core/typedrows.h"
#include "engine/othercomputers.h"
#include "firms/dtmowners.h"
#include "firms/periods.h"

namespace {

void refuseIfTaxed(int shareholder)
{
    int uses = 0;
    for (const auto &[items, rows, series] : {std::tuple{"POZPIT5", "PIT5", R"(,"@PIT5L")"}, {"POZPIT28", "PIT28", ""}})
        uses += database()
                    .value(QString(R"(SELECT count(*) FROM bin."%1" a JOIN bin."%2" b
                                      USING ("@IOwner","Rok","Miesiac"%3) WHERE a."@IPrzychod"=?1 AND b."Closed"<>0)")
                               .arg(items, rows, series),
                           {shareholder})
                    .toInt();
    if (uses > 0)
        throw Error("Nie można usunąć powiązania z tym udziałowcem gdyż jest ono wykorzystane " + QString::number(uses)
                    + ' ' + PluralRaz(uses) + " w obliczaniu dochodów dla tego udziałowca.");
}

std::vector<Share> sharesIn(int firm)
{
    std::vector<Share> shares;
    for (const auto &[from, to, share] :
         rowsOf<QDate, QDate, double>(R"(SELECT u."Od",u."Do",u."Udzial" FROM bin."UDZIAL" u
                                         JOIN bin."PRZYCH" p ON p."@I"=u."@IPrzych" WHERE p."@IFirma"=?1)",
                                      {firm}))
        shares.push_back({{from, to}, share});
    return shares;
}

/// Only a warning: while partners come and go one by one, the sum is wrong until the last of them is entered.
void warnOfExcess(int firm)
{
    if (const auto excess = firstExcess(sharesIn(firm)))
        WarningMsg("Udziały w firmie wynoszą w dniu " + formatDate(excess->first) + " łącznie "
                   + formatAmount(Currency::fromDouble(excess->second))
                   + "%. Popraw je tak, aby ich suma nie przekraczała 100%.");
}

} // namespace

QList<int> shareholdersOf(int firm)
{
    return listOf<int>(R"(SELECT "@IOwner" FROM bin."PRZYCH" WHERE "@IFirma"=?1)", {firm});
}

void checkMayHaveShareholders()
{
    const Field &taxpayer = DM().FirmT["RodzajPodatnika"];
    if (taxpayer.asInteger() >= 2) // a legal person or a budget unit
        throw Error("W firmach typu " + PolishUpperCase(taxpayer.displayText()) + " nie można określać udziałowców.");
}

void TdtmOwners::bindShareholders()
{
    QzTable &holder = tblUdzialowcy;
    holder.setOutTableName("UDZIAŁOWCY");
    holder.BeforePostConfirmation = true;
    holder.setMaster(&DM().FirmT, "@I", "@IFirma");
    holder["Nazwisko Imię"].lookupDataset = &tblOwner;
    holder["Nazwisko Imię"].displayLabel = "Nazwisko i imię";

    holder.on.beforeOpen += [this] {
        tblOwner.EnsureOpen();
        tblUdzialy.EnsureOpen();
    };
    holder.on.beforeInsert += [] {
        if (DM().FirmT.state() == DatasetState::Insert)
            throw Error("Udziałowców można określić dopiero po zatwierdzeniu firmy.");
        checkMayHaveShareholders();
    };
    holder.on.newRecord += [this] {
        tblUdzialy.append();
        tblUdzialy.post();
    };
    holder.on.beforePost += [this] { checkShareholder(); };
    holder.on.afterPost += [&holder] { warnOfExcess(holder["@IFirma"].asInteger()); };
    holder.on.beforeDelete += [&holder] { refuseIfTaxed(holder["@I"].asInteger()); };
}

void TdtmOwners::checkShareholder()
{
    const QzTable &holder = tblUdzialowcy;
    const Field &owner = holder["@IOwner"];
    if (database().value(R"(SELECT 1 FROM bin."OWNERS" WHERE "@I"=?1)", {owner.value()}).isNull())
        throw Error("Wybierz udziałowca z listy właścicieli. Nową osobę wpisz najpierw w oknie WŁAŚCICIELE.");
    if (owner.value() != owner.oldValue() && shareholdersOf(holder["@IFirma"].asInteger()).contains(owner.asInteger()))
        throw Error(holder["Nazwisko Imię"].asString()
                    + " jest już udziałowcem tej firmy. Zmianę udziału wpisz jako jego nowy okres.");
}

void TdtmOwners::bindShares()
{
    QzTable &share = tblUdzialy;
    tblUdzialowcy.ownDetails(share, "@IPrzych");
    tblUdzialowcy.giveBackDetails({});
    share.setIndexFieldNames("@IPrzych;Od");
    share.BeforeDeleteConfirmation = false;
    share.on.beforeInsert += share.on.beforeEdit += share.on.beforeDelete += [this] {
        const bool isFirst = tblUdzialowcy.isEmpty();
        EditWithRetry(tblUdzialowcy);
        if (isFirst) // a new shareholder comes with his share
            throw AbortError();
    };
    share.on.afterInsert += [&share] { // counts as typed: a share needs no more to be stored
        share["Od"] = firstDayOfWorkYear();
        share["Udzial"] = 100.0;
    };
    share.on.beforePost += [&share] {
        const Field &percent = share["Udzial"];
        if (percent.isNull() || !(percent.asFloat() >= 0 && percent.asFloat() <= 100))
            throw Error(ErrorKind::InvalidValue,
                        "Wartość wpisana w polu \"Udział%\" musi mieścić się w zakresie od 0 do 100.");
        checkPeriod({share["Od"].asDate(), share["Do"].asDate()}, otherPeriods(share, "@IPrzych"), "udziału");
    };
}
