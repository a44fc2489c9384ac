/*
 * Runs SELECTs typed by a user and keeps those that were saved under a name. The text is
 * translated, the translation is searched for forbidden names, then wrapped in an outer SELECT
 * that sorts and limits it, and opened under a time limit; faults in the SQL come back as Polish
 * texts. Saved statements are rows of ZESTAW marked '@SQL' as their owner, and reading and
 * deleting share one filter on that mark.
 */
#include "reports/usersql.h"

#include "core/datamodule.h"
#include "core/opendatabase.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "engine/sqltokens.h"
#include "engine/timelimit.h"
#include <QRegularExpression>

bool mayUseSql()
{
    return IsAdministrator() || CurrentUserNumber() == 1;
}

void checkMayUseSql()
{
    if (!mayUseSql())
        throw Error("Zestawienia SQL są dostępne tylko dla administratorów.");
}

// --- Running

/// Looks at every word of the text that SQLite gets, however it is quoted: nothing can be read or called without its
/// name.
static void refuseForbiddenNames(const QString &translated)
{
    // Whole words in either case: `Users` is refused also inside a quoted text, while USERS2
    // passes.
    static const QRegularExpression passwords(R"(\bUSERS\b)", QRegularExpression::CaseInsensitiveOption);
    static const QRegularExpression insides( // raw pages of the files among them
        R"(\b(sqlite_\w*|pragma_\w*|lidvar_\w*|dbstat|next_key|load_extension|fts3_tokenizer)\b)",
        QRegularExpression::CaseInsensitiveOption);
    if (translated.contains(passwords))
        throw Error("Tabela USERS zawiera hasła i nie jest dostępna w zestawieniach SQL.");
    if (const auto found = insides.match(translated); found.hasMatch())
        throw Error("Niedozwolona nazwa w poleceniu SQL: " + found.captured());
}

/// What SQLite says of a statement, without the translated text that the user never wrote.
static QString faultOf(const Error &error)
{
    // What follows the last "File: " is the table, and its schema is cut off: "bin.KONTRAH"
    // becomes "KONTRAH".
    if (error.kind == ErrorKind::TableMissing)
        return "Nie ma tabeli " + error.message.section("File: ", -1).replace(QRegularExpression(R"(^\w+\.)"), {});
    if (error.kind == ErrorKind::TypeMismatch)
        return "Nieprawidłowa data: " + error.message.section(": ", 1) + ". Daty pisze się w formacie DD.MM.RRRR";
    // Tried from top to bottom, so the narrow "near" pattern must stand before the general one. An
    // unfinished statement fails at the bracket or the ORDER that openChecked puts after it.
    static const std::pair<const char *, const char *> texts[] = {
        {"^no such column: ", "Nie ma kolumny "},
        {"^no such function: ", "Nie ma funkcji "},
        {"^ambiguous column name: ", "Kilka tabel ma kolumnę "},
        {R"(^near .(\)|ORDER).: syntax error)", "Polecenie jest niepełne"}, // these two are not the user's
        {"^near (.*): syntax error", R"(Niezrozumiałe polecenie SQL przy: \1)"},
    };
    QString text = error.message.section("\r\n", 0, 0);
    for (const auto &[english, polish] : texts)
        text.replace(QRegularExpression(english), polish);
    return text;
}

static void openChecked(Query &query, const QString &sql, const UserSqlRun &run)
{
    // The first token decides, so a text that begins with WITH is refused too.
    if (!sqlTokens(sql).front().is("SELECT"))
        throw Error("Zestawienie SQL musi być poleceniem SELECT. Tutaj nie można zmieniać danych.");
    const QString firm = database().firmFolder();
    const QString translated = translateSql(database(), firm.isEmpty() ? database().installationFolder() : firm, sql);
    refuseForbiddenNames(translated);

    // As a subquery the statement keeps its own ORDER BY and LIMIT. With column 2, descending, and
    // 200,000 rows allowed, the rest reads ORDER BY 2 COLLATE polish DESC LIMIT 200001.
    query.sql = QStringList("SELECT * FROM (" + translated + ')');
    if (run.sortColumn > 0)
        query.sql += QString("ORDER BY %1 COLLATE polish %2").arg(run.sortColumn).arg(run.descending ? "DESC" : "");
    // One row above the limit is enough to tell a full result from one that is too long.
    query.sql += "LIMIT " + QString::number(run.mostRows + 1);
    query.isUsers = true;
    query.open();
    if (query.recordCount() > run.mostRows) {
        query.close();
        throw Error("Wynik ma ponad " + QString::number(run.mostRows) + " pozycji. Zawęź go warunkiem WHERE.");
    }
}

void openUserSql(Query &query, const QString &sql, const UserSqlRun &run)
{
    // Closed before any check, so that a refusal doesn't leave the rows of an earlier statement
    // open.
    query.close();
    checkMayUseSql();
    DataModules::finishPutOff();
    // Stands outside the `try`, because the handler asks it whether time ran out. That comes first
    // there: a statement that was broken off gets its own text, whatever kind of error it ended
    // with.
    const TimeLimit limit(database(), run.mostTime);
    try {
        openChecked(query, sql, run);
    } catch (const Error &error) {
        if (limit.struck())
            throw Error("Polecenie SQL przerwano, bo trwało zbyt długo. Sprawdź, czy tabele łączy warunek.");
        const ErrorKind kind = error.kind;
        // These kinds are put into words by faultOf; others go on as they are.
        if (kind == ErrorKind::InvalidSql || kind == ErrorKind::TableMissing || kind == ErrorKind::TypeMismatch)
            throw Error("Błąd polecenia SQL.\r" + faultOf(error));
        throw;
    }
}

// --- Saving

static const QString ofSql = R"( bin."ZESTAW" WHERE "OwnerTableName"='@SQL')";

QStringList savedSqlNames()
{
    return listOf<QString>(R"(SELECT "Nazwa" FROM)" + ofSql + R"( ORDER BY "Nazwa")");
}

QString savedSql(const QString &name)
{
    return database().value(R"(SELECT "SQL" FROM)" + ofSql + R"( AND "Nazwa"=?1)", {name}).toString();
}

void saveSql(const QString &name, const QString &sql)
{
    // Deleting and inserting belong together: if the insert fails, the earlier statement of that
    // name must not be lost. For a new name the delete finds nothing.
    Transaction transaction(database(), database().installationFolder());
    deleteSavedSql(name);
    // The owner must be the same '@SQL' as in the filter above, or the row would never be listed
    // or read again.
    database().exec(R"(INSERT INTO bin."ZESTAW"("@I","OwnerTableName","Grupowanie","Nazwa","SQL")
                       VALUES(next_key('bin','ZESTAW'),'@SQL','S',?1,?2))",
                    {name, sql});
    transaction.commit();
}

void deleteSavedSql(const QString &name)
{
    database().exec("DELETE FROM" + ofSql + R"( AND "Nazwa"=?1)", {name});
}
