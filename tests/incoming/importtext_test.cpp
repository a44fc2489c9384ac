// The import text: what its reader takes and refuses, and that its writer and reader agree.

#include "base/clock.h"
#include "base/codepages.h"
#include "base/files.h"
#include "incoming/filetext.h"
#include "incoming/importtext.h"
#include <gmock/gmock.h>

namespace {

/// A document that has everything, so that each test changes what it is about.
ImportDocument full()
{
    ImportDocument d;
    d.kind = EntryKind::Purchase;
    d.currency = "EUR";
    // The dates of the document itself all differ, from 5 March to 1 April, so a reader that puts
    // one in another's place shows when the text is written again.
    d.rate = {4.3210_zl, {2024, 3, 12}, "051/A/NBP/2024"};
    d.vatRate = {4.3_zl, {2024, 3, 11}, "050/A/NBP/2024"};
    d.vatInPln = false;
    d.buyerIsTaxpayer = d.fiscalReceipt = true;
    d.entered = QDate(2024, 3, 9);
    d.date = {2024, 3, 8};
    d.vatDate = QDate(2024, 4, 1);
    d.other = {2024, 3, 6};
    d.supplied = {2024, 3, 5};
    d.due = {2024, 3, 20};
    d.number = "12/Ż/2024";
    d.contract = "Budowa";
    d.cash = true;
    d.origin = {501, 400, 77, 76};
    d.vatMode = "inna data";
    d.type = ImportDocument::Type::Advance;
    d.contractor = {.shortName = "Ślusarz",
                    .name = {"Zakład\r\nJan Źrebak", "Ćmielów 4", "26-600 Radom"},
                    .remarks = QStringList{"odbiór", "", "po 9"},
                    .nip = "967-000-03-08",
                    .country = 17};
    d.event = "zakup";
    d.eventSecondLine = "towarów";
    d.rows = {{.column = "10",
               .net = 300,
               .rate = "23",
               .vat = 69,
               .gross = 369,
               .purpose = Purpose::So,
               .netForeign = 70,
               .grossForeign = 86.1_zl},
              {.column = "14", .net = -100, .rate = "zw", .gross = -100}};
    d.payments = {{.toPay = 369,
                   .due = {2024, 3, 20},
                   .form = "Gotówka",
                   .paid = 100,
                   .paidOn = {2024, 3, 9},
                   .cashDocument = "KP 7",
                   .rate = 4.25_zl,
                   .currency = "EUR",
                   .origin = 5,
                   .setOffWith = 6,
                   .formOfPartner = "Kompensata"}};
    return d;
}

/// A short one: `lines` take the place of those with their tag, in its first line.
QByteArray plain(const QByteArrayList &lines = {})
{
    QByteArrayList text{"A\t*",        "RW\tS - Sprzeda\xbe",
                        "D\t10-04-24", "T\t10-04-24",
                        "E\t24-04-24", "N\tFV 1",
                        "W\tFV 1",     "B\t",
                        "K\tBUK",      "n\t0",
                        "d\tBuk",      "\tRadom",
                        "p\t1",        "Z\t0",
                        "O\tx",        "X\t7\t100\t23\t23\t123\t",
                        "Y\t-"};
    for (const QByteArray &line : lines) {
        // The tab belongs to the tag, and case counts: D is not d. Each line given needs a tab, or
        // its tag would be empty, which the first line starts with, and that one would be
        // replaced. A tag that no line here has changes nothing.
        const QByteArray tag = line.left(line.indexOf('\t') + 1);
        const auto old = std::ranges::find_if(text, [&](const QByteArray &other) { return other.startsWith(tag); });
        if (old != text.end())
            *old = line;
    }
    return text.join("\r\n") + "\r\n";
}

} // namespace

