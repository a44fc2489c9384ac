#include "ledger/ordinals.h"

#include "core/opendatabase.h"
#include "data/dm.h"
#include "engine/beforecommit.h"
#include "ledger/offers.h"

Numbering Numbering::ofFirm()
{
    const auto firm = [](const char *column) { return DM().CurrentFirmValue(column); };
    const auto kind = firm("Ksiegowosc").toInt();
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
    return periodBegin(date).addMonths(monthly ? 1 : 12).addDays(-1);
}

int Numbering::firstNumber(QDate date) const
{
    return date.year() == year && (!monthly || date.month() == month) ? first : 1;
}

/// `Numbering::isNumbered` in SQL.
static QString numberedRows(const Numbering &numbering)
{
    const QString inLedger = R"(coalesce("Tylko rejestr VAT",0)=0)";
    return numbering.onlyRevenue ? inLedger + R"( AND (coalesce("Przychod",0)<>0 OR "@U" IS NOT NULL))" : inLedger;
}

int numberAt(const Numbering &numbering, QDate date, int entry)
{
    const QVariant before = database().value(
        R"(SELECT "Lp" FROM firm."KSIEGA" WHERE "Data wpisu" BETWEEN ?1 AND ?2 AND ("Data wpisu"<?2 OR "@I"<?3)
           AND "Lp" IS NOT NULL AND )"
            + numberedRows(numbering) + R"( ORDER BY "Data wpisu" DESC,"@I" DESC LIMIT 1)",
        {numbering.periodBegin(date), date, entry});
    return before.isNull() ? numbering.firstNumber(date) : before.toInt() + 1;
}

/// Those of one period.
static int renumberPeriod(const Numbering &numbering, QDate from, QDate to)
{
    const QVariantList days{from, to};
    const int changed = database().exec(QString(R"(WITH "new" AS MATERIALIZED (
                       SELECT "@I" AS "id",CASE WHEN %1 THEN ?3+sum(CASE WHEN %1 THEN 1 ELSE 0 END)
                                                    OVER (ORDER BY "Data wpisu","@I") END AS "number"
                       FROM firm."KSIEGA" WHERE "Data wpisu" BETWEEN ?1 AND ?2)
                   UPDATE firm."KSIEGA" SET "Lp"="new"."number" FROM "new"
                   WHERE "@I"="new"."id" AND "Lp" IS DISTINCT FROM "new"."number")")
                                            .arg(numberedRows(numbering)),
                                        {from, to, numberAt(numbering, from, 0) - 1});
    static const QString linked =
        R"(SELECT "@I" FROM firm."KSIEGA" WHERE "Data wpisu" BETWEEN ?1 AND ?2 AND "Powiazanie_DW">0)";
    if (changed > 0 && !database().value(linked + " LIMIT 1", days).isNull())
        database().exec(R"(UPDATE firm."DOWWEW" SET "Lp"=(SELECT "Lp" FROM firm."KSIEGA" AS "k"
                                                          WHERE "k"."@I"="@I_KSIEGI") WHERE "@I_KSIEGI" IN ()"
                            + linked + ")",
                        days);
    return changed;
}

int renumber(const Numbering &numbering, QDate from, QDate to)
{
    if (to < from)
        throw Error("Błąd - data końcowa nie może być wcześniejsza od początkowej.");
    Transaction together(database(), database().firmFolder());
    int changed = 0;
    for (QDate day = from; day <= to; day = numbering.periodEnd(day).addDays(1))
        changed += renumberPeriod(numbering, day, std::min(to, numbering.periodEnd(day)));
    together.commit();
    return changed;
}

/// The day up to which some thousand entries lie. Without a limit a day can hold any number of them.
static QDate lastAtOnce(QDate from, QDate to)
{
    constexpr int entriesAtOnce = 2'000;
    const QVariant day = database().value(
        R"(SELECT "Data wpisu" FROM firm."KSIEGA" WHERE "Data wpisu" BETWEEN ?1 AND ?2 ORDER BY "Data wpisu"
           LIMIT 1 OFFSET ?3)",
        {from, to, entriesAtOnce});
    return day.isNull() ? to : day.toDate();
}

/// What was noted, as one stretch: numbers that are right cost little.
static std::pair<QDate, QDate> dueDays()
{
    const auto days = database().select("SELECT min(first),max(last) FROM firm.lidvar_renumber").first();
    return {days[0].toDate(), days[1].toDate()};
}

int renumberSoon(const Numbering &numbering, QDate from, QDate to)
{
    Transaction together(database(), database().firmFolder());
    const QDate last = lastAtOnce(from, to);
    const int changed = renumber(numbering, from, last);
    if (last < to)
        database().exec("INSERT INTO firm.lidvar_renumber VALUES(?1,?2)", {last.addDays(1), to});
    together.commit();
    return changed;
}

void closeNumbers(const Numbering &numbering, QDate date)
{
    struct Days {
        Numbering numbering;
        std::optional<std::pair<QDate, QDate>> due;
    };
    static std::weak_ptr<Days> current;
    auto days = current.lock();
    if (!days) {
        current = days = std::make_shared<Days>(numbering);
        beforeCommit(database(), [days] {
            if (const auto due = std::exchange(days->due, {}))
                renumberSoon(days->numbering, due->first, due->second);
        });
    }
    const QDate last = numbering.periodEnd(date);
    days->due = days->due ? std::pair{std::min(days->due->first, date), std::max(days->due->second, last)}
                          : std::pair{date, last};
}

void numberWritten(const Numbering &numbering, int entry)
{
    const QVariantList row = database()
                                 .select(R"(SELECT "Data wpisu","Tylko rejestr VAT",coalesce("Przychod",0)<>0 OR "@U"
                                            IS NOT NULL FROM firm."KSIEGA" WHERE "@I"=?1)",
                                         {entry})
                                 .first();
    if (!numbering.isNumbered(row[1].toBool(), row[2].toBool()))
        return;
    const QDate date = row[0].toDate();
    database().exec(R"(UPDATE firm."KSIEGA" SET "Lp"=?2 WHERE "@I"=?1)", {entry, numberAt(numbering, date, entry)});
    if (!database()
             .value(R"(SELECT 1 FROM firm."KSIEGA" WHERE "Data wpisu">?1 AND "Data wpisu"<=?2 AND "Lp" IS NOT NULL
                       LIMIT 1)",
                    {date, numbering.periodEnd(date)})
             .isNull())
        closeNumbers(numbering, date);
}

bool isRenumberingDue()
{
    return dueDays().first.isValid();
}

void renumberNext(const Numbering &numbering)
{
    Transaction together(database(), database().firmFolder());
    const auto [from, to] = dueDays(); // another computer may have gone on meanwhile
    if (from.isValid()) {
        database().exec("DELETE FROM firm.lidvar_renumber");
        renumberSoon(numbering, from, to);
    }
    together.commit();
}

void renumberDue(const Numbering &numbering)
{
    while (isRenumberingDue())
        renumberNext(numbering);
}
