/*
 * Damages small books on purpose and has the coherence checks count and repair what no longer
 * agrees. The fixture types two documents; the tests then change tables by SQL, read the counts of
 * all checks as one string, and look at the rows again after a repair. Other tests show what has
 * to be left alone: documents typed in the usual way, those noted as half typed, documents without
 * positions, differences below half a grosz and doubtful dates. Damage adds up within a test, so
 * the order of damage, repair and expectation matters.
 */
#include "base/files.h"
#include "maintenance/coherence.h"
#include "support/agreeing_user.h"
#include "support/booksfixture.h"

using enum EntryKind;

namespace {

/// A sale and a purchase, typed as their user does, with all tables closed afterwards.
class Coherence : public BooksTest {
protected:
    Coherence()
    {
        sale = add(Sale, {2014, 3, 3}, 100);
        add(Purchase, {2014, 3, 5}, 50);
        DataModules::closeAllTables();
    }

    // The name has to be that of an existing check, because the iterator found is dereferenced as
    // it is.
    static const CoherenceCheck &check(const QString &name)
    {
        return *std::ranges::find(coherenceChecks(), name, &CoherenceCheck::name);
    }
    /// The checks that find errors, with their numbers: "NiezgodnyVAT 1, LostPlatnosci 2".
    static std::string errors()
    {
        QStringList found;
        // Checks that count 0 are left out, so "" means that all agree. The others come in the
        // order of coherenceChecks(), on which the expected strings with several names depend.
        for (const CoherenceCheck &check : coherenceChecks())
            if (const int count = check.count())
                found << check.name + ' ' + QString::number(count);
        return found.join(", ").toStdString();
    }
    static std::string books()
    {
        // Fixed row orders let two readings be compared as plain text. The rows of KSIEGVAT are
        // read without a key of their own, so one that was deleted and made anew still compares
        // equal.
        return stored(
                   R"(SELECT "Lp","Data wpisu","VatSumaNetto","PozSumaNetto","Do zaplaty","Kwota brutto" FROM firm."KSIEGA" ORDER BY "@I")")
            + "; " + stored(R"(SELECT "Netto","Vat","Data Vat" FROM firm."KSIEGVAT" ORDER BY "@IKsiega")") + "; "
            + instalments() + "; " + stored(R"(SELECT "@I","Paid","Data" FROM firm."PLATNOSC" ORDER BY "@I")") + "; "
            + stored(R"(SELECT "@I","@UC" FROM firm."KONTRAH" ORDER BY "@I")");
    }

    int sale = 0;
};

} // namespace

/// Whatever is broken by hand is found by its own check, and the books come back as they were.
TEST_F(Coherence, FindsAndMendsWhatDisagrees)
{
    EXPECT_EQ(errors(), "");
    const std::string sound = books();
    const struct {
        // %1 stands for the key of the sale, which limits the damage to that document. Clearing
        // "PozSumaNetto" has no WHERE and hits both documents, hence its count of 2.
        const char *damage;
        std::string found;
    } cases[]{
        {R"(UPDATE firm."KSIEGA" SET "Data wpisu"=NULL WHERE "@I"=%1)", "BezDaty 1"},
        {R"(UPDATE firm."KSIEGA" SET "VatSumaNetto"=10 WHERE "@I"=%1)", "NiezgodnyVAT 1"},
        {R"(DELETE FROM firm."KSIEGVAT" WHERE "@IKsiega"=%1)", "NiezgodnyVAT 1"},
        {R"(UPDATE firm."KSIEGA" SET "PozSumaNetto"=NULL)", "NiezgodnePozycje 2"},
        {R"(UPDATE firm."KSIEGA" SET "Do zaplaty"=1 WHERE "@I"=%1)", "NiezgodnePlatnosci 1"},
        {R"(UPDATE firm."PLATNOSC" SET "ToPay"=100 WHERE "@IDoc"=%1)", "NiezgodnePlatnosci 1"},
        {R"(INSERT INTO firm."PLATNOSC"("@IDoc","ToPay") VALUES(999,5))", "LostPlatnosci 1"},
        {R"(UPDATE firm."PLATNOSC" SET "@IKP"=999,"Paid"=123,"Data"='2014-03-04' WHERE "@IDoc"=%1)",
         "NiezgodnePlatnosci 1, LostPlatnosci 1"},
        {R"(UPDATE firm."KONTRAH" SET "@UC"=77)", "Liczniki 1"},
    };
    // The cases run one after another on the same books, so each relies on the one before having
    // been mended completely.
    for (const auto &[damage, found] : cases) {
        storeUncounted(QString(damage).replace("%1", QString::number(sale)));
        EXPECT_EQ(errors(), found) << damage;
        // All repairs run, not just the one whose check found something, which also shows that
        // none of them spoils sound rows.
        for (const CoherenceCheck &check : coherenceChecks())
            check.repair();
        EXPECT_EQ(errors(), "") << damage;
        EXPECT_EQ(books(), sound) << damage;
    }
}

