// What the samples of other programs don't have.

#include "base/errors.h"
#include "incoming/sources/sources.h"
#include "support/dbf.h"
#include "ui/files/dbftable.h"
#include <QTemporaryDir>
#include <gmock/gmock.h>

namespace {

/// "S 7 100 23 23 123 SO": the kind and rows of each document.
std::string rowsOf(const Conversion &conversion)
{
    // Documents are joined with semicolons, rows with commas. A kind without a letter is written
    // as a dash, and a purpose other than Bo as SO, so the two letters don't prove which other
    // purpose it was.
    QStringList documents;
    for (const ImportDocument &d : conversion.documents) {
        QStringList rows{QString(letterOf(d.kind).isNull() ? QChar('-') : letterOf(d.kind))};
        for (const ImportDocument::Row &row : d.rows)
            rows << row.column + ' ' + row.net.toString(0) + ' ' + row.rate + ' ' + row.vat.toString(0) + ' '
                    + row.gross.toString(0)
                    + (!row.purpose                      ? ""
                           : *row.purpose == Purpose::Bo ? " BO"
                                                         : " SO");
        documents << rows.join(", ");
    }
    return documents.join("; ").toStdString();
}

/// A line of fields between commas with these values, from 1.
QByteArray lineOf(const std::map<int, QByteArray> &values)
{
    // The highest key sets the length and gaps become empty fields: values for 1 and 3 give
    // "a,,b". An empty value under a high key makes a line of that many fields. The map must not
    // be empty, since its last key is read.
    QByteArrayList fields;
    for (int i = 1; i <= values.rbegin()->first; ++i)
        fields << (values.contains(i) ? values.at(i) : "");
    return fields.join(',') + "\r\n";
}

// Says yes to whatever the converter asks.
Conversion subiekt(const QByteArray &file, const SubiektChoices &choices = {})
{
    return convertSubiekt(file, choices, [](const QString &) { return true; });
}

/// The older form: one document of that type with these items.
QByteArray es4(const QByteArray &type, const QByteArray &priceBasis,
               const QList<std::pair<QByteArray, QByteArray>> &items)
{
    // The item's name has a comma inside its quotes, so a reader that splits at each comma would
    // shift the rate and the amounts after it. Items begin on the sixth line of the file.
    QByteArray file =
        "[ZAPIS]\r\n\"1250\",\".\",\"P\",,20240430,\"12:30\"\r\n[NAGLOWEK]\r\n"
        + lineOf(
            {{1, '"' + type + '"'}, {3, "20240405"}, {4, "20240404"}, {9, "1"}, {17, priceBasis}, {32, "20240419"}})
        + "[ZAWARTOSC]\r\n";
    for (const auto &[rate, amount] : items)
        file += lineOf({{3, "\"Towar, " + amount + '"'}, {18, rate}, {19, amount}, {20, "0"}, {21, amount}});
    return file;
}

/// The newer one.
QByteArray epp(const QByteArray &version, const QByteArray &purpose, const QByteArray &type, const QByteArray &item)
{
    // The purpose in the second field decides how the item must look: the tests give short lines
    // of rate and amounts for "0", and long ones with the amounts in fields 16 to 19 for "3".
    return "[INFO]\r\n" + lineOf({{1, '"' + version + '"'}, {2, purpose}, {3, "1250"}, {20, "20240430123000"}})
        + "[NAGLOWEK]\r\n" + lineOf({{1, '"' + type + '"'}, {22, "20240410"}, {23, "20240410"}, {24, "20240410"}})
        + "[ZAWARTOSC]\r\n" + item;
}

} // namespace

TEST(Converters, SubiektAddsItemsUp)
{
    // Items of one rate become one row. Here the amounts are net: 100.00 + 50.005 is rounded to
    // 150.01, and with 33 of VAT makes 183.01.
    EXPECT_EQ(rowsOf(subiekt(es4("FS", "1", {{"22", "100.00"}, {"22", "50.005"}}))), "-, 7 150.01 22 33 183.01 SO");
    // With the basis "0" the amounts are gross: 246 at 23% holds 246 * 23 / 123 = 46 of VAT and
    // leaves 200 net. The rate -1 becomes "zw" in a row of its own, and "5..5" is read as 5.5.
    EXPECT_EQ(rowsOf(subiekt(es4("FZ", "0", {{"23.00", "123.00"}, {"23.00", "123.00"}, {"-1", "5..5"}}))),
              "-, 10 200 23 46 246 SO, 10 5.5 zw 0 5.5 BO");
    EXPECT_EQ(rowsOf(subiekt(es4("FZ", "0", {{"8", "1"}}), {.costs = true})), "-, 14 1 8 0 1 SO");
    // A document of this type is passed over without an error.
    EXPECT_EQ(rowsOf(subiekt(es4("ZD", "1", {{"22", "100.00"}}))), "");
    // The second of the two items gives the event, with the comma in its name kept.
    EXPECT_EQ(subiekt(es4("FS", "1", {{"22", "1"}, {"22", "2"}}), {.eventIsItem = true}).documents.at(0).event,
              "Towar, 2");

    EXPECT_EQ(rowsOf(subiekt(epp("1.05", "0", "PZ", "\"NP\",0.0000,7.0000,0.0000,7.0000,\r\n"))), "Z, 10 7 np 0 7 BO");
    const QByteArray item = lineOf({{3, "\"x\""}, {16, "8.0000"}, {17, "100"}, {18, "8"}, {19, "108"}});
    EXPECT_EQ(rowsOf(subiekt(epp("2.0", "3", "PA", item))), "S, 7 100 8 8 108 SO");
    // Corrections give no document, but the notes must say how many were left out.
    const Conversion corrections = subiekt(epp("1.0", "3", "KFS", item));
    EXPECT_EQ(rowsOf(corrections), "");
    EXPECT_EQ(corrections.notes.value(0),
              "W obecnej wersji dokumenty korekt nie są importowane.\n\rLiczba dokumentów "
              "korekt jakie wystąpiły w pliku źródłowym: 1");
    EXPECT_EQ(rowsOf(subiekt(epp("3.0", "0", "FS", item))), "") << "of a version that nobody knows";
}

