/*
 * Checks the text of the payment notes that ownerNote and firmNote build for a given month. A test
 * writes rows straight into the fixture's database, asks for a note through ownersNote or
 * firmsNote and compares it as plain text, so the path tested runs from stored settings and
 * declarations to sums and due dates. The fixture lays down the simplest case, one owner with one
 * firm. Tests alter those rows before they ask, because the note is made from what is stored at
 * that moment.
 */
#include "taxinfo/taxnote.h"

#include "core/tablehelpers.h"
#include "firms/firmfiles.h"
#include "support/day.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"

namespace {

/// Owner 1 with the firm LIS of his own; tests add what they need.
struct Office : testing::Test {
    Office()
    {
        insert(R"("OWNERS"("@I","Imię","Nazwisko","NIP") VALUES(1,'Anna','Lis','525-000-12-34'))");
        addFirm(1, "LIS", 0, "525-000-12-34");
        addShare(1, 1, 100);
        insert(R"("PITTYPE"("@I","@IOwner","Od") VALUES(1,1,'2010-01-01'))");
    }
    static void insert(const QString &rows) { storeUncounted("INSERT INTO bin." + rows); }
    static void set(const QString &change) { storeUncounted("UPDATE bin." + change); }
    static void addFirm(int number, const QString &name, int taxpayer, const QString &nip, int books = 0)
    {
        insert(QString(R"("FIRM"("@I","Nazwa","Katalog","NIP","RodzajPodatnika","Ksiegowosc","Vat7")
                          VALUES(%1,'%2','DANE.%1','%3',%4,%5,1))")
                   .arg(number)
                   .arg(name, nip)
                   .arg(taxpayer)
                   .arg(books));
        insert(QString(R"("VATTYPE"("@I","@IFirma","Od","EnableVat","Vat7Typ") VALUES(%1,%1,'2010-01-01',1,0))")
                   .arg(number));
        // Firm 1 gets no files here, yet closeVat writes to its schema too, so they have to come
        // with OpenDatabase.
        if (number != 1)
            makeFirmFiles(number);
    }
    static void addShare(int owner, int firm, int percent)
    {
        // One id serves both the PRZYCH row and its UDZIAL row: owner 2 in firm 2 gets 202, owner
        // 3 gets 302. It stays unique while firm numbers are below 100.
        const int id = owner * 100 + firm;
        insert(QString(R"("PRZYCH"("@I","@IOwner","@IFirma") VALUES(%1,%2,%3))").arg(id).arg(owner).arg(firm));
        insert(
            QString(R"("UDZIAL"("@I","@IPrzych","Od","Udzial") VALUES(%1,%1,'2010-01-01',%2))").arg(id).arg(percent));
    }
    /// A closed declaration of a month from 1.
    static void close(const QString &table, int owner, int year, int month, double amount)
    {
        // The month is stored counted from zero, so March goes in as 2. The id is the number of
        // rows so far plus one, which lets a test close several months without choosing ids.
        insert(QString(R"("%1"("@I","@IOwner","Rok","Miesiac","Closed","T_do_zaplaty")
                          VALUES((SELECT count(*)+1 FROM bin."%1"),%2,%3,%4,1,%5))")
                   .arg(table)
                   .arg(owner)
                   .arg(year)
                   .arg(month - 1)
                   .arg(amount));
    }
    static void closeVat(int firm, int year, int month, const QString &column, double amount,
                         const QString &table = "VAT7")
    {
        // The table and column names go into the text, since SQL can't bind them; the values are
        // bound. The id is year * 12 + month, 24159 for March 2013, so a firm's months don't
        // collide within a table.
        storeUncounted(QString(R"(INSERT INTO %1."%2"("@I","Rok","Miesiac","Closed","%3") VALUES(?1,?2,?3,1,?4))")
                           .arg(database().schema(folderOfFirm(firm)), table, column),
                       {year * 12 + month, year, month - 1, amount});
    }
    static void contribution(int type, int month, double due, double paid)
    {
        // Unlike the declarations above, Mc takes the month as it is, counted from 1. The owner is
        // 1 and the year 2013 throughout.
        insert(QString(R"("ZUSOWNER"("@I","@IOwner","Rodzaj","Typ","Rok","Mc","ToPay","Paid")
                          VALUES((SELECT count(*)+1 FROM bin."ZUSOWNER"),1,1,%1,2013,%2,%3,%4))")
                   .arg(type)
                   .arg(month)
                   .arg(due)
                   .arg(paid));
    }
    static QString text(const TaxNote &note)
    {
        // Empty lines are dropped and non-breaking spaces become plain ones, so an expected sum
        // can be typed as "1 234,00". What is missing comes last, which makes an exact comparison
        // fail when a declaration wasn't found.
        QStringList lines;
        for (const Html &line : note.lines)
            if (!line.isEmpty())
                lines << plainText(line.text()).replace(u'\u00a0', u' ');
        return (lines + note.missing).join('\n');
    }
    QString ownersNote(const TaxNoteOptions &options, int owner = 1) const
    {
        return text(ownerNote(*storedRow("OWNERS", owner), options));
    }
    QString firmsNote(const TaxNoteOptions &options, int firm) const
    {
        return text(firmNote(*storedRow("FIRM", firm), options));
    }

