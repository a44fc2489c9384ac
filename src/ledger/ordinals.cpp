/*
 * Numbers the ledger by day and key within each year or month, and keeps the cost of an insertion
 * small in a large book. The number shown is the stored "Lp" plus the sum of the KSIEGLP notes up
 * to the entry's day, so one note can move a whole tail of entries. A written entry takes the
 * number after the one before it; if others lie behind, its day is collected and handled once
 * before the commit, where a few hundred rows are rewritten and the rest of the period is noted.
 * Writing the notes back into KSIEGA later leaves the shown numbers as they are.
 */
#include "ledger/ordinals.h"

#include "base/currency.h"
#include "core/remembered.h"
#include "core/sharedfiles.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include "engine/beforecommit.h"
#include "engine/numberrows.h"
#include "ledger/offers.h"
#include <memory>

Numbering Numbering::ofFirm()
{
    const auto firm = [](const char *column) { return DM().CurrentFirmValue(column); };
    const auto kind = firm("Ksiegowosc").toInt();
    // A null first number means 1, but a stored 0 stays 0.
    return {.monthly = firm("LpMonthly").toBool(),
            .onlyRevenue = kind == Books::LumpSum || kind == Books::RentalAtLumpSum,
            .first = firm("Pierwszy wpis").isNull() ? 1 : firm("Pierwszy wpis").toInt(),
            .year = firm("W roku").toInt(),
            .month = firm("WMiesiacu").toInt()};
}

QDate Numbering::periodBegin(QDate date) const
{
    return QDate(date.year(), monthly ? date.month() : 1, 1);
}

QDate Numbering::periodEnd(QDate date) const
{
    // The step goes by calendar months: 10 February 2024 gives 1 February, then 1 March, then 29
    // February.
    return periodBegin(date).addMonths(monthly ? 1 : 12).addDays(-1);
}

int Numbering::firstNumber(QDate date) const
{
    // With first 35, year 2024 and month 3, monthly numbering starts March 2024 at 35 and April at
    // 1. Yearly numbering ignores the month.
    return date.year() == year && (!monthly || date.month() == month) ? first : 1;
}

/// `Numbering::isNumbered` in SQL.
static QString numberedRows(const Numbering &numbering)
{
    // Nulls count as 0 here. The column names carry no alias, so the condition fits queries on
    // KSIEGA with or without one. Change it together with `isNumbered` and the revenue test in
    // `numberWritten`, or single entries and whole periods are counted by different rules.
    const QString inLedger = R"(coalesce("Tylko rejestr VAT",0)=0)";
    return numbering.onlyRevenue ? inLedger + R"( AND (coalesce("Przychod",0)<>0 OR "@U" IS NOT NULL))" : inLedger;
}

QString numberSql(const QString &entry)
{
    // With notes of +2 from 5 May and -1 from 8 May, a stored 10 shows as 12 on 6 May and as 11 on
    // 9 May. A null "Lp" stays null.
    return QString(
               R"(("%1"."Lp"+coalesce((SELECT sum("Wiecej") FROM firm."KSIEGLP" WHERE "Od"<="%1"."Data wpisu"),0)))")
        .arg(entry);
}

QVariant numberOf(int entry)
{
    return database().value("SELECT " + numberSql("k") + R"( FROM firm."KSIEGA" AS "k" WHERE "@I"=?1)", {entry});
}

int numbersRaised(QDate day)
{
    // Without notes the sum is null, which becomes 0. It can be negative too, after deletions.
    return database().value(R"(SELECT sum("Wiecej") FROM firm."KSIEGLP" WHERE "Od"<=?1)", {day}).toInt();
}

RaisedNumbers::RaisedNumbers()
{
    int sum = 0;
    // Each day gets the running total, not its own note, which is why the rows must come in order
    // of days.
    for (const auto &[day, more] : rowsOf<QDate, int>(R"(SELECT "Od","Wiecej" FROM firm."KSIEGLP" ORDER BY "Od")"))
        m_from[day] = sum += more;
}

