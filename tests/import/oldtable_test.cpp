#include "base/errors.h"
#include "base/files.h"
#include "base/formats.h"
#include "import/oldtable.h"
#include "support/oldfiles.h"
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <random>

namespace {

class OldTables : public testing::Test {
protected:
    QString at(const QString &name) const { return folder.filePath(name); }
    /// Every value as text, a row a line; or what was wrong.
    std::string rowsOf(const QString &name) const
    {
        try {
            QStringList lines;
            OldTable table(at(name));
            table.read([&](const QVariantList &row) {
                QStringList cells;
                for (const QVariant &cell : row)
                    cells << (cell.canConvert<Currency>() ? formatAmount(cell.value<Currency>()) : cell.toString());
                lines << cells.join('|');
            });
            return lines.join('\n').toStdString();
        } catch (const Error &error) {
            return error.message.section(u'(', -1).toStdString();
        }
    }

    QTemporaryDir folder;
};

/// A cell with the first five letters of a memo and its address in the memo file.
QByteArray memoCell(const QByteArray &begin, quint32 place, int length)
{
    QByteArray cell = begin.leftJustified(5, '\0');
    for (const quint32 number : {place, quint32(length)})
        for (int shift = 0; shift < 32; shift += 8)
            cell += char(number >> shift);
    return cell + QByteArray(2, '\1');
}

} // namespace

TEST_F(OldTables, AreReadWithEveryKindOfValue)
{
    OldFile file{{{"@I", 'I'},
                  {"Miejscowość", 'A', 12},
                  {"Data", 'D'},
                  {"Kwota", '$'},
                  {"Kurs", 'N'},
                  {"Tak", 'L'},
                  {"Czas", 'T'},
                  {"Zmiana", '@'},
                  {"Typ", 'S'}},
                 {{1, "Żółw ąęśćń", QDate(2014, 3, 15), -12.34, 0.5, true, QTime(23, 59, 1),
                   QDateTime(QDate(1999, 12, 31), QTime(1, 2, 3)), -5},
                  {2, {}, {}, 0.01, {}, false, {}, {}, 0}}};
    file.write(at("A.DB"));
    EXPECT_EQ(rowsOf("A.DB"),
              "1|Żółw ąęśćń|2014-03-15|-12,34|0.5|true|23:59:01.000|1999-12-31T01:02:03.000|-5\n"
              "2|||0,01||false|||0");
    EXPECT_EQ(OldTable(at("a.db")).columns()[1].name, "Miejscowość");
}

TEST_F(OldTables, WithAPasswordAreRefused)
{
    OldFile{{{"@I", 'I'}}, {{1}}, 0x12345678}.write(at("A.DB"));
    try {
        OldTable table(at("A.DB"));
        ADD_FAILURE() << "was read";
    } catch (const Error &error) {
        EXPECT_TRUE(error.message.contains("jest zaszyfrowany hasłem")) << error.message.toStdString();
    }
}

TEST_F(OldTables, GoOnOverManyBlocksAndKnowTheirLastKey)
{
    OldFile file{{{"@I", 'I'}, {"Opis", 'A', 200}}, {}, 0};
    for (int i = 1; i <= 500; ++i)
        file.rows.push_back({i, "x"});
    file.write(at("KSIEGA.DB"));
    replaceFile(at("Ksiega.inc"), QByteArray("\x10\x27\0\0", 4));
    OldTable table(at("KSIEGA.DB"));
    int last = 0;
    EXPECT_EQ(table.read([&](const QVariantList &row) { EXPECT_EQ(row[0].toInt(), ++last); }), 500);
    EXPECT_EQ(table.lastKey(), 10'000);

    QByteArray circle = readFile(at("KSIEGA.DB"));
    const qsizetype header = uchar(circle[2]) + 256 * uchar(circle[3]);
    circle.replace(0x0A, 2, "\xFF\xFF"); // blocks in use
    circle.replace(header, 2, QByteArray("\1\0", 2)); // the first one goes on with itself
    replaceFile(at("KSIEGA.DB"), circle);
    int rows = 0;
    EXPECT_THROW(OldTable(at("KSIEGA.DB")).read([&](const QVariantList &) { ++rows; }), Error);
    EXPECT_LT(rows, 2000);
}

TEST_F(OldTables, HaveTheirMemosInAFileOfTheirOwn)
{
    const QByteArray longText(5000, 'd');
    QByteArray memos(4096 * 4, '\0');
    memos[4096] = 3; // a block of several: the second stands 21*16 bytes behind its beginning
    memos[4096 + 12 + 5] = 21;
    memos.replace(4096 + 21 * 16, 12, "kilka s\x88\xA2w..");
    memos.replace(8192, 9, QByteArray("\2\2\0\x88\x13\0\0\0\0", 9));
    memos.replace(8192 + 9, longText.size(), longText);
    replaceFile(at("N.MB"), memos);
    OldFile{{{"Notatki", 'M', 15}},
            {{memoCell("abc", 0, 3)}, {memoCell("kilka", 4096 + 1, 10)}, {memoCell("ddddd", 8192 + 0xFF, 5000)}, {}},
            0}
        .write(at("N.DB"));
    EXPECT_EQ(rowsOf("N.DB"), "abc\nkilka słów\n" + longText.toStdString() + '\n');

    const QByteArray picture("\1\0\0\1\2\0\0\0BM", 10);
    OldFile{{{"Logo", 'G', 20}}, {{picture + QByteArray("\0\0\0\0\x0A\0\0\0\1\0", 10)}}, 0}.write(at("L.DB"));
    EXPECT_EQ(rowsOf("L.DB"), "BM");

    QFile::remove(at("N.MB"));
    EXPECT_EQ(rowsOf("N.DB"), "brak zbioru " + at("N.MB").toStdString() + ")");
}

/// Whatever happened to the files, reading them ends, and stays within them.
TEST_F(OldTables, ThatAreDamagedDoNoHarm)
{
    replaceFile(at("N.MB"), QByteArray(8192, '\3'));
    OldFile file{{{"@I", 'I'}, {"Opis", 'A', 20}, {"Notatki", 'M', 15}}, {}, 0};
    for (int i = 1; i <= 100; ++i)
        file.rows.push_back({i, "opis", memoCell("abcde", 4096 + quint32(i) % 3, 20)});
    file.write(at("N.DB"));
    const QByteArray sound = readFile(at("N.DB"));
    std::mt19937 random(1);
    int refused = 0;
    for (int round = 0; round < 800; ++round) {
        QByteArray damaged = sound;
        for (int i = 0; i < 4; ++i)
            damaged[qsizetype(random() % (round % 2 ? 0x100 : sound.size()))] = char(random());
        damaged.truncate(qsizetype(round % 5 ? sound.size() : random() % sound.size()));
        QFile out(at("N.DB"));
        ASSERT_TRUE(out.open(QIODevice::WriteOnly));
        out.write(damaged);
        out.close();
        try {
            OldTable table(at("N.DB"));
            table.read([&](const QVariantList &row) { ASSERT_EQ(row.size(), table.columns().size()); });
        } catch (const Error &error) {
            EXPECT_TRUE(error.kind == ErrorKind::Corrupt || error.message.contains("zaszyfrowany"));
            ++refused;
        }
    }
    EXPECT_GT(refused, 200);
}
