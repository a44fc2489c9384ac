#include "assets/equipment.h"

#include "core/closedperiod.h"
#include "core/fieldhelpers.h"
#include "core/opendatabase.h"
#include "core/requiredvalues.h"
#include "core/session.h"
#include "core/tablehelpers.h"

void EquipmentRegister::bind()
{
    tblWYP.setIndexName("Data przyjęcia");
    tblWYP.on.newRecord += [this] {
        tblWYP["Data przyjecia"] = WorkingDate();
        tblWYP["Status"] = 0;
        number();
    };
    for (const auto &[step, soft, action] : {std::tuple{&tblWYP.on.beforeEdit, true, RowOperation::Edit},
                                             std::tuple{&tblWYP.on.beforeDelete, false, RowOperation::Delete}})
        *step += [this, soft = soft, action = action] { checkClosedRow(action, tblWYP, soft); };
    tblWYP.on.beforePost += [this] { check(); };
    tblWYP.on.afterPost += [this] { m_numbers.ShowWarning(); };

    tblWYP["Nazwa"].onChange += [this](const Field &name) {
        if (tblWYP["Skrot"].isNull())
            tblWYP["Skrot"] = MemoFieldLine(name, 1);
    };
    const auto refuseUnless = [this](const char *text, const char *other) {
        const QDate accepted = tblWYP["Data przyjecia"].asDate(), liquidated = tblWYP["Data likwidacji"].asDate();
        if (accepted.isValid() && liquidated.isValid() && liquidated < accepted)
            throw Error(text + tblWYP[other].asString() + ").");
    };
    tblWYP["Data likwidacji"].onValidate += [=](const Field &) {
        refuseUnless("Data likwidacji musi być późniejsza od daty przyjęcia (", "Data przyjecia");
    };
    tblWYP["Data przyjecia"].onValidate += [=](const Field &) {
        refuseUnless("Data przyjęcia musi być wcześniejsza od daty likwidacji (", "Data likwidacji");
    };
    const auto followStatus = [this](const Field &) { tblWYP["Status"] = tblWYP["Data likwidacji"].isNull() ? 0 : 1; };
    tblWYP["Data likwidacji"].onChange += tblWYP["Data przyjecia"].onChange += followStatus;
    for (const char *column : {"@IGrupa", "Nr"})
        tblWYP[column].onChange += [this](const Field &) { nameInventoryNumber(); };
    tblWYP["Wartosc przyjecia"].onChange += [this](const Field &value) { tblWYP["Kwota zakupu"] = value; };
    tblWYP["Data zakupu"].onChange += [this](const Field &date) {
        if (!date.isNull()) // an item without a purchase is still in use
            tblWYP["Data przyjecia"] = date;
    };
    tblWYP["Data sprzedazy"].onChange += [this](const Field &date) { tblWYP["Data likwidacji"] = date; };
}

void EquipmentRegister::nameInventoryNumber()
{
    if (!GetFirmBoolean("@WYPAutoNrEwid"))
        return;
    const QString group =
        database()
            .value(R"(SELECT "Symbol" FROM firm."GRUPY" WHERE "@I"=?1)", {tblWYP["@IGrupa"].asInteger()})
            .toString();
    setFieldIfChanged(tblWYP["Nr ewidencyjny"], BuildInventoryNumber({}, group, tblWYP["Nr"].asInteger()));
}

void EquipmentRegister::number()
{
    m_numbers.NumberSimple(tblWYP, "Nr", GetFirmBoolean("@WYPNrInGrupa") ? "@IGrupa" : "", {},
                           !GetFirmBoolean("@STWYPSkipGaps"));
}

void EquipmentRegister::check()
{
    const auto has = [this](const char *column) { return !tblWYP[column].isNull(); };
    refuseWithout(tblWYP, {{"Nazwa", has("Nazwa")}, {"Skrót", has("Skrot")}});
    number();
    if (!m_modes.ImportMode)
        askWithout(tblWYP,
                   {{"Nr ewidencyjny", has("Nr ewidencyjny")},
                    {"Data przyjęcia", has("Data przyjecia")},
                    {"Wartość przyjęcia", !tblWYP["Wartosc przyjecia"].asCurrency().isZero()}});
    checkClosedRow(RowOperation::Post, tblWYP, true);
}
