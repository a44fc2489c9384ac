#pragma once

#include <QList>
#include <QString>

class Database;

/// Rows that others refer to and that are gone. They are made again, with their keys and "NN…" for a name, so that the
/// user sees what belongs together and can say what it was.
class MissingRows {
public:
    struct Link {
        QString detail;
        QString field;
        QString master;
    };
    /// The counted references between tables that lie in that folder. A group of users is not among them: a user
    /// without one is not let in, and is to stay so.
    static QList<Link> links(const QString &folder);

    void add(const QString &folder, const Link &link);
    void addAll(const QString &folder);

    QString nextFiller() { return "NN" + QString::number(m_fillers++); }
    /// One that no row of the table has in that column, also when blanks follow it there.
    QString nextFiller(Database &database, const QString &folder, const QString &table, const QString &column);

private:
    int m_fillers = 0;
};
