/*
 * Runs the serial filing of VAT-7 over several firms and reads the lists made from what they sent.
 * A declaration passes through signVat7(), sendVat7() and fetchVat7Receipts() in this order;
 * signing or sending again with nothing changed reports 0 done. The tests alter tables by plain
 * SQL between the calls to bring about reopened, changed or forgotten declarations. Months given
 * to missingForSigning() count from 1, while the month column of the tables counts from 0.
 */
#include "edecl/sentlist.h"

#include "edecl/card.h"
#include "edecl/firmfilings.h"
#include "edecl/vatfirms.h"
#include "edecl/vatoptions.h"
#include "engine/files/fileconnection.h"
#include "engine/files/tablefiles.h"
#include "engine/firmfolder.h"
#include "support/scripted_messages.h"
#include "support/statements.h"
#include <gmock/gmock.h>
#include <thread>

TEST(SerialVat7, SignsSendsAndConfirmsForFirmsThatAreNotOpen)
{
    VatFirms office;
    const HttpsServer::Trusted trusted;
    ScriptedMessages user;
    EXPECT_EQ(missingForSigning(office.firms, declaredMonth),
              QStringList{"W firmie: \"FIRMA 3\" nie ma utworzonej żadnej deklaracji VAT"});
    {
        // The card lives only in this block: sending and receipts below work from what is stored
        // and need no card.
        SignatureCard card(TestCard::library);
        card.login(card.certificates().front(), "1234");
        const SerialReport report = signVat7(office.firms, declaredMonth, card);
        EXPECT_EQ(report.problems, QStringList());
        EXPECT_EQ(report.done, 2);
        EXPECT_EQ(signVat7(office.firms, declaredMonth, card).done, 0) << "they are signed";
    }
    EXPECT_EQ(missingForSending(office.firms, declaredMonth), QStringList());
    // Another text in "@Zlozone" than at signing stops FIRMA 1 alone. FIRMA 2 goes out in this
    // call, which is why only one is left to send after the column is cleared.
    database().exec(R"(UPDATE firm."VAT7" SET "@Zlozone"='other amounts')");
    EXPECT_TRUE(sendVat7(office.firms, declaredMonth).problems.value(0).startsWith("FIRMA 1: Po podpisaniu"));
    database().exec(R"(UPDATE firm."VAT7" SET "@Zlozone"=NULL)");
    EXPECT_EQ(sendVat7(office.firms, declaredMonth).done, 1);
    EXPECT_EQ(sendVat7(office.firms, declaredMonth).done, 0);
    // Both are still in progress at the first question (302) and get their receipts at the second.
    SerialReport report = fetchVat7Receipts(office.firms, declaredMonth);
    EXPECT_EQ(report.problems, (QStringList{"FIRMA 1: 302 - Opis 302", "FIRMA 2: 302 - Opis 302"}));
    EXPECT_EQ(fetchVat7Receipts(office.firms, declaredMonth).done, 2);
    EXPECT_EQ(office.states(), (QStringList{"3", "3", ""}));
    // The work went through other firms, yet the open one has to be the same as before.
    EXPECT_EQ(session().firm().number, 1);
    EXPECT_EQ(office.history().size(), 1);
    EXPECT_EQ(user.take(), "");
}