TEST(ImportText, IsReadAsItWasWritten)
{
    const QByteArray text = writeImportText({full(), full()});
    const auto read = readImportText(text);
    ASSERT_EQ(read.size(), 2u);
    for (const TextDocument &document : read)
        EXPECT_FALSE(document.fault) << document.fault->text.toStdString();
    const ImportDocument &d = read[1].document;
    // Writing what was read compares all that the text carries in one step. What the writer itself
    // left out would be missing from both texts, so a few values are also compared with what
    // full() gave.
    EXPECT_EQ(writeImportText({read[0].document, d}), text);
    EXPECT_EQ(d.contractor.name, full().contractor.name);
    EXPECT_EQ(d.payments[0].form, "Gotówka");
    EXPECT_EQ(d.rows[0].grossForeign, 86.1_zl);
    EXPECT_EQ(d.rows[1].purpose, std::nullopt);
    // Lines count through the whole text: the second document begins right after the last line of
    // the first.
    EXPECT_EQ(read[1].firstLine, read[0].lastLine + 1);
    EXPECT_EQ(read[1].lineOf("T2") - read[1].lineOf("T"), 1);
}

TEST(ImportText, WhatIsInTheWayOfAValueIsReplaced)
{
    ImportDocument d = full();
    // Each tab becomes a space and the line break becomes @$%. Left as it is, the break would put
    // Y and a tab at the start of a line, which ends a document too early.
    d.event = "a\tb\r\nY\tc";
    const auto read = readImportText(writeImportText({d}));
    ASSERT_EQ(read.size(), 1u);
    EXPECT_EQ(read[0].document.event, "a b@$%Y c");
}

TEST(ImportText, YearsOfTwoOrFourDigits)
{
    // Two digits are read against the current year. With 2026 set they mean 1976 to 2075: 75 lies
    // 49 years ahead and is 2075, while 76 would lie 50 ahead and becomes 1976. Without a fixed
    // clock these borders would move.
    Clock::set(QDateTime(QDate(2026, 5, 1), QTime(10, 0)));
    for (const auto &[text, day] : {std::pair{"01-02-24", QDate(2024, 2, 1)},
                                    {"31-12-99", QDate(1999, 12, 31)},
                                    {"01-01-75", QDate(2075, 1, 1)},
                                    {"01-01-76", QDate(1976, 1, 1)},
                                    {"10-05-2024", QDate(2024, 5, 10)}}) {
        const auto read = readImportText(plain({QByteArray("D\t") + text}));
        ASSERT_FALSE(read.at(0).fault) << text;
        EXPECT_EQ(read[0].document.date, day) << text;
    }
    Clock::set({});
}

TEST(ImportText, NamesTheLineOfAFault)
{
    struct Case {
        QByteArray line;
        int at; ///< 0: no fault
    };
    for (const Case &c : std::initializer_list<Case>{{"RW\tcokolwiek", 0},
                                                     {"D\t1-4-2024", 3},
                                                     {"D\t30-02-24", 3},
                                                     {"D\t", 0},
                                                     {"T\t10-04-2x", 4},
                                                     {"N FV 1\t", 0},
                                                     {"X\t7\t1,50\t23\t0\t0", 16},
                                                     {"X\t7\t1e5\t23\t0\t0", 16},
                                                     {"X\t7\t999999999999999999\t23\t0\t0", 16},
                                                     {"X\t?\t1\t??\t0", 0}}) {
        const auto read = readImportText(plain({c.line}));
        ASSERT_EQ(read.size(), 1u) << c.line.toStdString();
        EXPECT_EQ(read[0].fault ? read[0].fault->line : 0, c.at) << c.line.toStdString();
    }
}

