#include "data/parameters.h"

#include "base/formats.h"
#include "core/condmessages.h"

static const QString howToFill = "\r\rAktualne parametry można wpisać, wczytać z pliku lub pobrać z internetu: menu "
                                 "główne-Ustawienia-Parametry naliczania.";
constexpr int noSetWarning = 21;

TdtmParam::TdtmParam() : DataModule("dtmParam")
{
    tblParam.BeforePostConfirmation = true;
    tblParam.setIndexName("Data 'Od'");
    tblParam["Od"].required = true;
    tblParam["Podst_wlasciciel_ER"].onChange += [this](const Field &base) { tblParam["Podst_wlasciciel_CW"] = base; };
    tblParam.on.newRecord += [this] { newSet(); };
    tblParam.on.calcFields += [this] { calculateContributions(); };
    tblParam.inside.afterWrite += [this] { endSetBefore(); };
}

void TdtmParam::newSet()
{
    if (!tblParam.FillFromBuffer) {
        QzTable sets("PARAM");
        sets.setIndexName("Data 'Od'");
        sets.open();
        sets.last();
        for (const ColumnDef &column : sets.definition()->columns)
            if (!column.name.startsWith(u'@') && !sets.isEmpty())
                tblParam[column.name] = sets[column.name];
    }
    const QDate end = tblParam["Do"].asDate();
    tblParam["Od"].setValue(end.isValid() ? QVariant(end.addDays(1)) : QVariant());
    tblParam["Do"].clear();
    tblParam["Aktywny"] = false;
}

/// What an owner pays, from the full and from the reduced bases.
void TdtmParam::calculateContributions()
{
    const auto percent = [this](const QString &base, std::initializer_list<const char *> rates) {
        Currency rate;
        for (const char *part : rates)
            rate += tblParam[part].asCurrency();
        return tblParam[base].asCurrency().share(rate, 100, 2);
    };
    for (const QString &kind : QStringList{"", "_o"}) {
        const QString pension = "Podst_wlasciciel_ER" + kind, illness = "Podst_wlasciciel_CW" + kind;
        tblParam["Ub.społ.wł." + kind] = percent(pension, {"Proc_skladki_E_zakl", "Proc_skladki_E_prac"})
            + percent(pension, {"Proc_skladki_R_zakl", "Proc_skladki_R_prac"}) + percent(illness, {"Proc_skladki_Ch"})
            + percent(illness, {"Proc_skladki_W"});
    }
    tblParam["Ub.zdrow.wł."] = percent("Podst_wlasciciel_Z", {"Proc_skladki_Z"});
    tblParam["Ub.zdrow.wł.odliczane"] = percent("Podst_wlasciciel_Z", {"Proc_skladki_Z_odl"});
}

/// A set ends the one before it.
void TdtmParam::endSetBefore()
{
    const QDate begin = tblParam["Od"].asDate();
    const QVariant before =
        database().value(R"(SELECT "@I" FROM bin."PARAM" WHERE "Od"<?1 ORDER BY "Od" DESC LIMIT 1)", {begin});
    if (!before.isNull())
        database().exec(R"(UPDATE bin."PARAM" SET "Do"=?1 WHERE "@I"=?2)", {begin.addDays(-1), before});
}

Currency TdtmParam::ParamAtDate(const QString &column, QDate day, bool quiet)
{
    const ColumnDef *parameter = tblParam.definition()->column(column);
    if (!parameter)
        throw Error("Nieznany parametr naliczania: " + column);
    const QList<QVariantList> sets = database().select(
        "SELECT " + quotedName(parameter->name)
            + R"(,"Od","Do" FROM bin."PARAM" WHERE "Od"<=?1 ORDER BY CASE WHEN "Do">=?1 THEN 0 ELSE 1 END,"Od" DESC LIMIT 1)",
        {day});
    const QString missing = "Brak zestawu parametrów naliczania obejmującego datę " + formatDate(day) + '.';
    if (sets.isEmpty()) {
        if (std::exchange(m_missing, day) != day)
            ReenableCondWarning(noSetWarning);
        ShowCondWarning(noSetWarning, missing + howToFill);
        return 0;
    }
    const QVariantList &set = sets.first();
    const QDate begin = set[1].toDate(), end = set[2].toDate();
    const QDate month(day.year(), day.month(), 1);
    if (!quiet && !(end >= day) && !m_told.contains(month)) {
        m_told << month;
        WarningMsg(missing + "\rPrzyjęto wartość parametrów z okresu " + formatDate(begin) + " - " + formatDate(end)
                   + '.' + howToFill);
    }
    return Currency::fromDouble(set[0].toDouble());
}
