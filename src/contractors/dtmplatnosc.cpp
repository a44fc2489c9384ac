#include "contractors/dtmplatnosc.h"

#include "core/settings.h"

TdtmPlatnosc::TdtmPlatnosc() : DataModule("dtmPlatnosc")
{
    tblForma.on.beforeOpen = [this] { addMissingForms(); };
    tblOdsetki.on.afterPost = tblOdsetki.on.afterDelete = [this] { m_ratesVersion = -1; };
}

void TdtmPlatnosc::addMissingForms() const
{
    for (const auto &[name, paid] :
         {std::pair{"Gotówka", "Zapłacono gotówką"}, std::pair{"Przelew", "Zapłacono przelewem"}})
        if (formId(name) == 0)
            database().exec(
                R"(INSERT INTO bin."FORMA" ("@I","Forma","FormaZaplacono") VALUES (?1,?2,?3))",
                {database().nextKey(database().installationFolder(), "FORMA"), QString(name), QString(paid)});
}

int TdtmPlatnosc::formId(const QString &name) const
{
    return database().value(R"(SELECT min("@I") FROM bin."FORMA" WHERE upper("Forma")=upper(?1))", {name}).toInt();
}

InterestRules TdtmPlatnosc::InterestRulesOf(InterestKind kind)
{
    // Counts what other computers write; what this one writes is told by the table.
    const qint64 version = database().value("PRAGMA bin.data_version").toLongLong();
    if (version != m_ratesVersion) {
        for (auto &rates : m_rates)
            rates.clear();
        for (const QVariantList &row :
             database().select(R"(SELECT "Od","Do","Wartość %",ifnull("@Rodzaj",0) FROM bin."ODSETKI" ORDER BY "@I")"))
            if (const int rodzaj = row[3].toInt(); rodzaj == 0 || rodzaj == 1)
                m_rates[rodzaj].push_back({QDate::fromString(row[0].toString(), Qt::ISODate),
                                           QDate::fromString(row[1].toString(), Qt::ISODate),
                                           Currency::fromDouble(row[2].toDouble())});
        m_ratesVersion = version;
    }
    const int freeDays = ProgIniReadInteger(u"OgólneCfg", u"DniWolneOdsetki");
    return {m_rates[int(kind)], FreeDays(std::clamp(freeDays, 0, 2))};
}
