/*
 * Checks how tables of rates are fetched and stored. The fixture puts a lambda into fetchFile()
 * that serves `files` and notes each address in `asked`, and it stops the clock at noon on 9
 * January 2024, so neither the network nor the real date matters. ReadCurrentTable() follows the
 * link on the start page, ReadArchiveTables() looks for the tables of a period by number and day,
 * and RateAtDate() fetches when a document needs a rate. rates() then reads back what was stored.
 */
#include "base/clock.h"
#include "core/administratorsini.h"
#include "core/settings.h"
#include "currencies/currencies.h"
#include "data/dm.h"
#include "network/fetchfile.h"
#include "support/day.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "support/slow_user.h"

namespace {

// One table with four places. The euro's rate is the caller's; the others cover a forint quoted
// per 1, a currency quoted per 100 and a code that isn't known. Decimals have a comma, as opposed
// to the point in the stored rates.
QByteArray tableOf(const QString &number, const QString &published, const QString &euro)
{
    return QString(R"(<?xml version="1.0" encoding="ISO-8859-2"?>
<tabela_kursow typ="A">
<numer_tabeli>%1</numer_tabeli>
<data_publikacji>%2</data_publikacji>
<pozycja>
<przelicznik>1</przelicznik>
<kod_waluty>EUR</kod_waluty>
<kurs_sredni>%3</kurs_sredni>
</pozycja>
<pozycja>
<przelicznik>1</przelicznik>
<kod_waluty>HUF</kod_waluty>
<kurs_sredni>0,0109</kurs_sredni>
</pozycja>
<pozycja>
<przelicznik>100</przelicznik>
<kod_waluty>LKR</kod_waluty>
<kurs_sredni>1,2534</kurs_sredni>
</pozycja>
<pozycja>
<przelicznik>1</przelicznik>
<kod_waluty>XYZ</kod_waluty>
<kurs_sredni>2,5</kurs_sredni>
</pozycja>
</tabela_kursow>)")
        .arg(number, published, euro)
        .toLatin1();
}

/// The bank's service. It published nothing on 2 January, so its numbers are one behind the working days.
struct RateTables : testing::Test {
    RateTables()
    {
        database().exec(R"(INSERT INTO bin."WALUTY"("@I","NAZWA_NUM") VALUES(1,0),(2,144),(3,152),(4,148))");
        administratorsIni().write(u"Serwis", u"Kursy", "https://kursy");
        fetchFile() = [this](const QString &address) {
            asked << address;
            if (!files.contains(address.mid(13)))
                throw Error("404");
            return files[address.mid(13)];
        };
        // The name of a table joins its number and its day: a005z240109 is number 005 of 9 January
        // 2024.
        files["/Kursy/KursyA.html"] = R"(<a HREF="/Kursy/xml/a005z240109.xml">)";
        files["/Kursy/xml/a003z240105.xml"] = tableOf("003", "2024-01-05", "4,3500");
        files["/Kursy/xml/a004z240108.xml"] = tableOf("004", "2024-01-08", "4,3400");
        files["/Kursy/xml/a005z240109.xml"] = tableOf("005", "2024-01-09", "4,3300");
        Clock::set(QDateTime(day("9.1.2024"), QTime(12, 0)));
    }
    // The lambda in fetchFile() holds `this`, so it must go before the fixture does; the stopped
    // clock would reach into later tests.
    ~RateTables() override
    {
        Clock::set({});
        fetchFile() = {};
    }
    // The rates of one currency by date, each with the number of its table, as in "4.35 003, 4.34
    // 004". Without rows group_concat gives NULL, which becomes an empty string.
    QString rates(int currency)
    {
        return database()
            .value(R"(SELECT group_concat("KURS"||' '||"Tabela",', ') FROM (SELECT * FROM bin."WALPOZ"
                      WHERE "@I_WALUTY"=?1 ORDER BY "DATA"))",
                   {currency})
            .toString();
    }

    OpenDatabase db;
    ScriptedMessages user;
    QHash<QString, QByteArray> files;
    QStringList asked;
    TdtmWaluty &module = dataModule<TdtmWaluty>();
};

} // namespace

