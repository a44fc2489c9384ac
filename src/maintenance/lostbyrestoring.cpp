#include "maintenance/lostbyrestoring.h"

#include "base/errors.h"
#include "base/formats.h"
#include "core/opendatabase.h"
#include "core/typedrows.h"
#include "engine/catalogue.h"
#include "engine/copies.h"
#include "engine/files/fileconnection.h"
#include "maintenance/sharedstate.h"
#include <QFile>
#include <QHash>
#include <QScopeGuard>
#include <QSet>

namespace {

/// What users type and would miss. Details go with their document.
struct KeptRows {
    const char *table;
    const char *called;
    const char *name, *day; ///< SQL by which users know a row; each computer gives it a key of its own
    const char *condition = "1=1";
    bool areMissingAsked = false; ///< by a question of its own
    const char *details = nullptr; ///< SQL for what else tells apart what two people typed
    const char *paper = nullptr; ///< SQL for what tells a document from others, whoever types it
    const char *paid = nullptr; ///< SQL for how it was paid here; NULL while it wasn't
};

const char month[] = R"(("Miesiac"+1)||'/'||"Rok")", closed[] = R"("Closed"=1)";
const char accounts[] = R"((SELECT group_concat("BankKonto1") FROM KONTAB WHERE "@IKontr"=KONTRAH."@I"))";
const char positions[] =
    R"((SELECT group_concat(coalesce("Kolumna",'')||' '||coalesce("Netto",0)||' '||coalesce("Vat",0))
                             FROM KSIEGPOZ WHERE "@IKsiega"=KSIEGA."@I"))";
const char numberAndAmount[] = R"("Rodzaj"||'|'||"Nr dowodu"||'|'||"Data wystawienia"||'|'
                                  ||(coalesce("@PB",0)+coalesce("@RB",0))||'|'
                                  ||coalesce((SELECT "Skrot" FROM KONTRAH WHERE KONTRAH."@I"=KSIEGA."@IKontrah"),''))";
const char payments[] = R"((SELECT group_concat(coalesce("@IForma",0)||' '||"Paid"||' '||coalesce("Data",'')||' '
                                                ||coalesce("KP",''))
                            FROM PLATNOSC WHERE "@IDoc"=KSIEGA."@I" AND "Paid"<>0))";
/// Columns that follow from these.
const QStringList ofPayments{"Do zaplaty", "DoZaplatyWaluta", "RoznicaKurs", "Odsetki", "DniZwloki", "KasaBank"};
constexpr KeptRows keptRows[]{
    {"KSIEGA", "dokumenty", R"("Nr dowodu")", R"("Data wpisu")", "1=1", false, positions, numberAndAmount, payments},
    {"KP", "pozycje raportów kasowych i bankowych", R"("NumerKp")", R"("Data")"},
    {"VAT7", "zamknięte deklaracje VAT-7", month, R"("@Data")", closed},
    {"VAT12", "zamknięte deklaracje VAT-12", month, R"("@Data")", closed},
    {"PIT5", "zamknięte deklaracje PIT-5", month, R"("@Data")", closed},
    {"PIT28", "zamknięte deklaracje PIT-28", month, R"("@Data")", closed},
    {"FIRM", "karty firm", R"("Nazwa")", "NULL", "1=1", true},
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
    {"KONTRAH", "kontrahenci", R"("Skrot")", "NULL", R"("@F7DataCzas" IS NOT NULL)", false, accounts},
};

/// SQL for what a column says that names another row, whose key is another one on each computer.
QString saidBy(const TableDef &table, const QString &column, const QString &master)
{
    QString name;
    for (const KeptRows &kept : keptRows)
        if (master == QLatin1String(kept.table))
            name = kept.name;
    for (const LookupDef &lookup : table.lookups)
        if (name.isEmpty() && lookup.key == column && Catalogue::instance().find(master)->column(lookup.result))
            name = quotedName(lookup.result);
    const QString key = table.name + '.' + quotedName(column);
    return name.isEmpty() ? key
                          : QString("coalesce((SELECT %1 FROM %2 m WHERE m.\"@I\"=%3),%3)").arg(name, master, key);
}

