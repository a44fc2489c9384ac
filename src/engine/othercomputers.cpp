#include "engine/othercomputers.h"

#include "engine/database_p.h"

void setPatience(Database &database, int milliseconds)
{
    database.d().store->patience = milliseconds;
}

Impatient::Impatient(Database &database)
    : m_database(database), m_before(std::exchange(database.d().store->patience, 200))
{
}

Impatient::~Impatient()
{
    m_database.d().store->patience = m_before;
}

bool tidyUp(Database &database)
{
    return database.d().store->tidyUp();
}

void refuseTypedRows(Database &database, const QString &folder, const QString &table, const QList<int> &keys)
{
    const qint64 place = Locks::table(table);
    QList<qint64> subjects;
    for (const int key : keys)
        subjects << Locks::row(place, key);
    if (const auto held = database.d().store->locks(folder)->holders(subjects); !held.isEmpty())
        throwLocked(database, ErrorKind::RecordLocked, QStringLiteral("Record locked by another user."),
                    folder + u'/' + table, *held.begin());
}

QHash<int, QString> typistsOf(Database &database, const QString &folder, const QString &table, const QList<int> &keys)
{
    const qint64 place = Locks::table(table);
    QHash<qint64, int> subjects;
    for (const int key : keys)
        subjects.insert(Locks::row(place, key), key);
    QHash<int, QString> typists;
    for (const auto &[subject, holder] : database.d().store->locks(folder)->holders(subjects.keys()).asKeyValueRange())
        typists.insert(subjects[subject], database.d().store->nameOf(holder));
    return typists;
}

bool isTyped(Database &database, const QString &folder, const QString &table, int key)
{
    return database.d().store->locks(folder)->isTyped(Locks::row(table, key));
}

bool wasAbandoned(Database &database)
{
    return database.d().store->wasAbandoned();
}

QStringList settleAbandoned(Database &database)
{
    return database.d().store->settleAbandoned();
}

QStringList awaitedUsers(Database &database)
{
    return database.d().store->awaited();
}

void awaitNoLonger(Database &database)
{
    database.d().store->awaitNoLonger();
}

void leaveWord(Database &database, const QString &word)
{
    database.d().store->leaveWord(word);
}