    // Declared as a member, the database is open before the constructor's body inserts its first
    // rows.
    OpenDatabase db;
    ScriptedMessages user;
};

} // namespace

TEST_F(Office, TellsAnOwnerHisTaxes)
{
    close("PIT5", 1, 2013, 3, 1234);
    closeVat(1, 2013, 3, "V_do_zaplaty", 2500);
    // The income tax falls due on the 20th, but 20 April 2013 was a Saturday, hence Monday the
    // 22nd. The 25th for VAT was a working day and stays.
    EXPECT_EQ(ownersNote({.year = 2013, .month = 3, .withNip = true}),
              "Podatek dochodowy wg skali (miesięczny) - symbol formularza PIT-36\n"
              "Właściciel: Anna Lis Nip: 525-000-12-34\n"
              "DO ZAPŁATY: 1 234,00\n"
              "Termin zapłaty: 22-04-2013\n"
              "Podatek VAT-7 (miesięczny)\n"
              "Firma: LIS Nip: 525-000-12-34\n"
              "DO ZAPŁATY: 2 500,00\n"
              "Termin zapłaty: 25-04-2013");
}

TEST_F(Office, AsksForNoQuarterlyTaxWithinAQuarter)
{
    // The table is emptied first so that the rates inserted below are the ones that count.
    storeUncounted(R"(DELETE FROM bin."PARAM")");
    insert(R"("PARAM"("@I","Od","Proc_skladki_E_zakl","Proc_skladki_E_prac","Proc_skladki_R_zakl","Proc_skladki_R_prac",
                      "Proc_skladki_Ch","Proc_skladki_W","Proc_skladki_Z","Podst_wlasciciel_ER","Podst_wlasciciel_CW",
                      "Podst_wlasciciel_Z") VALUES(1,'2013-01-01',9.76,9.76,6.5,1.5,2.45,1.93,9,2227.8,2227.8,2908.13))");
    set(R"("PITTYPE" SET "Pit5L"=1,"Pit5K"=1)");
    set(R"("VATTYPE" SET "Vat7K"=1,"Vat7Typ"=1)");
    set(R"("OWNERS" SET "Ilosc_skladek"=1,"Ilosc_skladek_zdrow"=1,"ZusDataZapl"=1,"Ubezp. E."=1,"Ubezp. R."=1,"Ubezp. C."=1,
                        "Ubezp. W."=1,"Ubezp. Z."=1)");
    // May is the middle of a quarter: the income tax shows 0,00 with no due date and the VAT isn't
    // mentioned, though no declaration is closed. The social rates add up to 31.9%, which on
    // 2227.80 makes 710,67; 9% of 2908.13 makes 261,73.
    EXPECT_EQ(ownersNote({.year = 2013, .month = 5, .insurance = true}),
              "Podatek dochodowy liniowy (kwartalny) - symbol formularza PIT-36L\n"
              "Właściciel: Anna Lis\n"
              "DO ZAPŁATY: 0,00\n"
              "Właściciel: Anna Lis\n"
              "Składka ZUS (51 - społeczne)\n"
              "DO ZAPŁATY: 710,67\n"
              "Termin zapłaty: 10-06-2013\n"
              "Składka ZUS (52 - zdrowotne)\n"
              "DO ZAPŁATY: 261,73\n"
              "Termin zapłaty: 10-06-2013");
    const TaxNoteOptions contributionsOfMay{
        .year = 2013, .month = 5, .incomeTax = false, .vat = false, .insurance = true};
    // Kept as the yardstick: further down the same text has to come back once there are books.
    const QString asked = ownersNote(contributionsOfMay);
    set(R"("FIRM" SET "Data rozp. działalności"='2013-07-05')");
    EXPECT_EQ(ownersNote(contributionsOfMay), "") << "his business hasn't begun";
    // Miesiac 2 is March when counted as in close, so these books lie before the start date of 5
    // July set above.
    insert(R"("PIT5"("@I","@IOwner","Rok","Miesiac","@PIT5L") VALUES(100,1,2013,2,1))");
    insert(R"("POZPIT5"("@I","@IOwner","Rok","Miesiac","@PIT5L","F_przychod") VALUES(100,1,2013,2,1,500))");
    EXPECT_EQ(ownersNote(contributionsOfMay), asked) << "but for its books, and the tax deducts them";
    set(R"("FIRM" SET "Data rozp. działalności"=NULL)");
    set(R"("UDZIAL" SET "Do"='2013-05-31')");
    // The start date has been cleared by now, so the empty note comes from the share that ended on
    // 31 May.
    EXPECT_EQ(ownersNote({.year = 2013, .month = 6, .incomeTax = false, .vat = false, .insurance = true}), "")
        << "his business has ended";
}

