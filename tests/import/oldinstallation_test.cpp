/*
 * Converts installations whose tables were files of their own and checks what arrives in the
 * present database and what the user is told. The fixture writes a minimal sound installation;
 * each test replaces or removes files in it, sets the answer to a question if faults are expected,
 * calls convert and reads the result with rows. Source and target stay the same within a test, so
 * several conversions can follow each other. Faults come back in the text of convert and, in full,
 * in konwersja.txt. The last test reads packed archives alone, without the fixture.
 */
#include "base/clock.h"
#include "base/files.h"
#include "core/layoutpictures.h"
#include "core/secrets.h"
#include "core/settings.h"
#include "core/sharedfiles.h"
#include "currencies/currencylist.h"
#include "engine/catalogue.h"
#include "import/conversion.h"
#include "import/oldpack.h"
#include "support/oldfiles.h"
#include "support/open_database.h"
#include "support/own_settings.h"
#include "support/scripted_messages.h"
#include "support/uncounted.h"
#include <gmock/gmock.h>

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

namespace {

/// What the user is told of a conversion that went well. A server keeps ADMIN's password.
const std::string done = areTestsOnServer()
    ? ""
    : "W Hasła użytkowników nie zostały przeniesione. Każdy użytkownik loguje się teraz bez hasła i "
      "ustawia nowe.\r\n\r\nZrób to od razu dla użytkownika ADMIN.";

/// An installation of the time when each table was a file, with the firm STARA, converted into an empty database.
class OldInstallation : public testing::Test {
protected:
    OldInstallation()
    {
        // Comes before the two settings below, because they are written to this folder. They
        // describe the present program, version 3.08, while the file under old describes the one
        // that is converted.
        session().databaseFolder = database().root(); // where the small files lie, too
        ProgIniWriteString(u"Ogólne", u"Nazwa programu", "Lidvar");
        ProgIniWriteString(u"Ogólne", u"Wersja", "3.08");
        for (const char *name : {"/BIN", "/DANE.1"})
            QDir().mkpath(old + name);
        // The byte F3 is ó in the Windows code page for Polish. The settings of the old program
        // have to be read in that encoding, or the section isn't found.
        replaceFile(old + "/BIN/program.ini", "[Og\xF3lne]\r\nNazwa programu=Lidvar\r\nWersja=2.05\r\n");
        // An OldFile takes its columns as name, type letter and, for texts, width, and then its
        // rows. The spelling Users.db beside FIRM.DB is meant: names are found whatever their
        // case. The password here doesn't survive the conversion.
        OldFile{{{"@I", 'I'}, {"Nazwa", 'A', 20}, {"Haslo", 'A', 20}}, {{1, "ADMIN", "#$%"}}}.write(old
                                                                                                    + "/BIN/Users.db");
        // The folder is a full Windows path, of which only DANE.1 arrives in the present table.
        OldFile{{{"@I", 'I'}, {"Nazwa", 'A', 60}, {"Katalog", 'A', 40}, {"EnableVat", 'L'}},
                {{1, "STARA", "C:\\HV\\DANE.1", true}}}
            .write(old + "/BIN/FIRM.DB");
        // Empty tables count as present. Without them a conversion would report missing files, and
        // tests that expect plain done would fail; a test that needs rows overwrites the file.
        for (const char *table :
             {"KSIEGA", "KSIEGPOZ", "KSIEGVAT", "PLATNOSC", "KONTRAH", "VAT7"}) // each firm has them
            write(table, {{{"@I", '+'}}, {}});
        OldFile{{{"@I", '+'}}, {}}.write(old + "/BIN/PIT5.DB");
    }

    void write(const QString &table, const OldFile &file) const { file.write(old + "/DANE.1/" + table + ".DB"); }
    // Gives the messages of a conversion that ran to its end, or the text of the Error that
    // stopped it. In the second case the messages stay with user, where a test can still take
    // them. Each call makes a new DataConversion, so nothing but the files and the database
    // carries over from one to the next.
    std::string convert()
    {
        try {
            DataConversion conversion{ConverterParameters::ofSession("WINDOWS"), old};
            conversion.user.newAdminPassword = newAdminPassword;
            conversion.run();
            return user.take().toStdString();
        } catch (const Error &error) {
            return error.what();
        }
    }
    /// "a:b c:d", of the converted firm as %1.
    std::string rows(QString sql) const
    {
        QStringList lines;
        // replace fills in every %1 of the statement, however often it stands there. A NULL
        // becomes an empty text, just like an empty value, so tests that must tell them apart use
        // coalesce with a dash. Two blanks in a row mean an empty value between two rows.
        for (const QVariantList &row :
             database().select(sql.replace("%1", database().schema(database().root() + "/DANE.1")))) {
            QStringList values;
            for (const QVariant &value : row)
                values << value.toString();
            lines << values.join(':');
        }
        return lines.join(' ').toStdString();
    }

    QTemporaryDir disk;
    // Is built from disk, which therefore has to be declared before it.
    const QString old = disk.filePath("HV");
    std::function<QString()> newAdminPassword;
    OwnSettings settings;
    OpenDatabase present;
    ScriptedMessages user;
};

} // namespace

TEST_F(OldInstallation, ComesOverWithItsRules)
{
    // Numbers keep their digits only: the NIP becomes 5261040828 and the account 102030, without
    // the letters, dashes and blanks.
    write("KONTRAH",
          {{{"@I", 'I'}, {"Skrot", 'A', 20}, {"Nip", 'A', 20}, {"BankKonto", 'A', 60}},
           {{7, "Żółw", "PL 526-10-40-828", "10-2030 x"}}});
    // The kinds 1, 14 and 9 arrive as Typ 0, 1 and 2, and each entry gets the rate 1, since no
    // currency was given.
    write("KSIEGA",
          {{{"@I", 'I'}, {"Rodzaj", 'S'}, {"Data wpisu", 'D'}, {"@IKontrah", 'I'}},
           {{3, 1, QDate(2008, 5, 6), 7}, {4, 14, QDate(2008, 5, 7), 7}, {5, 9, QDate(2008, 5, 7), 0}}});
    // The sign of the second payment becomes its side: -150 and -50 arrive as Rodzaj 1 with 150
    // and 50. The first stays positive on side 0.
    write("PLATNOSC",
          {{{"@I", '+'}, {"@IDoc", 'I'}, {"ToPay", '$'}, {"Paid", '$'}, {"Data", 'D'}},
           {{1, 3, 100.0, 40.0, QDate(2008, 5, 8)}, {2, 4, -150.0, -50.0, {}}}});
    EXPECT_EQ(convert(), done);
    EXPECT_EQ(rows(R"(SELECT "@I","Skrot","Nip1","BankKonto1","@UC" FROM %1.KONTRAH)"), "7:Żółw:5261040828:102030:2");
    EXPECT_EQ(rows(R"(SELECT "@I","Typ","Kurs","NBP" FROM %1.KSIEGA)"), "3:0:1:1 4:1:1:1 5:2:1:1");
    EXPECT_EQ(rows(R"(SELECT "Rodzaj","ToPay","Paid","@Paid" FROM %1.PLATNOSC)"), "0:100:40:40 1:150:50:50");
    EXPECT_EQ(rows(R"(SELECT "Nazwa","Katalog","Vat7","KasaWlaczona" FROM bin.FIRM)"), "STARA:DANE.1:1:1");
    EXPECT_EQ(rows(R"(SELECT "Nazwa",coalesce("Haslo",''),"@PassChange" FROM bin.USERS)"), "ADMIN::1");
    EXPECT_EQ(rows(R"(SELECT "NAZWA_NUM","KURS" FROM bin.WALUTY w JOIN bin.WALPOZ p ON p."@I_WALUTY"=w."@I")"), "0:1")
        << "there were no currencies yet";
}

TEST_F(OldInstallation, KeepsTheNumbersOfHousesAndFlats)
{
    OldFile{{{"@I", 'I'}, {"@IFirma", 'I'}, {"Nr domu", 'A', 5}, {"Nr lokalu", 'A', 5}}, {{1, 1, "12a", "3"}}}.write(
        old + "/BIN/ADRMPD.DB");
    // The wider column wins where both are filled: 12345 from \"Nr lokalu_5\", not the 1234 that
    // fitted into four places. The same numbers go into the second address, whose columns begin
    // with Z.
    OldFile{{{"@I", 'I'}, {"Nazwisko", 'A', 20}, {"Nr domu", 'A', 5}, {"Nr lokalu", 'A', 4}, {"Nr lokalu_5", 'A', 5}},
            {{1, "Żak", "7", "1234", "12345"}}}
        .write(old + "/BIN/OWNERS.DB");
    // The newer column \"Nr domu_7\" exists and is empty, so the 9 in the older one is out of date
    // and isn't taken. The flat has no newer column, so its 8 comes over.
    OldFile{{{"@I", 'I'},
             {"Nazwa", 'A', 60},
             {"Katalog", 'A', 40},
             {"Nr domu", 'A', 5},
             {"Nr domu_7", 'A', 10},
             {"Nr lokalu", 'A', 5}},
            {{1, "STARA", "C:\\HV\\DANE.1", "9", {}, "8"}}}
        .write(old + "/BIN/FIRM.DB");
    EXPECT_EQ(convert(), done);
    EXPECT_EQ(rows(R"(SELECT "Nr domu_7","Nr lokalu_7" FROM bin.ADRMPD)"), "12a:3");
    EXPECT_EQ(rows(R"(SELECT "Nr domu_7","Nr lokalu_7","Z Nr Domu_7","Z Nr lokalu_7" FROM bin.OWNERS)"),
              "7:12345:7:12345");
    EXPECT_EQ(rows(R"(SELECT "Nr domu_7","Nr lokalu_7" FROM bin.FIRM)"), ":8") << "what was emptied stays empty";
}