TEST(Converters, SubiektStops)
{
    // The first file has a second header with too few fields, the other an item that is too short.
    // The number in the message counts lines from 0: the bad header is the eighth line of its
    // file, and the message says 7.
    for (const auto &[file, text] :
         {std::pair<QByteArray, QString>{es4("FS", "1", {{"22", "1"}}) + "[NAGLOWEK]\r\n\"FS\"\r\n",
                                         "Konwersja przerwana na linii nr 7. Błąd:\rBłąd konwersji danych:\r"
                                         "ProcessNAGLOWEK_ES4(\"FS\")"},
          {epp("1.0", "5", "FS", "1,2\r\n"),
           "Konwersja przerwana na linii nr 5. Błąd:\rBłąd konwersji danych:\r"
           "ProcessZAWARTOSC_EPP(1,2)"}})
        try {
            subiekt(file);
            // Reached only if nothing was thrown, so a conversion that goes through fails the
            // test.
            ADD_FAILURE() << text.toStdString();
        } catch (const Error &error) {
            // Only the beginning is compared; the message may go on after it.
            EXPECT_THAT(error.message.toStdString(), testing::StartsWith(text.toStdString()));
        }
    try {
        // A No from the callback must end the conversion with an error, not with an empty result.
        convertSubiekt(es4("FS", "1", {}), {}, [](const QString &) { return false; });
        ADD_FAILURE();
    } catch (const Error &error) {
        EXPECT_EQ(error.message, "Błąd. Konwersja z SUBIEKTA przerwana.");
    }
    // The converter lets 31 February through, and the reader of the import text reports it as the
    // fault of that one document instead of throwing.
    ImportDocument wrong = subiekt(es4("FS", "1", {{"22", "1"}}).replace("20240404", "20240231")).documents.at(0);
    EXPECT_THAT(readImportText(writeImportText({wrong})).at(0).fault->text.toStdString(),
                testing::HasSubstr("31-02-24"))
        << "one wrong date is no reason to leave out the others";
}

TEST(Converters, ComarchFormsAndAmounts)
{
    // The payment form 9 is unknown: that gives an error text, but the document still comes, not
    // marked as cash. The second line, 64 empty fields, adds neither a document nor an error.
    const QByteArray line = lineOf({{3, "24/02/05"},
                                    {4, "24/02/06"},
                                    {6, "1"},
                                    {8, "3"},
                                    {29, "0"},
                                    {32, "0"},
                                    {38, "9"},
                                    {63, "0.00"},
                                    {64, "0.00"}});
    const Conversion conversion = convertComarch(line + lineOf({{64, ""}}));
    EXPECT_EQ(rowsOf(conversion), "Z, 14 0 22 0 0");
    EXPECT_EQ(conversion.errors, QStringList{"W pliku znajduje się nieznany typ formy platnosci: 9"});
    EXPECT_EQ(conversion.documents[0].cash, false);
}

