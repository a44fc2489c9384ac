#include "maintenance/lostbyrestoring.h"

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
    bool areMissingAsked = false; ///< by a question of its own
};

const char month[] = R"(("Miesiac"+1)||'/'||"Rok")", closed[] = R"("Closed"=1)";
constexpr KeptRows keptRows[]{
    {"KSIEGA", "dokumenty", R"("Nr dowodu")", R"("Data wpisu")", "1=1", true},
    {"KP", "pozycje raportów kasowych i bankowych", R"("NumerKp")", R"("Data")", "1=1", true},
    {"VAT7", "zamknięte deklaracje VAT-7", month, R"("@Data")", closed, true},
    {"VAT12", "zamknięte deklaracje VAT-12", month, R"("@Data")", closed, true},
    {"PIT5", "zamknięte deklaracje PIT-5", month, R"("@Data")", closed},
    {"PIT28", "zamknięte deklaracje PIT-28", month, R"("@Data")", closed},
    {"FIRM", "karty firm", R"("Nazwa")", "NULL", "1=1", false, true},
    {"OWNERS", "karty właścicieli", R"("Nazwisko"||' '||"Imię")", "NULL"},
    {"UDZIAL", "udziały właścicieli", R"(cast(round("Udzial") AS integer)||'%')", R"("Od")"},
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
    {"KONTRAH", "kontrahenci", R"("Skrot")", "NULL", R"("@F7DataCzas" IS NOT NULL)"}, // with their bank accounts
};

struct Row {
    int key = 0;
    QString name;
    QDateTime typed, changed;
};

class Rows {
public:
    explicit Rows(bool haveTimes) : m_haveTimes(haveTimes) { }

    void add(int key, const QString &name, QDate day, const QDateTime &typed, const QDateTime &changed)
    {
        const Row row{key, day.isValid() ? (name + " z " + formatDate(day)).trimmed() : name, typed, changed};
        all.push_back(row);
        m_byKey[key] = row;
        m_names << row.name;
    }
    /// The same row on another computer, whatever its name is now. The keys of those typed apart can be the same.
    const Row *same(const Row &other) const
    {
        const auto found = m_byKey.constFind(other.key);
        const bool isSame = m_haveTimes && found != m_byKey.cend() && found->typed.isValid() == other.typed.isValid()
            && std::abs(found->typed.secsTo(other.typed)) <= 1;
        return isSame ? &*found : nullptr;
    }
    bool has(const Row &other) const { return same(other) || m_names.contains(other.name); }

    std::vector<Row> all;

private:
    bool m_haveTimes;
    QHash<int, Row> m_byKey;
    QSet<QString> m_names;
};

QString listed(const QString &called, const QStringList &rows)
{
    return rows.isEmpty() ? QString() : QString("%1: %2 (m.in. %3)").arg(called).arg(rows.size()).arg(rows.first());
}

