#include "base/errors.h"
#include "base/files.h"
#include "base/formats.h"
#include "import/oldtable.h"
#include "support/oldfiles.h"
#include "support/protectedfile.h"
#include <QTemporaryDir>
#include <gmock/gmock.h>
#include <numeric>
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

/// Pieces of genuine tables.
TEST(OldTableKeys, MakeProtectedPiecesReadable)
{
    QByteArray numbers(OldTableKey::pieceSize, '\0');
    std::iota(numbers.begin(), numbers.end(), '\0');
    const struct {
        quint32 key;
        int block; ///< 0: of the memo file
        int piece;
        QByteArray begin; ///< of what can be read
        QByteArray bytes;
    } cases[]{
        {0x1234ABCD, 1, 0, "80bd032594b9fc30", numbers.toHex()},
        {0x00017F03, 300, 127, "d4148d4f420c97d1", numbers.toHex()},
        {0x0001FFF0, 0, 0, "4b3ff2a6c43b5031", numbers.toHex()},
        {0x1234ABCD, 1, 0,
         "000000002000466972737420726f77206f662061206d6164652d7570207461626c65202020205365636f6e6420726f772c20616e64207"
         "468656e206f6e6c79207a65726f7320",
         "807d01d33fbf25ba8cce2214e8f32bb554f2d44ad2522d7434723963d9db1db7c581601a221152466cb05138060a761f7bb04032"
         "99e76870c7b80153de0a5f810606e064d00dc9a7c339872cea12ebbb26e8240e9863769af64a93d1ee2e4deb08477d04a1b112cd"
         "97851fae9f593776320981f89a7b650361910830b54655348f3803a32f5b8908cc76e9524b30775fea85304d683ad07fae8d192f"
         "c9c0bbf9237190a98980bc682bf90e67185ed4de003edab4267b517cd538f11b4186d3b39b0cb7167b6783a855b9ab6f78c0c7a3"
         "dd60e4dd6d20e58ee3ea7481087f450044ed94daa195a98e67c6ee86daa5674dab2952df6dc9787478235550c6a5ee06"},
        {0x00017F03, 300, 127, "4c617374207069656365206f6620626c6f636b203330302c20626c6f636b73206f66203332204b42",
         "64a076beaa3d720295a796d50f74c1183c914e9b2770d05c8a3e4744c80a787e3ef995a9e9975a049722c6ef0865e16a0d2ed0e0"
         "c3dbdb910f6313296a1df76f43728667adcd3deb060f2da7db0519f57a12d6ec0410b7330a4387474775a6bd2267dc603ef31ae7"
         "54453f9b1da693ca9cc1584ffd61a484ac7ecea32fe48fc668e33b10ea4392b5e7d66518cb24cb8195ae505216fed8cab15efdc6"
         "ba926a36dee63657e68b0a23871e395118b611cab8f30bcdadbb897fd2f7b0cafc2cbe6e9039bf45c073064a1d9ec4a80b553c82"
         "4df7a9e5acbd5c297d8b99bba99f44dceadb2cd81a2605bd611de571edf5160d3944ab5a729eca63390addd43c1df2c6"},
        {0x0001FFF0, 0, 0, "41206d656d6f207468617420736f6d65626f64792077726f7465206c6f6e672061676f2e",
         "d1dac59c785e20a8177d81b014c6fdcc6008df02bf814afbbc8c24c950e7385185f37144fbb61bdf4d9a818ed537fd365e7c9582"
         "9c801675bf5bff802735846f1ca8fc97d1729152dfea6e75abce947b19c506dcc05fccca61c8938e35ddc99381fa1af15f53f3c2"
         "d5e4d25f16f7912a8205607b104f2f1a853c6cf1cb775657da9fdd727b370ff52e2d7df0cc088c9f3bc22b713ee3ab439afff9ee"
         "0c7fbe2baf82eeab2de1d14078626ddf2a04f0a702e4d0e3d552a713d73a4eeb0d4d5c5cd6ae62dca73286674d5ec25aded40a66"
         "04f0efe12a52c5859d6473fd7358e735df0fb8b05b0e7eebdb095a7e22b6be5acca43585490c626763f311d274139e67"},
    };
    for (const auto &[key, block, piece, begin, bytes] : cases) {
        const OldTableKey lock(key);
        const QByteArray before(piece * OldTableKey::pieceSize, '\0');
        const QByteArray stored = before + QByteArray::fromHex(bytes);
        const QByteArray readable = (block == 0 ? lock.memos(stored) : lock.block(stored, block)).sliced(before.size());
        EXPECT_EQ(readable.toHex().first(begin.size()), begin);
        if (bytes != numbers.toHex()) {
            EXPECT_EQ(readable.sliced(begin.size() / 2).count('\0'), readable.size() - begin.size() / 2);
        }
    }
}