/// A file that ended too early would be booked, and its whole one would add the same document again.
TEST(Converters, RefuseWhatIsNotWhole)
{
    // The empty field 69 ends the line with a comma. Chopping 5 bytes leaves "12." at the end,
    // which still looks like an amount, so the missing field has to give the cut away.
    const QByteArray comarch = lineOf({{3, "24/02/05"},
                                       {4, "24/02/06"},
                                       {6, "1"},
                                       {8, "2"},
                                       {38, "1"},
                                       {63, "0.00"},
                                       {67, "150.00"},
                                       {68, "12.00"},
                                       {69, ""}});
    // Without its last 5 bytes the file ends in "150" instead of "150.00" and a line end. The
    // value is the same, so the amount alone can't show the cut.
    const QByteArray older = es4("FS", "1", {{"22", "150.00"}});
    const QByteArray item = "23,23.0000,100.0000,23.0000,123.0000,\r\n";
    // An empty line closes the items of a document. Two documents are joined below and only the
    // empty line after the second is chopped off, so the file stops just after a complete item.
    const QByteArray newer = epp("1.05", "0", "FS", item + "\r\n"), last = newer.sliced(newer.indexOf("[NAGLOWEK]"));
    const QByteArray invoice = "1,S,FS,FV 1,20240131,A,,1,,20240130,,,,G,14,015,9001\r\n",
                     position = "1,1,x,23.00,,100.00,23.00,123.00,\r\n";
    const auto positions = [&](const QByteArray &rows) { return convertProfiPiek(invoice, rows); };
    const auto invoices = [](const QByteArray &file) { return subiekt(file); };
    // Converting the whole file first shows that the error comes from the cut and not from the
    // sample itself.
    struct Case {
        std::function<Conversion(const QByteArray &)> convert;
        QByteArray whole, cut;
    };
    // The second case puts the line end back after the cut, so a check of the file's last bytes
    // would not be enough. The replaced amounts stand for a lost digit: 100 + 23 is 123 and not
    // 12.
    for (const auto &[convert, whole, cut] :
         std::initializer_list<Case>{{convertComarch, comarch, comarch.chopped(5)},
                                     {convertComarch, comarch + comarch, comarch + comarch.chopped(5) + "\r\n"},
                                     {invoices, older, older.chopped(5)},
                                     {invoices, newer + last, (newer + last).chopped(2)},
                                     {invoices, newer, QByteArray(newer).replace("123.0000", "12.0000")},
                                     {positions, position, position.chopped(4)},
                                     {positions, position, QByteArray(position).replace("123.00", "12.00")}}) {
        EXPECT_FALSE(convert(whole).documents.empty()) << whole;
        EXPECT_THROW(convert(cut), Error) << cut;
    }
    // The position belongs to document 2 and the invoice is 1. Nothing is cut here, so the invoice
    // is left out with one error text instead of an exception.
    const Conversion withoutRows = convertProfiPiek(invoice, "2,2,x,23.00,,1.00,0.23,1.23,\r\n");
    EXPECT_TRUE(withoutRows.documents.empty());
    EXPECT_EQ(withoutRows.errors.size(), 1);
}

/// A long name is cut between words.
TEST(Converters, PharmacyShortNames)
{
    const QTemporaryDir folder;
    // The limit is 30 characters. The first name would break off inside its fifth word and goes
    // back to the space before it, which leaves 25; the second goes back to its hyphen. The third
    // has no place to break and keeps all 30.
    for (const auto &[name, expected] :
         {std::pair<QByteArray, QByteArray>{"Apteka Pod Zielonym Lisem Krakowskiego-Nowaka",
                                            "Apteka Pod Zielonym Lisem"},
          {"Hurtownia12-bezodstepubezodstepubezodstepu", "Hurtownia12"},
          {"bezodstepubezodstepubezodstepubezodstepu", "bezodstepubezodstepubezodstepu"}}) {
        QFile file(folder.filePath("a.dbf"));
        ASSERT_TRUE(file.open(QFile::WriteOnly | QFile::Truncate));
        file.write(
            dbfOf({{"TYPD", 'C', 3},   {"NDOK", 'C', 9},   {"DTA1", 'D', 8},   {"DTA2", 'D', 8},   {"DTA3", 'D', 8},
                   {"DTA4", 'D', 8},   {"NZWK", 'C', 60},  {"ADRK", 'C', 9},   {"NIPK", 'C', 9},   {"TYPK", 'C', 1},
                   {"FPLT", 'C', 1},   {"P36", 'N', 9, 2}, {"P51", 'N', 9, 2}, {"P52", 'N', 9, 2}, {"P53", 'N', 9, 2},
                   {"P54", 'N', 9, 2}, {"P55", 'N', 9, 2}, {"P61", 'N', 9, 2}, {"P62", 'N', 9, 2}, {"P63", 'N', 9, 2}},
                  {{"KZD", "1", "",  "20240401", "20240402", "20240403", name, "",     "", "T",
                    "O",   "1", "1", "",         "",         "",         "",   "0.23", "", ""}}));
        // Has to come before DbfTable opens the file, or the record might still be in the buffer.
        file.close();
        DbfTable records(file.fileName(), CodePage::Mazovia);
        records.open();
        const Conversion conversion = convertPharmacy(records, [](const QString &) { return true; });
        ASSERT_EQ(conversion.documents.size(), 1u);
        EXPECT_EQ(conversion.documents[0].contractor.shortName, QString(expected));
        // The three dates filled in are a day apart, so a due date taken from another field would
        // show.
        EXPECT_EQ(conversion.documents[0].due, QDate(2024, 4, 2)) << "of costs the date of receipt counts";
        // Back to the first record, since the conversion above has already gone through the table.
        records.first();
        EXPECT_THROW(convertPharmacy(records, [](const QString &) { return false; }), Error);
    }
}