/// Documents of every kind, in zł and in euro, paid and unpaid.
TEST_F(Coherence, FindsNothingInWhatIsTyped)
{
    const AgreeingUser agreeing;
    storeUncounted(R"(INSERT INTO bin."WALUTY"("@I","NAZWA_NUM") VALUES(2,145))");
    for (int kind = 1; kind <= 17; ++kind)
        for (const int currency : {1, 2})
            try {
                begin(EntryKind(kind), {2014, 3, 10});
                // Currency 2 is the row inserted above; its documents need a rate, here 421
                // grosze, that is 4.21.
                if (currency == 2) {
                    entries["@IWaluta"] = currency;
                    entries["Kurs"] = Currency::fromGrosze(421);
                }
                addPosition("Netto", 100);
                addPosition("Brutto", 33);
                entries.post();
                // Odd kinds get 50 paid on the current payment if there is one, even kinds stay
                // unpaid, so the checks meet both.
                if (TdtmPlatnosc &payments = dataModule<TdtmPlatnosc>(); kind % 2 && !payments.tblPlatnosc.isEmpty()) {
                    payments.tblPlatnosc.edit();
                    payments.tblPlatnosc["Paid"] = 50;
                    payments.tblPlatnosc.post();
                }
            } catch (const Error &) { // not every kind can be typed so
                entries.cancel();
            }
    DataModules::closeAllTables();
    // 17 kinds in 2 currencies make 34 attempts, besides the 2 documents of the fixture. Without
    // this lower limit the catch above could swallow nearly all of them and the test would still
    // pass.
    EXPECT_GT(database().value(R"(SELECT count(*) FROM firm."KSIEGA")").toInt(), 20);
    EXPECT_EQ(errors(), "");
}

/// It goes back as it was when its user starts again.
TEST_F(Coherence, LeavesADocumentWhoseCorrectionWasCutOff)
{
    // None of the three statements has a WHERE, so both documents disagree in three ways and three
    // checks count 2 each.
    for (const char *typed : {R"("KSIEGPOZ" SET "Netto")", R"("KSIEGVAT" SET "Netto")", R"("PLATNOSC" SET "ToPay")"})
        storeUncounted(QString("UPDATE firm.%1=1").arg(typed));
    EXPECT_EQ(errors(), "NiezgodnyVAT 2, NiezgodnePozycje 2, NiezgodnePlatnosci 2");
    // Nothing is repaired here: a note in lidvar_halftyped with the table and key of a document is
    // enough for the checks to pass over it.
    database().exec(
        R"(INSERT INTO firm.lidvar_halftyped(master,id,before) SELECT 'KSIEGA',"@I",'' FROM firm."KSIEGA")");
    EXPECT_EQ(errors(), "");
}

/// A document with its position, and a cash item that pays another.
TEST_F(Coherence, LeavesWhatWasCutOffBeforeItWasStored)
{
    // Position 900 belongs to document 998, which isn't in KSIEGA, and both payments name a cash
    // item 999 that doesn't exist: one lost position and two lost payments.
    storeUncounted(R"(INSERT INTO firm."KSIEGPOZ"("@I","@IKsiega") VALUES(900,998))");
    storeUncounted(R"(UPDATE firm."PLATNOSC" SET "@IKP"=999)");
    EXPECT_EQ(errors(), "LostPozycje 1, LostPlatnosci 2");
    database().exec("INSERT INTO firm.lidvar_halftyped(master,id) VALUES('KSIEGA',998),('KP',999)");
    EXPECT_EQ(errors(), "");
}