TEST_F(OldTables, WithAPasswordAreReadAsOthers)
{
    QByteArray memos(8192, '\0');
    memos[4096] = 3;
    memos[4096 + 12] = 20;
    memos.replace(4096 + 320, 300, QByteArray(299, 'n') + '!');
    replaceFile(at("A.MB"), memos);
    OldFile file{{{"@I", 'I'}, {"Opis", 'A', 200}, {"Notatki", 'M', 15}}, {}};
    for (int i = 1; i <= 200; ++i)
        file.rows.push_back({i, "Żółw", memoCell("nnnnn", 4096, 300)});
    file.write(at("A.DB"));
    protectOldFile(at("A.DB"), 0x0001FFF0);
    EXPECT_FALSE(readFile(at("A.DB")).contains("nnnnn"));
    const auto rows = QString::fromStdString(rowsOf("A.DB")).split(u'\n');
    EXPECT_EQ(rows.size(), 200);
    EXPECT_EQ(rows.last(), "200|Żółw|" + QString(299, u'n') + '!');

    QByteArray newer = readFile(at("A.DB")); // others keep the key in the second part of the header
    newer.replace(0x5C, 4, newer.sliced(0x25, 4)).replace(0x25, 4, QByteArray("\0\xFF\0\xFF", 4));
    replaceFile(at("A.DB"), newer);
    EXPECT_EQ(rowsOf("A.DB"), rows.join(u'\n').toStdString());
}