/// Columns that later versions filled at their first start.
TEST_F(OldInstallation, FillsWhatFirmsAndOwnersLack)
{
    // Countries were told by name and are now told by number. Litwa has number 6, so 6 is expected
    // in each address of the owner and in the bank's country of the firm.
    OldFile{{{"@I", 'I'}, {"Nazwa", 'A', 30}}, {{5, "Polska"}, {6, "Litwa"}}}.write(old + "/BIN/KRAJ.DB");
    OldFile{{{"@I", 'I'}, {"Nazwisko", 'A', 20}, {"Kraj", 'A', 30}, {"Miejscowość", 'A', 25}},
            {{1, "Żak", "Litwa", "Wilno"}}}
        .write(old + "/BIN/OWNERS.DB");
    OldFile{{{"@I", 'I'},
             {"Nazwa", 'A', 60},
             {"Katalog", 'A', 40},
             {"Metoda kasowa", 'L'},
             {"Email", 'A', 35},
             {"B Kraj", 'A', 30}},
            {{1, "STARA", "C:\\HV\\DANE.1", true, "s@stara.pl", "Litwa"}}}
        .write(old + "/BIN/FIRM.DB");
    // An account without a currency gets the one whose NAZWA_NUM is 0, which the conversion itself
    // has added here, since the source has no list of currencies.
    OldFile{{{"@I", 'I'}, {"@IFirma", 'I'}, {"Konto", 'A', 40}}, {{1, 1, "12"}}}.write(old + "/BIN/BANKACC.DB");
    EXPECT_EQ(convert(), done);
    EXPECT_EQ(rows(R"(SELECT "@IKraj","Z @IKraj","K @IKraj","Z Miejscowość" FROM bin.OWNERS)"), "6:6:6:Wilno");
    EXPECT_EQ(rows(R"(SELECT "MetodaKasowaNew","EMailInfoPodat","@IBKraj" FROM bin.FIRM)"), "1:s@stara.pl:6");
    EXPECT_EQ(rows(R"(SELECT "NAZWA_NUM" FROM bin.BANKACC a JOIN bin.WALUTY w ON w."@I"=a."@IWaluta")"), "0");
    EXPECT_EQ(rows(R"(SELECT "Symbol" FROM bin.USERS)"), "1");
}

TEST_F(OldInstallation, NumbersReportsOfAccountsThatHadNoPattern)
{
    // Only the first account is empty and gets the pattern #/RR, the number 1, the current year
    // and month 1. The second keeps its own pattern and its count of 7 in March 2008.
    OldFile{{{"@I", 'I'}, {"@IFirma", 'I'}, {"Uklad", 'A', 15}, {"Pierwszy", 'I'}, {"WRoku", 'I'}, {"WMiesiacu", 'I'}},
            {{1, 1, {}, {}, {}, {}}, {2, 1, "#/MM", 7, 2008, 3}}}
        .write(old + "/BIN/BANKACC.DB");
    EXPECT_EQ(convert(), done);
    EXPECT_EQ(rows(R"(SELECT "Uklad","Pierwszy","WRoku","WMiesiacu" FROM bin.BANKACC ORDER BY "@I")"),
              "#/RR:1:" + std::to_string(Clock::today().year()) + ":1 #/MM:7:2008:3");
}

/// A value for every column that can stand in such a file, as SQL shows it afterwards.
struct Sample {
    // Zero says that an old file can't hold such a column; the caller then leaves it out.
    char type = 0;
    QVariant value;
    QString inSql;

    static Sample of(const ColumnDef &column, int number)
    {
        // The number has to lie between 1 and 28, which makes a valid day of January and a valid
        // minute.
        const QDate date(2009, 1, number);
        const QTime time(12, number);
        // A column narrower than the text gets only its beginning, so that what is written is also
        // what can come back.
        const QString text = QString("ż%1").arg(number).left(column.size == 0 ? 9 : column.size);
        switch (column.type) {
        case FieldType::Text:
            return {'A', text, text};
        case FieldType::Smallint:
        case FieldType::Word:
            return {'S', 1, "1"};
        case FieldType::Boolean:
            return {'L', true, "1"};
        case FieldType::Integer:
        case FieldType::Autoinc:
            return {column.name == "@I" ? 'I' : '+', column.name == "@I" ? 1 : number,
                    column.name == "@I" ? "1" : QString::number(number)};
        case FieldType::Currency:
        case FieldType::Float:
            // A quarter has an exact binary form, so the amount passes through both number formats
            // and back without a rounding error.
            return {column.type == FieldType::Currency ? '$' : 'N', number + 0.25, QString::number(number + 0.25)};
        case FieldType::Date:
            return {'D', date, date.toString(Qt::ISODate)};
        case FieldType::Time:
            return {'T', time, time.toString(Qt::ISODate)};
        case FieldType::DateTime:
            return {'@', QDateTime(date, time), QDateTime(date, time).toString("yyyy-MM-dd HH:mm:ss")};
        default:
            return {};
        }
    }
};

/// Whatever the catalogue declares can come from a file of its own, and comes as it was.
TEST_F(OldInstallation, BringsEveryColumnOfEveryTable)
{
    // The loop below writes USERS.DB. On a disk that keeps cases apart, both files would be there,
    // and the conversion would report one table twice.
    QFile::remove(old + "/BIN/Users.db"); // another one comes
    // These are written into the files like the others, but not compared, because their values are
    // expected to change.
    const QStringList reckoned{"@UC", "Katalog", "Haslo", "@PassChange", "Powiazanie_ST"}; // by the conversion
    QMap<QString, std::string> expected; ///< by the SELECT that shows it
    for (const TableDef &table : Catalogue::instance().tables()) {
        if (table.name == "QUERY") // only what a dialog showed last
            continue;
        // Starts with one row that is still empty and grows with the columns.
        OldFile file{{}, {{}}};
        QStringList columns, values;
        for (const ColumnDef &column : table.columns) {
            // Neighbouring columns get different numbers, so values that land in the wrong column
            // are noticed. The count starts again after 28: the first column gets 1, the
            // twenty-eighth 28 and the next one 1.
            const Sample sample = Sample::of(column, int(file.columns.size()) % 28 + 1);
            if (sample.type == 0)
                continue;
            // A column without a width of its own gets 20, and none gets more than 255. Sample's
            // texts are nine characters at most where no width is given, so they fit.
            file.columns.push_back({column.name, sample.type, column.size == 0 ? 20 : std::min(column.size, 255)});
            file.rows[0] << sample.value;
            if (!reckoned.contains(column.name)) {
                columns << quotedName(column.name);
                values << sample.inSql;
            }
        }
        const bool inFirm = table.folder == Folder::Firm;
        file.write(old + (inFirm ? "/DANE.1/" : "/BIN/") + table.name + ".DB");
        const QString from = (inFirm ? "%1." : "bin.") + quotedName(table.name);
        // The conversion may add rows of its own, so only the first row is compared. The statement
        // is the key, and the firm's schema replaces %1 later, in rows.
        expected.insert("SELECT " + columns.join(',') + " FROM " + from + " ORDER BY 1 LIMIT 1",
                        values.join(':').toStdString());
    }
    user.answer(Answer::Yes); // to a list of sums: nothing here adds up
    EXPECT_THAT(convert(), EndsWith(done));
    for (const auto &[select, values] : expected.asKeyValueRange())
        EXPECT_EQ(rows(select), values) << select;
}

/// Books from before there were currencies, and totals in the entries.
TEST_F(OldInstallation, HasItsLedgerCompleted)
{
    OldFile{{{"@I", 'I'}, {"NAZWA_NUM", 'S'}}, {{3, 0}}}.write(old + "/BIN/WALUTY.DB");
    OldFile{{{"@I", '+'}, {"@I_WALUTY", 'I'}}, {{9, 3}}}.write(old + "/BIN/WALPOZ.DB");
    // Only the gross total is here; the rest has to come from other rows. The positions give 60 +
    // 40 = 100 net, the VAT row gives 100 and 22, and the rate is row 9 of currency 3. The date of
    // sale is that of the column \"Data otrzym./sprzed.\", the 5th of May.
    write("KSIEGA",
          {{{"@I", 'I'},
            {"Rodzaj", 'S'},
            {"Data wpisu", 'D'},
            {"Data otrzym./sprzed.", 'D'},
            {"Data wystawienia", 'D'},
            {"@PB", '$'}},
           {{3, 1, QDate(2008, 5, 6), QDate(2008, 5, 5), QDate(2008, 5, 4), 122.0}}});
    write(
        "KSIEGPOZ",
        {{{"@I", '+'}, {"@IKsiega", 'I'}, {"Netto", '$'}, {"Brutto", '$'}}, {{1, 3, 60.0, 73.2}, {2, 3, 40.0, 48.8}}});
    write("KSIEGVAT", {{{"@I", '+'}, {"@IKsiega", 'I'}, {"Netto", '$'}, {"Vat", '$'}}, {{1, 3, 100.0, 22.0}}});
    // The payment has no date, so it gets the day on which its document was issued, the 4th of
    // May. At rate 1 its foreign amount equals the 122 of ToPay.
    write("PLATNOSC",
          {{{"@I", '+'}, {"@IDoc", 'I'}, {"Rodzaj", 'S'}, {"ToPay", '$'}, {"Paid", '$'}}, {{1, 3, 0, 122.0, 122.0}}});
    EXPECT_EQ(convert(), done);
    EXPECT_EQ(rows(R"(SELECT "@IWaluta","@IKurs","Kurs","@PBWal","PozSumaNetto","VatSumaNetto","VatToPay","IsVat",
                             "Data sprzedazy" FROM %1.KSIEGA)"),
              "3:9:1:122:100:100:22:1:2008-05-05");
    EXPECT_EQ(rows(R"(SELECT "NettoWaluta","Data wpisu" FROM %1.KSIEGPOZ)"), "60:2008-05-06 40:2008-05-06");
    EXPECT_EQ(rows(R"(SELECT "ToPayWaluta","ToPayKurs","@IWalutaToPay","Data","@Data" FROM %1.PLATNOSC)"),
              "122:1:3:2008-05-04:2008-05-04");
}

/// What its ledger has yet to do goes with it, and what an earlier version did isn't done again.
TEST_F(OldInstallation, HasItsVatSettledWhenItIsOpened)
{
    write("KSIEGA", {{{"@I", 'I'}}, {{1}}});
    EXPECT_EQ(convert(), done);
    // The key is written as 0, not left out: the step is still to be done when the firm is opened.
    EXPECT_EQ(programIni().read().value(u"Firma_1", u"CheckKsiega_1_20_3"), "0");
    // Goes into the settings of the source, as if the earlier program had done the step. The
    // second conversion has to bring this mark over and not reset it.
    IniStore(old + "/BIN/program.ini").write(u"Firma_1", u"CheckKsiega_1_20_3", true);
    EXPECT_EQ(convert(), done);
    EXPECT_TRUE(ProgIniReadBool(u"Firma_1", u"CheckKsiega_1_20_3"));
}