int RaisedNumbers::on(QDate day) const
{
    // The last note on or before the day counts; a day before the first note has 0.
    const auto next = m_from.upper_bound(day);
    return next == m_from.begin() ? 0 : std::prev(next)->second;
}

bool areNumbersRaised()
{
    return !database().value(R"(SELECT 1 FROM firm."KSIEGLP" LIMIT 1)").isNull();
}

static void raiseFrom(QDate day, int by)
{
    if (by == 0)
        return;
    // The Julian day is the key, so a second shift from the same day adds to its note instead of
    // making another row.
    database().execLater(R"(INSERT INTO firm."KSIEGLP"("@I","Od","Wiecej") VALUES(?1,?2,?3)
                            ON CONFLICT("@I") DO UPDATE SET "Wiecej"="KSIEGLP"."Wiecej"+excluded."Wiecej")",
                         {int(day.toJulianDay()), day, by});
    // Shifts that cancel each other must leave no row, because any row at all makes
    // `areNumbersRaised` answer true.
    database().execLater(R"(DELETE FROM firm."KSIEGLP" WHERE "Wiecej"=0)");
}

/// The number before an entry, by the first day of its period, its own day and its key.
static QString numberBefore(const Numbering &numbering)
{
    // Callers bind ?1 to ?3 in the order named above. An entry just stored without "Lp" is passed
    // over, and so is one that still has a number but should have none. The result is the number
    // as shown, with the notes added.
    return "(SELECT " + numberSql("k")
        + R"( FROM firm."KSIEGA" AS "k" WHERE "Data wpisu" BETWEEN ?1 AND ?2 AND ("Data wpisu"<?2 OR "@I"<?3)
              AND "Lp" IS NOT NULL AND )"
        + numberedRows(numbering) + R"( ORDER BY "Data wpisu" DESC,"@I" DESC LIMIT 1))";
}

PlaceInBooks placeInBooks(const Numbering &numbering, QDate date, int entry)
{
    // Behind means a later day of the period, or the same day with a higher key.
    const QString behind = R"((SELECT 1 FROM firm."KSIEGA" WHERE "Data wpisu" BETWEEN ?2 AND ?4
                               AND ("Data wpisu">?2 OR "@I">?3) AND "Lp" IS NOT NULL LIMIT 1))";
    const QVariantList values{numbering.periodBegin(date), date, entry, numbering.periodEnd(date)};
    const QVariantList found = database().select("SELECT " + numberBefore(numbering) + ',' + behind, values).value(0);
    const QVariant before = found.value(0);
    // No entry before it in the period means that it opens the period. Otherwise 41 before it
    // gives 42.
    return {before.isNull() ? numbering.firstNumber(date) : before.toInt() + 1, found.value(1).isNull()};
}

// The number due at this place. With 0 as the key, entries of the day itself with keys above 0 are
// left out, so it is the number with which the day starts.
static int numberAt(const Numbering &numbering, QDate date, int entry)
{
    const QVariant before =
        database().value("SELECT " + numberBefore(numbering), {numbering.periodBegin(date), date, entry});
    return before.isNull() ? numbering.firstNumber(date) : before.toInt() + 1;
}

/// Internal documents show the numbers of their entries.
static void tellDocuments(QDate from, QDate to)
{
    // Spares the update with its joins where a firm has no such documents.
    if (database().value(R"(SELECT 1 FROM firm."DOWWEW" LIMIT 1)").isNull())
        return;
    // It reads the numbers as shown, so it has to run after both KSIEGA and the notes have their
    // new state.
    database().execLater(R"(UPDATE firm."DOWWEW" SET "Lp"=(SELECT )" + numberSql("k")
                             + R"( FROM firm."KSIEGA" AS "k" WHERE "k"."@I"="@I_KSIEGI")
                            WHERE "@I_KSIEGI" IN (SELECT "d"."@I_KSIEGI" FROM firm."DOWWEW" AS "d"
                                                  JOIN firm."KSIEGA" AS "k" ON "k"."@I"="d"."@I_KSIEGI"
                                                  WHERE "k"."Data wpisu" BETWEEN ?1 AND ?2))",
                         {from, to});
}