TEST_F(RateTables, TheCurrentOneGivesOurCurrenciesTheirRates)
{
    database().exec(R"(INSERT INTO bin."WALUTY"("@I","NAZWA_NUM") VALUES(5,127))");
    module.ReadCurrentTable();
    EXPECT_EQ(rates(2), "4.33 005");
    // The table says 0,0109 for one forint, and 0.0109 * 100 = 1.09.
    EXPECT_EQ(rates(3), "1.09 005"); // per 100, whatever the table quotes
    // LKR costs 1,2534 per 100, or 0.012534 for one, of which four decimals keep 0.0125. USD isn't
    // in the table at all. Both are left to the user.
    EXPECT_TRUE(user.take().endsWith("wprowadzić ręcznie.\r\nLKR\r\nUSD")) << "what four decimals hold isn't the rate";

    files["/Kursy/KursyA.html"] = "strona w budowie";
    EXPECT_THROW(module.ReadCurrentTable(), Error);
    EXPECT_THROW(module.ReadRateTableFile("<html>"), Error);
}

TEST_F(RateTables, ThoseOfAPeriodAreFoundByTheirNumbers)
{
    // Without this currency no message about rates to be typed by hand gets in the way.
    database().exec(R"(DELETE FROM bin."WALUTY" WHERE "@I"=4)");
    // Of these eight days the 6th and 7th are a weekend and the 10th to 12th are still to come,
    // which leaves the 5th, 8th and 9th.
    EXPECT_EQ(module.ReadArchiveTables(day("5.1.2024"), day("12.1.2024")), 3); // with a weekend, and days to come
    EXPECT_EQ(rates(2), "4.35 003, 4.34 004, 4.33 005");
    // Five requests for three tables: once the difference between numbers and working days is
    // known, a table takes a single request.
    EXPECT_EQ(asked.size(), 1 + 2 + 1 + 1) << "the first one tells how the numbers differ";
    // A period over New Year is refused with a message and nothing is read.
    EXPECT_EQ(module.ReadArchiveTables(day("29.12.2023"), day("5.1.2024")), 0);
    EXPECT_EQ(user.take(), "E Daty okresu muszą być z tego samego roku!");
}

TEST_F(RateTables, ARateThatDiffersIsAskedAbout)
{
    database().exec(R"(DELETE FROM bin."WALUTY" WHERE "@I"=4)");
    database().exec(R"(INSERT INTO bin."WALPOZ"("@I","@I_WALUTY","DATA","KURS","@UC") VALUES
                       (1,2,'2024-01-09',4,0),(2,3,'2024-01-09',7,1))"); // the forint's is used by a document
    // The question is about the euro alone. The forint's rate is in use, so the same message just
    // tells that it stays.
    user.answer(Answer::No);
    module.ReadCurrentTable();
    const QString told = user.take();
    EXPECT_TRUE(told.startsWith("? Dla waluty EUR na dzień 09-01-2024 jest już wpisany kurs: 4,0000."));
    EXPECT_TRUE(told.endsWith("Nie można ich modyfikować:\rHUF: 7,0000 (NBP: 1,0900)"));
    user.answer(Answer::Yes);
    module.ReadCurrentTable();
    EXPECT_EQ(rates(2), "4.33 005");
    // The row was inserted without "Tabela", and joining a text with NULL gives NULL, which
    // group_concat leaves out. An untouched row therefore reads as an empty string.
    EXPECT_TRUE(rates(3).isEmpty() || rates(3).startsWith("7"));
}

TEST_F(RateTables, TwoWhoReadTheSameOneStoreItOnce)
{
    database().exec(R"(INSERT INTO bin."WALPOZ"("@I","@I_WALUTY","DATA","KURS") VALUES(1,3,'2024-01-09',4))");
    // The inner call runs while the outer one waits for an answer about the forint, and it stores
    // the euro's rate first. The outer one must then notice that row, or the euro would have two.
    const SlowUser asked([this] { module.ReadCurrentTable(); }); // while he is asked about that rate
    module.ReadCurrentTable();
    EXPECT_EQ(rates(2), "4.33 005");
}

TEST_F(RateTables, ADocumentFetchesWhatIsMissingWhenTheUserAgrees)
{
    database().exec(R"(DELETE FROM bin."WALUTY" WHERE "@I"=4)");
    user.answer(Answer::Yes);
    // The rate for Sunday comes from Friday's table, number 003.
    EXPECT_EQ(module.RateAtDate(2, day("7.1.2024")).rate.rate, 4.35_zl); // a Sunday
    EXPECT_EQ(user.take(), "? Waluta EUR ma nieokreślone kursy. Czy pobrać tabelę kursów z internetu?");
    // Answered from the stored rate: no second answer was prepared for another question.
    EXPECT_EQ(module.RateAtDate(2, day("6.1.2024")).rate.rate, 4.35_zl);
}