/// What a closed month asked for stays, however the owner's card is by now.
TEST_F(Office, TellsTheContributionsOfItsMonth)
{
    storeUncounted(R"(DELETE FROM bin."PARAM")");
    insert(R"("PARAM"("@I","Od","Proc_skladki_Z","Podst_wlasciciel_Z") VALUES(1,'2013-01-01',9,1000))");
    // This row holds until 31 May, so May asks for 9% of 1000, that is 90,00. For June the owner's
    // own card applies, and there the test has switched no insurance on.
    insert(R"("OWNERTYPE"("@I","@IOwner","Do","Ubezp. Z.","Ilosc_skladek_zdrow") VALUES(1,1,'2013-05-31',1,1))");
    // The first section call takes what follows the first "DO ZAPŁATY: ", the second cuts it at
    // the line's end. Without that label the result is empty, which is what June expects.
    for (const auto &[month, amount] : {std::pair{5, "90,00"}, {6, ""}})
        EXPECT_EQ(ownersNote({.year = 2013, .month = month, .incomeTax = false, .vat = false, .insurance = true})
                      .section("DO ZAPŁATY: ", 1)
                      .section('\n', 0, 0),
                  amount);
}

TEST_F(Office, TellsArrearsOfInsurance)
{
    set(R"("OWNERS" SET "EwidencjaSkladekZUS"=1,"Ilosc_skladek"=1,"Ilosc_skladek_zdrow"=1)");
    // January is paid in full, February not at all, March in part and April in full.
    for (const auto &[month, paid] : {std::pair(1, 710.67), {2, 0.0}, {3, 300.0}, {4, 710.67}})
        contribution(51, month, 710.67, paid);
    contribution(52, 4, 261.73, 0);
    TaxNoteOptions options{.year = 2013, .month = 4, .incomeTax = false, .vat = false, .insurance = true};
    const QString health = "\nSkładka ZUS (52 - zdrowotne)\nDO ZAPŁATY: 261,73\nTermin zapłaty: 10-05-2013";
    // January is settled and left out. February owes 710,67, due on Monday 11 March as the 10th
    // was a Sunday, and March owes 710.67 - 300 = 410,67. April, the month asked for, is shown
    // even with nothing to pay, and is named to tell it from the arrears.
    EXPECT_EQ(ownersNote(options),
              "Właściciel: Anna Lis\nSkładka ZUS (51 - społeczne)\n"
              "DO ZAPŁATY: 710,67\nTermin zapłaty: 11-03-2013\n"
              "DO ZAPŁATY: 410,67\nTermin zapłaty: 10-04-2013\n"
              "DO ZAPŁATY: 0,00 - składka za Kwiecień 2013"
                  + health);
    options.withoutArrears = true;
    // With the arrears gone, April's 0,00 stands alone and no longer needs its month named.
    EXPECT_EQ(ownersNote(options), "Właściciel: Anna Lis\nSkładka ZUS (51 - społeczne)\nDO ZAPŁATY: 0,00" + health);
}

