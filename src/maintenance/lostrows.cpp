#include "maintenance/lostrows.h"

#include "base/errors.h"
#include "base/formats.h"
#include "core/opendatabase.h"
#include "core/typedrows.h"
#include "engine/catalogue.h"
#include "engine/files/fileconnection.h"
#include <QHash>
#include <QSet>

namespace {

/// What users type and would miss. Details go with their document.
struct KeptRows {
    const char *table;
    const char *called;
    const char *name, *day; ///< SQL by which users know a row; each computer gives it a key of its own
    const char *condition = "1=1";
    bool isToldByTime = false;
};

const char month[] = R"(("Miesiac"+1)||'/'||"Rok")", closed[] = R"("Closed"=1)";
constexpr KeptRows keptRows[]{
    {"KSIEGA", "dokumenty", R"("Nr dowodu")", R"("Data wpisu")", "1=1", true},
    {"KP", "pozycje raportów kasowych i bankowych", R"("NumerKp")", R"("Data")", "1=1", true},
    {"VAT7", "zamknięte deklaracje VAT-7", month, R"("@Data")", closed, true},
    {"VAT12", "zamknięte deklaracje VAT-12", month, R"("@Data")", closed, true},
    {"PIT5", "zamknięte deklaracje PIT-5", month, R"("@Data")", closed},
    {"PIT28", "zamknięte deklaracje PIT-28", month, R"("@Data")", closed},
    {"ZUSOWNER", "składki ZUS", R"("Typ"||' '||"MC"||'/'||"Rok")", R"("Data")"},
    {"NPRZELEW", "przelewy", R"("Nazwa odbiorcy 1")", R"("Data")"},
    {"DOWWEW", "dowody wewnętrzne", R"("Nr dowodu")", R"("Data")"},
    {"ST", "środki trwałe", R"("Nazwa")", R"("Data przyjecia")"},
    {"OPERACST", "operacje środków trwałych", R"("Numer dokumentu")", R"("Data")"},
    {"WYP", "wyposażenie", R"("Nazwa")", R"("Data przyjecia")"},
    {"SAM", "pojazdy", R"("Nr rej")", R"("Data Od")"},
    {"PRZEJ", "przejazdy", R"("Trasa")", R"("Data")"},
    {"FAKTSAM", "rachunki pojazdów", R"("Dowod")", R"("Data")"},
    {"NOTYKO", "noty korygujące", R"("Numer")", R"("Data")"},
    {"PISMA", "pisma do kontrahentów", R"("Numer")", R"("Data")"},
};

QString listed(const QString &called, const QStringList &rows)
{
    return rows.isEmpty() ? QString() : QString("%1: %2 (m.in. %3)").arg(called).arg(rows.size()).arg(rows.first());
}

QStringList lostRows(FileConnection &archived, const QString &schema, const KeptRows &rows, const QDateTime &told)
{
    const bool hasTimes = Catalogue::instance().find(rows.table)->column("@F7DataCzas");
    const QString select = QString(R"(SELECT "@I",%1,%2,%3 FROM )")
                               .arg(rows.name, rows.day,
                                    hasTimes ? R"("@F7DataCzas",coalesce("@F6DataCzas","@F7DataCzas"))" : "NULL,NULL");
    const auto timeOf = [](const QString &text) { return QDateTime::fromString(text, Qt::ISODate); };
    const auto nameOf = [](const QString &name, const QDate &day) {
        return day.isValid() ? (name + " z " + formatDate(day)).trimmed() : name;
    };
    QSet<QString> known;
    QHash<int, std::pair<QDateTime, QDateTime>> times; ///< when they were typed, and corrected
    for (const QStringList &row : archived.texts(select + rows.table + " WHERE " + rows.condition)) {
        known << nameOf(row[1], QDate::fromString(row[2].left(10), Qt::ISODate));
        if (hasTimes)
            times[row[0].toInt()] = {timeOf(row[3]), timeOf(row[4])};
    }
    QStringList missing, corrected;
    for (const auto &[key, name, day, typed, changed] : rowsOf<int, QString, QDate, QDateTime, QDateTime>(
             select + schema + '.' + rows.table + " WHERE " + rows.condition + R"( ORDER BY "@I" DESC)")) {
        if (rows.isToldByTime && told.isValid() && changed > told)
            continue;
        const auto same = times.constFind(key);
        const bool isSame = same != times.cend() && same->first.isValid() == typed.isValid()
            && std::abs(same->first.secsTo(typed)) <= 1;
        if (!isSame && !known.contains(nameOf(name, day)))
            missing << nameOf(name, day);
        else if (isSame && same->second.secsTo(changed) > 1)
            corrected << nameOf(name, day);
    }
    return {listed(rows.called, missing), listed(rows.called + QString(" z późniejszą poprawką"), corrected)};
}

} // namespace

QString rowsLostBy(const QString &archived, const QString &folder, const QDateTime &told)
{
    QStringList lost;
    FileConnection file(archived, FileConnection::Read);
    for (const KeptRows &rows : keptRows) {
        if (!database().tableExists(folder, rows.table))
            continue;
        try {
            lost << lostRows(file, database().schema(folder), rows, told);
        } catch (const Error &) { // what is damaged, or of an earlier version, can't be compared
        }
    }
    lost.removeAll({});
    return lost.join(", ");
}
