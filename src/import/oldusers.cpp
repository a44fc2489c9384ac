#include "import/oldusers.h"

#include "base/polish.h"
#include "engine/catalogue.h"
#include "engine/restructure.h"

namespace {

const QString place = "BIN/USERS";

bool isAdmin(const QString &name)
{
    const QString folded = PolishUpperCase(name.trimmed());
    return folded == "ADMIN" || folded == "ADMINISTRATOR";
}

/// The columns that tell who wrote a row.
QStringList writersIn(Database &draft, const QString &folder, const QString &table)
{
    QStringList found;
    for (const char *column : {"@F6", "@F7"})
        if (draft.tableExists(folder, table) && hasColumn(draft, folder, table, column))
            found << column;
    return found;
}

} // namespace

QHash<int, int> completeOldUsers(Database &draft, FaultList &faults)
{
    const QString bin = draft.installationFolder();
    Transaction together(draft, bin);
    const UsesCountedByHand later(draft);
    if (!hasColumn(draft, bin, "USERS", "@I") || !hasColumn(draft, bin, "USERS", "Nazwa")
        || draft.value(R"(SELECT 1 FROM bin."USERS" LIMIT 1)").isNull()) {
        TableDef empty;
        empty.name = "USERS";
        empty.key = "@I";
        empty.columns = {{.name = "@I", .type = FieldType::Integer}, {.name = "Nazwa"}};
        replaceTable(draft, bin, empty, 0);
    }

    int admin = 0;
    int last = 1;
    QString first; ///< who has his number
    for (const QVariantList &user : draft.select(R"(SELECT "@I","Nazwa" FROM bin."USERS" ORDER BY "@I" DESC)")) {
        const int number = user[0].toInt();
        last = std::max(last, number);
        if (isAdmin(user[1].toString()))
            admin = number;
        if (number == 1)
            first = "użytkownik " + user[1].toString();
    }
    QHash<int, int> changed;
    const auto renumber = [&](int from, int to) {
        draft.exec(R"(UPDATE bin."USERS" SET "@I"=?2 WHERE "@I"=?1)", {from, to});
    };
    if (admin > 1) {
        const int between = last < INT_MAX ? last + 1 : -1;
        changed.insert(admin, 1);
        renumber(1, between);
        renumber(admin, 1);
        renumber(between, admin);
        faults.add(place, QString("ADMIN miał numer %1, a ma teraz swój numer 1").arg(admin));
        if (!first.isEmpty()) {
            changed.insert(1, admin);
            faults.add(place, QString("%1 miał numer użytkownika ADMIN, a ma teraz numer %2").arg(first).arg(admin));
        }
    } else if (first.isEmpty()) {
        draft.exec(R"(INSERT INTO bin."USERS"("@I","Nazwa") VALUES(1,'ADMIN'))");
        faults.add(place, "nie ma użytkownika ADMIN, został utworzony");
    }
    together.commit();
    return changed;
}

void renumberUsers(Database &draft, const QString &folder, const QHash<int, int> &numbers)
{
    QString cases, old;
    for (const auto &[from, to] : numbers.asKeyValueRange()) {
        cases += QString(" WHEN %1 THEN %2").arg(from).arg(to);
        old += (old.isEmpty() ? "" : ",") + QString::number(from);
    }
    if (numbers.isEmpty())
        return;
    Transaction together(draft, folder);
    const UsesCountedByHand later(draft);
    for (const TableDef &table : Catalogue::instance().tables())
        for (const QString &column : writersIn(draft, folder, table.name))
            draft.exec(QString("UPDATE %1.%2 SET %3=CASE %3%4 END WHERE %3 IN (%5)")
                           .arg(draft.schema(folder), quotedName(table.name), quotedName(column), cases, old));
    together.commit();
}

void restoreOldUsers(Database &draft, const QStringList &folders, FaultList &faults)
{
    QMap<int, int> rows; ///< that each wrote
    for (const QString &folder : folders)
        for (const TableDef &table : Catalogue::instance().tables())
            for (const QString &column : writersIn(draft, folder, table.name))
                for (const QVariantList &user :
                     draft.select(QString(R"(SELECT %3,count(*) FROM %1.%2 WHERE %3>0
                                             AND %3 NOT IN (SELECT "@I" FROM bin."USERS") GROUP BY 1)")
                                      .arg(draft.schema(folder), quotedName(table.name), quotedName(column))))
                    rows[user[0].toInt()] += user[1].toInt();
    Transaction together(draft, draft.installationFolder());
    for (const auto &[number, count] : rows.asKeyValueRange()) {
        const QString name = "ZGUBIONY " + QString::number(number);
        draft.exec(R"(INSERT INTO bin."USERS"("@I","Nazwa","Symbol") VALUES(?1,?2,?3))",
                   {number, name, QString::number(number)});
        faults.add(place,
                   QString("brak użytkownika nr %1, który zapisał %2 pozycji. Nazywa się teraz %3 i nie ma grupy")
                       .arg(number)
                       .arg(count)
                       .arg(name));
    }
    together.commit();
}
