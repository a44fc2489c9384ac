#include "engine/server/serverreplacement.h"

#include "engine/database_p.h"
#include "engine/server/servercopies.h"
#include "engine/server/serverfiles.h"
#include "engine/server/serverfolder.h"
#include "engine/server/servertables.h"
#include "engine/server/serverupkeep.h"

namespace {

// No firm has such a number.
const QString coming = QStringLiteral("firm_9%1");
const QString leaving = QStringLiteral("firm_8%1");

/// "firm_900000012" beside "firm_12".
QString besideFirm(const QString &way, const QString &schema)
{
    return way.arg(schema.section(u'_', 1).toInt(), 8, 10, QLatin1Char('0'));
}

bool exists(ServerConnection &line, const QString &schema)
{
    return serverFolderNumber(line, schema) != 0;
}

void remove(ServerConnection &line, const QString &schema)
{
    if (exists(line, schema))
        removeServerFirm(line, schema);
}

} // namespace

ServerReplacement::ServerReplacement(Database &database) : m_database(database)
{
    clearReplacedFirms(database);
}

ServerReplacement::~ServerReplacement()
{
    try {
        for (const QString &draft : std::as_const(m_taken))
            remove(lineTo(m_database), draft);
    } catch (const Error &) { // the next one clears it away
    }
}

void ServerReplacement::takeFirm(const QString &folder, const QString &file)
{
    ServerConnection &line = lineTo(m_database);
    const QString schema = serverSchemaOf(folder);
    const QString draft = besideFirm(coming, schema);
    m_taken[schema] = draft;
    makeServerTables(line, draft);
    copyToServer(line, draft, file);
    line.run(QStringLiteral("SELECT count(setval((quote_ident($2::text)||'.'||quote_ident(old.sequencename))::regclass,"
                            "old.last_value)) FROM pg_sequences old JOIN pg_sequences fresh"
                            " ON fresh.schemaname=$2::text AND fresh.sequencename=old.sequencename"
                            " WHERE old.schemaname=$1::text AND old.last_value>coalesce(fresh.last_value,0)"),
             {schema, draft});
}

void ServerReplacement::removeFirm(const QString &folder)
{
    m_removed.append(serverSchemaOf(folder));
}

void ServerReplacement::changePlaces()
{
    ServerConnection &line = lineTo(m_database);
    QStringList gone = m_removed;
    gone.append(m_taken.keys());
    gone.removeDuplicates();
    for (const QString &schema : std::as_const(gone))
        if (exists(line, schema))
            renameServerFirm(line, schema, besideFirm(leaving, schema));
    for (const auto &[schema, draft] : m_taken.asKeyValueRange())
        renameServerFirm(line, draft, schema);
    if (!m_installation.isEmpty())
        fillServerTables(line, QStringLiteral("bin"), m_installation);
    for (const auto &[name, contents] : m_files.asKeyValueRange())
        writeServerFile(line, name, contents);
}

void ServerReplacement::putInPlace(const std::function<void()> &inside)
{
    Database::Private::Attached &installation = m_database.d().bySchema(QStringLiteral("bin"));
    const auto forgetWhatWasRead = [&] {
        static_cast<ServerFolder &>(*installation.stored).forgetCommits();
        installation.opening = Database::Private::nextOpening();
    };
    try {
        Transaction decision(m_database, m_database.installationFolder());
        lineTo(m_database).run(QStringLiteral("SET LOCAL idle_in_transaction_session_timeout=0"));
        changePlaces();
        forgetWhatWasRead();
        inside();
        decision.commit();
    } catch (...) {
        forgetWhatWasRead();
        throw;
    }
    forgetWhatWasRead();
    m_taken.clear();
    try {
        clearReplacedFirms(m_database);
    } catch (const Error &) { // the next start clears them away
    }
}

void clearReplacedFirms(Database &database)
{
    ServerConnection &line = lineTo(database);
    for (const QString &schema :
         line.texts(QStringLiteral("SELECT name FROM lidvar.folders WHERE name ~ '^firm_[89][0-9]{8}$'")))
        removeServerFirm(line, schema); // one at a time: each locks all its tables
}
