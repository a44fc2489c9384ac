/*
 * Carries what a folder's former tables noted over into the rows it concerns, then drops those
 * tables. `settleFormerTables` first removes the kept sums with their triggers, then takes the
 * noted tables in a fixed order: one that has rows is settled by its own function, an empty one is
 * just dropped. Once they are gone, another call finds nothing to do.
 */
#include "engine/formertables.h"

#include "engine/catalogue.h"
#include "engine/database.h"

static const auto marks = QStringLiteral("lidvar_marks"), days = QStringLiteral("lidvar_renumber"),
                  raises = QStringLiteral("KSIEGLP");

const std::map<QString, QString> &formerTables()
{
    static const std::map<QString, QString> tables{
        {marks,
         QStringLiteral("CREATE TABLE %1.lidvar_marks(master TEXT, owner INTEGER, block INTEGER, known INTEGER,"
                        " marked INTEGER, PRIMARY KEY(master, owner, block)) WITHOUT ROWID")},
        {days, QStringLiteral("CREATE TABLE %1.lidvar_renumber(first TEXT, last TEXT)")},
        {raises,
         QStringLiteral(R"(CREATE TABLE %1."KSIEGLP"("@I" INTEGER PRIMARY KEY, "Od" DATE TEXT, "Wiecej" INTEGER))")},
    };
    return tables;
}

/// The highlights that a user gave to many rows: a bit for each of thirty keys in a row.
static void writeMarks(Database &database, const QString &schema)
{
    for (const QVariantList &noted :
         database.select(QStringLiteral("SELECT DISTINCT master,owner FROM %1.lidvar_marks").arg(schema))) {
        const TableDef *table = Catalogue::instance().find(noted[0].toString());
        const int user = noted[1].toInt();
        if (!table || user < 1 || user > 32)
            continue;
        // Key 65 lies in block 2 at bit 5, as 65-60. `known` tells whether that bit was noted at
        // all, `marked` what it says; rows whose bit isn't known stay as they are.
        const QString isOn = QStringLiteral(R"(((marked>>("@I"-30*block))&1))");
        // Pads "@PS" with zeros to 33 digits, since a user's digit can lie beyond its end: for
        // user 3, "01" is read as "0100..." and becomes "0110..." when marked.
        const QString text =
            QStringLiteral(R"((coalesce("@PS",'')||substr('%1',length(coalesce("@PS",''))+1)))").arg(QString(33, u'0'));
        const QString asText = QStringLiteral(R"(,"@PS"=substr(%1,1,%2-1)||substr('01',%3+1,1)||substr(%1,%2+1))")
                                   .arg(text, QString::number(user), isOn);
        // The user's bit is taken out before it is added, or marking twice would carry into the
        // next user's. User 3 has 4: from 5, marked gives 5-4+4=5, unmarked 5-4=1.
        database.exec(QStringLiteral(R"(UPDATE %1.%2
                          SET "@P"=coalesce("@P",0)-(coalesce("@P",0)&(%3))+%4*(%3)%5
                          FROM (SELECT block,known,marked FROM %1.lidvar_marks WHERE master=?1 AND owner=?2) AS "noted"
                          WHERE block="@I"/30 AND ((known>>("@I"-30*block))&1)=1)")
                          .arg(schema, quotedName(table->name), QString::number(int(1u << (user - 1))), isOn,
                               table->column(QStringLiteral("@PS")) ? asText : QString()),
                      noted);
    }
}

/// From which day on the ledger's numbers are how much higher than its rows held them.
static void raiseNumbers(Database &database, const QString &schema)
{
    // With raises of 2 from 10 March and 3 from 20 March, an entry of 15 March gets 2 more, one of
    // 25 March 5. Before the first raise the sum is NULL, which without coalesce would wipe out
    // the number.
    database.exec(QStringLiteral(R"(UPDATE %1."KSIEGA" SET "Lp"="Lp"+coalesce((SELECT sum("Wiecej") FROM %1."KSIEGLP"
                                                                         WHERE "Od"<="Data wpisu"),0)
                                    WHERE "Lp" IS NOT NULL)")
                      .arg(schema));
}