/// Those of one period, but not their documents. What was noted within these days moves behind them, so that later ones
/// keep their numbers.
static bool renumberPeriod(const Numbering &numbering, QDate from, QDate to)
{
    const QVariantList days{from, to};
    // The sum is taken before the delete below, which would lose it.
    const auto [rows, noted] =
        rowsOf<int, int>(R"(SELECT count(*),sum("Wiecej") FROM firm."KSIEGLP" WHERE "Od" BETWEEN ?1 AND ?2)", days)
            .at(0);
    // Removed notes count as a change even if no "Lp" is rewritten, so that the documents are
    // brought up to date.
    const bool changed = rows > 0;
    if (changed)
        database().execLater(R"(DELETE FROM firm."KSIEGLP" WHERE "Od" BETWEEN ?1 AND ?2)", days);
    // A note of +3 on 5 May, within 1 to 10 May, becomes +3 on 11 May: the sum for later days is
    // the same as before.
    raiseFrom(to.addDays(1), noted);
    // The stored number is the one before these days, less what notes still add, plus a running
    // count. With 41 before and notes of 3, the first entry gets 41-3+1=39 and shows 42. Where
    // nothing is before, ?5 is one below the first number. Entries that should have no number get
    // null, and rows that are right already are not written. All days must lie in one period,
    // since the count doesn't start again.
    return database().exec(
               QString(R"(WITH "new" AS MATERIALIZED (
                       SELECT "@I" AS "id",CASE WHEN %1 THEN coalesce(%2,?5)-?6+sum(CASE WHEN %1 THEN 1 ELSE 0 END)
                                                    OVER (ORDER BY "Data wpisu","@I") END AS "number"
                       FROM firm."KSIEGA" WHERE "Data wpisu" BETWEEN ?2 AND ?4)
                   UPDATE firm."KSIEGA" SET "Lp"="new"."number" FROM "new"
                   WHERE "@I"="new"."id" AND "Lp" IS DISTINCT FROM "new"."number")")
                   .arg(numberedRows(numbering), numberBefore(numbering)),
               {numbering.periodBegin(from), from, 0, to, numbering.firstNumber(from) - 1, numbersRaised(from)})
        > 0
        || changed;
}

using Days = std::vector<std::pair<QDate, QDate>>; ///< from the first to the last one, in each period

static Days allDays(const Numbering &numbering, QDate from, QDate to)
{
    Days days;
    // Numbered by year, 5 November 2023 to 10 February 2024 gives two pairs: up to 31 December,
    // and from 1 January.
    for (QDate day = from; day <= to; day = numbering.periodEnd(day).addDays(1))
        days.emplace_back(day, std::min(to, numbering.periodEnd(day)));
    return days;
}

/// Those between which entries have other numbers than they should.
static Days wrongDays(const Numbering &numbering, QDate from, QDate to)
{
    const QString sql = R"(SELECT "Data wpisu","Lp",)" + numberedRows(numbering)
        + R"( FROM firm."KSIEGA" WHERE "Data wpisu" BETWEEN ?1 AND ?2 ORDER BY "Data wpisu","@I")";
    const RaisedNumbers raised;
    Days wrong;
    QDate end;
    int next = 0;
    for (const auto &[day, stored, isNumbered] :
         numberRows<QDate, std::optional<int>, bool>(database(), sql, dayParts(database(), from, to))) {
        // At the first entry of each period the count starts anew. In the first period it goes on
        // from the entries before `from`.
        if (!end.isValid() || day > end) {
            next = numberAt(numbering, std::max(from, numbering.periodBegin(day)), 0);
            end = numbering.periodEnd(day);
        }
        const auto number = stored ? std::optional(*stored + raised.on(day)) : std::nullopt;
        // The count goes by what should be there, not by what is stored, so one wrong number
        // doesn't make those after it look wrong. An entry that should have none must have null,
        // and takes no number from the count.
        if (number == (isNumbered ? std::optional(next++) : std::nullopt))
            continue;
        // One span for each period, from its first wrong entry to its last; right ones between are
        // included.
        if (wrong.empty() || wrong.back().first < numbering.periodBegin(day))
            wrong.emplace_back(day, day);
        wrong.back().second = day;
    }
    return wrong;
}

