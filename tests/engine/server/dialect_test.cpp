#include "engine/server/dialect.h"

#include <gtest/gtest.h>

TEST(ServerSql, SaysInTheServersWordsWhatSqliteUnderstands)
{
    struct Case {
        const char *ours;
        const char *servers;
    };
    const ServerSchemas schemas{{"bin", "bin"}, {"firm", "firm_3"}, {"f12", "firm_7"}};
    for (
        const auto &[ours, servers] : std::initializer_list<Case>{
            // places, keys, parameters
            {R"(SELECT "Nr dowodu" FROM firm."KSIEGA" k, f12.KSIEGA WHERE k."@I"=?1)",
             R"(SELECT "Nr dowodu" FROM firm_3."KSIEGA" k, firm_7."KSIEGA" WHERE k."@I"=$1)"},
            {"SELECT 'firm.x ?1 -- a' /* firm.x */ , ?, ? -- the end", "SELECT 'firm.x ?1 -- a' , $1, $2"},
            {"SELECT :od, ?, :do, :od, ?2", "SELECT $1, $2, $3, $1, $2"},
            {R"(INSERT INTO firm."POZ"("@I") SELECT next_key('firm','POZ') FROM bin."X")",
             R"(INSERT INTO firm_3."POZ"("@I") SELECT (lidvar.next_keys('firm_3."POZ@keys"',1,)"
             R"((SELECT max("@I") FROM firm_3."POZ")))::int FROM bin."X")"},
            {"SELECT Lp, k.Rozchod, lp(Lp) AS x FROM firm.KSIEGA k ORDER BY rowid",
             R"(SELECT "Lp", k."Rozchod", lp("Lp") AS x FROM firm_3."KSIEGA" k ORDER BY "@I")"},
            // comparisons
            {"SELECT a IS ?1, b IS NOT ?2, c IS NULL, d IS NOT NULL, e COLLATE BINARY, f IS NOT 0",
             "SELECT a IS NOT DISTINCT FROM $1, b IS DISTINCT FROM $2, c IS NULL, d IS NOT NULL, e COLLATE \"C\","
             " f IS DISTINCT FROM 0"},
            {"SELECT 1 WHERE a LIKE '%'||?1||'%' AND (b NOT LIKE upper(?2)) OR c LIKE ?3 ESCAPE '$'",
             "SELECT 1 WHERE a LIKE '%'||$1||'%' ESCAPE '' AND (b NOT LIKE upper($2 COLLATE polish) ESCAPE '')"
             " OR c LIKE $3 ESCAPE '$'"},
            {"SELECT upper(a)=upper(?) AND upper(a)=upper(:b) AND a IN (lower('Ż'))",
             "SELECT upper(a)=upper($1 COLLATE polish) AND upper(a)=upper($2 COLLATE polish)"
             " AND a IN (lower('Ż' COLLATE polish))"},
            {"SELECT ifnull(a,0) WHERE 1 AND (0) AND b BETWEEN ?1 AND 1 AND 1 AND c IN (1) AND f(0)",
             "SELECT coalesce(a,0) WHERE 1=1 AND (0=1) AND b BETWEEN $1 AND 1 AND 1=1 AND c IN (1) AND f(0)"},
            {"SELECT (a=1) IS NOT TRUE FROM (SELECT 1 FROM (SELECT 2 a) GROUP BY a) x JOIN (SELECT 3) ON 1",
             "SELECT (a=1) IS NOT TRUE FROM (SELECT 1 FROM (SELECT 2 a) AS q19 GROUP BY a) x JOIN (SELECT 3) AS q29 "
             "ON "
             "1=1"},
            {R"(SELECT COUNT(*) FROM firm."KSIEGA" WHERE "Korekta"=TRUE ORDER BY rowid)",
             R"(SELECT COUNT(*) FROM firm_3."KSIEGA" WHERE "Korekta"=1)"},
            {R"(SELECT "mc" AS "ROK" FROM bin."ZUSOWNER" z WHERE z."ROK"=1 AND "topay"=2 ORDER BY "ROK")",
             R"(SELECT "MC" AS "ROK" FROM bin."ZUSOWNER" z WHERE z."Rok"=1 AND "ToPay"=2 ORDER BY "ROK" NULLS FIRST)"},
            {R"(SELECT 1 FROM firm."KSIEGA" k WHERE "Korekta" AND NOT k."Korekta" AND "Lp" BETWEEN 1 AND "Lp")",
             R"(SELECT 1 FROM firm_3."KSIEGA" k WHERE "Korekta"<>0 AND NOT k."Korekta"<>0 AND "Lp" BETWEEN 1 AND "Lp")"},
            // what is empty stands first
            {"SELECT a FROM b ORDER BY x(1,2), c DESC LIMIT 1",
             "SELECT a FROM b ORDER BY x(1,2) NULLS FIRST, c DESC NULLS LAST LIMIT 1"},
            {"SELECT row_number() OVER (PARTITION BY a, b ORDER BY c) FROM d ORDER BY 1 DESC",
             "SELECT row_number() OVER (PARTITION BY a, b ORDER BY c NULLS FIRST) FROM d ORDER BY 1 DESC NULLS LAST"},
            {"SELECT 1 FROM (SELECT a FROM b ORDER BY a, c) WHERE a=1",
             "SELECT 1 FROM (SELECT a FROM b ORDER BY a NULLS FIRST, c NULLS FIRST) AS q14 WHERE a=1"},
            {R"(SELECT a FROM b ORDER BY "@I" DESC LIMIT 1)", R"(SELECT a FROM b ORDER BY "@I" DESC LIMIT 1)"},
            {R"(SELECT a FROM b LEFT JOIN c ORDER BY "@I")",
             R"(SELECT a FROM b LEFT JOIN c ORDER BY "@I" NULLS FIRST)"},
            {R"(SELECT a FROM b ORDER BY "@I", a)", R"(SELECT a FROM b ORDER BY "@I" NULLS FIRST, a NULLS FIRST)"},
            // tables
            {R"(CREATE TABLE firm."X"("@I" INTEGER PRIMARY KEY AUTOINCREMENT,"Nazwa" TEXT(40) COLLATE polish,)"
             R"("Kwota" CURRENCY REAL,"Data" DATE TEXT,"Obraz" GRAPHIC BLOB, UNIQUE("Nazwa","Data")) WITHOUT ROWID)",
             R"(CREATE SEQUENCE IF NOT EXISTS firm_3."X@keys" AS int; CREATE TABLE firm_3."X"()"
             R"("@I" int PRIMARY KEY DEFAULT nextval('firm_3."X@keys"'),"Nazwa" text COLLATE polish,)"
             R"("Kwota" numeric(19,4),"Data" text,"Obraz" bytea, UNIQUE("Nazwa","Data")))"},
            {R"(ALTER TABLE firm."X" ADD COLUMN "Nr" FLOAT)",
             R"(ALTER TABLE firm_3."X" ADD COLUMN IF NOT EXISTS "Nr" float8)"},
            {R"(CREATE UNIQUE INDEX IF NOT EXISTS firm."X.wg" ON "X"("Nazwa" COLLATE polish_names,"Data" DESC))",
             R"(CREATE UNIQUE INDEX IF NOT EXISTS "X.wg" ON firm_3."X"("Nazwa" COLLATE polish_names NULLS FIRST,)"
             R"("Data" DESC NULLS LAST))"},
            {R"(CREATE INDEX firm."X.wg" ON "X"("Data") WHERE coalesce("Paid",0)=0 OR "Data" IS NULL)",
             R"(CREATE INDEX "X.wg" ON firm_3."X"("Data" NULLS FIRST) WHERE coalesce("Paid",0)=0 OR "Data" IS NULL)"},
            {R"(DROP INDEX IF EXISTS firm."X.wg")", R"(DROP INDEX IF EXISTS firm_3."X.wg")"},
        })
        EXPECT_EQ(serverSql(ours, schemas).simplified(), servers);
}