TEST(SerialVat7, FilesAgainOnlyWhatTheBooksSayOtherwiseAndAsACorrection)
{
    VatFirms office;
    const HttpsServer::Trusted trusted;
    ScriptedMessages user;
    SignatureCard card(TestCard::library);
    card.login(card.certificates().front(), "1234");
    // Runs a whole round but tells only of the signing: "2 " means two signed and no problem, with
    // the blank that stands before the empty list.
    const auto file = [&] {
        const SerialReport report = signVat7(office.firms, declaredMonth, card);
        sendVat7(office.firms, declaredMonth);
        fetchVat7Receipts(office.firms, declaredMonth); // in progress
        fetchVat7Receipts(office.firms, declaredMonth);
        return QString::number(report.done) + ' ' + report.problems.join(' ');
    };
    const auto change = [&](const QString &values) {
        for (const OfficeFirm &firm : office.firms)
            database().exec("UPDATE " + database().schema(firm.folder) + ".\"VAT7\" SET " + values);
    };
    EXPECT_EQ(file(), "2 ");
    change(R"("OtwieranaPoZamknieciu"=1)");
    EXPECT_EQ(file(), "0 ") << "reopened and closed as it was";

    // From here only FIRMA 1 differs from what it has sent, so a round can sign one at most.
    database().exec(R"(UPDATE firm."VAT7" SET "V_do_zaplaty"=7)");
    EXPECT_EQ(missingForSending(office.firms, declaredMonth),
              QStringList{"W firmie \"FIRMA 1\" deklaracja VAT-7 nie jest podpisana!"});
    user.answer(Answer::No);
    EXPECT_EQ(file(), "0 FIRMA 1: Brak uzasadnienia przyczyn korekty (ORD-ZU).");
    user.take();
    EXPECT_EQ(office.states(), (QStringList{"3", "3", ""})) << "what the tax office has stays";

    // The reason is stored with the declaration as the books have it now, so it has to be given
    // after the amounts are changed; the later change to 8 needs a new one. closedVat7() is
    // dereferenced at once: the firm must have a closed declaration in that month.
    const auto giveReason = [&](const char *reason) {
        Declaration correction = *closedVat7(office.firms.front(), declaredMonth);
        correction.options = {.correction = true, .reason = reason};
        storeCorrectionReason("VAT7", correction);
    };
    const auto sent = [] {
        return database().value(R"(SELECT "DOK_IMAGE" FROM firm."VAT7" WHERE "@I"=1)").toByteArray();
    };
    giveReason("Pominięta faktura");
    EXPECT_EQ(file(), "1 ");
    EXPECT_EQ(file(), "0 ") << "it is corrected";
    EXPECT_TRUE(isCorrection(sent()));
    EXPECT_TRUE(sent().contains("Pominięta faktura"));
    EXPECT_EQ(office.history().size(), 2);

    database().exec(R"(UPDATE firm."VAT7" SET "V_do_zaplaty"=8)");
    user.answer(Answer::No);
    EXPECT_EQ(file(), "0 FIRMA 1: Brak uzasadnienia przyczyn korekty (ORD-ZU).") << "that reason was for the first one";
    user.take();
    giveReason("Zwrot towaru");
    EXPECT_EQ(file(), "1 ");
    EXPECT_TRUE(sent().contains("Zwrot towaru"));
}

TEST(SerialVat7, NamesEveryFirmWithoutADeclarationThatIsDue)
{
    VatFirms office;
    // All three are in VAT since 2000, the first by quarters. February ends no quarter, so only 2
    // and 3 are due then; in March all three are.
    database().exec(R"(INSERT INTO bin."VATTYPE"("@I","@IFirma","Od","EnableVat","Vat7K")"
                    R"() VALUES(1,1,'2000-01-01',1,1),(2,2,'2000-01-01',1,0),(3,3,'2000-01-01',1,0))");
    const auto missing = [&](int month) {
        QString numbers;
        for (const QString &line : missingForSigning(office.firms, {2011, month}))
            numbers += line.mid(line.indexOf("FIRMA ") + 6, 1);
        return numbers;
    };
    EXPECT_EQ(missing(2), "23") << "the first declares by quarters";
    EXPECT_EQ(missing(3), "123");
    database().exec(R"(UPDATE bin."VATTYPE" SET "EnableVat"=0 WHERE "@I"=3)");
    EXPECT_EQ(missing(3), "12") << "the third pays no VAT";
}

/// Its card says that it declares nothing from the day on which it leaves VAT.
TEST(SerialVat7, TakesAlongFirmsThatHaveLeftVat)
{
    VatFirms office;
    ScriptedMessages user;
    SignatureCard card(TestCard::library);
    card.login(card.certificates().front(), "1234");
    office.firms = {office.firms[1]};
    // The firm no longer files, but its earlier months are still judged by the periods in VATTYPE.
    office.firms[0].filesVat7 = false;
    // VAT ends in the middle of February. January is already declared, February is still due for
    // its first fifteen days, and March is not.
    database().exec(R"(INSERT INTO bin."VATTYPE"("@I","@IFirma","Od","Do","EnableVat")
                       VALUES(1,2,'2010-01-01','2011-02-15',1),(2,2,'2011-02-16',NULL,0))");
    const auto missing = [&](int month) { return missingForSigning(office.firms, {2011, month}).size(); };
    EXPECT_EQ(missing(1), 0);
    EXPECT_EQ(missing(2), 1) << "its last one was forgotten";
    EXPECT_EQ(missing(3), 0);
    EXPECT_EQ(signVat7(office.firms, declaredMonth, card).done, 1);
}