/// SQL for what users typed into a row, the same wherever they did.
QString contentsOf(const KeptRows &kept, const QStringList &columns,
                   const std::function<bool(const QString &)> &hasTable)
{
    const TableDef &table = *Catalogue::instance().find(kept.table);
    static const QStringList saidBeside{"KONTRADR", "WALPOZ"}; // by the contractor and the rate
    QStringList plain = columns, named;
    for (const Reference &reference : Catalogue::instance().references()) {
        if (reference.table != table.name || reference.when != "1" || !plain.contains(reference.column))
            continue;
        const bool isSaid = saidBeside.contains(reference.master);
        if (!isSaid && !hasTable(reference.master))
            continue;
        plain.removeOne(reference.column);
        if (!isSaid)
            named << QString("coalesce('|'||%1,'|')").arg(saidBy(table, reference.column, reference.master));
    }
    named << textOfColumns(plain);
    if (kept.details)
        named << QString("coalesce(%1,'')").arg(kept.details);
    return named.join("||");
}

struct Row {
    int key = 0;
    QString name;
    QDateTime typed, changed;
    QString contents; ///< a digest of all that users typed into it
    QString paper, paid;
};

/// The rows of one table, newest first.
class Rows {
public:
    Rows(FileConnection &file, const KeptRows &kept, const QString &contents)
        : m_haveTimes(!file.texts("SELECT 1 FROM pragma_table_info(?1) WHERE name='@F7DataCzas'", kept.table).isEmpty())
    {
        const auto time = [](const QString &text) { return QDateTime::fromString(text, Qt::ISODate); };
        for (const QStringList &row :
             file.texts(QString(R"(SELECT "@I",%1,%2,%3,%4,%5,%6 FROM %7 WHERE %8 ORDER BY "@I" DESC)")
                            .arg(kept.name, kept.day,
                                 m_haveTimes ? R"("@F7DataCzas",coalesce("@F6DataCzas","@F7DataCzas"))" : "NULL,NULL",
                                 "digest(" + contents + ")", kept.paper ? kept.paper : "NULL",
                                 kept.paid ? kept.paid : "NULL", kept.table, kept.condition))) {
            const QDate day = QDate::fromString(row[2].left(10), Qt::ISODate);
            all.push_back({row[0].toInt(), day.isValid() ? (row[1] + " z " + formatDate(day)).trimmed() : row[1],
                           time(row[3]), time(row[4]), row[5], row[6], row[7]});
            m_names << all.back().name;
        }
        for (const Row &row : all)
            m_byKey[row.key] = &row;
    }

    /// The same row on another computer, whatever became of it. The keys of those typed apart can be the same.
    const Row *same(const Row &other) const
    {
        const Row *found = m_byKey.value(other.key);
        const bool isSame = m_haveTimes && found && found->typed.isValid() == other.typed.isValid()
            && std::abs(found->typed.secsTo(other.typed)) <= 1;
        return isSame ? found : nullptr;
    }
    bool isNamed(const Row &other) const { return m_names.contains(other.name); }

    std::vector<Row> all;

private:
    bool m_haveTimes;
    QHash<int, const Row *> m_byKey;
    QSet<QString> m_names;
};

/// Rows that stand on one computer only. The same may have been typed on the other, too.
class RowsOfOne {
public:
    RowsOfOne(const Rows &rows, const Rows &others)
    {
        for (const Row &row : rows.all)
            if (!others.same(row)) {
                m_paid[row.contents] << row.paid;
                ++m_papers[row.paper];
            }
    }
    /// Takes one that says the same, which then stands for no other. It may have been paid since.
    bool takeEqual(const Row &row)
    {
        QStringList &paid = m_paid[row.contents];
        const qsizetype same = row.paid.isEmpty() && !paid.isEmpty() ? 0 : paid.indexOf(row.paid);
        if (same < 0)
            return false;
        paid.removeAt(same);
        --m_papers[row.paper];
        return true;
    }
    /// The same for one that somebody typed otherwise.
    bool takeSamePaper(const Row &row) { return !row.paper.isEmpty() && m_papers[row.paper]-- > 0; }

private:
    QHash<QString, QStringList> m_paid; ///< by contents
    QHash<QString, int> m_papers;
};

QString listed(const QString &called, const QStringList &rows)
{
    return rows.isEmpty() ? QString() : QString("%1: %2 (m.in. %3)").arg(called).arg(rows.size()).arg(rows.first());
}

