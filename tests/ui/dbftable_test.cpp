#include "base/errors.h"
#include "base/files.h"
#include "engine/values.h"
#include "support/dbf.h"
#include "ui/files/dbftable.h"
#include <QTemporaryDir>
#include <gtest/gtest.h>

class Dbf : public testing::Test {
protected:
    /// Its values, "|" between them and ";" between records; or why it can't be read.
    QString read(const QByteArray &bytes, CodePage page = CodePage::Win1250) const
    try {
        replaceFile(file, bytes);
        const DbfTable table(file, page);
        QStringList rows;
        for (int row = 0; row < table.recordCount(); ++row) {
            QStringList values;
            for (const auto &field : table.fields())
                values.append(plainText(table.exactValue(row, *field)));
            rows.append(values.join(u'|'));
        }
        return rows.join(u';');
    } catch (const Error &error) {
        return QString(error.message).remove(folder.path() + '/');
    }
    static QByteArray hex(const char *digits) { return QByteArray::fromHex(digits); }

    QTemporaryDir folder;
    const QString file = folder.filePath("a.dbf");
    const QString damaged = "Plik a.dbf jest niekompletny lub uszkodzony.";
};

TEST_F(Dbf, HoldsValuesOfEveryType)
{
    const struct {
        DbfField field;
        QByteArray bytes;
        QString value;
    } cases[] = {
        {{"X", 'C', 8}, " a b", " a b"},
        {{"X", 'C', 4}, hex("61006262"), "a"},
        {{"X", 'C', 300}, QByteArray(299, 'a'), QString(299, u'a')},
        {{"X", 'N', 20, 4}, "-900719925474099.2113", "-900719925474099,2113"}, // no double has these digits
        {{"X", 'N', 8, 2}, "    -.50", "-0,5"},
        {{"X", 'N', 10, 6}, "  4,123456", "4,123456"},
        {{"X", 'N', 20}, "10201026000010270001", "10201026000010270001"},
        {{"X", 'F', 10}, "1.5E+02", "150"},
        {{"X", 'N', 6, 2}, "   .", ""},
        {{"X", 'N', 4}, "****", "Rekord 1, pole X: Niedozwolona wartość: ****"},
        {{"X", 'N', 4}, "nan", "Rekord 1, pole X: Niedozwolona wartość: nan"},
        {{"X", 'D', 8}, "20240229", "29-02-2024"},
        {{"X", 'D', 8}, "00000000", ""},
        {{"X", 'D', 8}, "20230229", "Rekord 1, pole X: Niedozwolona wartość: 20230229"},
        {{"X", 'L', 1}, "y", "True"},
        {{"X", 'L', 1}, "N", "False"},
        {{"X", 'L', 1}, "?", ""},
        {{"X", 'I', 4}, hex("feffffff"), "-2"},
        {{"X", 'Y', 8}, hex("4e61bc0000000000"), "1234,5678"},
        {{"X", 'B', 8}, hex("000000000000f83f"), "1,5"},
        {{"X", 'T', 8}, hex("d28a2500ff2d9302"), plainText(QDateTime({2024, 2, 29}, {12, 0}))},
        {{"X", 'G', 4}, "", "Rekord 1, pole X: Nie można odczytać danych tego typu."},
    };
    for (auto [field, bytes, value] : cases) {
        field.length = std::max(field.length, int(bytes.size()));
        EXPECT_EQ(read(dbfOf({field}, {{bytes}})), value) << field.type << ' ' << bytes.constData();
    }
}

TEST_F(Dbf, LeavesOutWhatIsDeletedOrNull)
{
    EXPECT_EQ(read(dbfOf({{"A", 'C', 1}, {"a", 'C', 1}}, {{"1", "2"}, {"3", "4", "*"}, {"5", "6"}})), "1|2;5|6");
    EXPECT_EQ(read(dbfOf({{"V", 'V', 3, 0, 2}, {"N", 'N', 1, 0, 2}, {"_NullFlags", '0', 1}},
                         {{"abc", "1", hex("00")}, {"ab\x01", "2", hex("05")}, {"abc", "3", hex("02")}}, 0x32)),
              "abc|1;a|;|3");
}