bool renumber(const Numbering &numbering, QDate from, QDate to)
{
    if (to < from)
        throw Error("Błąd - data końcowa nie może być wcześniejsza od początkowej.");
    // The search runs before the transaction is opened. These counts tell afterwards whether
    // somebody wrote to either table meanwhile.
    const auto changes = [] { return changesOf({"KSIEGA", "KSIEGLP"}); };
    const QList<qint64> before = changes();
    Days wrong;
    if (!isDatabaseOnServer()) // which would send all that it can look through by itself
        wrong = wrongDays(numbering, from, to);
    Transaction together(database(), database().firmFolder());
    // What was found may be outdated then, so every period in the range is done in full.
    if (isDatabaseOnServer() || changes() != before)
        wrong = allDays(numbering, from, to);
    bool changed = false;
    for (const auto &[first, last] : wrong)
        changed |= renumberPeriod(numbering, first, last);
    if (changed)
        tellDocuments(from, to);
    together.commit();
    return changed;
}

/// The day up to which so many entries lie. Without a limit a day can hold any number of them.
static QDate lastOf(int entries, QDate from, QDate to)
{
    if (from == to)
        return to;
    // The offset skips that many entries and takes the day of the next one, so a day is never
    // split. Where fewer are left, the span reaches to its end.
    const QVariant day = database().value(
        R"(SELECT "Data wpisu" FROM firm."KSIEGA" WHERE "Data wpisu" BETWEEN ?1 AND ?2 ORDER BY "Data wpisu"
           LIMIT 1 OFFSET ?3)",
        {from, to, entries});
    return day.isNull() ? to : day.toDate();
}

/// The entries of these days are right among themselves, and follow those before them.
static bool shiftDays(const Numbering &numbering, QDate from, QDate to)
{
    const QVariant number =
        database().value("SELECT " + numberSql("k") + R"( FROM firm."KSIEGA" AS "k" WHERE "Data wpisu" BETWEEN ?1 AND ?2
                                                       AND "Lp" IS NOT NULL ORDER BY "Data wpisu","@I" LIMIT 1)",
                         {from, to});
    // If the entry before has 120 and the first one here also shows 120, 121 is due and all move
    // by 1. It must run after the days before have been renumbered, since it reads their numbers.
    const int by = number.isNull() ? 0 : numberAt(numbering, from, 0) - number.toInt();
    if (by == 0)
        return false;
    raiseFrom(from, by);
    // Takes the shift back behind the last day, so that the next period keeps its own numbers.
    raiseFrom(to.addDays(1), -by);
    return true;
}

bool renumberBehind(const Numbering &numbering, const std::set<QDate> &days)
{
    // The division below and the access to the first and last day need at least one.
    if (days.empty())
        return false;
    // About 500 entries are shared out among the days: two days get 250 each. Above 500 days it is
    // 0, and each step still does at least one whole day.
    const int entriesAtOnce = 500 / int(days.size());
    Transaction together(database(), database().firmFolder());
    bool changed = false;
    QDate done;
    for (const QDate day : days) {
        // This day was rewritten together with an earlier one.
        if (done.isValid() && day <= done)
            continue;
        const QDate end = numbering.periodEnd(day);
        done = lastOf(entriesAtOnce, day, end);
        changed |= renumberPeriod(numbering, day, done);
        // If another changed day lies in this rest, the shift is right up to there, and its own
        // turn corrects what follows.
        if (done < end)
            changed |= shiftDays(numbering, done.addDays(1), end);
    }
    if (changed)
        tellDocuments(*days.begin(), numbering.periodEnd(*days.rbegin()));
    together.commit();
    return changed;
}