/// Until 2013 one date counted for sales, and another column could say something else. Once that was put right, what
/// differs was typed.
TEST_F(OldInstallation, HasItsSaleDatesCorrectedOnce)
{
    // Only the first entry meets both conditions: kind 1 and entered before 2014. The second is of
    // kind 5, the third was entered on the first day of 2014.
    const QDate told(2013, 5, 31), other(2013, 6, 2);
    write("KSIEGA",
          {{{"@I", 'I'}, {"Rodzaj", 'S'}, {"Data wpisu", 'D'}, {"Data otrzym./sprzed.", 'D'}, {"Data sprzedazy", 'D'}},
           {{1, 1, QDate(2013, 12, 31), told, other},
            {2, 5, QDate(2013, 12, 31), told, other},
            {3, 1, QDate(2014, 1, 1), told, other}}});
    const std::string asTyped = "2013-06-02 2013-06-02 2013-06-02", corrected = "2013-05-31 2013-06-02 2013-06-02";
    const QString dates = R"(SELECT "Data sprzedazy" FROM %1.KSIEGA)";
    // Each conversion starts again from the same source, so the three expectations depend only on
    // the marks in its settings. Without a mark the dates stay, with ChkKsgDataOtrz the first
    // entry is corrected, and with ChkKsgDataSprz2 as well they stay once more.
    EXPECT_EQ(convert(), done);
    EXPECT_EQ(rows(dates), asTyped) << "nobody knows which version had them";
    IniStore(old + "/BIN/program.ini").write(u"Firma_1", u"ChkKsgDataOtrz", true);
    EXPECT_EQ(convert(), done);
    EXPECT_EQ(rows(dates), corrected);
    IniStore(old + "/BIN/program.ini").write(u"Firma_1", u"ChkKsgDataSprz2", true);
    EXPECT_EQ(convert(), done);
    EXPECT_EQ(rows(dates), asTyped);
}

/// The sum to compare with is that of the positions, whatever an earlier program had there.
TEST_F(OldInstallation, HasTheAmountsOfAcquisitionsReckoned)
{
    OldFile{{{"@I", 'I'}, {"NAZWA_NUM", 'S'}}, {{3, 0}, {4, currencyPlace("EUR")}}}.write(old + "/BIN/WALUTY.DB");
    // Only kind 6 is reckoned. The first entry is in zł and goes from 100 to its 123 of @RB. The
    // second comes out as 25, the 100 zł of its position at rate 4. Kinds 5 and 7 keep what they
    // have, 99 and 0.
    write("KSIEGA",
          {{{"@I", 'I'}, {"Rodzaj", 'S'}, {"@IWaluta", 'I'}, {"Kurs", '$'}, {"@RB", '$'}, {"Kwota brutto", '$'}},
           {{1, 6, 3, 1.0, 123.0, 100.0},
            {2, 6, 4, 4.0, 123.0, 25.0},
            {3, 5, 3, 1.0, 123.0, 99.0},
            {4, 7, 3, 1.0, 123.0, 0.0}}});
    write("KSIEGPOZ",
          {{{"@I", '+'}, {"@IKsiega", 'I'}, {"Netto", '$'}},
           {{1, 1, 100.0}, {2, 2, 100.0}, {3, 3, 100.0}, {4, 4, 100.0}}});
    EXPECT_EQ(convert(), done);
    EXPECT_EQ(rows(R"(SELECT "Kwota brutto" FROM %1.KSIEGA)"), "123 25 99 0");
}

/// What has no rate stays as it is, and holds nothing up.
TEST_F(OldInstallation, HasItsForeignAmountsReckoned)
{
    // Forints are quoted for 100: 30 zł at the rate 1.5 are 2000 of them, not 20. Euros are
    // divided directly, 410 / 4.1 = 100.
    OldFile{{{"@I", 'I'}, {"NAZWA_NUM", 'S'}}, {{3, 0}, {4, currencyPlace("EUR")}, {5, currencyPlace("HUF")}}}.write(
        old + "/BIN/WALUTY.DB");
    write("KSIEGA",
          {{{"@I", 'I'}, {"Rodzaj", 'S'}, {"@IWaluta", 'I'}, {"Kurs", '$'}, {"@PB", '$'}, {"Do zaplaty", '$'}},
           {{1, 1, 4, 4.1, 410.0, 205.0},
            {2, 1, 5, 1.5, 30.0, 0.0},
            {3, 1, 4, 0.0, 410.0, 410.0},
            {4, 1, 4, 4.0, 492.0, 492.0}, // of which 92 zł are VAT, paid in zł
            {5, 1, 4, 4.0, 800.0, 800.0}}}); // without payments
    write("KSIEGPOZ",
          {{{"@I", '+'}, {"@IKsiega", 'I'}, {"Netto", '$'}},
           {{1, 1, 410.0}, {2, 2, 30.0}, {3, 3, 410.0}, {4, 4, 400.0}, {5, 5, 800.0}}});
    // The fourth document is paid in two parts: 400 zł at rate 4 are 100 euros, and the 92 of VAT
    // stay 92 in currency 3 at rate 1. So its gross total is 492 / 4 = 123, but only 100 euros are
    // left to pay.
    write("PLATNOSC",
          {{{"@I", '+'},
            {"@IDoc", 'I'},
            {"Rodzaj", 'S'},
            {"ToPay", '$'},
            {"Paid", '$'},
            {"@IWalutaToPay", 'I'},
            {"ToPayKurs", '$'}},
           {{1, 1, 0, 410.0, 205.0},
            {2, 2, 0, 30.0, 30.0},
            {3, 3, 0, 410.0, {}},
            {4, 4, 0, 400.0, {}},
            {5, 4, 0, 92.0, {}, 3, 1.0}}});
    user.answer(Answer::Yes); // to a document without payments
    EXPECT_THAT(convert(), EndsWith(done));
    // The third value is empty because its rate is 0, and dividing by it is out of the question.
    // In the last line two empty values follow each other: the second document is paid, the third
    // has no rate.
    EXPECT_EQ(rows(R"(SELECT "NettoWaluta" FROM %1.KSIEGPOZ)"), "100 2000  100 200");
    EXPECT_EQ(rows(R"(SELECT "ToPayWaluta" FROM %1.PLATNOSC)"), "100 2000  100 92");
    EXPECT_EQ(rows(R"(SELECT "@PBWal" FROM %1.KSIEGA)"), "100 2000  123 200");
    EXPECT_EQ(rows(R"(SELECT "DoZaplatyWaluta" FROM %1.KSIEGA)"), "50   100 200");
}

/// Some versions told a payment's side by its sign alone, or by the kind of its entry.
TEST_F(OldInstallation, HasItsPaymentsOnTheirSide)
{
    // Kind 5 is a cost and kind 1 a sale; after the conversion side 1 pays and side 0 receives.
    // Each total is 122, and the payments below have to add up to it once their sides are right.
    write("KSIEGA",
          {{{"@I", 'I'}, {"Rodzaj", 'S'}, {"@PB", '$'}, {"@RB", '$'}},
           {{1, 5, {}, 122.0}, {2, 1, 122.0, {}}, {3, 5, {}, 122.0}, {4, 5, {}, 122.0}, {5, 1, 122.0, {}}}});
    // Positions of the full amount keep the check of totals quiet, so that only the payments can
    // be told as a fault.
    OldFile positions{{{"@I", '+'}, {"@IKsiega", 'I'}, {"Brutto", '$'}}, {}};
    for (int entry = 1; entry <= 5; ++entry)
        positions.rows.push_back({entry, entry, 122.0});
    write("KSIEGPOZ", positions);
    // Entry 3 has both its payments turned: 150 goes to side 1 and 28 to side 0, because 150 - 28
    // = 122. Entry 4 is already right and must not be turned with it. For entry 5 neither side
    // makes 122 out of 100, so the row stays and is told.
    write("PLATNOSC",
          {{{"@I", '+'}, {"@IDoc", 'I'}, {"Rodzaj", 'S'}, {"ToPay", '$'}, {"Paid", '$'}},
           {{1, 1, 0, 122.0, 122.0},
            {2, 2, 0, -122.0, -22.0},
            {3, 3, 0, 150.0, 150.0}, // with a refund
            {4, 3, 1, 28.0, {}},
            {5, 4, 1, 122.0, 122.0}, // as it should be
            {6, 5, 1, 100.0, 100.0}}}); // nobody knows
    user.answer(Answer::Yes);
    EXPECT_THAT(convert(), AllOf(HasSubstr("kwota do zapłaty nie jest sumą płatności: @I 5"), EndsWith(done)));
    EXPECT_EQ(rows(R"(SELECT "Rodzaj","ToPay","Paid","@Paid" FROM %1.PLATNOSC)"),
              "1:122:122:122 0:122:22:22 1:150:150:150 0:28:: 1:122:122:122 1:100:100:100");
}

/// Where the VAT is paid in zł, the currency can be paid while zł are left.
TEST_F(OldInstallation, KeepsForeignRestsThatAreEmpty)
{
    OldFile{{{"@I", 'I'}, {"NAZWA_NUM", 'S'}}, {{3, 0}, {4, currencyPlace("EUR")}}}.write(old + "/BIN/WALUTY.DB");
    // The first entry has 92 zł left and no euros. Reckoned from the rate it would get 23, so an
    // existing column that is empty has to be left alone.
    write("KSIEGA",
          {{{"@I", 'I'}, {"@IWaluta", 'I'}, {"Kurs", '$'}, {"Do zaplaty", '$'}, {"DoZaplatyWaluta", '$'}},
           {{1, 4, 4.0, 92.0, {}}, {2, 4, 4.0, 400.0, 100.0}}});
    EXPECT_EQ(convert(), done);
    EXPECT_EQ(rows(R"(SELECT coalesce("DoZaplatyWaluta",'-') FROM %1.KSIEGA)"), "- 100");
}

/// It goes on with the currencies and forms of payment that are here.
TEST_F(OldInstallation, GivesOneOfItsFirmsAlone)
{
    // The present currency has number 5 and the present form of payment number 8. The firm's rows
    // must point to these, because a single firm doesn't bring the common tables.
    storeUncounted(R"(INSERT INTO bin.WALUTY("@I",NAZWA_NUM) VALUES(5,0))");
    storeUncounted(R"(INSERT INTO bin.FORMA("@I",Forma) VALUES(8,'Kompensata'))");
    // The marks are true for the books that are replaced. Left so, the updates would be passed
    // over for the books that come in, which still need them.
    const QStringList updates{"CheckKsiega_1_20_3", "CheckKOW", "WalutyWplat", "CheckAmortBoZw"};
    for (const QString &key : updates)
        ProgIniWriteBool(u"Firma_1", key, true); // of the books that go
    write("KSIEGA", {{{"@I", 'I'}, {"Rodzaj", 'S'}}, {{3, 1}}});
    write("PLATNOSC", {{{"@I", '+'}, {"@IDoc", 'I'}, {"@IForma", 'I'}}, {{1, 3, 8}, {2, 3, 7}}});
    // No folder of an installation is given; the pair in folders names source and target, and the
    // archive kind limits the conversion to one firm.
    DataConversion conversion{ConverterParameters::ofSession("WINDOWS")};
    conversion.parameters.archive = ConverterParameters::Archive::Dane;
    conversion.folders = {{old + "/DANE.1", database().root() + "/DANE.1"}};
    conversion.run();
    EXPECT_EQ(rows(R"(SELECT "@IWaluta","Kurs" FROM %1.KSIEGA)"), "5:1");
    // Only the payment with form 8 is marked, since that form is called Kompensata; form 7 isn't
    // in the present list.
    EXPECT_EQ(rows(R"(SELECT "Kompensata" FROM %1.PLATNOSC)"), "1 0");
    EXPECT_EQ(programIni().read().value(u"Firma_1", u"CheckKsiega_1_20_3"), "0");
    for (const QString &key : updates)
        EXPECT_FALSE(ProgIniReadBool(u"Firma_1", key)) << key.toStdString();
}

