/*
 * Makes writes to one table fail by a trigger that is there from constructor to destructor. Each
 * step has its SQL in two dialects, and run() picks the one for where the tests keep their
 * databases.
 */
#include "support/refusing_table.h"

#include "engine/server/serverconnection.h"
#include "engine/server/servertables.h"
#include "support/server.h"

RefusingTable::RefusingTable(Database &database, const QString &table, const QString &event, const QString &folder)
    : m_database(database), m_folder(folder.isEmpty() ? database.firmFolder() : folder)
{
    // PostgreSQL's trigger needs a function. Its name is fixed and nothing replaces an existing
    // one, so one object has to go before the next comes.
    run(QStringLiteral("CREATE TRIGGER %1.refuses BEFORE %2 ON \"%3\" BEGIN SELECT raise(ABORT, 'full'); END")
            .arg(database.schema(m_folder), event, table),
        QStringLiteral("CREATE FUNCTION refuse() RETURNS trigger LANGUAGE plpgsql AS"
                       " $$BEGIN RAISE EXCEPTION 'full'; END$$;"
                       "CREATE TRIGGER refuses BEFORE %1 ON %2.\"%3\" FOR EACH ROW EXECUTE FUNCTION refuse()")
            .arg(event, serverSchemaOf(m_folder), table));
}

RefusingTable::~RefusingTable()
{
    // CASCADE takes the trigger along with its function.
    run(QStringLiteral("DROP TRIGGER %1.refuses").arg(m_database.schema(m_folder)),
        QStringLiteral("DROP FUNCTION refuse() CASCADE"));
}

void RefusingTable::run(const QString &onFiles, const QString &onServer)
{
    if (areTestsOnServer())
        ServerConnection(ServerAddress::of(m_database.root()), serverLogon()).execute(onServer);
    else
        m_database.exec(onFiles);
}