/// Its amounts may be all that is left of it.
TEST_F(Coherence, ReckonsNoDocumentWithoutPositions)
{
    const QString entry = QString::number(sale);
    const std::string amounts = stored(R"(SELECT "@PB","PozSumaNetto","Do zaplaty" FROM firm."KSIEGA")") + vatRows();
    // The sale's only position moves to a document 999 that doesn't exist. That is two errors at
    // once: a sum without positions, and a position without its document.
    storeUncounted(R"(UPDATE firm."KSIEGPOZ" SET "@IKsiega"=999 WHERE "@IKsiega"=)" + entry);
    EXPECT_EQ(errors(), "NiezgodnePozycje 1, LostPozycje 1");
    storeUncounted(R"(UPDATE firm."PLATNOSC" SET "ToPay"=1 WHERE "@IDoc"=)" + entry);
    // Together with the payment above, this makes the VAT rows and the payments disagree as well,
    // so more than one repair is tempted to reckon the sale anew from nothing.
    storeUncounted(R"(UPDATE firm."KSIEGVAT" SET "Netto"="Netto"+1 WHERE "@IKsiega"=)" + entry);
    QStringList told;
    for (const CoherenceCheck &check : coherenceChecks())
        check.repair([&](const QString &row) { told << row; });
    // Takes back just what the test added. Had a repair written to these rows in between, the
    // amounts compared next would differ.
    storeUncounted(R"(UPDATE firm."KSIEGVAT" SET "Netto"="Netto"-1 WHERE "@IKsiega"=)" + entry);
    EXPECT_EQ(stored(R"(SELECT "@PB","PozSumaNetto","Do zaplaty" FROM firm."KSIEGA")") + vatRows(), amounts);
    EXPECT_EQ(told.filter("dokument nie ma pozycji").size(), 3) << told.join('\n');

    // With its position back the sale can be reckoned again, so the same repairs now also mend the
    // payment that was left at 1.
    storeUncounted(R"(UPDATE firm."KSIEGPOZ" SET "@IKsiega"=)" + entry + R"( WHERE "@IKsiega"=999)");
    for (const CoherenceCheck &check : coherenceChecks())
        check.repair();
    EXPECT_EQ(errors(), "");
}

TEST_F(Coherence, LetsHalfAGroszPass)
{
    // 0.004 is less than half a grosz (0.005), so both changed sums still round to the same
    // amount.
    database().exec(R"(UPDATE firm."KSIEGA" SET "VatSumaNetto"="VatSumaNetto"+0.004)");
    EXPECT_EQ(errors(), "");
}

/// Only the user knows which date is right.
TEST_F(Coherence, NamesDatesThatMayBeMistyped)
{
    database().exec(R"(UPDATE firm."KSIEGA" SET "Data sprzedazy"='2041-03-03' WHERE "@I"=?1)", {sale});
    EXPECT_EQ(errors(), "WatpliweDaty 1");
    // The repair leaves the date alone, so the count stays 1, and booksAgree() still holds with
    // such a date in the books.
    check("WatpliweDaty").repair();
    EXPECT_EQ(errors(), "WatpliweDaty 1");
    EXPECT_TRUE(booksAgree());
}

/// Who it was is lost, but not what belongs to him.
TEST_F(Coherence, GivesALostContractorHisPlaceBack)
{
    storeUncounted(R"(DELETE FROM firm."KONTRAH")");
    EXPECT_EQ(errors(), "LostPowiazania 2");
    check("LostPowiazania").repair();
    // Runs second, because the counter belongs to the contractor's row, which the repair before
    // has to bring back first. Both documents named contractor 7, hence one row with a counter of
    // 2.
    check("Liczniki").repair();
    EXPECT_EQ(errors(), "");
    EXPECT_EQ(stored(R"(SELECT "@I","Skrot","@UC" FROM firm."KONTRAH")"), "7 NN0 2");
}
