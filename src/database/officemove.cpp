/*
 * Copies the open database to a server, folder by folder, and makes logins there. Each folder's
 * tables go through a temporary file, and are then read from both sides and compared. The target
 * carries a mark of being unfinished from the start of the copying until everything is there; a
 * later attempt removes a target that still has it. The logins come after the tables, because they
 * change rows of USERS that the comparison expects to be equal.
 */
#include "database/officemove.h"

#include "base/errors.h"
#include "base/files.h"
#include "core/administratorsini.h"
#include "core/exceptions.h"
#include "core/layoutpictures.h"
#include "core/opendatabase.h"
#include "core/progress.h"
#include "core/session.h"
#include "core/sharedfiles.h"
#include "core/typedrows.h"
#include "engine/copies.h"
#include "engine/firmfolder.h"
#include "engine/foldertables.h"
#include "engine/server/dialect.h"
#include "engine/server/serverfiles.h"
#include "engine/server/serverlogins.h"
#include "users/serverusers.h"
#include "users/users.h"
#include <QFileInfo>
#include <QRandomGenerator>
#include <QScopeGuard>

namespace {

/// None that look alike; passwords are typed in capitals.
QString newPassword()
{
    // I, O, 0 and 1 are left out, which leaves 32 signs. The fixed L and nine drawn signs make ten
    // characters.
    static const QString signs = "ABCDEFGHJKLMNPQRSTUVWXYZ23456789";
    QString password("L"); // a letter is required
    while (password.size() < 10)
        password += signs[QRandomGenerator::system()->bounded(int(signs.size()))];
    return password;
}

/// Whether the server kept what the program reads in the file: there are texts in columns of numbers, and amounts with
/// more than four places.
bool isSame(const QVariant &before, const QVariant &after, FieldType type)
{
    // A null is settled here, since the conversions below would turn it into 0 or an empty text
    // and let it pass for one.
    if (before == after || before.isNull() || after.isNull())
        return before == after;
    const QString kind = serverTypeOf(type);
    // Both sides are read as the program reads them: a text such as "abc" in a column of whole
    // numbers counts as 0, and equals a 0 on the server.
    if (kind == "int")
        return before.toInt() == after.toInt();
    if (kind == "text")
        return before.toString().remove(QChar(u'\0')) == after.toString();
    // Four places are compared: 1.23456 and 1.2346 both become 12346 and are the same, while
    // 1.2345 becomes 12345 and is not.
    constexpr double scale = 10'000;
    return qRound64(before.toDouble() * scale) == qRound64(after.toDouble() * scale);
}

// The target while it is being filled. It holds the connection and the sole use of it for as long
// as it lives, so it must be gone before the target can be removed.
class Copy {
public:
    explicit Copy(const QString &root) : m_target(root), m_alone(m_target) { markUnfinishedCopy(m_target, true); }

    void finish() { markUnfinishedCopy(m_target, false); }

    // The folder keeps its path below the root: with the root "/a/b", "/a/b/DANE.1" becomes
    // "/DANE.1" below the target's root. The temporary file has the same name for each folder, so
    // the guard removes it even when a step throws.
    void copyFolder(const QString &folder)
    {
        const QString there = m_target.root() + folder.mid(database().root().size());
        const QString file = session().tempFolder + "/serwer.db";
        const auto removed = qScopeGuard([&] { QFile::remove(file); });
        copyTablesTo(database(), folder, file);
        prepareFirmFolder(m_target, there);
        takeTablesFrom(m_target, there, file);
        const bool general = folder == database().installationFolder();
        for (const TableDef *table : tablesOf(general ? Folder::Installation : Folder::Firm))
            compare(*table, database().schema(folder), m_target.schema(there));
    }

    // Clears what the copied rows of USERS say of old passwords and sessions, then makes a login
    // with a new password for each user but number 1, who is also not told to change his. The
    // returned list is in the order of names and is where the caller gets the passwords from.
    QList<FirstPassword> makeLogins()
    {
        QList<FirstPassword> passwords;
        // The changed rows and the logins belong to one transaction, so that a failure halfway
        // doesn't leave some users with a login and others without.
        Transaction together(m_target, m_target.installationFolder());
        m_target.exec(R"(UPDATE bin."USERS" SET "Haslo"=NULL,"@InUse"=0,"@ConnectionId"=NULL,"@ForceEnd"=0)");
        m_target.exec(R"(UPDATE bin."USERS" SET "@PassChange"=1 WHERE "@I">1)");
        for (const auto &[number] : rowsOf<int>(R"(SELECT "@I" FROM bin."USERS" WHERE "@I">1 ORDER BY "Nazwa")")) {
            const User user = userNumbered(number);
            passwords.append({user.name, newPassword()});
            keepLogin(m_target, user.name, user.administrator, passwords.last().password);
        }
        together.commit();
        settleRightsOn(m_target);
        return passwords;
    }

