#include "data/parameters.h"

#include "base/dates.h"
#include "base/formats.h"
#include "core/administratorsini.h"
#include "core/condmessages.h"
#include "core/fieldhelpers.h"
#include "core/progress.h"
#include "core/typedrows.h"
#include "data/mileage.h"
#include "database/databasefolder.h"
#include "network/fetchfile.h"
#include <QScopeGuard>

static const QString howToFill = "\r\rAktualne parametry można wpisać, wczytać z pliku lub pobrać z internetu: menu "
                                 "główne-Ustawienia-Parametry naliczania.";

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
    for (int engine = 0; engine < engineClasses; ++engine) // nobody would look for them among so many
        if (const Currency rate = legalRate(engine, tblParam["Od"].asDate()); !rate.isZero())
            tblParam[rateColumn(engine)] = rate;
    tblParam["Do"].clear();
    tblParam["Aktywny"] = false;
}

/// What an owner pays, from the full and from the reduced bases.
void TdtmParam::calculateContributions()
{
    const auto percent = [this](const QString &base, std::initializer_list<const char *> rates) {
        return tblParam[base].asCurrency().share(sumOf(tblParam, rates), 100, 2);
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

/// A set ends the one before it, unless that ends earlier by itself: nobody has its amounts for the days between them.
void TdtmParam::endSetBefore()
{
    const QDate begin = tblParam["Od"].asDate();
    for (const auto &[before, from, to] : rowsOf<int, QDate, QDate>(
             R"(SELECT "@I","Od","Do" FROM bin."PARAM" WHERE "Od"<?1 ORDER BY "Od" DESC LIMIT 1)", {begin}))
        database().exec(R"(UPDATE bin."PARAM" SET "Do"=?1 WHERE "@I"=?2)",
                        {std::min(begin.addDays(-1), to.isValid() ? to : YearEndDate(from)), before});
}

/// The set that holds on that day, or did last before it: "Od", "Do", then all columns of the table. Whoever asks for
/// one amount asks for the next ones, too.
static QVariantList setAt(const TableDef &table, QDate day)
{
    static const QString sql = [&] {
        QStringList names{R"("Od")", R"("Do")"};
        for (const ColumnDef &column : table.columns)
            names << quotedName(column.name);
        return "SELECT " + names.join(',') + R"( FROM bin."PARAM" WHERE "Od"<=?1)"
            + R"( ORDER BY CASE WHEN "Do">=?1 THEN 0 ELSE 1 END,"Od" DESC LIMIT 1)";
    }();
    return database().select(sql, {day}).value(0);
}

Currency TdtmParam::ParamAtDate(const QString &column, QDate day, bool quiet)
{
    const ColumnDef *parameter = tblParam.definition()->column(column);
    if (!parameter)
        throw Error("Nieznany parametr naliczania: " + column);
    const QVariantList set = setAt(*tblParam.definition(), day);
    const QString missing = "Brak zestawu parametrów naliczania obejmującego datę " + formatDate(day) + '.';
    if (set.isEmpty()) {
        if (!m_told.contains(day.year())) {
            m_told << day.year();
            ReenableCondWarning(CondMessage::MissingParameters);
            ShowCondWarning(CondMessage::MissingParameters, missing + howToFill);
        }
        return 0;
    }
    const QDate begin = set[0].toDate();
    const QDate end = set[1].toDate();
    const bool holds = end.isValid() ? end >= day : begin.year() == day.year(); // amounts change with the year
    if (!quiet && !holds && !m_told.contains(day.year())) {
        m_told << day.year();
        WarningMsg(missing + "\rPrzyjęto wartość parametrów z okresu " + formatDate(begin) + " - " + formatDate(end)
                   + '.' + howToFill);
    }
    return Currency::nearest(set[2 + (parameter - tblParam.definition()->columns.constData())].toDouble());
}

void TdtmParam::activateSet(int id)
{
    database().exec(R"(UPDATE bin."PARAM" SET "Aktywny"=CASE WHEN "@I"=?1 THEN 1 ELSE 0 END)", {id});
    if (tblParam.active())
        tblParam.RefreshKeepPosition();
}

// --- Sets from files and from the online service

void TdtmParam::ImportParamFile(const QByteArray &file, QDate known)
{
    const bool confirmation = std::exchange(tblParam.BeforePostConfirmation, false);
    const auto restore = qScopeGuard([&] { tblParam.BeforePostConfirmation = confirmation; });
    tblParam.EnsureOpen();
    const LinkSuspended quiet(tblParam);
    if (known.isValid() && tblParam.Locate("Od", {known}))
        EditWithRetry(tblParam);
    else
        tblParam.append();
    int missing = 0;
    try {
        missing = readParameterFile(file, tblParam);
        PostWithFieldCheck(tblParam);
    } catch (...) {
        tblParam.cancel();
        throw;
    }
    if (missing > 0)
        WarningMsg("Tych parametrów, których nie ma w pliku: " + QString::number(missing)
                   + ". Przepisano je z poprzedniego zestawu - sprawdź, czy są aktualne.");
}

QList<ParameterPeriod> TdtmParam::periods() const
{
    QList<ParameterPeriod> sets;
    for (const auto &[from, to] : rowsOf<QDate, QDate>(R"(SELECT "Od","Do" FROM bin."PARAM" ORDER BY "Od")"))
        sets.append({from, to});
    return sets;
}

/// Each set ends the day before the next one begins.
void TdtmParam::alignPeriodEnds()
{
    const QList<ParameterPeriod> sets = periods();
    Transaction together(database(), database().installationFolder());
    for (qsizetype i = 1; i < sets.size(); ++i)
        if (const QDate end = sets[i].from.addDays(-1); sets[i - 1].to != end)
            database().exec(R"(UPDATE bin."PARAM" SET "Do"=?1 WHERE "Od"=?2)", {end, sets[i - 1].from});
    together.commit();
}

QString TdtmParam::serviceFolder()
{
    const QString address = administratorsIniReadString(u"Serwis", u"Parametry");
    return address.isEmpty() ? address : address + '/' + ProgramName + '/' + ProgramVersion + "/PARAM/";
}

void TdtmParam::DownloadParams()
{
    const QString folder = serviceFolder();
    if (folder.isEmpty() || !fetchFile())
        throw Error("Aktualizacja parametrów jest niedostępna: adres serwisu nie jest ustawiony. Podaje się go w oknie "
                    "Ustawienia - Środowisko, na stronie Internet.\r\n\r\nParametry można też wpisać albo wczytać z "
                    "pliku.");
    offerSets(fetchFile()(folder), true);
}

void TdtmParam::offerSets(const QByteArray &listing, bool asked)
{
    const QList<ParameterPeriod> listed = listedParameterFiles(listing);
    if (listed.isEmpty() && asked)
        throw Error("Nie mogę odczytać zawartości katalogu serwisowego");
    const auto files = newParameterFiles(listed, periods());
    if (files.isEmpty() && asked)
        InfoMsg("Brak nowszych parametrów do pobrania.");
    if (files.isEmpty())
        return;
    QString offered;
    for (const ParameterPeriod &file : files)
        offered += formatDate(file.from) + " - " + formatDate(file.to) + '\r';
    if (!userAgrees("Dostępne są parametry za okres:\r" + offered + "\rPobrać te parametry?"))
        return;
    {
        tblParam.EnsureOpen();
        const FilteredMeanwhile all(tblParam, "");
        Progress progress(1, int(files.size()), "Pobieranie parametrów naliczania",
                          "Pobieranie/aktualizacja parametrów");
        for (const ParameterPeriod &file : files) {
            if (progress.broken())
                break;
            progress.step("Pobieranie/aktualizacja: " + file.file);
            ImportParamFile(fetchFile()(serviceFolder() + file.file), file.from);
        }
    }
    alignPeriodEnds();
    activateSet(database().value(R"(SELECT "@I" FROM bin."PARAM" ORDER BY "Od" DESC LIMIT 1)").toInt());
    InfoMsg("Parametry naliczania zostały poprawnie pobrane.");
}