TEST_F(OldTables, GoOnOverManyBlocksAndKnowTheirLastKey)
{
    OldFile file{{{"@I", 'I'}, {"Opis", 'A', 200}}, {}};
    for (int i = 1; i <= 500; ++i)
        file.rows.push_back({i, "x"});
    file.write(at("KSIEGA.DB"));
    replaceFile(at("Ksiega.inc"), QByteArray("\x10\x27\0\0", 4));
    OldTable table(at("KSIEGA.DB"));
    int last = 0;
    EXPECT_EQ(table.read([&](const QVariantList &row) { EXPECT_EQ(row[0].toInt(), ++last); }), QStringList());
    EXPECT_EQ(last, 500);
    EXPECT_EQ(table.lastKey(), 10'000);

    const QByteArray sound = readFile(at("KSIEGA.DB"));
    const qsizetype header = uchar(sound[2]) + 256 * uchar(sound[3]);
    const qsizetype block = sound[5] * 1024;
    const struct {
        const char *damage;
        qsizetype place;
        QByteArray bytes;
        int rows;
    } cases[]{
        {"the second block leads back", header + block, QByteArray("\1\0", 2), 500},
        {"the second block leads nowhere", header + block, "\xEE\xEE", 500},
        {"the second block is the last", header + block, QByteArray("\0\0", 2), 500},
        {"the first block is unknown", 0x0E, "\xEE\xEE", 500},
        {"a bad sector", header + 600, QByteArray(512, '\0'), 497},
    };
    for (const auto &[damage, place, bytes, expected] : cases) {
        replaceFile(at("KSIEGA.DB"), QByteArray(sound).replace(place, bytes.size(), bytes));
        QSet<int> keys;
        int rows = 0;
        const QStringList faults = OldTable(at("KSIEGA.DB")).read([&](const QVariantList &row) {
            keys << row[0].toInt();
            ++rows;
        });
        EXPECT_GE(rows, expected) << damage;
        EXPECT_EQ(keys.size(), rows) << damage;
        EXPECT_FALSE(faults.isEmpty()) << damage;
    }
}

/// The third block was given up when its rows, 161 to 240, were deleted; they still stand in it.
TEST_F(OldTables, KeepTheirRowsAndNoDeletedOnesWhateverBreaks)
{
    const QString table = at("KSIEGA.DB");
    OldFile file{{{"@I", 'I'}, {"Opis", 'A', 200}}, {}};
    file.hasKeyFile = true;
    for (int i = 1; i <= 480; ++i)
        file.rows.push_back({i, "x"});
    file.write(table);
    QByteArray sound = readFile(table);
    const qsizetype header = uchar(sound[2]) + 256 * uchar(sound[3]);
    const auto head = [&](int block) { return header + (block - 1) * sound[5] * 1024; };
    constexpr int next = 0, previous = 2, lastRow = 4;
    sound.replace(head(2) + next, 2, QByteArray("\4\0", 2))
        .replace(head(4) + previous, 2, QByteArray("\2\0", 2))
        .replace(head(3) + next, 2, QByteArray(2, '\0'))
        .replace(0x4D, 2, QByteArray("\3\0", 2))
        .replace(0x06, 2, QByteArray("\x90\1", 2));
    QByteArray keys = readFile(at("KSIEGA.PX"));
    const qsizetype keyRows = uchar(keys[2]) + 256 * uchar(keys[3]) + 6;
    keys.remove(keyRows + 2 * 10, 10); // of the third block
    keys[keyRows - 2] = char(4 * 10);

    struct Damage {
        qsizetype place;
        QByteArray bytes;
    };
    const Damage cut{-1, {}};
    const struct {
        const char *name;
        QList<Damage> damages;
        bool withKeys;
        int rows;
        const char *told;
    } cases[]{
        {"none", {}, true, 400, ""},
        {"none, without a key file", {}, false, 400, ""},
        {"a link is broken", {{head(1) + next, "\xEE\xEE"}}, false, 400, "źle powiązane. Odczytano wszystkie"},
        {"a link leads past a block", {{head(2) + next, QByteArray("\5\0", 2)}}, false, 400, "źle powiązane"},
        {"two links are broken",
         {{head(1) + next, "\xEE\xEE"}, {head(4) + next, "\xEE\xEE"}, {head(4) + previous, "\xEE\xEE"}},
         true,
         400,
         "źle powiązane"},
        {"two links are broken, and no key file helps",
         {{head(1) + next, "\xEE\xEE"}, {head(4) + next, "\xEE\xEE"}, {head(4) + previous, "\xEE\xEE"}},
         false,
         400,
         "być może skasowana dawniej, została zachowana: @I 81"},
        {"the header has no rows", {{0x06, QByteArray(2, '\0')}}, false, 400, "mieć 0 pozycji, a odczytano 400"},
        {"the header ends after the first block",
         {{0x06, QByteArray("\x50\0", 2)}, {head(1) + next, QByteArray(2, '\0')}},
         false,
         400,
         "mieć 80 pozycji, a odczytano 400"},
        {"the header has neither end", {{0x0E, "\xEE\xEE\xEE\xEE"}}, true, 400, "źle powiązane"},
        {"the number of rows of a block", {{head(4) + lastRow, "\1"}}, false, 400, "źle powiązane"},
        {"a block has too few rows", {{head(4) + lastRow, QByteArray(2, '\0')}}, true, 400, "źle powiązane"},
        {"the beginning of a block is lost", {{head(4), QByteArray(512, '\0')}}, false, 397, "a odczytano 397"},
        {"the end of the file is lost", {cut}, false, 320, "mieć 400 pozycji, a odczytano 320"},
    };
    for (const auto &[name, damages, withKeys, expected, told] : cases) {
        QByteArray damaged = sound;
        for (const Damage &one : damages)
            one.place < 0 ? damaged.truncate(head(6)) : void(damaged.replace(one.place, one.bytes.size(), one.bytes));
        replaceFile(table, damaged);
        QFile::remove(at("KSIEGA.PX"));
        if (withKeys)
            replaceFile(at("KSIEGA.PX"), keys);
        QSet<int> found;
        int rows = 0;
        const QStringList faults = OldTable(table).read([&](const QVariantList &row) {
            found << row[0].toInt();
            ++rows;
        });
        EXPECT_EQ(rows, expected) << name;
        EXPECT_EQ(found.size(), rows) << name;
        EXPECT_FALSE(found.contains(161) || found.contains(240)) << name << ": deleted";
        EXPECT_EQ(faults.isEmpty(), qstrlen(told) == 0) << name;
        EXPECT_TRUE(faults.join(u'\n').contains(told)) << name << ": " << faults.join(u'\n').toStdString();
    }
}

/// A damaged value is empty afterwards, and never without a word.
TEST_F(OldTables, TellDamagedValues)
{
    const auto file = [&](const QVariant &amount, const QVariant &date) {
        OldFile{{{"@I", 'I'}, {"Nr dowodu", 'A', 8}, {"Kwota", '$'}, {"Data", 'D'}}, {{7, "FV 1", amount, date}}}.write(
            at("A.DB"));
        return readFile(at("A.DB"));
    };
    const QByteArray sound = file(12.5, QDate(2008, 5, 6));
    const qsizetype amount = sound.indexOf("FV 1") + 8;
    const struct {
        qsizetype place;
        QByteArray bytes;
        const char *row;
        const char *told;
    } cases[]{
        {amount, {}, "7|FV 1|12,50|2008-05-06", ""},
        {amount, "\xFF", "7|FV 1||2008-05-06", "nieczytelne pole Kwota w pozycji: @I 7, Nr dowodu FV 1"},
        {amount, "\x81", "7|FV 1||2008-05-06", "nieczytelne pole Kwota"},
        {amount + 8, "\x81", "7|FV 1|12,50|", "nieczytelne pole Data"},
        {amount + 9, "\x2B", "7|FV 1|12,50|7750-02-25", "wątpliwa wartość pola Data"},
    };
    for (const auto &[place, bytes, row, told] : cases) {
        replaceFile(at("A.DB"), QByteArray(sound).replace(place, bytes.size(), bytes));
        EXPECT_EQ(rowsOf("A.DB"), row);
        const QString faults = OldTable(at("A.DB")).read([](const QVariantList &) {}).join(u'\n');
        EXPECT_TRUE(faults.contains(told) && faults.isEmpty() == (qstrlen(told) == 0)) << faults.toStdString();
    }
}

/// The types and widths of columns stand in the header once, and a wrong one moves all that follow.
TEST_F(OldTables, KnowTheirColumnsInSpiteOfADamagedOne)
{
    OldFile{{{"@I", 'I'}, {"Data wpisu", 'D'}, {"Nr dowodu", 'A', 40}, {"Przychod", '$'}},
            {{7, QDate(2008, 5, 6), "FV 1", 12.5}}}
        .write(at("KSIEGA.DB"));
    const QByteArray sound = readFile(at("KSIEGA.DB"));
    constexpr int types = 0x78;
    for (const auto &[place, bit] :
         {std::pair(types + 2, 1), {types + 2, 0x40}, {types, 1}, {types + 5, 8}, {types + 6, 1}}) {
        QByteArray damaged = sound;
        damaged[place] = char(damaged[place] ^ bit);
        replaceFile(at("KSIEGA.DB"), damaged);
        EXPECT_EQ(rowsOf("KSIEGA.DB"), "7|2008-05-06|FV 1|12,50") << place;
    }
}

/// One turned bit in the key's two bytes makes noise of the whole table.
TEST_F(OldTables, FindADamagedKey)
{
    OldFile file{{{"@I", 'I'}, {"Opis", 'A', 200}}, {}};
    for (const int rows : {3, 300}) {
        while (int(file.rows.size()) < rows)
            file.rows.push_back({int(file.rows.size()) + 1, "x"});
        file.write(at("A.DB"));
        const std::string expected = rowsOf("A.DB");
        protectOldFile(at("A.DB"), 0x1234ABCD);
        QByteArray damaged = readFile(at("A.DB"));
        damaged[0x26] = char(damaged[0x26] ^ 4);
        replaceFile(at("A.DB"), damaged);
        EXPECT_EQ(rowsOf("A.DB"), expected);
        EXPECT_TRUE(OldTable(at("A.DB")).read([](const QVariantList &) {}).first().contains("klucz hasła"));
    }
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
            {{memoCell("abc", 0, 3)}, {memoCell("kilka", 4096 + 1, 10)}, {memoCell("ddddd", 8192 + 0xFF, 5000)}, {}}}
        .write(at("N.DB"));
    EXPECT_EQ(rowsOf("N.DB"), "abc\nkilka słów\n" + longText.toStdString() + '\n');
    OldFile{{{"Notatki", 'M', 15}}, {{memoCell("innym", 4096 + 1, 10)}, {memoCell("abc", 0, 3)}}}.write(at("O.DB"));
    replaceFile(at("O.MB"), memos);
    EXPECT_EQ(rowsOf("O.DB"), "\nabc") << "the file is from another day";

    const QByteArray picture("\1\0\0\1\2\0\0\0BM", 10);
    OldFile{{{"Logo", 'G', 20}}, {{picture + QByteArray("\0\0\0\0\x0A\0\0\0\1\0", 10)}}}.write(at("L.DB"));
    EXPECT_EQ(rowsOf("L.DB"), "BM");

    QFile::remove(at("N.MB"));
    EXPECT_EQ(rowsOf("N.DB"), "abc\n\n\n") << "without the file the short one is left";
}