/// Trade within the EU was only told by the kind of the entry: 2 sold, 6 bought.
TEST_F(OldInstallation, HasItsTradeWithinTheEuMarked)
{
    // One entry of each kind that matters, with numbers equal to the kinds, so the expected lists
    // can be read directly: the kind stands before the colon.
    write("KSIEGA", {{{"@I", 'I'}, {"Rodzaj", 'S'}}, {{1, 1}, {2, 2}, {5, 5}, {6, 6}}});
    write("KSIEGPOZ", {{{"@I", '+'}, {"@IKsiega", 'I'}}, {{1, 1}, {2, 2}, {3, 5}, {4, 6}}});
    write("KSIEGVAT", {{{"@I", '+'}, {"@IKsiega", 'I'}}, {{1, 1}, {2, 2}, {3, 5}, {4, 6}, {5, 6}}});
    EXPECT_EQ(convert(), done);
    // The mark is 0, not 1. Among the positions only kind 6 has it; among the VAT rows kinds 2 and
    // 6 have it, and the others stay empty.
    EXPECT_EQ(rows(R"(SELECT "@IKsiega","UE" FROM %1.KSIEGPOZ ORDER BY "@I")"), "1:1 2:1 5:1 6:0");
    EXPECT_EQ(rows(R"(SELECT "@IKsiega","UE" FROM %1.KSIEGVAT ORDER BY "@I")"), "1: 2:0 5: 6:0 6:0");
}

/// The VAT a buyer owes for what came from the EU has no mark of its own.
TEST_F(OldInstallation, KeepsTheEuMarksItHas)
{
    write("KSIEGA", {{{"@I", 'I'}, {"Rodzaj", 'S'}}, {{6, 6}}});
    // The first row already has a mark, so the column was in use and the empty second row is meant
    // to be empty. Marking it by the kind of its entry would change its meaning.
    write("KSIEGVAT", {{{"@I", '+'}, {"@IKsiega", 'I'}, {"UE", 'S'}}, {{1, 6, 1}, {2, 6, {}}}});
    EXPECT_EQ(convert(), done);
    EXPECT_EQ(rows(R"(SELECT "@I","UE" FROM %1.KSIEGVAT ORDER BY "@I")"), "1:1 2:");
}

/// Costs stood below zero in some columns, and there were no positions.
TEST_F(OldInstallation, HasPositionsInItsInternalDocuments)
{
    // In column 10 the amount becomes negative, in column 2 it stays positive. 12.346 is rounded
    // to -12.35 in the document and to 12.35 in its new position, which has no sign and names the
    // column.
    write("DOWWEW",
          {{{"@I", 'I'}, {"Data", 'D'}, {"Kwota", '$'}, {"@IKolumna", 'S'}},
           {{4, QDate(2008, 5, 6), 12.346, 10}, {5, QDate(2008, 5, 6), 7.0, 2}}});
    EXPECT_EQ(convert(), done);
    EXPECT_EQ(rows(R"(SELECT "@I","Kwota" FROM %1.DOWWEW)"), "4:-12.35 5:7");
    EXPECT_EQ(rows(R"(SELECT "@IDW","Kwota","@IKolumna" FROM %1.DWPOZ)"), "4:12.35:10 5:7:2");
}

TEST_F(OldInstallation, LeavesAdminWithAPassword)
{
    int asked = 0;
    // The comma counts the call and then gives the password. The count stays 1 through both
    // rounds: the second conversion finds the password that the first one stored and doesn't ask
    // again.
    newAdminPassword = [&] { return ++asked, QString("ŻÓŁW 12"); };
    for (int time = 0; time < 2; ++time) { // from then on he keeps it
        EXPECT_THAT(convert(), HasSubstr("oprócz ADMIN"));
        EXPECT_TRUE(verifyPassword("ŻÓŁW 12", QString::fromStdString(rows("SELECT \"Haslo\" FROM bin.USERS"))));
        EXPECT_EQ(asked, 1);
    }
}

TEST_F(OldInstallation, NamesFirmsWithoutAFolder)
{
    // Firm 3 names a folder that doesn't exist in the source. That is a question for the user, not
    // the end of the conversion.
    OldFile{{{"@I", 'I'}, {"Nazwa", 'A', 60}, {"Katalog", 'A', 40}}, {{1, "STARA", "DANE.1"}, {3, "ZGUBA", "DANE.3"}}}
        .write(old + "/BIN/FIRM.DB");
    user.answer(Answer::Yes);
    EXPECT_THAT(convert(), HasSubstr("Firma ZGUBA: w danych źródłowych nie ma jej katalogu DANE.3"));
}

/// A firm whose number was lost finds its books by the folder that it names, and books without a firm get one.
TEST_F(OldInstallation, LosesNoFirmsBooks)
{
    // Each folder has one contractor named after it, K1 to K5, which later shows whose books a
    // firm has received.
    for (int i = 1; i <= 5; ++i) {
        const QString folder = old + "/DANE." + QString::number(i);
        QDir().mkpath(folder);
        OldFile{{{"@I", 'I'}, {"Skrot", 'A', 20}}, {{1, QString("K%1").arg(i)}}}.write(folder + "/KONTRAH.DB");
    }
    QDir().mkpath(old + "/DANE.6"); // of a firm that was deleted
    // Follows each firm to its folder and reads the contractor there. Names alone wouldn't show it
    // if two firms had exchanged their books.
    const auto booksOfFirms = [&] {
        QStringList found;
        for (const QVariantList &firm :
             database().select(R"(SELECT "Nazwa","Katalog" FROM bin."FIRM" ORDER BY "@I")")) {
            const QString schema = database().schema(database().root() + '/' + firm[1].toString());
            found << firm[0].toString() + ':' + database().value("SELECT Skrot FROM " + schema + ".KONTRAH").toString();
        }
        return found.join(' ').toStdString();
    };
    // DRUGA repeats number 1, TRZECIA has none and CZWARTA has 260, which no folder matches. The
    // folder decides for each: DRUGA gets K3, TRZECIA K2 and CZWARTA K4. DANE.5 has no firm and
    // gets a new one, while the empty DANE.6 gets none.
    OldFile{{{"@I", 'I'}, {"Nazwa", 'A', 60}, {"Katalog", 'A', 40}},
            {{1, "STARA", "C:\\HV\\DANE.1"},
             {1, "DRUGA", "C:\\HV\\DANE.3"},
             {{}, "TRZECIA", "DANE.2"},
             {260, "CZWARTA", "DANE.4"}}}
        .write(old + "/BIN/FIRM.DB");
    user.answer(Answer::Yes);
    EXPECT_THAT(convert(), HasSubstr("katalogi bez firmy"));
    EXPECT_EQ(booksOfFirms(), "STARA:K1 TRZECIA:K2 DRUGA:K3 CZWARTA:K4 ODZYSKANA FIRMA 5:K5");

    // An empty file can't be read as a table. Without any firm to go by, each folder with books
    // gets a firm of its own, numbered like the folder.
    replaceFile(old + "/BIN/FIRM.DB", "");
    user.answer(Answer::Yes);
    convert();
    EXPECT_EQ(booksOfFirms(),
              "ODZYSKANA FIRMA 1:K1 ODZYSKANA FIRMA 2:K2 ODZYSKANA FIRMA 3:K3 ODZYSKANA FIRMA 4:K4 "
              "ODZYSKANA FIRMA 5:K5");
}

/// Number 1 gives every right, and nobody gets more than he had.
TEST_F(OldInstallation, LetsAdminInWhateverHappenedToTheUsers)
{
    // The column @F7 holds the number of the user who wrote the entry. It has to follow when users
    // get other numbers, so the results below show both lists.
    write("KSIEGA", {{{"@I", 'I'}, {"@F7", 'I'}}, {{1, 1}, {2, 5}, {3, 5}}});
    const auto users = [&](const std::vector<QVariantList> &rows) {
        OldFile{{{"@I", 'I'}, {"Nazwa", 'A', 20}, {"@IRights", 'I'}}, rows}.write(old + "/BIN/Users.db");
    };
    // Gives the users, then a slash, then the writers of the three entries, so that one comparison
    // covers both.
    const auto after = [&](const char *told) {
        user.answer(Answer::Yes);
        EXPECT_THAT(convert(), HasSubstr(told));
        return rows(R"(SELECT "@I","Nazwa" FROM bin.USERS)") + " / " + rows(R"(SELECT "@F7" FROM %1.KSIEGA)");
    };
    newAdminPassword = [] { return QString("ŻÓŁW 12"); };
    // ADMIN must have number 1, so the two exchange their numbers. The entries follow: 1 5 5
    // becomes 5 1 1, and each still belongs to the person who wrote it.
    users({{1, "JAN", 3}, {5, "ADMIN", 1}});
    EXPECT_EQ(after("ADMIN miał numer 5"), "1:ADMIN 5:JAN / 5 1 1");
    // Only ADMIN gets the new password; JAN must not have one that he doesn't know.
    EXPECT_EQ(rows(R"(SELECT "@I" FROM bin.USERS WHERE "Haslo"<>'')"), "1");
    // Without a number ADMIN first gets 6, the next after 5, and then the free number 1. The
    // entries don't change, since none of them named 6.
    users({{{}, "ADMIN", 1}, {5, "JAN", 3}});
    EXPECT_EQ(after("ADMIN miał numer 6"), "1:ADMIN 5:JAN / 1 5 5");
    // Nobody is called ADMIN, so one is added under the free number 1.
    users({{5, "JAN", 3}});
    EXPECT_EQ(after("nie ma użytkownika ADMIN"), "1:ADMIN 5:JAN / 1 5 5");

    // The lists are gone: who wrote the documents is known by his number, and has no group.
    replaceFile(old + "/BIN/Users.db", "");
    // With both lists empty, number 5 is known only from the two entries that name it. The user
    // made for it has no group, so the join below finds ADMIN alone.
    replaceFile(old + "/BIN/RIGHTS.DB", "");
    EXPECT_EQ(after("brak użytkownika nr 5, który zapisał 2"), "1:ADMIN 5:ZGUBIONY 5 / 1 5 5");
    EXPECT_EQ(rows(R"(SELECT u."Nazwa" FROM bin.USERS u JOIN bin.RIGHTS r ON r."@I"=u."@IRights")"), "ADMIN");
    // JAN names group 2, which was lost with RIGHTS. He comes over without a group rather than
    // with the rights of another one.
    users({{1, "ADMIN", 1}, {5, "JAN", 2}});
    after("JAN");
    EXPECT_EQ(rows(R"(SELECT u."Nazwa" FROM bin.USERS u JOIN bin.RIGHTS r ON r."@I"=u."@IRights")"), "ADMIN");
}