/// `told`: whether anything is, here or before.
QStringList lostRows(FileConnection &file, const KeptRows &kept, const BooksHere &here, bool &told)
{
    const bool haveTimes = Catalogue::instance().find(kept.table)->column("@F7DataCzas")
        && !file.texts("SELECT 1 FROM pragma_table_info(?1) WHERE name='@F7DataCzas'", kept.table).isEmpty();
    const QString select = QString(R"(SELECT "@I",%1,%2,%3 FROM )")
                               .arg(kept.name, kept.day,
                                    haveTimes ? R"("@F7DataCzas",coalesce("@F6DataCzas","@F7DataCzas"))" : "NULL,NULL"),
                  where = QString(R"( WHERE %1 ORDER BY "@I" DESC)").arg(kept.condition);
    Rows archived(haveTimes), present(haveTimes);
    const auto timeOf = [](const QString &text) { return QDateTime::fromString(text, Qt::ISODate); };
    for (const QStringList &row : file.texts(select + kept.table + where))
        archived.add(row[0].toInt(), row[1], QDate::fromString(row[2].left(10), Qt::ISODate), timeOf(row[3]),
                     timeOf(row[4]));
    for (const auto &[key, name, day, typed, changed] : rowsOf<int, QString, QDate, QDateTime, QDateTime>(
             select + database().schema(here.folder) + '.' + kept.table + where))
        present.add(key, name, day, typed, changed);

    QStringList missing, corrected, deleted;
    for (const Row &row : present.all) {
        if (kept.isToldByTime && here.told.isValid() && row.changed > here.told) {
            told = true;
            continue;
        }
        const Row *same = archived.same(row);
        if (!archived.has(row) && !kept.areMissingAsked)
            missing << row.name;
        else if (same && same->changed.secsTo(row.changed) > 1)
            corrected << row.name;
    }
    for (const Row &row : archived.all)
        if (here.shared.until.isValid() && row.typed.isValid() && row.typed <= here.shared.until && !present.has(row)
            && QLatin1String(kept.condition) != closed)
            deleted << row.name;
    const QString called = kept.called;
    told = told || !(missing + corrected + deleted).isEmpty();
    return {listed(called, missing), listed(called + " z późniejszą poprawką", corrected),
            listed(called + " usunięte tutaj, które wrócą", deleted)};
}

/// The windows of what was changed here, unless a line tells it already, of itself or of the documents it belongs to.
QString otherChanges(const QStringList &changed, const QStringList &told)
{
    QStringList windows;
    for (const QString &table : changed) {
        bool isTold = told.contains(table);
        for (const Reference &use : Catalogue::instance().references())
            isTold = isTold || (use.table == table && !use.counted && told.contains(use.master));
        if (!isTold)
            windows << Catalogue::instance().find(table)->label;
    }
    windows.removeDuplicates();
    return windows.isEmpty() ? QString() : "zmiany w: " + windows.join(", ");
}

} // namespace

void keepSentMarks(const QString &archived, const QString &folder)
{
    if (!database().tableExists(folder, "NPRZELEW"))
        return;
    QHash<int, std::pair<QString, Currency>> sent;
    for (const auto &[id, payee, amount] :
         rowsOf<int, QString, Currency>(R"(SELECT "@I","Nazwa odbiorcy 1","Kwota" FROM )" + database().schema(folder)
                                        + R"(."NPRZELEW" WHERE "Wyeksportowany"=1)"))
        sent[id] = {payee, amount};
    if (sent.isEmpty())
        return;
    try {
        FileConnection file(archived);
        QStringList waiting;
        for (const QStringList &row :
             file.texts(R"(SELECT "@I","Nazwa odbiorcy 1","Kwota" FROM NPRZELEW WHERE coalesce("Wyeksportowany",0)=0)"))
            if (const auto same = sent.constFind(row[0].toInt());
                same != sent.cend() && *same == std::pair(row[1], Currency::fromDouble(row[2].toDouble())))
                waiting << row[0];
        if (!waiting.isEmpty())
            file.exec(R"(UPDATE NPRZELEW SET "Wyeksportowany"=1 WHERE "@I" IN ()" + waiting.join(',') + ')');
    } catch (const Error &) { // damaged, or of an earlier version: its transfers are told as unlike these
    }
}

QString lostByRestoring(const QString &archived, const BooksHere &here)
{
    if (here.shared.until.isValid() && here.shared.changed.isEmpty())
        return {}; // whatever the archive has otherwise is newer
    QStringList lost, told;
    FileConnection file(archived, FileConnection::Read);
    for (const KeptRows &kept : keptRows) {
        if (!database().tableExists(here.folder, kept.table))
            continue;
        try {
            bool isTold = false;
            lost << lostRows(file, kept, here, isTold);
            if (isTold)
                told << kept.table;
        } catch (const Error &) { // what is damaged, or of an earlier version, can't be compared
        }
    }
    lost << otherChanges(here.shared.changed, told);
    lost.removeAll({});
    return lost.join(", ");
}