/// Days whose entries hadn't their new numbers yet. Those before them in the same year, or month, were right: what they
/// begin with, and whether each month begins anew, tells how the firm counts.
static void countDays(Database &database, const QString &schema)
{
    // A 1 on 2024-02-03 after a numbered entry of 2024-01-15 means monthly counting. As text,
    // "2024" sorts before every date of that year and after those of earlier ones, which keeps the
    // search within the year.
    const bool isMonthly = !database
                                .value(QStringLiteral(R"(SELECT 1 FROM %1."KSIEGA" AS "first" WHERE "Lp"=1 AND EXISTS(
                                           SELECT 1 FROM %1."KSIEGA" AS "before" WHERE "before"."Lp" IS NOT NULL
                                           AND "before"."Data wpisu">substr("first"."Data wpisu",1,4)
                                           AND "before"."Data wpisu"<"first"."Data wpisu") LIMIT 1)")
                                           .arg(schema))
                                .isNull();
    const QString period = QStringLiteral(R"(substr("Data wpisu",1,%1))").arg(isMonthly ? 7 : 4);
    // Counts the whole period but changes only entries of noted days. The lowest number stays the
    // start: from 5, three entries get 5, 6 and 7, by date and then by key.
    database.exec(QStringLiteral(R"(UPDATE %1."KSIEGA" SET "Lp"="number" FROM
            (SELECT "@I" AS "id",min("Lp") OVER (PARTITION BY %2)-1
                                +row_number() OVER (PARTITION BY %2 ORDER BY "Data wpisu","@I") AS "number"
             FROM %1."KSIEGA" WHERE "Lp" IS NOT NULL) AS "counted"
            WHERE "id"="@I" AND EXISTS(SELECT 1 FROM %1.lidvar_renumber WHERE "Data wpisu" BETWEEN first AND last))")
                      .arg(schema, period));
    database.exec(QStringLiteral(R"(UPDATE %1."DOWWEW" SET "Lp"="k"."Lp" FROM %1."KSIEGA" AS "k"
                                    WHERE "k"."@I"="DOWWEW"."@I_KSIEGI")")
                      .arg(schema));
}

/// Sums of months, and the triggers that kept them.
static void dropKeptSums(Database &database, const QString &schema)
{
    // Descending types bring triggers before tables: a dropped table takes its own triggers along,
    // and dropping one of them afterwards would fail.
    for (const char *sums : {"registers", "debts", "columns", "contracts", "events"})
        for (const QVariantList &one :
             database.select(QStringLiteral("SELECT type,name FROM %1.sqlite_schema"
                                            " WHERE name=?1 OR name GLOB ?1||'.*' ORDER BY type DESC")
                                 .arg(schema),
                             {QStringLiteral("lidvar_") + QLatin1String(sums)}))
            database.exec(
                QStringLiteral("DROP %1 %2.%3").arg(one[0].toString(), schema, quotedName(one[1].toString())));
}

void settleFormerTables(Database &database, const QString &schema)
{
    dropKeptSums(database, schema);
    // Raises come before days: counting starts from a period's lowest number and looks for a 1, so
    // the numbers must be raised by then.
    const std::pair<QString, void (*)(Database &, const QString &)> steps[]{
        {marks, writeMarks}, {raises, raiseNumbers}, {days, countDays}};
    for (const auto &[table, settle] : steps) {
        const QString name = schema + u'.' + quotedName(table);
        if (database
                .value(QStringLiteral("SELECT 1 FROM %1.sqlite_schema WHERE type='table' AND name=?1").arg(schema),
                       {table})
                .isNull())
            continue;
        if (!database.value(QStringLiteral("SELECT 1 FROM %1 LIMIT 1").arg(name)).isNull())
            settle(database, schema);
        // Must follow the settling: a raise that stayed noted would be added again by the next
        // call.
        database.exec(QStringLiteral("DROP TABLE ") + name);
    }
}