    /// Settings, layouts, pictures and logs.
    void copySmallFiles()
    {
        const auto files = std::make_shared<ServerFiles>(m_target.root());
        // The tables' own files, hidden files and those with the listed endings stay behind: the
        // tables have been copied already, by `copyFolder`.
        for (const QString &name : sharedFiles("*.*"))
            if (!name.startsWith("lidvar.", Qt::CaseInsensitive) && !name.startsWith(u'.')
                && !QStringList{"lock", "seats", "keys", "new", "zip"}.contains(QFileInfo(name).suffix().toLower()))
                files->update(name, [&](const QByteArray &) { return readSharedFile(name); });
        // Keeps what the server's file holds now and writes over it just the keys of the section
        // HProxy, instead of replacing the whole file.
        files->update("administrator.ini", [](const QByteArray &now) { // see `proxyIni`
            IniFile settings(now);
            const IniFile &source = proxyIni().read();
            for (const QString &key : source.keys(u"HProxy"))
                settings.write(u"HProxy", key, source.readString(u"HProxy", key));
            return settings.contents();
        });
        for (const QFileInfo &picture : picturesOnDisk())
            files->update(sharedNameOf(picture), [&](const QByteArray &) { return readOwnFile(picture.filePath()); });
    }

private:
    // Reads the same rows from both sides and throws at the first difference. A keyed table is
    // read in portions, each beginning after the last key of the one before: 4,500 rows take
    // portions of 2,000, 2,000 and 500, and the short one ends the loop. With exactly 4,000 a
    // third, empty portion ends it.
    void compare(const TableDef &table, const QString &here, const QString &there)
    {
        constexpr int atOnce = 2'000;
        const bool isKeyed = table.key == "@I"; // else it is a short list
        // The key is put first in the query, since `last` is taken from the first value of a row.
        QStringList columns{quotedName(table.key)};
        QList<FieldType> types{table.column(table.key)->type};
        for (const ColumnDef &column : table.columns) {
            columns << quotedName(column.name);
            types << column.type;
        }
        const auto rowsAfter = [&](Database &database, const QString &schema, int key) {
            const QString rows = "SELECT " + columns.join(',') + " FROM " + schema + '.' + quotedName(table.name);
            return isKeyed
                ? database.select(rows + R"( WHERE "@I">?1 ORDER BY "@I" LIMIT )" + QString::number(atOnce), {key})
                : database.select(rows + " ORDER BY " + columns.join(','));
        };
        QList<QVariantList> before;
        int last = INT_MIN;
        do {
            progressBreathe();
            before = rowsAfter(database(), here, last);
            const QList<QVariantList> after = rowsAfter(m_target, there, last);
            // The size is compared first, so that the loops below can't run past the end of
            // `after`.
            bool same = after.size() == before.size();
            for (int row = 0; same && row < before.size(); ++row)
                for (int i = 0; same && i < types.size(); ++i)
                    same = isSame(before[row][i], after[row][i], types[i]);
            if (!same)
                throw Error("Tabela " + table.name
                            + " nie została skopiowana w całości. Dane na serwerze zostały usunięte.");
            last = before.isEmpty() ? 0 : before.last().first().toInt();
        } while (isKeyed && before.size() == atOnce);
    }

    // The order matters: `m_alone` needs the open target, and is released before the target
    // closes.
    Database m_target;
    const AloneInDatabase m_alone;
};

/// This program, its computer or the network may have failed before all was there.
void removeUnfinished(const QString &root)
{
    if (!Database::isValid(root))
        return;
    {
        // The inner block closes this connection and gives up the sole use before the database is
        // removed.
        Database there(root);
        if (!isUnfinishedCopy(there))
            return;
        const AloneInDatabase alone(there); // else somebody is still copying
    }
    removeDatabaseOnServer(root);
}

} // namespace

QList<FirstPassword> copyDatabaseToServer(const QString &root)
{
    const AloneInDatabase alone(database());
    const QStringList firms = firmFolders();
    const Progress progress(0, int(firms.size()) + 3, "Kopiowanie danych na serwer", "Dane ogólne", Progress::NoBreak);
    removeUnfinished(root);
    Database::create(root); // refuses where there is one
    // Set only after `create` has succeeded, so that a database which was already there, and made
    // `create` refuse, is not removed. Being outside the block below, it runs after `copy` has
    // closed the target.
    auto failed = qScopeGuard([&] { showErrors([&] { removeDatabaseOnServer(root); }); });
    QList<FirstPassword> passwords;
    {
        Copy copy(root);
        copy.copyFolder(database().installationFolder());
        for (const QString &firm : firms) {
            ProgressStep(firm.section(u'/', -1));
            copy.copyFolder(firm);
        }
        ProgressStep("Ustawienia");
        copy.copySmallFiles();
        passwords = copy.makeLogins();
        // Comes last: the mark may go only when tables, small files and logins are all in place.
        copy.finish();
    }
    failed.dismiss();
    return passwords;
}
