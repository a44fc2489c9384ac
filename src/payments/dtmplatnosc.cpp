#include "payments/dtmplatnosc.h"

#include "base/polish.h"
#include "core/knownrows.h"
#include "core/repair.h"
#include "core/settings.h"
#include "core/typedrows.h"
#include "engine/condition.h"

TdtmPlatnosc::TdtmPlatnosc() : DataModule("dtmPlatnosc")
{
    tblForma.on.beforeOpen += repair(tblForma, [this] { addMissingForms(); });
    protectForms();
    tblOdsetki.on.newRecord += [this] {
        if (!tblOdsetki.FillFromBuffer)
            tblOdsetki["@Rodzaj"] = int(InterestKind::Statutory);
    };
    bindTypedPayments();
}

// --- Forms and terms

void TdtmPlatnosc::addMissingForms() const
{
    const auto add = [](const QString &name, const QString &paid) {
        database().exec(R"(INSERT INTO bin."FORMA" ("@I","Forma","FormaZaplacono") VALUES (?1,?2,?3))",
                        {database().nextKey(database().installationFolder(), "FORMA"), name, paid});
    };
    if (CashFormId() == 0)
        add("Gotówka", "Zapłacono gotówką");
    if (TransferFormId() == 0)
        add("Przelew", "Zapłacono przelewem");
    if (CompensationFormId() == 0)
        add("Kompensata", "Skompensowano");
}

/// Payments know their form by its key, and the program knows three of them by their names: under another name or key,
/// cash payments would no longer count as such.
void TdtmPlatnosc::protectForms()
{
    const auto check = [this](const QString &name) {
        const int form = tblForma["@I"].asInteger();
        if (form == CashFormId() || form == TransferFormId() || form == CompensationFormId())
            throw Error("Z formy płatności " + name + " korzysta program. Nie można jej usunąć ani zmienić jej nazwy.");
    };
    tblForma.on.beforeDelete += [=, this] { check(tblForma["Forma"].asString()); };
    tblForma["Forma"].onValidate += [=](const Field &name) {
        if (const QString before = name.oldValue().toString(); !samePolishText(before, name.asString()))
            check(before);
    };
}

int TdtmPlatnosc::formId(const QString &name) const
{
    return database().value(R"(SELECT min("@I") FROM bin."FORMA" WHERE upper("Forma")=upper(?1))", {name}).toInt();
}

int TdtmPlatnosc::CashFormId() const
{
    const int form = formId("Gotówka");
    return form != 0 ? form : formId("Gotowka");
}

QHash<int, PaymentTerms> TdtmPlatnosc::paymentTermsOf(const QList<int> &contractors) const
{
    const bool byTransfer = ReadSettingBool(u"Ksiega", u"Przelew", true);
    const int form = byTransfer ? TransferFormId() : CashFormId();
    const PaymentTerms usual{byTransfer ? ReadSettingInteger(u"Ksiega", u"PrzelewDni", 14) : 0, form};
    QHash<int, PaymentTerms> terms;
    for (const int contractor : contractors)
        terms.insert(contractor, usual);
    const auto [condition, values] = keyCondition(quotedName("@I"), contractors);
    for (const auto &[contractor, days, own] : knownRowsOf<int, std::optional<int>, int>(
             R"(SELECT "@I","Termin","@IForma" FROM )" + sqlNameOf("KONTRAH") + " WHERE " + condition, values))
        if (days)
            terms[contractor] = {*days, own > 0 ? own : form};
    return terms;
}

// --- Interest

InterestRules TdtmPlatnosc::interestRulesOf(InterestKind kind)
{
    const qint64 version = database().changeOf(database().installationFolder(), "ODSETKI");
    if (version != m_ratesVersion) {
        for (auto &rates : m_rates)
            rates.clear();
        for (const auto &[from, to, percent, rodzaj] : rowsOf<QDate, QDate, Currency, int>(
                 R"(SELECT "Od","Do","Wartość %","@Rodzaj" FROM bin."ODSETKI" ORDER BY "@I")"))
            if (rodzaj == 0 || rodzaj == 1)
                m_rates[rodzaj].push_back({from, to, percent});
        m_ratesVersion = version;
    }
    const int freeDays = ProgIniReadInteger(u"OgólneCfg", u"DniWolneOdsetki");
    return {m_rates[int(kind)], FreeDays(std::clamp(freeDays, 0, 2))};
}
