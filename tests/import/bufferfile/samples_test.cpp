// Whole buffer files, with what must stand in the database afterwards and what is written back: samples/, or the folder
// that LIDVAR_SAMPLES names.

#include "base/files.h"
#include "currencies/currencylist.h"
#include "data/prefilled.h"
#include "engine/catalogue.h"
#include "import/bufferfile/bufferexport.h"
#include "import/bufferfile/bufferimport.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include <QDir>
#include <gtest/gtest.h>

namespace {

// For a column that refers to one of these tables, the samples give the named column of the row
// and not its key. References to other tables are compared as the bare number.
const QMap<QString, QString> names{{"KRAJ", "Nazwa"},    {"URZSKARB", "Nazwa"},    {"FORMA", "Forma"},
                                   {"GRKONTR", "Nazwa"}, {"ZDARZEN", "Zdarzenie"}, {"WALUTY", "NAZWA_NUM"}};

QVariant valueOf(const QString &folder, const QString &table, const QString &column, const QString &where)
{
    return database().value("SELECT " + quotedName(column) + " FROM " + database().schema(folder) + '.'
                            + quotedName(table) + " WHERE " + where);
}

/// A stored value as the samples write it; "-> " and a name for a row of another table.
QString shown(const QString &folder, const QString &table, const QString &column, const QVariant &value)
{
    const QString dictionary = Catalogue::instance().find(table)->column(column)->refersTo;
    // A sample has one value on a line, so a line break inside a value is spelled as a backslash
    // and n. Null comes out as an empty text.
    if (value.isNull() || !names.contains(dictionary))
        return value.toString().replace("\r\n", "\\n");
    const bool ofFirm = dictionary == "GRKONTR" || dictionary == "ZDARZEN";
    const QVariant name = valueOf(ofFirm ? folder : database().installationFolder(), dictionary, names[dictionary],
                                  R"("@I"=)" + value.toString());
    return "-> " + (dictionary == "WALUTY" ? currencyCode(name.toInt()) : name.toString());
}

/// The row of that ordinal; contractors are counted through all firms.
QString stored(const QString &table, const QString &column, int ordinal)
{
    QString folder = database().installationFolder();
    if (table == "KONTRAH")
        for (int firm = 1;; ++firm) {
            // Looks in DANE.1, DANE.2 and so on, taking each firm's count off the ordinal: with 3
            // contractors in firm 1, the ordinal 5 becomes 2 in DANE.2. Firm 9 is taken whatever
            // its count, which ends the search.
            folder = database().installationFolder() + "/../DANE." + QString::number(firm);
            folder = QDir::cleanPath(folder);
            const int count =
                database().value("SELECT count(*) FROM " + database().schema(folder) + R"(."KONTRAH")").toInt();
            if (ordinal <= count || firm == 9)
                break;
            ordinal -= count;
        }
    // Keys may have gaps, so the row is found by its place in key order; ordinals start at 1,
    // offsets at 0.
    const QString row = QString(R"("@I"=(SELECT "@I" FROM %1.%2 ORDER BY "@I" LIMIT 1 OFFSET %3))")
                            .arg(database().schema(folder), quotedName(table))
                            .arg(ordinal - 1);
    return shown(folder, table, column, valueOf(folder, table, column, row));
}

} // namespace

TEST(BufferFileSamples, AreReadAndWritten)
{
    const QDir samples(qEnvironmentVariable("LIDVAR_SAMPLES", SAMPLES));
    for (const QString &file : samples.entryList({"*.expected.tsv"}, QDir::Files, QDir::Name)) {
        // Cuts off ".expected.tsv", 13 characters, to get the stem that the files of a sample
        // share.
        const QString name = samples.filePath(file.chopped(13));
        // A new database for each sample, so that rows of an earlier one don't shift the ordinals.
        const OpenDatabase db;
        ScriptedMessages user;
        fillDictionaries();
        BufferImport().run(BufferFile::parse(readFile(name + ".buf"), CodePage::Win1250));
        openFirm(database().root() + "/DANE.1");
        for (const QString &line : QString::fromUtf8(readFile(name + ".expected.tsv")).split('\n').mid(1)) {
            const QStringList fields = line.split('\t');
            // Passes over the empty piece that split() leaves after a last line break.
            if (fields.size() < 6)
                continue;
            // Counted from 0, field 1 is the ordinal, field 4 begins with the table, 5 is the
            // column and 6 the expected value.
            const QString table = fields[4].section(' ', 0, 0);
            const QString value = stored(table, fields[5], fields[1].toInt());
            EXPECT_TRUE(fields.value(6).split(" || ").contains(value)) // either will do
                << line.toStdString() << "\nis " << value.toStdString();
        }
        BufferExport().run(db.folder() + "/again.buf");
        const QStringList written = decodeWin1250(readFile(db.folder() + "/again.buf")).split("\r\n"),
                          expected = decodeWin1250(readFile(name + ".exported.buf")).split("\r\n");
        EXPECT_EQ(written.size(), expected.size());
        // value(i) gives an empty text past the end, so a file that came out too short shows its
        // missing lines as differences.
        for (qsizetype i = 0; i < expected.size(); ++i)
            EXPECT_EQ(written.value(i).toStdString(), expected[i].toStdString()) << i + 1;
        EXPECT_EQ(user.take(), "");
    }
}