/// Two documents of one number keep their own amounts; what fits neither is in nobody's sums.
TEST_F(OldInstallation, GivesEachDocumentItsOwnDetails)
{
    const QDate day(2008, 5, 5);
    // Two documents have number 5 and two have number 6. The next free number is 7, which FV B
    // gets. The repeated row of FV A is the same in each column, so it comes over once and isn't a
    // third document.
    write(
        "KSIEGA",
        {{{"@I", 'I'}, {"Rodzaj", 'S'}, {"Nr dowodu", 'A', 20}, {"Data wpisu", 'D'}, {"@PB", '$'}, {"@IKontrah", 'I'}},
         {{5, 1, "FV A", day, 122.0, 7},
          {5, 1, "FV B", day, 244.0, 7},
          {5, 1, "FV A", day, 122.0, 7}, // the same row again
          {6, 1, "FV C", day, 12.2, 0},
          {6, 1, "FV D", day, 24.4, 0}}});
    // By their amounts 122 belongs to FV A, and 183 + 61 = 244 to FV B. The 36.6 of the last
    // position is neither 12.2 nor 24.4, so it can't be given to FV C or FV D.
    write("KSIEGPOZ",
          {{{"@I", '+'}, {"@IKsiega", 'I'}, {"Netto", '$'}, {"Brutto", '$'}},
           {{1, 5, 100.0, 122.0}, {2, 5, 150.0, 183.0}, {3, 5, 50.0, 61.0}, {4, 6, 30.0, 36.6}}});
    write("KSIEGVAT",
          {{{"@I", '+'}, {"@IKsiega", 'I'}, {"Netto", '$'}, {"Vat", '$'}}, {{1, 5, 100, 22}, {2, 5, 200, 44}}});
    // The payments name their invoice: 50 + 194 make the 244 of FV B, though the row of FV A
    // stands between them.
    write("PLATNOSC",
          {{{"@I", '+'}, {"@IDoc", 'I'}, {"Rodzaj", 'S'}, {"ToPay", '$'}, {"Nr_faktury", 'A', 20}},
           {{1, 5, 0, 50.0, "FV B"}, {2, 5, 0, 122.0, "FV A"}, {3, 5, 0, 194.0, "FV B"}}});
    // Both contractors have number 7, and nothing tells which one was meant. FV A and FV B stay
    // with the first, which is the 2 in the message.
    write("KONTRAH", {{{"@I", 'I'}, {"Skrot", 'A', 20}}, {{7, "Żółw"}, {7, "Jeż"}}});
    user.answer(Answer::Yes);
    const std::string told = convert();
    for (const char *text : {"ta sama pozycja jest dwa razy, przeniesiono ją raz: @I 5, Nr dowodu FV A",
                             "DANE.1/KSIEGPOZ: pozycja 2 należy do dokumentu 7, a nie 5",
                             "DANE.1/KSIEGPOZ: nie wiadomo, do którego z dokumentów o numerze 6 należy pozycja 4",
                             "zostało przy pierwszej: KSIEGA (2)"})
        EXPECT_THAT(told, HasSubstr(text));
    // replace is used instead of arg, which would fill %1 first; that place has to be left for
    // rows, which puts the schema there.
    const QString sums = R"(SELECT k."Nr dowodu",(SELECT sum(%2) FROM %1."%3" d WHERE d."%4"=k."@I")
                            FROM %1.KSIEGA k ORDER BY 1)";
    const auto sumsOf = [&](const char *amount, const char *table, const char *link) {
        return rows(QString(sums).replace("%2", amount).replace("%3", table).replace("%4", link));
    };
    EXPECT_EQ(sumsOf("\"Brutto\"", "KSIEGPOZ", "@IKsiega"), "FV A:122 FV B:244 FV C: FV D:");
    EXPECT_EQ(sumsOf("\"Vat\"", "KSIEGVAT", "@IKsiega"), "FV A:22 FV B:44 FV C: FV D:");
    EXPECT_EQ(sumsOf("\"ToPay\"", "PLATNOSC", "@IDoc"), "FV A:122 FV B:244 FV C: FV D:");
    // 122 + 183 + 61 + 36.6 = 402.6, so the position without a document is still in the table,
    // under a number that none of the four has.
    EXPECT_EQ(rows(R"(SELECT sum("Brutto") FROM %1.KSIEGPOZ)"), "402.6") << "nothing is lost";
}

/// One turned bit in a number or an amount, which is still a number or an amount.
TEST_F(OldInstallation, NoticesWhatIsWrongThoughItCanBeRead)
{
    const QDate day(2008, 5, 5);
    // Writes the four tables anew, so a case can't inherit the fault of the one before. Each
    // parameter changes one value in books that otherwise agree.
    const auto file = [&](int number, double total, double net, double vat, int link = 5) {
        write("KSIEGVAT",
              {{{"@I", '+'}, {"@IKsiega", 'I'}, {"Netto", '$'}, {"Vat", '$'}, {"Brutto", '$'}},
               {{1, 5, 100.0, 22.0, 122.0}, {2, 6, 200.0, vat, 244.0}}});
        write("KSIEGA",
              {{{"@I", 'I'},
                {"Rodzaj", 'S'},
                {"Nr dowodu", 'A', 20},
                {"Data wpisu", 'D'},
                {"@PB", '$'},
                {"PozSumaNetto", '$'}},
               {{number, 1, "FV A", day, 122.0, 100.0}, {6, 1, "FV B", day, 244.0, total}}});
        write("KSIEGPOZ",
              {{{"@I", '+'}, {"@IKsiega", 'I'}, {"Netto", '$'}, {"Vat", '$'}, {"Brutto", '$'}},
               {{1, link, net, 22.0, 122.0}, {2, 6, 200.0, 44.0, 244.0}}});
        write("PLATNOSC", {{{"@I", '+'}, {"@IDoc", 'I'}, {"ToPay", '$'}}, {{1, 5, 122.0}, {2, 6, 244.0}}});
    };
    // The same books without a fault pass in silence. This proves that a message below comes from
    // the one value changed in its case.
    file(5, 200, 100, 44);
    EXPECT_EQ(convert(), done);
    // 4101 is 5 + 4096, one bit more. The positions, VAT rows and payments still name 5, so the
    // document gets 5 back. A number 0 counts as missing: the document first gets 7, the next
    // after 6, and then 5 for the same reason. In the last case it is the position that is led
    // back to 5.
    const struct {
        int number;
        double total, net, vat;
        const char *told;
        int link = 5; ///< of the first position
    } cases[]{
        {5, 200, 100.5, 44, "netto i VAT nie dają brutto w pozycji: @I 5, Nr dowodu FV A"},
        {5, 800, 100, 44, "kwota netto nie jest sumą pozycji: @I 6, Nr dowodu FV B"},
        {4101, 200, 100, 44, "dokument o numerze 4101 ma znów numer 5"},
        {5, 200, 100, 48, "netto i VAT nie dają brutto w stawkach VAT: @I 6, Nr dowodu FV B"},
        {0, 200, 100, 44, "dokument o numerze 7 ma znów numer 5"},
        {5, 200, 100, 44, "pozycje dokumentu o numerze 4101, którego nie ma, należą do dokumentu 5", 4101},
    };
    for (const auto &[number, total, net, vat, told, link] : cases) {
        file(number, total, net, vat, link);
        user.answer(Answer::Yes);
        EXPECT_THAT(convert(), HasSubstr(told));
        // Whatever was changed, the numbers of the documents and the links of the positions have
        // to be the same at the end.
        EXPECT_EQ(rows(R"(SELECT "@I","@PB" FROM %1.KSIEGA ORDER BY 1)"), "5:122 6:244") << told;
        EXPECT_EQ(rows(R"(SELECT "@IKsiega" FROM %1.KSIEGPOZ ORDER BY 1)"), "5 6") << told;
    }
}

/// Whatever was restored from an older copy lost its last rows, and their details would pass for those of new ones.
TEST_F(OldInstallation, GivesNoNewRowTheNumberOfALostOne)
{
    const struct {
        const char *master, *details, *link;
        const char *told;
    } cases[]{
        {"KSIEGA", "KSIEGPOZ", "@IKsiega",
         "DANE.1/KSIEGPOZ: pozycja 2 należy do dokumentu o numerze 50, którego nie ma"},
        {"KASA", "KP", "@IKB", "DANE.1/KP: pozycja 2 należy do raportu o numerze 50"},
        {"DOWWEW", "DWPOZ", "@IDW", "DANE.1/DWPOZ: pozycja 2 należy do dokumentu o numerze 50"},
        {"ST", "AMORTST", "@I_ST", "DANE.1/AMORTST: pozycja 2 należy do środka trwałego o numerze 50"},
        {"SAM", "PRZEJ", "@ISamochodu", "DANE.1/PRZEJ: pozycja 2 należy do pojazdu o numerze 50"},
    };
    // Each kind of master and detail is tested in one conversion, as their numbers don't depend on
    // each other.
    for (const auto &[master, details, link, told] : cases) {
        // The second row with number 1 needs a new one. Counting from the masters alone it would
        // be 2, but a detail names 50, so it has to be 51.
        write(master, {{{"@I", 'I'}, {"Kolumna", 'A', 9}}, {{1, "a"}, {1, "b"}}}); // one that gets a new number
        // INT_MAX is taken for damage and not for the highest number in use; counting on from it
        // would leave no number for a new row.
        write(details, {{{"@I", 'I'}, {link, 'I'}}, {{1, 1}, {2, 50}, {3, INT_MAX}}});
    }
    user.answer(Answer::Yes);
    const std::string list = convert();
    for (const auto &[master, details, link, told] : cases) {
        EXPECT_THAT(list, HasSubstr(told));
        EXPECT_EQ(rows(QString(R"(SELECT max("@I") FROM %1.)") + master), "51") << master;
        // The counter for later rows has to be past 51 as well, or the next entry that a user
        // types would repeat it.
        EXPECT_GT(database().nextKey(database().root() + "/DANE.1", master), 51) << master;
    }
}