TEST_F(Office, TellsAFirmWhatItsPartnersPay)
{
    insert(R"("OWNERS"("@I","Imię","Nazwisko","NIP") VALUES(2,'Jan','Żuk','525-111-11-11'),(3,'Ewa','Rak','525-333'))");
    addFirm(2, "ŻUK I RAK", 1, "525-222-22-22", 1);
    addShare(2, 2, 50);
    addShare(3, 2, 50);
    // Partner 2 pays monthly and partner 3 quarterly. October opens a quarter, so the note neither
    // asks partner 3 for tax nor reports a missing declaration.
    insert(R"("PIT28TYPE"("@I","@IOwner","Od","Pit28K") VALUES(1,2,'2010-01-01',0),(2,3,'2010-01-01',1))");
    // A refund of 900 is not a sum to pay: the note shows 0,00 and no due date.
    closeVat(2, 2013, 10, "V_do_zwrotu", 900);
    close("PIT28", 2, 2013, 10, 300);
    EXPECT_EQ(firmsNote({.year = 2013, .month = 10, .withNip = true}, 2),
              "Podatek VAT-7 (miesięczny)\n"
              "Firma ŻUK I RAK Nip: 525-222-22-22\n"
              "DO ZAPŁATY: 0,00\n"
              "Zryczałtowany podatek od przychodów (miesięczny) - symbol formularza PIT-28\n"
              "Właściciel: Jan Żuk Nip: 525-111-11-11\n"
              "DO ZAPŁATY: 300,00\n"
              "Termin zapłaty: 20-11-2013");
}

/// What one firm lacks isn't made good by the next one.
TEST_F(Office, SendsNoNoteWithoutEveryDeclaration)
{
    close("PIT5", 1, 2013, 3, 100);
    addFirm(2, "DRUGA", 0, "2");
    addShare(1, 2, 100);
    // Only the second firm has closed its VAT. LIS comes first, and its gap must still be reported
    // after the complete firm has been handled.
    closeVat(2, 2013, 3, "V_do_zaplaty", 50);
    const TaxNote note = ownerNote(*storedRow("OWNERS", 1), {.year = 2013, .month = 3});
    EXPECT_FALSE(note.isReady());
    EXPECT_EQ(note.missing.join('|'), "Firma \"LIS\" nie ma zamkniętej deklaracji VAT-7 w podanym miesiącu.");
}

/// Taxis declare each month, also where the firm's other VAT is that of a quarter.
TEST_F(Office, TellsTheTaxOfTaxisEachMonth)
{
    set(R"("FIRM" SET "Taxi"=1)");
    set(R"("VATTYPE" SET "Vat7K"=1,"Vat7Typ"=1)");
    // The declaration goes to VAT12, and the firm's quarterly VAT-7 adds nothing in May.
    closeVat(1, 2013, 5, "V_do_zaplaty", 40, "VAT12");
    EXPECT_EQ(ownersNote({.year = 2013, .month = 5, .incomeTax = false}),
              "Podatek VAT-12\nFirma: LIS\nDO ZAPŁATY: 40,00\nTermin zapłaty: 25-06-2013");
}

TEST_F(Office, AsksForAThirdOfTheQuarterBefore)
{
    set(R"("VATTYPE" SET "Vat7D"=1,"Vat7Typ"=2)");
    closeVat(1, 2012, 12, "V_do_zaplaty", 1000.5);
    closeVat(1, 2013, 3, "V_do_zaplaty", 1000);
    // Both closed quarters get 332 here, yet only March, the end of a quarter, shows it. February
    // takes a third of 1000.50, that is 333.50, rounded to 334; May takes a third of 1000, rounded
    // to 333.
    database().exec("UPDATE " + database().schema(folderOfFirm(1)) + R"(."VAT7" SET "V7d_do_zaplaty"=332)");
    for (const auto &[month, amount] : {std::pair(2, "334,00"), {3, "332,00"}, {5, "333,00"}})
        EXPECT_TRUE(
            ownersNote({.year = 2013, .month = month, .incomeTax = false}).contains(QString("DO ZAPŁATY: ") + amount))
            << month;
}

/// Until 2011 November's advance was paid twice, and December had none.
TEST_F(Office, TellsTheAdvancesOfTheYearsEnd)
{
    close("PIT5", 1, 2011, 11, 100);
    close("PIT5", 1, 2012, 12, 100);
    // VAT is switched off because no VAT declaration is closed here, and a missing one would end
    // the text and spoil the endsWith checks.
    const auto note = [this](int year, int month) { return ownersNote({.year = year, .month = month, .vat = false}); };
    EXPECT_TRUE(note(2011, 11).contains("w podwójnej wysokości, tj. 200,00"));
    EXPECT_TRUE(note(2011, 12).endsWith("DO ZAPŁATY: 0,00"));
    // 20 January 2013 was a Sunday, so the due date moves to the 21st.
    EXPECT_TRUE(note(2012, 12).endsWith("Termin zapłaty: 21-01-2013"));
}
