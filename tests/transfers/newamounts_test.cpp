/*
 * Checks how transfers that wait in the books follow a new amount of their declaration or
 * contributions. `add` and `amounts` write and read the transfers of a chosen firm directly, and
 * `follow` reports a new sum to pay for declaration 5 with the answers the user will give. What
 * has been exported is never altered but is deducted from what is still to be paid.
 */
#include "transfers/newamounts.h"

#include "support/open_database.h"
#include "support/scripted_messages.h"
#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

/// Transfers of two firms that were prepared before.
struct NewAmounts : testing::Test {
    NewAmounts()
    {
        database().exec(R"(INSERT INTO bin."FIRM"("@I","Nazwa","Katalog") VALUES(1,'A','DANE.1'),(2,'B','DANE.2'),
                           (3,'C','DANE.3'))"); // the last one has no books yet
        // Selecting a firm gives it its books, so both 1 and 2 have them, and firm 1 stays the
        // current one. Firm 3 is still passed in below and must be skipped without an error.
        db.setFirm(2);
        db.setFirm(1);
    }
    // The fourth value is the amount of this transfer, the fifth the whole sum that was due when
    // it was prepared; they differ when a part had been paid before.
    static void add(const QString &values, const QString &folder = "DANE.1")
    {
        database().exec("INSERT INTO " + database().schema(database().root() + '/' + folder)
                        + R"(."NPRZELEW"("@I","Data","@IPit5","Kwota","@ToPay","Wyeksportowany") VALUES)" + values);
    }
    static QStringList amounts(const QString &folder = "DANE.1")
    {
        QStringList texts;
        for (const QVariantList &row :
             database().select("SELECT \"Kwota\" FROM " + database().schema(database().root() + '/' + folder)
                               + ".\"NPRZELEW\" ORDER BY \"@I\""))
            texts << row[0].toString();
        return texts;
    }
    void follow(Currency toPay, std::initializer_list<Answer> answers = {})
    {
        // Clears what earlier calls said, so a later `take` returns the words of this call only.
        user.take();
        for (const Answer answer : answers)
            user.answer(answer);
        followDeclaration({"@IPit5", 5}, toPay, {1, 2, 3});
    }

    OpenDatabase db;
    ScriptedMessages user;
};

} // namespace

TEST_F(NewAmounts, OfADeclarationReachTheTransferThatWaits)
{
    add("(1,'2014-01-31',5,230,230,0),(2,'2014-01-31',6,99,99,0)");
    // The sum is unchanged, so no answer is queued.
    follow(230);
    follow(460, {Answer::No});
    EXPECT_EQ(user.take(),
              "? Na zapłatę tej deklaracji czeka przelew na kwotę 230,00 (31-01-2014), a do zapłaty jest teraz "
              "460,00.\rZmienić kwotę przelewu na 460,00?");
    EXPECT_THAT(amounts(), ElementsAre("230", "99"));
    follow(460, {Answer::Yes});
    EXPECT_THAT(amounts(), ElementsAre("460", "99"));
    follow(460);
    // With nothing to pay, Yes removes the transfer instead of leaving one for 0. The one for
    // declaration 6 isn't touched in any of these steps.
    follow(0, {Answer::Yes});
    EXPECT_THAT(amounts(), ElementsAre("99"));
    add("(3,'2014-01-31',5,100,100,0)", "DANE.2");
    follow(150, {Answer::Yes});
    EXPECT_THAT(amounts("DANE.2"), ElementsAre("150")) << "another firm of the owner pays";
}

TEST_F(NewAmounts, AskForATransferWhereNoFirmHasOne)
{
    const auto isWanted = [](Currency toPay) { return isTransferWanted({"@IPit5", 5}, toPay, {1, 2, 3}); };
    // Nothing to pay means no question, which is why the answer is queued only after this check.
    EXPECT_FALSE(isWanted(0));
    user.answer(Answer::Yes);
    EXPECT_TRUE(isWanted(230));
    // An exported transfer in the books of another firm counts too, or the declaration would be
    // paid twice.
    add("(1,'2014-01-31',5,230,230,1)", "DANE.2");
    EXPECT_FALSE(isWanted(230));
}

TEST_F(NewAmounts, LeaveOutWhatTheBankHas)
{
    add("(1,'2014-01-31',5,230,230,1)");
    follow(230);
    EXPECT_EQ(user.take(), "");
    // 230 of 460 has gone, so 230 are missing. With no waiting transfer to change, the user is
    // only told. For 200 the same 230 are 30 too much.
    follow(460);
    EXPECT_TRUE(user.take().endsWith("jest teraz 460,00.\rBrakujące 230,00 przygotuje przycisk \"Przelewy\"."));
    follow(200);
    EXPECT_TRUE(user.take().endsWith("Nadpłata wynosi 30,00."));
    // The exported 230 and this waiting 230 make 460. For 300 the waiting one shrinks to 300 - 230
    // = 70, and for 200 it goes, since the bank has more than enough.
    add("(2,'2014-02-02',5,230,460,0)");
    follow(460);
    follow(300, {Answer::Yes});
    EXPECT_THAT(amounts(), ElementsAre("230", "70"));
    follow(200, {Answer::Yes});
    EXPECT_THAT(amounts(), ElementsAre("230"));
}

TEST_F(NewAmounts, OfContributionsReachEachAccount)
{
    database().exec(R"(INSERT INTO firm."NPRZELEW"("@I","Data","Zus","NIP płatnika","Deklaracja","Nr rachunku ZUS",
                           "Kwota","Wyeksportowany")
                       VALUES(1,'2014-04-10',1,'5260250274','032014','US',900,0),
                             (2,'2014-04-10',1,'5260250274','032014','UZ',250,1),
                             (3,'2014-05-10',1,'5260250274','042014','US',900,0),
                             (4,'2018-05-10',1,'5260250274','042018','US',1200,0))");
    // The three amounts are differences, not new sums. Until 2017 they belong to separate
    // accounts, so "US" gets 900 + 50; in 2018 one transfer takes all of them, 1200 + 50 + 10 + 0
    // = 1260.
    const auto change = [](int year, int month) {
        return ContributionsChange{"526-025-02-74", year, month, 50, 10, 0};
    };
    user.answer(Answer::Yes);
    followContributions({change(2014, 3), change(2018, 4)}, {1});
    EXPECT_EQ(user.take(),
              "? Na te składki czekają przelewy do ZUS na dawne kwoty:\r\n10-04-2014, 03/2014, US: 900,00 - teraz "
              "950,00\r\n10-05-2018, 04/2018, US: 1 200,00 - teraz 1 260,00\r\n\r\nZmienić ich kwoty?");
    // The 250 has been exported and the second 900 is for April 2014, which isn't among the
    // changes, so both stay. The NIP matches although one side has hyphens.
    EXPECT_THAT(amounts(), ElementsAre("950", "250", "900", "1260"));
}