/// Whatever happened to the files, reading them ends, and stays within them.
TEST_F(OldTables, ThatAreDamagedDoNoHarm)
{
    replaceFile(at("N.MB"), QByteArray(8192, '\3'));
    OldFile file{{{"@I", 'I'}, {"Opis", 'A', 20}, {"Notatki", 'M', 15}}, {}};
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
            EXPECT_TRUE(error.kind == ErrorKind::Corrupt);
            ++refused;
        }
    }
    EXPECT_GT(refused, 50);
}

/// Months without income were stored with hardly a figure.
TEST_F(OldTables, TellNoLossInRowsThatWereLeftBlank)
{
    constexpr int amounts = 200, blank = 3, filled = 7, rowSize = 4 + 8 * amounts;
    const auto has = [](int row, int amount) {
        return amount == 190 || (row != blank && (amount % 100 == 0 || amount % 10 == row % 10));
    };
    OldFile file{{{"@I", 'I'}}, {}};
    for (int i = 1; i <= amounts; ++i)
        file.columns.push_back({QString("K%1").arg(i), '$'});
    for (int i = 1; i <= 10; ++i) {
        file.rows.push_back({i});
        for (int amount = 1; amount <= amounts; ++amount)
            file.rows.back().push_back(has(i, amount) ? 10.0 : QVariant());
    }
    file.write(at("A.DB"));
    const QByteArray sound = readFile(at("A.DB"));
    const int header = uchar(sound[2]) + 256 * uchar(sound[3]), blockSize = sound[5] * 1024,
              inBlock = (blockSize - 6) / rowSize;
    const auto faultsWithout = [&](int row, int byte) {
        const int place = header + (row - 1) / inBlock * blockSize + 6 + (row - 1) % inBlock * rowSize + byte;
        replaceFile(at("A.DB"), QByteArray(sound).replace(place / 512 * 512, 512, QByteArray(512, '\0')));
        return OldTable(at("A.DB")).read([](const QVariantList &) {}).join('\n').toStdString();
    };
    EXPECT_EQ(faultsWithout(blank, 800), "");
    EXPECT_THAT(faultsWithout(filled, 800), testing::HasSubstr("zgubiona część pozycji"));
    EXPECT_THAT(faultsWithout(blank, 0), testing::HasSubstr("od pola @I"));
}

