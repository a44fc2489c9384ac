#include "core/repair.h"

#include "core/opendatabase.h"
#include "engine/server/serverupkeep.h"

std::function<void()> repair(const QzTable &table, std::function<void()> work)
{
    return [&table, work = std::move(work)] {
        if (mayWrite(database(), table.databaseName()))
            work();
    };
}
