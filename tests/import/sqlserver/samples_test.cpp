// Whole databases of the other program, with what must become of them: samples/, or the folder that LIDVAR_SAMPLES
// names. Each becomes a firm of the file's name.

#include "base/files.h"
#include "data/prefilled.h"
#include "engine/catalogue.h"
#include "import/sqlserver/transfer.h"
#include "import/sqlserver/vendortables.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include <QDir>
#include <gtest/gtest.h>

namespace {

/// By what the samples call a row of each table: its name, or that of its owner with a number or a firm behind it.
const QMap<QString, QString> named{
    {"FIRM", R"("Nazwa"='%1')"},
    {"KONTRAH", R"("Skrot"='%1')"},
    {"OWNERS", R"("Nazwisko"='%1')"},
    {"ST", R"("Nr ewidencyjny"='%1')"},
    {"WYP", R"("Nr ewidencyjny"='%1')"},
    {"SAM", R"("Nr rej"='%1')"},
    {"ZDARZEN", R"("Zdarzenie"='%1')"},
    {"VATTYPE", R"("@IFirma"=(SELECT "@I" FROM bin."FIRM" WHERE "Nazwa"='%1') ORDER BY "Od" LIMIT 1 OFFSET %2-1)"},
    {"PITTYPE", R"("@IOwner"=(SELECT "@I" FROM bin."OWNERS" WHERE "Nazwisko"='%1') ORDER BY "Od" LIMIT 1 OFFSET %2-1)"},
    {"UDZIAL", R"("@IPrzych"=(SELECT p."@I" FROM bin."PRZYCH" p JOIN bin."OWNERS" o ON o."@I"=p."@IOwner"
                  JOIN bin."FIRM" f ON f."@I"=p."@IFirma" WHERE o."Nazwisko"='%1' AND f."Nazwa"='%2'))"},
};

QString stored(const QString &table, const QString &row, const QString &column)
{
    const bool ofFirm = QStringList{"KONTRAH", "ST", "WYP", "SAM", "ZDARZEN"}.contains(table);
    QString where = named[table];
    if (where.contains("%2")) {
        const QString apart = table == "UDZIAL" ? " / " : " ";
        where = where.arg(row.section(apart, 0, -2), row.section(apart, -1));
    } else {
        where = where.arg(row);
    }
    const QVariant value = database().value("SELECT " + (column == "rows" ? "count(*)" : quotedName(column)) + " FROM "
                                            + (ofFirm ? "firm." : "bin.") + quotedName(table) + " WHERE " + where);
    if (column == "@IGrupa")
        return "-> " + database().value(R"(SELECT "Nazwa" FROM firm."GRKONTR" WHERE "@I"=?1)", {value}).toString();
    if (column == "@IForma")
        return "-> " + database().value(R"(SELECT "Forma" FROM bin."FORMA" WHERE "@I"=?1)", {value}).toString();
    return value.toString().replace("\r\n", "\\n");
}

} // namespace

TEST(VendorSamples, BecomeFirms)
{
    const QDir samples(qEnvironmentVariable("LIDVAR_SAMPLES", SAMPLES));
    for (const QString &file : samples.entryList({"*.expected.tsv"}, QDir::Files, QDir::Name)) {
        const QString name = samples.filePath(file.chopped(13));
        const OpenDatabase db;
        ScriptedMessages user;
        fillDictionaries();
        database().exec(R"(INSERT INTO bin."FIRM"("@I","Nazwa","Katalog") VALUES(1,'Stara','DANE.1'))");
        for (const char *form : {"Gotówka", "Przelew", "Karta"})
            database().exec(R"(INSERT INTO bin."FORMA"("@I","Forma") SELECT next_key('bin','FORMA'),?1
                               WHERE NOT EXISTS (SELECT 1 FROM bin."FORMA" WHERE "Forma"=?1))",
                            {form});
        VendorTables other(VendorTables::Empty);
        for (const QString &statement : QString::fromUtf8(readFile(name + ".sql")).split('\n', Qt::SkipEmptyParts))
            if (!statement.startsWith("--"))
                other.exec(statement);
        Transfer transfer(other.database());
        transfer.takeAsFirm(file.chopped(13).toUpper(), true);
        for (const QString &line : QString::fromUtf8(readFile(name + ".expected.tsv")).split('\n').mid(1)) {
            const QStringList fields = line.split('\t');
            if (fields.size() < 3)
                continue;
            EXPECT_EQ(stored(fields[0], fields[1], fields[2]).toStdString(), fields.value(3).toStdString())
                << line.toStdString();
        }
    }
}