/// What belongs to no document, and documents that are cut.
TEST(ImportText, EndsOfDocuments)
{
    const QByteArray whole = plain(), cut = whole.left(whole.lastIndexOf("Y\t"));
    struct Case {
        QByteArray text;
        std::string faults; ///< "." for a whole document, "!" for a refused one
    };
    // Blank lines and the DOS end-of-file byte 1A after a document make none, but other text makes
    // a refused one: the lines a and b together give one. An A begins the next document even if
    // the one before lacks its Y, so only the cut one is refused.
    for (const Case &c : std::initializer_list<Case>{{"", ""},
                                                     {whole + whole, ".."},
                                                     {whole + "\r\n\r\n", "."},
                                                     {whole + "\x1a", "."},
                                                     {whole + "a\r\nb\r\n", ".!"},
                                                     {cut + whole, "!."},
                                                     {whole + cut, ".!"},
                                                     {"A\t", "!"},
                                                     {"cokolwiek", "!"}}) {
        std::string faults;
        for (const TextDocument &document : readImportText(c.text))
            faults += document.fault ? '!' : '.';
        EXPECT_EQ(faults, c.faults) << c.text.right(20).toStdString();
    }
}

TEST(ImportText, TheRestKeepsItsBytes)
{
    const QByteArray text = "a\r\nb\nc\r\nd";
    for (const auto &[taken, rest] : {std::pair<std::vector<std::pair<int, int>>, QByteArray>{{}, text},
                                      {{{1, 1}}, "b\nc\r\nd"},
                                      {{{2, 3}}, "a\r\nd"},
                                      {{{1, 1}, {4, 4}}, "b\nc\r\n"},
                                      {{{1, 4}}, ""}})
        EXPECT_EQ(withoutLines(text, taken), rest);
}

TEST(ImportText, MayBeInWindows1250)
{
    const QString text = decode(writeImportText({full()}), CodePage::Cp852);
    // The reader is not told the code page and has to find it from the bytes, since the writer's
    // own is 852.
    const auto documents = readImportText(encode(text, CodePage::Win1250));
    EXPECT_EQ(documents.at(0).document.contractor.name, full().contractor.name);
}

/// As editors save a file that was corrected.
TEST(ImportText, MayBeInUtf8)
{
    const QByteArray one = "\xEF\xBB\xBF" + decode(writeImportText({full()}), CodePage::Cp852).toUtf8();
    // The mark is three bytes long and stands only at the start of the text, not before the second
    // document.
    const QByteArray two = one + one.sliced(3);
    const auto documents = readImportText(two);
    ASSERT_EQ(documents.size(), 2u);
    EXPECT_EQ(documents[0].document.contractor.shortName, "Ślusarz");
    const int lines = documents[0].lastLine;
    // The mark stays although the line it stands on is taken out; when no line is left, it goes
    // too.
    EXPECT_EQ(withoutLines(two, {{1, lines}}), one) << "what is left says so, too";
    EXPECT_EQ(withoutLines(two, {{1, 2 * lines}}), "");
    EXPECT_EQ(readImportText(one.sliced(3)).at(0).document.contractor.shortName, "Ślusarz") << "unmarked";
    // D3 A3 is one letter in UTF-8 but Ó and Ł in Windows-1250, so being valid UTF-8 is not enough
    // to be taken for it.
    EXPECT_EQ(textOfFile("SP\xD3\xA3KA", CodePage::Win1250), "SPÓŁKA") << "would be valid in UTF-8, too";
}

TEST(ImportText, IsAsTheHelpShowsIt)
{
    const QByteArray help = readFile(SAMPLES "../../../src/incoming/windows/pomoc.html");
    // The help must show one whole document that reads without a fault; whoever changes its
    // example changes the values below too. The 5 skips the tag itself.
    const qsizetype begin = help.indexOf("<pre>") + 5;
    const auto documents = readImportText("\xEF\xBB\xBF" + help.sliced(begin, help.indexOf("</pre>") - begin) + "\r\n");
    ASSERT_EQ(documents.size(), 1u);
    EXPECT_FALSE(documents[0].fault) << documents[0].fault->text.toStdString();
    EXPECT_EQ(documents[0].document.kind, EntryKind::Sale);
    EXPECT_EQ(documents[0].document.number, "FV 12/2024");
    EXPECT_EQ(documents[0].document.contractor.nip, "5210000109");
    ASSERT_EQ(documents[0].document.rows.size(), 2u);
    EXPECT_EQ(documents[0].document.rows[1].gross, 54);
}