/// Of a table that was changed here. `until`: when both had the same for the last time. What was typed or changed here
/// is lost then, unless the archive says the same; without such a time, names and days tell which rows are the same.
/// `told`: whether a line says all that was changed in the table, or nothing of it is lost.
QStringList lostRows(FileConnection &file, FileConnection &now, const KeptRows &kept, QDateTime until, bool &told)
{
    QStringList columns = typedColumns(now, kept.table);
    const QStringList theirs = typedColumns(file, kept.table);
    columns.removeIf([&](const QString &column) { // numbers follow from the other rows
        return column == "@I" || column == "Lp" || !theirs.contains(column)
            || (kept.paid && ofPayments.contains(column));
    });
    const QString contents = contentsOf(kept, columns, [&](const QString &table) {
        return !typedColumns(file, table).isEmpty() && !typedColumns(now, table).isEmpty();
    });
    const Rows archived(file, kept, contents), present(now, kept, contents);
    RowsOfOne onlyThere(archived, present), onlyHere(present, archived);

    QStringList missing, unlike, corrected, deleted;
    bool isAlike = false, isOtherwise = false; ///< what was typed on both; what nobody stamped
    for (const Row &row : present.all) {
        if (const Row *same = archived.same(row)) {
            const qint64 later = same->changed.secsTo(row.changed);
            if (later > 1 || (later < -1 && until.isValid() && row.changed > until)) // whoever came last
                corrected << row.name;
            else if (later >= -1 && (same->contents != row.contents || same->paid != row.paid))
                isOtherwise = true;
        } else if (onlyThere.takeEqual(row)) {
            isAlike = true;
        } else if (onlyThere.takeSamePaper(row)) {
            unlike << row.name;
        } else if ((until.isValid() || !archived.isNamed(row)) && !kept.areMissingAsked) {
            missing << row.name;
        }
    }
    for (const Row &row : archived.all)
        if (until.isValid() && row.typed.isValid() && row.typed <= until && !present.same(row)
            && !onlyHere.takeEqual(row) && !onlyHere.takeSamePaper(row) && QLatin1String(kept.condition) != closed)
            deleted << row.name;
    const QString called = kept.called;
    told = !(missing + unlike + corrected + deleted).isEmpty() || (isAlike && !isOtherwise);
    return {listed(called, missing), listed(called + " wpisane w archiwum inaczej", unlike),
            listed(called + " z poprawką wpisaną tutaj", corrected),
            listed(called + " usunięte tutaj, które wrócą", deleted)};
}

QStringList deletedThere(FileConnection &file, FileConnection &now, const QDateTime &until)
{
    constexpr KeptRows documents{"KSIEGA", "dokumenty", R"("Nr dowodu")", R"("Data wpisu")"};
    if (!until.isValid() || typedColumns(now, documents.table).isEmpty())
        return {};
    const Rows archived(file, documents, "''"), present(now, documents, "''");
    QStringList deleted;
    for (const Row &row : present.all)
        if (row.changed.isValid() && row.changed <= until && !archived.same(row) && !archived.isNamed(row))
            deleted << row.name;
    return deleted;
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

ReplacedBooks lostByRestoring(const QString &archived, const BooksHere &here)
{
    try {
        copyTablesTo(database(), here.folder, here.copy);
    } catch (const Error &) { // restoring is also the cure for what is damaged
        return {};
    }
    const auto removed = qScopeGuard([&] { QFile::remove(here.copy); });
    const SharedState shared = lastSharedState(archived, here.folder, here.copy);
    QStringList lost, told;
    FileConnection file(archived, FileConnection::Read), now(here.copy, FileConnection::Read);
    for (FileConnection *one : {&file, &now})
        one->addFunction("digest", [](const QString &text) { return QString::number(digestOf(text)); });
    ReplacedBooks replaced;
    try {
        replaced.deletedThere = deletedThere(file, now, shared.until);
    } catch (const Error &) { // what is damaged can't be compared
    }
    if (shared.until.isValid() && shared.changed.isEmpty())
        return replaced; // whatever the archive has otherwise is newer
    for (const KeptRows &kept : keptRows) {
        if (typedColumns(now, kept.table).isEmpty()
            || (shared.until.isValid() && !shared.changed.contains(QLatin1String(kept.table))))
            continue;
        try {
            bool isTold = false;
            lost << lostRows(file, now, kept, shared.until, isTold);
            if (isTold)
                told << kept.table;
        } catch (const Error &) { // what is damaged, or of an earlier version, can't be compared
        }
    }
    lost << otherChanges(shared.changed, told);
    lost.removeAll({});
    replaced.lost = lost.join(", ");
    return replaced;
}
