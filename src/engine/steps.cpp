#include "engine/steps.h"

#include "engine/database_p.h"
#include <QElapsedTimer>
#include <QScopedValueRollback>

void runInSteps(Database &database, const QString &folder, const std::function<bool()> &step)
{
    constexpr int longestWait = 300; // milliseconds
    if (database.inTransaction()) { // which is to be all or nothing
        while (step())
            ;
        return;
    }
    std::unique_ptr<Transaction> shared;
    const auto end = [&shared] {
        if (const auto ended = std::exchange(shared, nullptr)) // what runs after it may come here again
            ended->commit();
    };
    const QScopedValueRollback<std::function<void()>> running(database.d().endSteps, end);
    QElapsedTimer time;
    for (bool goesOn = true; goesOn;) {
        if (!shared) {
            shared = std::make_unique<Transaction>(database, folder);
            time.start();
        }
        try {
            goesOn = step();
        } catch (...) {
            end();
            throw;
        }
        if (!goesOn || time.elapsed() > longestWait)
            end();
    }
}

void endSteps(Database &database)
{
    if (database.d().endSteps && database.d().depth == 1) // else in the midst of one
        database.d().endSteps();
}

void Database::Private::endStepsElsewhere(const QString &schema)
{
    if (depth > 0 && !isWritingTo(schema))
        ::endSteps(q);
}
