/*
 * Marks the connection as ahead while the questions run; the mark goes back even when one throws.
 */
#include "engine/askahead.h"

#include "engine/database_p.h"
#include <QScopedValueRollback>

void askAhead(Database &database, const std::function<void()> &questions)
{
    if (!database.d().store->isServer())
        return;
    const QScopedValueRollback ahead(database.d().connection.isAhead, true);
    questions();
}
