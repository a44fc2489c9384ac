#pragma once

#include <QDate>
#include <QDeadlineTimer>
#include <QStringList>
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
        QString months; ///< which ones: a condition on "month", as "2021-03", by `new` and `old`
    };

    using Months = std::array<QString, 12>;
    /// What the books say of some stretches of days in one year, each in one month. The texts of several readings,
    /// joined by ";", say what one text of all these days would.
    using Read = std::function<Months(const QString &folder, const QList<QVariantList> &stretches)>;

    MonthSums(const QString &name, const std::vector<Change> &changes, Read read)
        : m_name("lidvar_" + name), m_changes(changes), m_read(std::move(read))
    {
    }

    /// Not those of small books, which are read as quickly, nor on a server.
    static bool areKept(const QString &folder);
    /// Those of a year. Months that aren't kept yet are read.
    Months ofYear(const QString &folder, int year) const;
    /// The same for all months from the first day's to the last one's.
    QStringList ofMonths(const QString &folder, QDate first, QDate last) const;
    bool areMissing(const QString &folder, int year) const; ///< those of any month
    /// Reads on in a month of the year that isn't kept, a day at a time until `end`, and keeps it when it is whole.
    /// Answers whether there is more to do.
    bool readAhead(const QString &folder, int year, QDeadlineTimer end) const;

private:
    bool isPrepared(const QString &folder) const;
    void prepare(const QString &folder) const;
    QStringList keptOf(const QString &folder, QDate first, QDate last) const; ///< null where there are none
    /// Those that aren't null, unless something has changed since they were read, or somebody else writes now.
    void keep(const QString &folder, QDate first, const QStringList &added, const QList<qint64> &changes) const;

    /// A month that is being read ahead.
    struct Part {
        QString folder;
        QDate month, next; ///< null: none
        QStringList sums;
        QList<qint64> changes; ///< of its tables, since which nothing may have changed
    };

    const QString m_name; ///< of the table
    const std::vector<Change> m_changes;
    const Read m_read;
    mutable Part m_part;
};
