#include "ledger/monthsums.h"

#include "core/remembered.h"
#include "core/sharedfiles.h"
#include "core/typedrows.h"
#include "engine/othercomputers.h"
#include "engine/readtogether.h"
#include <algorithm>
#include <utility>

bool MonthSums::areKept(const QString &folder)
{
    constexpr int large = 20'000; // entries ever made
    return !isDatabaseOnServer()
        && database().value(QString(R"(SELECT max("@I") FROM %1."KSIEGA")").arg(database().schema(folder))).toInt()
        > large;
}

static bool hasTrigger(const QString &folder, const QString &name)
{
    return !database()
                .value(QString("SELECT 1 FROM %1.sqlite_schema WHERE type='trigger' AND name=?1")
                           .arg(database().schema(folder)),
                       {name})
                .isNull();
}

/// Sums without all triggers may be old.
bool MonthSums::isPrepared(const QString &folder) const
{
    return std::ranges::all_of(m_changes,
                               [&](const Change &change) { return hasTrigger(folder, m_name + '.' + change.name); });
}

void MonthSums::prepare(const QString &folder) const
{
    const QString schema = database().schema(folder);
    database().exec(QString("DROP TABLE IF EXISTS %1.%2").arg(schema, m_name));
    database().exec(QString("CREATE TABLE %1.%2(month TEXT PRIMARY KEY, sums TEXT)").arg(schema, m_name));
    const auto nameOf = [&](const QString &change) { return schema + ".\"" + change + '"'; };
    for (const auto &[before] :
         rowsOf<QString>(QString("SELECT name FROM %1.sqlite_schema WHERE type='trigger' AND name LIKE ?1").arg(schema),
                         {m_name + ".%"}))
        database().exec("DROP TRIGGER " + nameOf(before));
    for (const Change &change : m_changes)
        database().exec("CREATE TRIGGER " + nameOf(m_name + '.' + change.name) + " AFTER " + change.after
                        + " BEGIN DELETE FROM " + m_name + " WHERE " + change.months + "; END");
}

MonthSums::Months MonthSums::keptOf(const QString &folder, int year) const
{
    Months months;
    for (const auto &[month, sums] :
         rowsOf<QString, QString>(QString("SELECT month,sums FROM %1.%2 WHERE month BETWEEN ?1 AND ?2")
                                      .arg(database().schema(folder), m_name),
                                  {QDate(year, 1, 1).toString("yyyy-MM"), QDate(year, 12, 1).toString("yyyy-MM")}))
        months[std::size_t(month.last(2).toInt() - 1)] = sums.isNull() ? "" : sums;
    return months;
}

/// The tables from which sums are read.
static QList<qint64> changesIn(const QString &folder)
{
    return changesOf({"KSIEGA", "KSIEGPOZ", "KSIEGVAT"}, folder);
}

void MonthSums::keep(const QString &folder, int year, const Months &added, const QList<qint64> &changes) const
{
    const Impatient nobodyWaitsForThis(database());
    Transaction together(database(), folder);
    if (changesIn(folder) != changes)
        return;
    if (!isPrepared(folder))
        prepare(folder);
    const Months kept = keptOf(folder, year);
    for (std::size_t i = 0; i < added.size(); ++i)
        if (!added[i].isNull() && kept[i].isNull())
            database().exec(
                QString("INSERT INTO %1.%2(month,sums) VALUES(?1,?2)").arg(database().schema(folder), m_name),
                {QDate(year, int(i) + 1, 1).toString("yyyy-MM"), added[i]});
    together.commit();
}

bool MonthSums::areMissing(const QString &folder, int year) const
{
    return !isPrepared(folder) || std::ranges::any_of(keptOf(folder, year), &QString::isNull);
}

/// Short ones, so that several threads end together.
static void addStretches(QList<QVariantList> &stretches, QDate month)
{
    constexpr int days = 8;
    const QDate last = month.addMonths(1).addDays(-1);
    for (QDate first = month; first <= last; first = first.addDays(days))
        stretches.push_back({first, std::min(first.addDays(days - 1), last)});
}

MonthSums::Months MonthSums::ofYear(const QString &folder, int year) const
{
    Months months, added;
    QList<qint64> changes;
    {
        const ReadTogether oneMoment(database());
        if (isPrepared(folder))
            months = keptOf(folder, year);
        QList<QVariantList> missing;
        for (int month = 1; month <= 12; ++month)
            if (months[std::size_t(month - 1)].isNull())
                addStretches(missing, QDate(year, month, 1));
        if (missing.isEmpty())
            return months;
        changes = changesIn(folder);
        const Months read = m_read(folder, missing);
        for (std::size_t i = 0; i < months.size(); ++i)
            if (months[i].isNull())
                months[i] = added[i] = read[i].isNull() ? "" : read[i];
    }
    try {
        keep(folder, year, added, changes);
    } catch (const Error &) { // somebody writes, or we write elsewhere: they are read again
    }
    return months;
}

bool MonthSums::readAhead(const QString &folder, int year, QDeadlineTimer end) const
{
    const Impatient nobodyWaitsForThis(database());
    if (!isPrepared(folder)) {
        Transaction together(database(), folder);
        prepare(folder);
        together.commit();
        return true;
    }
    const QList<qint64> changes = changesIn(folder);
    if (m_part.month.isNull() || m_part.folder != folder || m_part.month.year() != year || m_part.changes != changes) {
        const Months months = keptOf(folder, year);
        const auto missing = std::ranges::find_if(months, &QString::isNull);
        if (missing == months.end()) // what is begun may be of another year
            return false;
        const QDate month(year, int(missing - months.begin()) + 1, 1);
        m_part = {folder, month, month, {}, changes};
    }
    const QDate behind = m_part.month.addMonths(1);
    do {
        m_part.sums << m_read(folder, {{m_part.next, m_part.next}})[std::size_t(m_part.next.month() - 1)];
        m_part.next = m_part.next.addDays(1);
    } while (m_part.next < behind && !end.hasExpired());
    if (m_part.next < behind)
        return true;
    const Part whole = std::exchange(m_part, {});
    Months added;
    added[std::size_t(whole.month.month() - 1)] = whole.sums.join(';');
    keep(folder, year, added, whole.changes);
    return true;
}
