#include "assets/assetparts.h"

#include "base/formats.h"
#include "core/closedperiod.h"
#include "core/messages.h"
#include "core/requiredvalues.h"
#include "core/session.h"

static void refuseWithWarning(const QString &text)
{
    WarningMsg(text);
    throw AbortError();
}

static void checkDates(const Dataset &row)
{
    const QDate from = row["Data od"].asDate(), to = row["Data do"].asDate();
    if (to.isValid() && from.isValid() && to < from)
        refuseWithWarning("Data do (" + formatDate(to) + ") nie może być wcześniejsza od Data od (" + formatDate(from)
                          + ").");
}

void bindAssetParts(QzTable &part)
{
    const auto followStatus = [&part] { part["Status"] = part["Data do"].isNull() ? 0 : 1; };
    part.on.newRecord += [&part] {
        part["Data od"] = WorkingDate();
        part["Status"] = 0;
    };
    part["Data od"].onChange += [=](const Field &) { followStatus(); };
    part["Data do"].onChange += [=, &part](const Field &) {
        checkDates(part);
        followStatus();
    };
    for (const auto &[key, date, amount, dateOfPart, value] :
         {std::array{"@IDokZ", "Data zakupu", "Kwota", "Data od", "Wartosc"},
          std::array{"@IDokS", "Data sprzedaży", "Kwota sprzedaży", "Data do", "Wartosc_sprz"}})
        part[key].onChange +=
            [&part, date = date, amount = amount, dateOfPart = dateOfPart, value = value](const Field &) {
                part[dateOfPart] = part[date];
                part[value] = part[amount];
            };
    for (const auto &[step, action] :
         {std::pair{&part.on.beforeEdit, RowOperation::Edit}, std::pair{&part.on.beforeDelete, RowOperation::Delete},
          std::pair{&part.on.beforePost, RowOperation::Post}})
        *step += [&part, action = action] { checkClosedRow(action, part); };
    part.on.beforePost += [&part] {
        checkDates(part);
        if (part["Nazwa"].isNull())
            throw Error(ErrorKind::FieldRequired, "Nieokreślone pole NAZWA");
        askWithout(part, {{"Wartość", !part["Wartosc"].asCurrency().isZero()}});
    };
}

void bindAssetCosts(QzTable &cost)
{
    const auto checkCostDates = [&cost] {
        if (cost["Data od"].isNull())
            refuseWithWarning("Brak daty od");
        checkDates(cost);
    };
    cost.on.newRecord += [&cost] { cost["Data od"] = WorkingDate(); };
    cost["Data do"].onChange += [=](const Field &) { checkCostDates(); };
    cost["Wartosc"].onChange += [](const Field &value) {
        if (value.asCurrency().isZero())
            refuseWithWarning("Brak wartości");
    };
    cost.on.beforePost += [=, &cost] {
        if (cost["@I_MPK"].asInteger() == 0)
            throw Error(ErrorKind::FieldRequired, "Brak MPK");
        checkCostDates();
        askWithout(
            cost,
            {{"Wartość", !cost["Wartosc"].asCurrency().isZero()}, {"Kontrakt", cost["@I_Kontrakt"].asInteger() != 0}});
    };
}
