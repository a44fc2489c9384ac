#include "ledger/monthsums.h"

#include "core/remembered.h"
#include "core/sharedfiles.h"
#include "core/typedrows.h"
#include "engine/othercomputers.h"
#include "engine/readtogether.h"
#include <algorithm>
#include <map>
#include <utility>

bool MonthSums::areKept(const QString &folder)
{
    constexpr int large = 20'000; // entries ever made
    return !isDatabaseOnServer()
        && database().value(QString(R"(SELECT max("@I") FROM %1."KSIEGA")").arg(database().schema(folder))).toInt()
        > large;
}

/// Sums without all triggers may be old.
bool MonthSums::isPrepared(const QString &folder) const
{
    QStringList triggers;
    for (const Change &change : m_changes)
        triggers << m_name + '.' + change.name;
    const QString sql = QString("SELECT count(*) FROM %1.sqlite_schema WHERE type='trigger' AND name IN (%2)")
                            .arg(database().schema(folder), "?" + QString(",?").repeated(triggers.size() - 1));
    return database().value(sql, QVariantList(triggers.begin(), triggers.end())).toInt() == triggers.size();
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

static qsizetype monthsBetween(QDate first, QDate last)
{
    return 12 * (last.year() - first.year()) + last.month() - first.month();
}

/// Of a month in which there is nothing, which is known.
static QString known(const QString &sums)
{
    return sums.isNull() ? "" : sums;
}

static QString nameOf(QDate month)
{
    return month.toString("yyyy-MM");
}

QStringList MonthSums::keptOf(const QString &folder, QDate first, QDate last) const
{
    QStringList months(monthsBetween(first, last) + 1);
    for (const auto &[month, sums] :
         rowsOf<QString, QString>(QString("SELECT month,sums FROM %1.%2 WHERE month BETWEEN ?1 AND ?2")
                                      .arg(database().schema(folder), m_name),
                                  {nameOf(first), nameOf(last)}))
        months[monthsBetween(first, QDate::fromString(month, "yyyy-MM"))] = known(sums);
    return months;
}

/// The tables from which sums are read.
static QList<qint64> changesIn(const QString &folder)
{
    return changesOf({"KSIEGA", "KSIEGPOZ", "KSIEGVAT"}, folder);
}

void MonthSums::keep(const QString &folder, QDate first, const QStringList &added, const QList<qint64> &changes) const
{
    const Impatient nobodyWaitsForThis(database());
    Transaction together(database(), folder);
    if (changesIn(folder) != changes)
        return;
    if (!isPrepared(folder))
        prepare(folder);
    const QStringList kept = keptOf(folder, first, first.addMonths(int(added.size()) - 1));
    for (int i = 0; i < added.size(); ++i)
        if (!added[i].isNull() && kept[i].isNull())
            database().exec(
                QString("INSERT INTO %1.%2(month,sums) VALUES(?1,?2)").arg(database().schema(folder), m_name),
                {nameOf(first.addMonths(i)), added[i]});
    together.commit();
}

static QDate beginOf(int year)
{
    return {year, 1, 1};
}

static QDate endOf(int year)
{
    return {year, 12, 31};
}

bool MonthSums::areMissing(const QString &folder, int year) const
{
    return !isPrepared(folder) || std::ranges::any_of(keptOf(folder, beginOf(year), endOf(year)), &QString::isNull);
}

/// Short ones, so that several threads end together.
static void addStretches(QList<QVariantList> &stretches, QDate month)
{
    constexpr int days = 8;
    const QDate last = month.addMonths(1).addDays(-1);
    for (QDate first = month; first <= last; first = first.addDays(days))
        stretches.push_back({first, std::min(first.addDays(days - 1), last)});
}

QStringList MonthSums::ofMonths(const QString &folder, QDate first, QDate last) const
{
    first = first.addDays(1 - first.day());
    QStringList months(monthsBetween(first, last) + 1), added(months.size());
    QList<qint64> changes;
    {
        const ReadTogether oneMoment(database());
        if (isPrepared(folder))
            months = keptOf(folder, first, last);
        std::map<int, QList<QVariantList>> missing; // by year
        for (int i = 0; i < months.size(); ++i)
            if (const QDate month = first.addMonths(i); months[i].isNull())
                addStretches(missing[month.year()], month);
        if (missing.empty())
            return months;
        changes = changesIn(folder);
        for (const auto &[year, stretches] : missing) {
            const Months read = m_read(folder, stretches);
            for (int i = 0; i < months.size(); ++i)
                if (const QDate month = first.addMonths(i); month.year() == year && months[i].isNull())
                    months[i] = added[i] = known(read[std::size_t(month.month() - 1)]);
        }
    }
    try {
        keep(folder, first, added, changes);
    } catch (const Error &) { // somebody writes, or we write elsewhere: they are read again
    }
    return months;
}

MonthSums::Months MonthSums::ofYear(const QString &folder, int year) const
{
    Months months;
    std::ranges::copy(ofMonths(folder, beginOf(year), endOf(year)), months.begin());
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
        const QStringList months = keptOf(folder, beginOf(year), endOf(year));
        const auto missing = std::ranges::find_if(months, &QString::isNull);
        if (missing == months.end()) // what is begun may be of another year
            return false;
        const QDate month = beginOf(year).addMonths(int(missing - months.begin()));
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
    keep(folder, whole.month, {whole.sums.join(';')}, whole.changes);
    return true;
}