/// A copy that broke off, or a folder put together from two.
TEST_F(OldInstallation, NamesTablesThatAreMissing)
{
    // Two documents of kind 1 would normally have VAT rows and payments. Their number, 2, stands
    // in the messages about the two files removed below.
    const OldFile ledger{{{"@I", 'I'}, {"Rodzaj", 'S'}}, {{1, 1}, {2, 1}}};
    const OldFile positions{{{"@I", '+'}, {"@IKsiega", 'I'}}, {{1, 1}, {2, 2}}};
    write("KSIEGA", ledger);
    write("KSIEGPOZ", positions);
    // The fixture writes no DOWWEW, so this one position tells that there was such a table.
    write("DWPOZ", {{{"@I", '+'}, {"@IDW", 'I'}}, {{1, 1}}});
    QFile::remove(old + "/DANE.1/KSIEGVAT.DB");
    QFile::remove(old + "/DANE.1/PLATNOSC.DB");
    user.answer(Answer::Yes);
    const std::string list = convert();
    for (const char *told : {"DANE.1/KSIEGVAT: brak zbioru, choć są pozycje w KSIEGA (2)",
                             "DANE.1/PLATNOSC: brak zbioru, choć są pozycje w KSIEGA (2)",
                             "DANE.1/DOWWEW: brak zbioru, choć są pozycje w DWPOZ (1)"})
        EXPECT_THAT(list, HasSubstr(told));
    EXPECT_THAT(list, Not(HasSubstr("AMORTST"))) << "it had no assets";

    // Files are copied in the order of their names.
    QFile::remove(old + "/DANE.1/KSIEGA.DB");
    // With the ledger and its positions both gone, the message can only be conditional: the firm
    // may have kept no ledger at all.
    QFile::remove(old + "/DANE.1/KSIEGPOZ.DB");
    user.answer(Answer::Yes);
    EXPECT_THAT(convert(), HasSubstr("DANE.1/KSIEGA: brak zbioru. Jeśli firma prowadziła księgę"));
}

/// Other tables tell that they were there.
TEST_F(OldInstallation, NamesTablesThatStoodAlone)
{
    // JAN belongs to group 2, but the fixture writes no table RIGHTS. That is how the missing
    // table is noticed, and why he is named as one who needs a group again.
    OldFile{{{"@I", 'I'}, {"Nazwa", 'A', 20}, {"@IRights", 'I'}}, {{1, "ADMIN", 1}, {2, "JAN", 2}}}.write(
        old + "/BIN/Users.db");
    OldFile{{{"@I", 'I'}, {"Nazwa", 'A', 60}, {"Katalog", 'A', 40}, {"Vat7D", 'L'}}, {{1, "STARA", "DANE.1", false}}}
        .write(old + "/BIN/FIRM.DB");
    OldFile{{{"@I", 'I'}, {"Nazwisko", 'A', 20}}, {{1, "Żak"}}}.write(old + "/BIN/OWNERS.DB");
    // A table of the same name lies in the common folder, with the very number 5 that the ledger
    // names. Its contractor must not take the place of the lost one.
    OldFile{{{"@I", 'I'}, {"Skrot", 'A', 20}}, {{5, "INNEJ FIRMY"}}}.write(old + "/BIN/KONTRAH.DB");
    write("KSIEGA", {{{"@I", 'I'}, {"@IKontrah", 'I'}}, {{1, 5}}});
    write("KSIEGVAT", {{{"@I", '+'}, {"@IKsiega", 'I'}}, {{1, 1}}});
    for (const char *table : {"/BIN/PIT5.DB", "/BIN/program.ini", "/DANE.1/VAT7.DB", "/DANE.1/KONTRAH.DB"})
        QFile::remove(old + table);
    user.answer(Answer::Yes);
    const std::string list = convert();
    for (const char *told : {"BIN/PIT5: brak zbioru", "BIN/RIGHTS: brak zbioru", "BIN/VATTYPE: brak zbioru",
                             "BIN/program.ini: brak zbioru", "DANE.1/VAT7: brak zbioru", "DANE.1/KONTRAH: brak zbioru",
                             "brak pozycji, do których odwołuje się KSIEGA: 5", "musi na nowo przydzielić grupę: JAN"})
        EXPECT_THAT(list, HasSubstr(told));
    // The lost contractor gets a row with a made-up name that begins with NN, so that the entry
    // still has something to point to.
    EXPECT_THAT(rows("SELECT Skrot FROM %1.KONTRAH"), testing::StartsWith("NN")) << "nobody else's";
}

TEST_F(OldInstallation, BringsThePicturesOfItsLayouts)
{
    // The pictures lie beside BIN in the source and have to arrive in the present folder of
    // pictures with the same contents.
    replaceFile(old + "/Images/logo.jpg", "logo");
    EXPECT_EQ(convert(), done);
    EXPECT_EQ(readFile(folderOfPictures() + "/logo.jpg"), "logo");
}

/// The ledger is newer than its positions, or these are gone, and this version kept no totals that would tell.
TEST_F(OldInstallation, NamesDocumentsWithoutPositions)
{
    // FV 1 and FV 2 have an amount and should have positions. The entry of kind 17 and the one
    // with the amount 0 do without them and must not be named.
    write("KSIEGA",
          {{{"@I", 'I'}, {"Rodzaj", 'S'}, {"Nr dowodu", 'A', 20}, {"@PB", '$'}, {"@RB", '$'}},
           {{1, 1, "FV 1", 10.0}, {2, 1, "FV 2", 10.0}, {3, 17, "PK", 10.0}, {4, 1, "FV 4", 0.0}}});
    // Converts again at each call and looks the documents up in the written list. FV 1 is gone
    // from the second result, so the list is written anew each time and not added to.
    const auto named = [&] {
        user.answer(Answer::Yes);
        convert();
        const QString list = readSharedFile("konwersja.txt");
        QStringList found;
        for (const char *document : {"FV 1", "FV 2", "PK", "FV 4"})
            if (list.contains(QString("dokument nie ma żadnej pozycji: @I ")) && list.contains(document))
                found << document;
        return found.join(' ').toStdString();
    };
    EXPECT_EQ(named(), "FV 1 FV 2");
    write("KSIEGPOZ", {{{"@I", '+'}, {"@IKsiega", 'I'}, {"Netto", '$'}}, {{1, 1, 10.0}}});
    EXPECT_EQ(named(), "FV 2");
}

/// One copy's rows beside another's: where most documents agree with their details, the others are wrong.
TEST_F(OldInstallation, NoticesDetailsOfAnotherDay)
{
    const QDateTime day(QDate(2008, 5, 5), QTime(0, 0));
    // FV 1 agrees with each of its details and shows that this firm's tables belong together. The
    // other two differ in one respect or another.
    write("KSIEGA",
          {{{"@I", 'I'}, {"Rodzaj", 'S'}, {"Nr dowodu", 'A', 20}, {"@PB", '$'}},
           {{1, 1, "FV 1", 122.0}, {2, 1, "FV 2", 244.0}, {3, 1, "FV 3", 10.0}}});
    // FV 2 has 200 + 4 = 204 instead of 244 gross, but its VAT of 40 + 4 = 44 agrees with the VAT
    // row, so only the gross amount is told. FV 3 agrees in its gross amount and lacks its VAT row
    // and its payment.
    write("KSIEGPOZ",
          {{{"@I", '+'}, {"@IKsiega", 'I'}, {"Vat", '$'}, {"Brutto", '$'}},
           {{1, 1, 22.0, 122.0}, {2, 2, 40.0, 200.0}, {3, 2, 4.0, 4.0}, {4, 3, 1.87, 10.0}}});
    write("KSIEGVAT", {{{"@I", '+'}, {"@IKsiega", 'I'}, {"Vat", '$'}}, {{1, 1, 22.0}, {2, 2, 44.0}}});
    write("PLATNOSC", {{{"@I", '+'}, {"@IDoc", 'I'}, {"ToPay", '$'}}, {{1, 1, 122.0}, {2, 2, 244.0}}});
    write("KASA", {{{"@I", 'I'}, {"Od", '@'}, {"Obrot_WN", '$'}}, {{1, day, 5.0}, {2, day, 5.0}, {3, day, {}}}});
    // Report 2 has a turnover of 5, its rows make 4 + 2 = 6. Report 3 is empty and has no rows,
    // which is in order.
    write("KP", {{{"@I", 'I'}, {"@IKB", 'I'}, {"Obrot_WN", '$'}}, {{1, 1, 5.0}, {2, 2, 4.0}, {3, 2, 2.0}}});
    write("DOWWEW",
          {{{"@I", 'I'}, {"Nr dowodu", 'A', 15}, {"Kwota", '$'}, {"Kolumna", 'A', 9}},
           {{1, "DW 1", -5.0, "różne"}, {2, "DW 2", 7.0, "różne"}}});
    // Column 10 counts as a cost: 6 in it and 1 in column 2 make -6 + 1 = -5, which is right for
    // DW 1. DW 2 says 7 where its position says 8.
    write("DWPOZ",
          {{{"@I", '+'}, {"@IDW", 'I'}, {"Kwota", '$'}, {"@IKolumna", 'I'}},
           {{1, 1, 6.0, 10}, {2, 1, 1.0, 2}, {3, 2, 8.0, 2}}});
    user.answer(Answer::Yes);
    convert();
    // The whole file is compared, so a fault that is told too much fails the test just like one
    // that is missing.
    EXPECT_EQ(readSharedFile("konwersja.txt").toStdString(),
              "DANE.1/DOWWEW: kwota dokumentu nie jest sumą pozycji: @I 2, Nr dowodu DW 2\r\n"
              "DANE.1/KASA: obroty raportu nie są sumą jego pozycji: @I 2, Od 2008-05-05 00:00:00\r\n"
              "DANE.1/KSIEGA: kwota brutto nie jest sumą pozycji: @I 2, Nr dowodu FV 2\r\n"
              "DANE.1/KSIEGA: dokument nie ma płatności: @I 3, Nr dowodu FV 3\r\n"
              "DANE.1/KSIEGA: VAT pozycji nie jest sumą stawek VAT: @I 3, Nr dowodu FV 3\r\n");
}