TEST_F(Dbf, IsReadInItsCodePage)
{
    const auto with = [](CodePage page) { return dbfOf({{"X", 'C', 9}}, {{encode(u"Źdźbło ąś", page)}}); };
    for (const CodePage page : {CodePage::Win1250, CodePage::Latin2, CodePage::Cp852})
        EXPECT_EQ(read(with(page), page), "Źdźbło ąś");
    EXPECT_EQ(read(with(CodePage::Mazovia).replace(29, 1, "\x69")), "Źdźbło ąś");
}

TEST_F(Dbf, HasItsMemosBesideIt)
{
    const auto head = [](const char *start) { return hex(start).leftJustified(512, 0); };
    const struct {
        char version;
        QByteArray place, none;
        const char *file;
        QByteArray memos;
    } cases[] = {
        {'\x83', "         1", "          ", "A.DBT", head("02") + "Jan \x8d\nCis\r\n5\x1a"},
        {'\x8b', "0000000008", "0000000000", "a.dbt",
         head("0900000000000000000000000000000000000000 4000") + hex("ffff080012000000") + "Jan Cis\r\n5"},
        {'\xf5', "         8", "          ", "a.fpt",
         head("000000090000 0040") + hex("000000010000000a") + "Jan Cis\r\n5"},
        {'\x30', hex("20000000"), hex("00000000"), "a.fpt",
         head("000000090000 0010") + hex("000000010000000a") + "Jan Cis\r\n5"},
    };
    for (const auto &c : cases) {
        const QByteArray table = dbfOf({{"M", 'M', int(c.place.size())}}, {{c.none}, {c.place}}, c.version);
        EXPECT_TRUE(read(table).startsWith("Rekord 2, pole M: Brak pliku a.")) << read(table);
        replaceFile(folder.filePath(c.file), c.memos);
        EXPECT_EQ(read(table), ";Jan Cis\r\n5");
        for (const qsizetype size : {qsizetype(0), qsizetype(512), c.memos.size() - 1}) {
            replaceFile(folder.filePath(c.file), c.memos.left(size));
            EXPECT_TRUE(read(table).endsWith("jest niekompletny lub uszkodzony.")) << c.file << size;
        }
        QFile::remove(folder.filePath(c.file));
    }
}

TEST_F(Dbf, TellsWhenItIsCutOrCorrupt)
{
    const QByteArray good = dbfOf({{"A", 'C', 3}, {"B", 'N', 2}}, {{"abc", "12"}, {"def", "34"}});
    EXPECT_EQ(read(good.chopped(1)), "abc|12;def|34") << "not every program ends it with a sign";
    for (int size = 0; size < good.size() - 1; ++size)
        EXPECT_EQ(read(good.left(size)),
                  size < 32 ? "Plik a.dbf nie jest plikiem dBase III, dBase IV ani FoxPro." : damaged);
    for (const auto &[at, byte] : {std::pair{4, 3}, {7, 0x80}, {8, 0}, {8, 98}, {10, 5}, {32, 0}, {48, 0}, {80, 200}})
        EXPECT_EQ(read(QByteArray(good).replace(at, 1, QByteArray(1, char(byte)))), damaged) << at;
}

TEST_F(Dbf, IsChangedOnlyWhereItWasTyped)
{
    const QList<DbfField> fields{{"A", 'C', 4}, {"B", 'N', 6, 2}, {"D", 'D', 8}};
    replaceFile(file, dbfOf(fields, {{"x", "1", "", "*"}, {"abc", "+1", ""}, {"def", "2", "20240101"}}));
    DbfTable table(file, CodePage::Cp852);
    table.edit();
    table["A"] = "Żółw";
    table.post();
    table.next();
    table.remove();
    table.insert();
    table["B"] = 1234567.0;
    EXPECT_THROW(table.post(), Error);
    table["B"] = -2.5;
    table["D"] = QDate(2024, 3, 5);
    table.post();
    const QByteArray changed = dbfOf(fields,
                                     {{"x", "1", "", "*"},
                                      {encode(u"Żółw", CodePage::Cp852), "+1", ""},
                                      {"def", "2", "20240101", "*"},
                                      {"", " -2.50", "20240305"}});
    EXPECT_EQ(readFile(file), changed);

    replaceFile(file, QByteArray(changed).replace(28, 1, "\x01"));
    EXPECT_THROW(table.remove(), Error) << "another program has written meanwhile";
    EXPECT_FALSE(DbfTable(file, CodePage::Cp852).canModify()) << "it has indexes now";
}
