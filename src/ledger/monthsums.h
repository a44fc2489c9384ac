#pragma once

#include <QDate>
#include <QString>
#include <array>
#include <functional>
#include <vector>

/// What the books of a month add up to, as a text. The file of a firm with large books keeps it, and drops the sums of
/// a month by itself when something in it changes, whoever writes there: so a declaration reads the months that changed
/// since the last one, and no others.
class MonthSums {
public:
    /// A change after which some months are no longer right, as SQLite's triggers tell it. Who alters one gives it
    /// another name: files have those that they were given.
    struct Change {
        QString name;
        QString after; ///< `INSERT ON "KSIEGA"`
        QString months; ///< "2021-03", as many as SQL finds by `new` and `old`
    };

    MonthSums(const QString &name, const std::vector<Change> &changes)
        : m_name("lidvar_" + name), m_changes(changes) { }

    /// Not those of small books, which are read as quickly, nor on a server.
    static bool areKept(const QString &folder);
    /// Those of a year. `read` makes the text of a month that isn't kept yet.
    std::array<QString, 12> ofYear(const QString &folder, int year,
                                   const std::function<QString(QDate from, QDate to)> &read) const;

private:
    using Months = std::array<QString, 12>;
    bool isPrepared(const QString &folder) const;
    void prepare(const QString &folder) const;
    Months keptOf(const QString &folder, int year) const; ///< null where there are none

    const QString m_name; ///< of the table
    const std::vector<Change> m_changes;
};