/// Fuel, whose VAT is a cost of its own, what an advance paid already, goods from the EU, and fixed assets of group 0.
TEST_F(OldInstallation, TakesSoundBooksWithoutAQuestion)
{
    write("KSIEGA",
          {{{"@I", 'I'}, {"Rodzaj", 'S'}, {"Nr dowodu", 'A', 20}, {"@PB", '$'}, {"@RB", '$'}},
           {{1, 5, "PAL 1", {}, 369.0},
            {2, 5, "PAL 2", {}, 369.0},
            {3, 1, "FV 1", 984.0},
            {4, 1, "FV 2", 123.0},
            {5, 6, "WNT 1", {}, 500.0},
            {6, 1, "FV 3", 10.0},
            {7, 1, "FV 4", 20.0},
            {8, 1, "FV 5", 30.0},
            {9, 5, "PAL 3", {}, 246.0}}});
    // The last position of each fuel entry is VAT booked as a cost. It isn't part of the gross
    // total: PAL 1 has 369 without the 69, PAL 2 has 184.5 + 184.5 = 369 without the 34.5, and PAL
    // 3 has 123 + 123 = 246 without the 23.
    write("KSIEGPOZ",
          {{{"@I", '+'}, {"@IKsiega", 'I'}, {"Netto", '$'}, {"Vat", '$'}, {"Brutto", '$'}, {"Cel", 'S'}, {"R", 'S'}},
           {{1, 1, 300.0, 69.0, 369.0, 3, 0},
            {2, 1, 69.0, {}, 69.0, 0, 0},
            {3, 2, 150.0, 34.5, 184.5, 1, 0},
            {4, 2, 150.0, 34.5, 184.5, 4, 0},
            {5, 2, 34.5, {}, 34.5, 0, 0},
            {6, 3, 800.0, 184.0, 984.0, 1, 0},
            {7, 3, 200.0, {}, 200.0, 0, 1},
            {8, 4, 100.0, 23.0, 123.0, {}, {}},
            {9, 5, 500.0, 115.0, 615.0, 1, 0},
            {10, 6, 10.0, {}, 10.0, {}, {}},
            {11, 7, 20.0, {}, 20.0, {}, {}},
            {12, 8, 30.0, {}, 30.0, {}, {}},
            {13, 9, 100.0, 23.0, 123.0, 3, 0},
            {14, 9, 100.0, 23.0, 123.0, 0, 0},
            {15, 9, 23.0, {}, 23.0, 0, 0}}});
    // FV 1 has a position of 200 marked in R, which its total of 984 leaves out. WNT 1 owes its
    // seller 500, though its position says 615 with VAT. FV 3 to FV 5 have no VAT and so no rows
    // here.
    write("KSIEGVAT",
          {{{"@I", '+'}, {"@IKsiega", 'I'}, {"Vat", '$'}},
           {{1, 1, 69.0}, {2, 2, 69.0}, {3, 3, 184.0}, {4, 4, 23.0}, {5, 5, 115.0}, {6, 9, 46.0}}});
    write("PLATNOSC",
          {{{"@I", '+'}, {"@IDoc", 'I'}, {"ToPay", '$'}},
           {{1, 1, 369.0},
            {2, 2, 369.0},
            {3, 3, 984.0},
            {4, 4, 123.0},
            {5, 5, 500.0},
            {6, 6, 10.0},
            {7, 7, 20.0},
            {8, 8, 30.0},
            {9, 9, 246.0}}});
    // A group may have number 0. Unlike a document with that number, it must not be taken for a
    // row without one.
    OldFile{{{"@I", 'I'}, {"Grupa", 'A', 51}}, {{0, "Grunty"}, {1, "Budynki"}}}.write(old + "/BIN/GKST.DB");
    EXPECT_EQ(convert(), done);
    EXPECT_EQ(database().value(R"(SELECT "Grupa" FROM bin."GKST" WHERE "@I"=0)").toString(), "Grunty");
}

/// What a damaged disk left of an entry or a declaration: no amounts, where all others have them.
TEST_F(OldInstallation, NamesWhatLostItsTotals)
{
    const QDate may(2008, 5, 6), june(2008, 6, 6);
    // FV 1 and FV 2 have their totals, so an empty one in FV 3 is a loss and not the habit of a
    // version that kept none.
    write("KSIEGA",
          {{{"@I", 'I'},
            {"Rodzaj", 'S'},
            {"Nr dowodu", 'A', 20},
            {"@PB", '$'},
            {"PozSumaNetto", '$'},
            {"VatSumaNetto", '$'}},
           {{1, 1, "FV 1", 122.0, 100.0, 100.0}, {2, 1, "FV 2", 122.0, 100.0, 100.0}, {3, 1, "FV 3", {}, {}, {}}}});
    write("KSIEGPOZ",
          {{{"@I", '+'}, {"@IKsiega", 'I'}, {"Netto", '$'}, {"Vat", '$'}, {"Brutto", '$'}},
           {{1, 1, 100.0, 22.0, 122.0}, {2, 2, 100.0, 22.0, 122.0}, {3, 3, 100.0, 22.0, 122.0}}});
    // One VAT row belongs to May and two to June, which decides below whether a declaration should
    // have amounts.
    write("KSIEGVAT",
          {{{"@I", '+'}, {"@IKsiega", 'I'}, {"Netto", '$'}, {"Vat", '$'}, {"Data Vat", 'D'}},
           {{1, 1, 100.0, 22.0, may}, {2, 2, 100.0, 22.0, june}, {3, 3, 100.0, 22.0, june}}});
    write("PLATNOSC", {{{"@I", '+'}, {"@IDoc", 'I'}, {"ToPay", '$'}}, {{1, 1, 122.0}, {2, 2, 122.0}, {3, 3, 122.0}}});
    // Months count from 0 here: 4 is May and 5 is June, told as 2008-06. May has one amount, and
    // that is enough. June has none, though the register has VAT for it.
    write("VAT7",
          {{{"@I", '+'}, {"Rok", 'I'}, {"Miesiac", 'S'}, {"S_eksp", '$'}, {"Vs_razem", '$'}},
           {{1, 2008, 4, 5.0, {}}, {2, 2008, 5, {}, {}}}});
    user.answer(Answer::Yes);
    convert();
    EXPECT_EQ(readSharedFile("konwersja.txt").toStdString(),
              "DANE.1/KSIEGA: dokument ma pozycje, a nie ma ich sumy netto: @I 3, Nr dowodu FV 3\r\n"
              "DANE.1/KSIEGA: dokument ma pozycje, a nie ma kwoty brutto: @I 3, Nr dowodu FV 3\r\n"
              "DANE.1/KSIEGA: dokument ma stawki VAT, a nie ma ich sumy netto: @I 3, Nr dowodu FV 3\r\n"
              "DANE.1/VAT7: deklaracja nie ma kwot, choć są w rejestrze VAT: @I 2, Okres 2008-06\r\n");
}

/// Disks of other systems keep names apart that differ in their spelling only.
TEST_F(OldInstallation, TellsWhenATableIsThereTwice)
{
    write("KONTRAH", {{{"@I", 'I'}, {"Skrot", 'A', 20}}, {{1, "NOWY"}}});
    // On a disk that keeps cases apart this is a second file beside KONTRAH.DB. Both could be the
    // firm's table, and the time of the last change decides between them.
    write("Kontrah", {{{"@I", 'I'}, {"Skrot", 'A', 20}}, {{1, "DAWNY"}}});
    QFile older(old + "/DANE.1/Kontrah.DB");
    // Qt sets a file's time only while the file is open. The date in 2008 makes this one older
    // beyond doubt, whatever the clock says about two files written one after the other.
    ASSERT_TRUE(older.open(QIODevice::ReadWrite)
                && older.setFileTime(QDateTime(QDate(2008, 1, 1), QTime(0, 0)), QFileDevice::FileModificationTime));
    older.close();
    user.answer(Answer::Yes);
    EXPECT_THAT(convert(), HasSubstr("są dwa zbiory, Kontrah.DB i KONTRAH.DB. Przeniesiono nowszy, KONTRAH.DB"));
    EXPECT_EQ(rows("SELECT Skrot FROM %1.KONTRAH"), "NOWY");
}

/// Only one row may have such a text, and other rows name both.
TEST_F(OldInstallation, KeepsNamesakes)
{
    // The second bank loses its number but keeps its row, since rows elsewhere may point to 2. A
    // bank number with something added would be a wrong number, so it is left empty and told.
    OldFile{{{"@I", 'I'}, {"Nr banku", 'A', 15}, {"Nazwa", 'A', 20}}, {{1, "10200000", "PKO"}, {2, "10200000", "BP"}}}
        .write(old + "/BIN/BANK.DB");
    // Here the text may be changed, and the second \"Wpłata\" gets a (2). \"WPŁATA\" counts as
    // another text in this column, and empty ones may repeat.
    write("KPOPIS",
          {{{"@I", 'I'}, {"Opis", 'A', 80}}, {{1, "Wpłata"}, {2, "Wpłata"}, {3, "WPŁATA"}, {4, {}}, {5, {}}}});
    user.answer(Answer::Yes);
    EXPECT_THAT(convert(), HasSubstr("powtórzone pole Nr banku: 10200000"));
    EXPECT_EQ(rows(R"(SELECT "@I","Nazwa",coalesce("Nr banku",'-') FROM bin.BANK)"), "1:PKO:10200000 2:BP:-");
    EXPECT_EQ(rows(R"(SELECT "@I",coalesce("Opis",'-') FROM %1.KPOPIS ORDER BY 1)"),
              "1:Wpłata 2:Wpłata (2) 3:WPŁATA 4:- 5:-");
}

/// Its blocks are whole, and the same table of another firm tells how to read them.
TEST_F(OldInstallation, ReadsATableWhoseBeginningIsLost)
{
    QDir().mkpath(old + "/DANE.2");
    OldFile contractors{{{"@I", 'I'}, {"Skrot", 'A', 30}, {"Dane", 'A', 250}}, {}};
    // The other firm has the same columns and a single row. Its file supplies the description of
    // the table, while its one row must not replace those of the damaged file.
    contractors.rows.push_back({1, "OBCY", ""});
    contractors.write(old + "/DANE.2/KONTRAH.DB");
    for (int i = 2; i <= 200; ++i)
        contractors.rows.push_back({i, "K" + QString::number(i), "x"});
    write("KONTRAH", contractors);
    const QString file = old + "/DANE.1/KONTRAH.DB";
    const QByteArray sound = readFile(file);
    // Turns one bit of the sound file and leaves that file itself unchanged, so the damages don't
    // add up.
    const auto withBit = [&](int place, int bit) {
        QByteArray turned = sound;
        turned[place] = char(turned[place] ^ bit);
        return turned;
    };
    constexpr int headerSize = 3, blockSize = 5;
    // First the beginning is wiped out with zeros, then one bit is turned in the size of the
    // header, and then one in the size of a block. Either size would lead a reader to the wrong
    // places.
    for (const QByteArray &damaged :
         {QByteArray(sound).replace(0, 512, QByteArray(512, '\0')), withBit(headerSize, 4), withBit(blockSize, 8)}) {
        replaceFile(file, damaged);
        user.answer(Answer::Yes);
        EXPECT_THAT(convert(), HasSubstr("DANE.1/KONTRAH: opis zbioru jest zniszczony"));
        // K2 to K200 sort before OBCY, so this maximum proves that the first row was read too,
        // besides the count and the highest number.
        EXPECT_EQ(rows(R"(SELECT count(*),max("@I"),max("Skrot") FROM %1.KONTRAH)"), "200:200:OBCY");
    }
}