/// Empty fields are zeros, too: all other rows have the amount, and not all have an address.
TEST_F(OldTables, TellWhichRowLostASectorOfTheDisk)
{
    OldFile file{
        {{"@I", 'I'}, {"Skrot", 'A', 20}, {"Adres", 'A', 255}, {"Uwagi", 'A', 255}, {"Opis", 'A', 255}, {"Kwota", '$'}},
        {}};
    for (int i = 1; i <= 12; ++i)
        file.rows.push_back({i, QString("K%1").arg(i), i == 3 ? "" : "ul. Leśna", {}, {}, i * 10.0});
    const auto faults = [&](quint32 password, bool isDamaged) {
        file.write(at("A.DB"));
        if (password != 0)
            protectOldFile(at("A.DB"), password);
        if (isDamaged) {
            const QByteArray bytes = readFile(at("A.DB"));
            constexpr int rowSize = 4 + 20 + 3 * 255 + 8, header = 2048;
            const qsizetype amount = header + 6 + 3 * rowSize - 8; // of the third row
            replaceFile(at("A.DB"), QByteArray(bytes).replace(amount / 512 * 512, 512, QByteArray(512, '\0')));
        }
        return OldTable(at("A.DB")).read([](const QVariantList &) {}).join('\n').toStdString();
    };
    for (const quint32 password : {0U, 0x0001FFF0U}) {
        EXPECT_EQ(faults(password, false), "");
        EXPECT_THAT(faults(password, true), testing::HasSubstr("do Kwota: @I 3, Skrot K3")) << password;
    }
}