TEST(SentList, HasWhatTheFirmsAndTheirOwnersSent)
{
    VatFirms office;
    // A row without `of` gets month 0, one with it gets none. REF_ID repeats the time of sending,
    // from which the list below cuts the day: "2014-02-20T23:59:00" gives "20".
    const auto add = [&](const QString &folder, int type, int state, const QString &sent, const QVariant &of = {}) {
        database().exec("INSERT INTO " + database().schema(folder)
                            + R"(."EDEKHIST"("@I","TYP","STATUS","Rok","Miesiac","Data_wyslania","@IOwner","REF_ID")"
                              R"() VALUES(?1,?2,?3,2014,?4,?5,?6,?7))",
                        {database().nextKey(folder, "EDEKHIST"), type, state, of.isNull() ? QVariant(0) : QVariant(),
                         QDateTime::fromString(sent, Qt::ISODate), of, sent});
    };
    add(office.firms[0].folder, 0, 2, "2014-02-20T23:59:00");
    add(office.firms[0].folder, 1, 3, "2014-02-19T10:00:00");
    add(office.firms[1].folder, 0, 3, "2014-02-18T10:00:00");
    add(office.firms[1].folder, 0, 2, "2014-02-21T00:00:00");
    const QString bin = database().installationFolder();
    const UsesCountedByHand quick(database());
    database().exec(R"(INSERT INTO bin."OWNERS"("@I","Imię","Nazwisko") VALUES(5,'Jan','Żak'),(6,'Ewa','Obca'))");
    // Owner 5 belongs to firm 2 and comes into the list through it; owner 6 belongs to none.
    database().exec(R"(INSERT INTO bin."PRZYCH"("@I","@IOwner","@IFirma") VALUES(1,5,2))");
    add(bin, 5, 2, "2014-02-17T10:00:00", 5);
    add(bin, 5, 2, "2014-02-17T11:00:00", 6); // no owner of these firms
    add(bin, 7, 2, "2014-02-16T10:00:00", 1);

    const auto listed = [&](SentListChoice choice) {
        choice.from = QDate(2014, 2, 1);
        // The last day counts to its end: 23:59 on the 20th is listed, midnight of the 21st is
        // not.
        choice.to = QDate(2014, 2, 20);
        QStringList lines;
        for (const SentDeclaration &one : sentDeclarations(office.firms, choice))
            lines << one.who + ' ' + one.refId.mid(8, 2) + (one.month ? "" : " bez miesiąca");
        return lines.join(", ");
    };
    EXPECT_EQ(listed({.order = SentListChoice::BySending, .receipts = SentListChoice::Any}),
              "FIRMA 1 16 bez miesiąca, Żak Jan 17 bez miesiąca, FIRMA 2 18, FIRMA 1 19, FIRMA 1 20");
    // State 2 has no receipt yet, state 3 has one. Of the VAT-7 rows, type 0, only that of the
    // 20th is left.
    EXPECT_EQ(listed({.receipts = SentListChoice::Missing, .onlyVat7 = true}), "FIRMA 1 20");
    EXPECT_EQ(listed({.order = SentListChoice::ByFirm, .receipts = SentListChoice::Any, .onlyHighlighted = true}),
              "FIRMA 2 18, Żak Jan 17 bez miesiąca");
}

/// Firms in which nobody works are read without opening them. What was read is kept only until somebody writes there,
/// by whatever program.
TEST(SerialVat7, KnowsOfFirmsAtRestWhatTheirTablesSay)
{
    if (areTestsOnServer())
        GTEST_SKIP() << "there each list asks anew";
    const VatFirms office;
    const QString folder = office.firms[1].folder;
    // The rows try what is hard to read back: a quotation mark in the text, no month, and a date
    // and a number that are NULL.
    database().exec("INSERT INTO " + database().schema(folder)
                    + R"(."EDEKHIST"("@I","TYP","STATUS","Rok","Miesiac","Data_wyslania","REF_ID")
                         VALUES(8,5,2,2014,NULL,'2014-02-20 23:59:00','Ż"1'),(9,0,3,2013,0,NULL,NULL))");
    const auto told = [&] {
        QStringList rows;
        for (const ClosedVat7 &one : vat7Of(folder).closed)
            rows << QString("%1/%2 %3").arg(one.month).arg(one.year).arg(one.hasSigner);
        for (const SentRow &one : sentFrom(folder))
            rows << QString("%1 %2 %3 ").arg(one.refId).arg(one.type).arg(one.month.value_or(-1))
                    + one.sent.toString(Qt::ISODate);
        return rows.join(", ");
    };
    releaseFirmFolder(database(), folder);
    std::this_thread::sleep_for(std::chrono::milliseconds(2100)); // right after a write nothing is kept
    {
        const StatementsRun run(database());
        readFilings({folder});
        EXPECT_EQ(told(), "0/2011 0, Ż\"1 5 -1 2014-02-20T23:59:00,  0 0 ");
        EXPECT_EQ(run.texts.filter("ATTACH"), QStringList());
    }
    // This write does not go through database(), yet what was kept from the first reading has to
    // be given up: the signer turns from 0 to 1.
    FileConnection other(databaseFile(folder));
    other.exec(R"(UPDATE "VAT7" SET "SIGNED_BY"='X')"); // which stands in its log
    readFilings({folder});
    EXPECT_EQ(told(), "0/2011 1, Ż\"1 5 -1 2014-02-20T23:59:00,  0 0 ");
}
