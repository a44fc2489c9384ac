#include "core/repair.h"

#include "core/exceptions.h"
#include "core/messages.h"
#include "core/opendatabase.h"
#include "engine/server/serverupkeep.h"

QString notMended(const QString &title, const Error &error)
{
    return "Nie wszystkie dane w tabeli " + title + " udało się dostosować do tej wersji programu:\r\n\r\n"
        + reasonOf(error);
}

std::function<void()> repair(const QzTable &table, std::function<void()> work)
{
    return [&table, work = std::move(work)] {
        if (!mayWrite(database(), table.databaseName()))
            return;
        try {
            work();
        } catch (const Error &error) {
            if (!opensAllTheSame(error))
                throw;
            ErrorMsg(notMended(table.OutTableName(), error));
        }
    };
}