void closeNumbers(const Numbering &numbering, QDate date)
{
    struct ChangedDays {
        Numbering numbering;
        std::set<QDate> days;
    };
    // The callback owns the collected days, while this only observes them. Once the callback is
    // gone, the next call starts a new collection and registers again.
    static std::weak_ptr<ChangedDays> current;
    auto changed = current.lock();
    if (!changed) {
        current = changed = std::make_shared<ChangedDays>(numbering);
        // The days are taken out before they are worked on, so the collection is empty afterwards.
        // The numbering is that of the first call.
        beforeCommit(database(), [changed] { renumberBehind(changed->numbering, std::exchange(changed->days, {})); });
    }
    changed->days.insert(date);
}

void numberWritten(const Numbering &numbering, int entry)
{
    const auto [date, onlyRegister, isRevenue] =
        rowsOf<QDate, bool, bool>(R"(SELECT "Data wpisu","Tylko rejestr VAT",coalesce("Przychod",0)<>0 OR "@U"
                                     IS NOT NULL FROM firm."KSIEGA" WHERE "@I"=?1)",
                                  {entry})
            .at(0);
    if (!numbering.isNumbered(onlyRegister, isRevenue))
        return;
    const PlaceInBooks place = placeInBooks(numbering, date, entry);
    // Notes add to what is stored: where 57 is due and they make 4, 53 is written.
    database().exec(R"(UPDATE firm."KSIEGA" SET "Lp"=?2 WHERE "@I"=?1)", {entry, place.number - numbersRaised(date)});
    if (!place.isLast)
        closeNumbers(numbering, date);
}

/// From the first day that is noted, as far as some thousand entries; others can write between.
static void writeSome()
{
    constexpr int entriesAtOnce = 2'000;
    Transaction together(database(), database().firmFolder());
    // For days from the first note up to the second, the sum of notes is the first one alone, so a
    // single amount fits all of them. Two rows are enough to know both ends.
    const auto noted =
        database().select(R"(SELECT "Od",sum("Wiecej") FROM firm."KSIEGLP" GROUP BY "Od" ORDER BY "Od" LIMIT 2)");
    if (!noted.isEmpty()) { // another computer may have gone on meanwhile
        const QDate from = noted[0][0].toDate();
        const QDate end = noted.size() == 1 ? QDate(9999, 12, 30) : noted[1][0].toDate().addDays(-1);
        const QDate last = lastOf(entriesAtOnce, from, end);
        // A note without a valid day raises nothing, but is still deleted below.
        const int by = from.isValid() ? noted[0][1].toInt() : 0;
        database().exec(R"(UPDATE firm."KSIEGA" SET "Lp"="Lp"+?3 WHERE "Data wpisu" BETWEEN ?1 AND ?2
                           AND "Lp" IS NOT NULL)",
                        {from, last, by});
        // By its day, not by its key: in a damaged table these can differ, and this would never end.
        database().exec(R"(DELETE FROM firm."KSIEGLP" WHERE "Od" IS ?1)", {from});
        // The rest is noted from the next day. With +3 on 10 May and -1 on 20 May, a pass that
        // reaches 19 May leaves +2 on 20 May, the same sum as before.
        if (last < QDate(9999, 12, 30))
            raiseFrom(last.addDays(1), by);
    }
    together.commit();
}

void writeNumbers()
{
    // Each pass commits by itself and moves the first note onward or removes it, so a stop between
    // passes leaves the shown numbers right.
    while (areNumbersRaised())
        writeSome();
}

void finishOldNumbers(const Numbering &numbering)
{
    const auto noted = [] {
        return rowsOf<QDate, QDate>("SELECT first,last FROM firm.lidvar_renumber ORDER BY first,last");
    };
    // Looks before a transaction is opened, and reads the days again inside it.
    if (noted().empty())
        return;
    Transaction together(database(), database().firmFolder());
    for (const auto &[from, to] : noted())
        if (from.isValid())
            renumber(numbering, from, to);
    // Deleted in the same transaction as the renumbering: if that fails, the days stay noted for
    // the next time. Rows without a valid first day go too.
    database().exec("DELETE FROM firm.lidvar_renumber");
    together.commit();
}