/// Other versions had other types and widths: what doesn't fit is told.
TEST_F(OldInstallation, TellsWhatItCantKeepWhole)
{
    // The first row has other types but fits, and must not be told. In the second the text is too
    // long and 1e20 too large for Przychod, while 6.5.2008 can still be read as a date. In the
    // third \"maj\" is no date and 70000 is too large for a 16-bit Rodzaj.
    write("KSIEGA",
          {{{"@I", 'I'}, {"Nr dowodu", 'A', 60}, {"Data wpisu", 'A', 12}, {"Przychod", 'N'}, {"Rodzaj", 'I'}},
           {{1, "FV 1", "2008-05-06", 12.5, 1},
            {2, "FV 2 " + QString(40, 'x'), "6.5.2008", 1e20, 1},
            {3, "FV 3", "maj", 7.0, 70000}}});
    user.answer(Answer::Yes);
    const std::string told = convert();
    for (const char *text : {"za długie pole Nr dowodu, skrócone: FV 2 xxx", "@I=2, pole: Przychod",
                             "@I=3, pole: Data wpisu", "@I=3, pole: Rodzaj"})
        EXPECT_THAT(told, HasSubstr(text));
    EXPECT_THAT(told, Not(HasSubstr("@I=1")));
    // What didn't fit is left empty and not replaced by another value; the rest of the row comes
    // over.
    EXPECT_EQ(rows(R"(SELECT "@I",substr("Nr dowodu",1,4),"Data wpisu","Przychod" FROM %1.KSIEGA)"),
              "1:FV 1:2008-05-06:12.5 2:FV 2:2008-05-06: 3:FV 3::7");
}

/// Its rows would pass for rows of the table whose name it has. Small tables of earlier versions had other columns too.
TEST_F(OldInstallation, TakesNoTableForAnother)
{
    // This name hides the fixture's function rows, which is why the checks below call it through
    // this.
    const OldFile rows{{{"@I", '+'}, {"@IKsiega", 'I'}, {"Netto", '$'}, {"Vat", '$'}, {"Data Vat", 'D'}, {"Debt", 'L'}},
                       {{1, 5, 100.0, 22.0}}};
    write("KSIEGVAT", rows);
    write("KONTRAH", rows);
    // Skrot isn't a column of KPOPIS, yet two columns are too few to say whose table it is. So it
    // is taken with its one row, while KONTRAH with all the columns of KSIEGVAT is refused.
    write("KPOPIS", {{{"@I", 'I'}, {"Skrot", 'A', 20}}, {{1, "Wpłata"}}});
    user.answer(Answer::Yes);
    const std::string told = convert();
    EXPECT_THAT(told, HasSubstr("KONTRAH.DB to tabela KSIEGVAT"));
    EXPECT_THAT(told, Not(HasSubstr("KPOPIS")));
    EXPECT_EQ(this->rows("SELECT count(*) FROM %1.KONTRAH"), "0");
    EXPECT_EQ(this->rows("SELECT count(*) FROM %1.KPOPIS"), "1");
}

/// The list on the screen is short; the file has all of it.
TEST_F(OldInstallation, WritesDownEveryFault)
{
    OldFile file{{{"@I", 'I'}, {"Nr dowodu", 'A', 20}}, {}};
    // The full stop keeps \"FV 9.\" apart from \"FV 99.\", so that a search for one can't find the
    // other.
    for (int i = 0; i < 100; ++i)
        file.rows.push_back({7, QString("FV %1.").arg(i)});
    write("KSIEGA", file);
    user.answer(Answer::Yes);
    const std::string told = convert();
    // The first row keeps number 7 and the other 99 need new ones, which makes 99 faults. The
    // screen gives their count after a few, the file gives a line to each.
    EXPECT_THAT(told, HasSubstr("DANE.1/KSIEGA: i inne (razem 99)"));
    EXPECT_THAT(told, Not(HasSubstr("FV 99.")));
    const QByteArray all = readSharedFile("konwersja.txt");
    EXPECT_EQ(all.count('\n'), 99);
    EXPECT_TRUE(all.contains("FV 99."));
}

/// Twenty years leave doubtful rows, and none of them stops the others.
TEST_F(OldInstallation, KeepsDoubtfulRowsAndListsThem)
{
    // The names differ only in case, which isn't enough for two firms. The second becomes \"Stara
    // (2)\".
    OldFile{{{"@I", 'I'}, {"Nazwa", 'A', 60}, {"Katalog", 'A', 40}},
            {{1, "STARA", "C:\\HV\\DANE.1"}, {2, "Stara", "DANE.2"}}}
        .write(old + "/BIN/FIRM.DB");
    QDir().mkpath(old + "/DANE.2");
    replaceFile(old + "/DANE.2/KONTRAH.DB", readFile(old + "/BIN/Users.db"));
    // The highest number is 9, so Jeż gets 10 and the row without a number 11. The empty name
    // can't become NN0, because \"NN0 \" with its blank counts as the same, so it becomes NN1.
    write("KONTRAH",
          {{{"@I", 'I'}, {"Skrot", 'A', 20}}, {{7, "Żółw"}, {7, "Jeż"}, {{}, "Bez numeru"}, {9, {}}, {8, "NN0 "}}});
    QByteArray lost(15, '\0'); // a note that leads out of its file
    // The length is given because the text contains zero bytes and would otherwise end at the
    // first of them.
    lost.replace(5, 10, QByteArray("\1\x77\0\0\x2C\1\0\0\1\1", 10));
    write("KSIEGA",
          {{{"@I", 'I'}, {"Nr dowodu", 'A', 20}, {"Notatki", 'M', 15}}, {{3, "FV 1", lost}, {4, "FV 2", {}}}});
    replaceFile(old + "/DANE.1/KP.DB", "");
    user.answer(Answer::No);
    // The question comes before the present tables are touched, so after a No the list of firms is
    // as empty as before. The messages are still with user, since convert gave back the text of
    // the Error.
    EXPECT_EQ(convert(), "Operation aborted");
    EXPECT_EQ(rows("SELECT count(*) FROM bin.FIRM"), "0") << "nothing was replaced yet";
    const std::string list = user.take().toStdString();
    for (const char *told : {"Kontynuować?", "BIN/FIRM: powtórzone pole Nazwa: Stara, teraz \"Stara (2)\"",
                             "DANE.1/KONTRAH: powtórzony lub brakujący numer, nowy: 10. Pozycja: @I 7, Skrot Jeż",
                             "DANE.1/KONTRAH: powtórzony lub brakujący numer, nowy: 11. Pozycja: Skrot Bez numeru",
                             "DANE.1/KONTRAH: puste pole Skrot, teraz \"NN",
                             "DANE.1/KSIEGA: nieczytelne pole Notatki w pozycji: @I 3, Nr dowodu FV 1",
                             "DANE.1/KP: nie można go odczytać"})
        EXPECT_THAT(list, HasSubstr(told));

    // The same source with the other answer: the conversion goes through and keeps each doubtful
    // row.
    user.answer(Answer::Yes);
    convert();
    EXPECT_EQ(rows(R"(SELECT "Nazwa" FROM bin.FIRM ORDER BY "@I")"), "STARA Stara (2)");
    EXPECT_EQ(rows(R"(SELECT "@I","Skrot" FROM %1.KONTRAH ORDER BY "@I")"), "7:Żółw 8:NN0  9:NN1 10:Jeż 11:Bez numeru");
    EXPECT_EQ(rows(R"(SELECT "@I","Nr dowodu" FROM %1.KSIEGA ORDER BY 1)"), "3:FV 1 4:FV 2");
    EXPECT_TRUE(readSharedFile("konwersja.txt").contains("FV 1"));
    user.take();
}

// Covers the archives on their own: reading the header, unpacking, and telling a sound pack from
// one that was changed, cut or broken.
TEST(OldPacks, AreReadByTheirHeaderAndStayInTheirFolder)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath("Bin.rpk");
    // The length 4 is needed because of the zero byte. The contents begin with a mixture of bytes
    // and go on with 9000 equal ones, so runs of one byte are tested together with single ones.
    const QByteArray contents = QByteArray("z\x98\0w", 4) + QByteArray(9000, 'w');
    const QByteArray sound = oldPack("Dane ogólne (1)", {{"A.DB", contents}});
    replaceFile(file, sound);
    OldPack pack(file);
    EXPECT_EQ(pack.version + '|' + pack.user + '|' + pack.description, "2.05 (1)|JAN|przed zmianą");
    EXPECT_TRUE(pack.isGeneral());
    EXPECT_EQ(pack.unpackInto(folder.filePath("a")), OldPack::State::Sound);
    EXPECT_EQ(readFile(folder.filePath("a/A.DB")), contents);
    QByteArray older = sound;
    // A blank as the first byte makes it a pack without a header of its own; a fixed text then
    // stands in for the description.
    older[0] = ' ';
    replaceFile(file, older);
    EXPECT_EQ(OldPack(file).description, "Starsza wersja archiwum nie zawierająca opisu ani hasła");
    QByteArray turned = sound;
    // The place is counted from the end, so the changed byte lies among the packed data and not in
    // the header. The pack can still be read, and only the checksum shows the change.
    turned[turned.size() - 100] = char(turned[turned.size() - 100] ^ 4);
    const auto stateOf = [&](const QByteArray &bytes) {
        replaceFile(file, bytes);
        return OldPack(file).unpackInto(folder.filePath("a"));
    };
    EXPECT_EQ(stateOf(turned), OldPack::State::Changed) << "one bit";
    // The last 8 bytes are the checksum. Without them there is nothing to compare with, and
    // contents that unpack completely count as sound.
    EXPECT_EQ(stateOf(sound.chopped(8)), OldPack::State::Sound) << "without a checksum";
    const QByteArray two = oldPack({}, {{"A.DB", contents}, {"B.DB", contents}});
    // The name is found with the byte 4 before it, which is its length; that byte is where the
    // entry of the second file begins.
    const qsizetype second = two.indexOf("\4B.DB");
    for (const int more : {0, 5, 12}) // exactly between two files, or within the name of the second
        EXPECT_EQ(stateOf(two.first(second + more)), OldPack::State::Cut) << more;

    // The checksum is cut off, so an entry can be added by hand. Its packed bytes end in y, and
    // \\x98 opens a run there: w four times, which gives zwwwwy.
    QByteArray runs = oldPack({}, {}).chopped(8) + "\4A.DBxxxxxxxx" + QByteArray("\6\0\0\0\6\0\6\0z\x98w\0\4y", 14);
    std::ignore = stateOf(runs);
    EXPECT_EQ(readFile(folder.filePath("a/A.DB")), "zwwwwy");

    // These break off within a file, lead out of the folder by a name, end one byte early, or
    // announce 2 bytes where 6 follow. replace changes runs itself and therefore stands last; a
    // braced list is evaluated from left to right, so the entry before it still gets the unchanged
    // bytes.
    for (const QByteArray &bad : {sound.chopped(30), oldPack({}, {{"../A.DB", "x"}}), runs.chopped(1),
                                  runs.replace("\6\0\0\0", QByteArray("\2\0\0\0", 4))}) {
        replaceFile(file, bad);
        EXPECT_THROW(std::ignore = OldPack(file).unpackInto(folder.filePath("b")), Error);
    }
    replaceFile(file, "anything else");
    // Here the constructor already fails, before anything is unpacked.
    EXPECT_THROW(OldPack{file}, Error);
}
