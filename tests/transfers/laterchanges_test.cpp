/*
 * Checks what happens to a prepared transfer when its payee, document, declaration or own account
 * changes before it goes to the bank. The fixture books an invoice and prepares its transfer, a
 * test then changes something, and `handOver` passes the waiting transfers to
 * `askAboutLaterChanges` with scripted answers. Changed accounts are offered for replacement,
 * while transfers that no longer fit their document can be held back with a reason. Messages pile
 * up in `user` until they are taken, so the helpers and tests clear them before the step whose
 * words they check.
 */
#include "transfers/laterchanges.h"

#include "base/errors.h"
#include "contractors/dtmplatnosc.h"
#include "contractors/kdm.h"
#include "core/typedrows.h"
#include "support/booksfixture.h"
#include "support/day.h"
#include "transfers/accountforms.h"
#include "transfers/declarationtransfers.h"
#include "transfers/payeeaccounts.h"
#include "transfers/przdm.h"
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Their check digits, 94 and 15, are enough to tell in a test which of the two a transfer has.
const QString former = "94 5555 6666 0000 1234 0000 5678", latter = "15 7777 8888 0000 0000 0000 0017";

/// Transfers that were prepared, and what happens until they leave the house.
struct LaterChanges : BooksTest {
    // The names are set because the messages quote them. Own account 3 is the one from which the
    // tests pay, and contractor 7 starts with the former account, so nothing differs until a test
    // changes it.
    LaterChanges()
    {
        database().exec(R"(UPDATE firm."KONTRAH" SET "Nazwa 1"='Jeż')");
        database().exec(R"(UPDATE bin."FIRM" SET "Nazwa 1"='Firma')");
        database().exec(
            R"(INSERT INTO bin."BANKACC"("@I","@IFirma","Konto") VALUES(3,1,'45 1111 2222 0000 0000 1234 5678'))");
        onCard(former);
    }
    // Changes the card of contractor 7 through the table of its module, as an edit by the user
    // would, and not by SQL behind its back.
    static void onCard(const QString &account)
    {
        QzTable &contractors = dataModule<TKDM>().KontrT;
        contractors.BeforePostConfirmation = false;
        contractors.EnsureOpen();
        contractors.Locate("@I", {7});
        contractors.edit();
        contractors["BankKonto"] = account;
        contractors.post();
    }
    // Returns the id of the invoice. A net amount of 500 gives 615 to pay with 23% VAT, the sum
    // that the expected messages name.
    int buyAndPrepare(Currency net)
    {
        const int entry = add(EntryKind::Purchase, day("5.3.2014"), net);
        QList<int> payments;
        for (const auto &[payment] : rowsOf<int>(R"(SELECT "@I" FROM firm."PLATNOSC" WHERE "@IDoc"=?1)", {entry}))
            payments << payment;
        // Each transfer is taken by value because the payer's account and the date are still to be
        // filled in.
        for (TPrzelZwyklyRec transfer : duePayments(payments).transfers) {
            transfer.from = {3, "45 1111 2222 0000 0000 1234 5678", day("10.3.2014")};
            CreateLedgerTransfer(transfer);
        }
        // Whatever was said while preparing is dropped, so that a test sees only what the later
        // change brings.
        user.take();
        return entry;
    }
    /// The accounts to which all transfers go that the user lets go; what he was told stays in `user`.
    QStringList handOver(std::initializer_list<Answer> answers = {})
    {
        for (const Answer answer : answers)
            user.answer(answer);
        // Read anew from the books at each call, so answers stored by an earlier call count. An
        // empty "Wyeksportowany" means not exported, and the order by id keeps the expected lists
        // stable.
        QList<Row> transfers = StoredRows("NPRZELEW", R"(coalesce("Wyeksportowany",0)=0 ORDER BY "@I")", {});
        // Works on `transfers` itself: it puts in new accounts and takes out what is held back, so
        // the loop below sees only what goes. If the user cancels, it throws and `heldBack` keeps
        // the result of the call before.
        heldBack = askAboutLaterChanges(transfers, [](const Row &) { return true; });
        QStringList accounts;
        for (const Row &transfer : transfers)
            accounts << payeeAccountOnPaper(transfer);
        return accounts;
    }

    QStringList heldBack;
};

} // namespace

TEST_F(LaterChanges, GiveATransferTheAccountThatItsPayeeHasNow)
{
    buyAndPrepare(500);
    EXPECT_THAT(handOver(), ElementsAre(former));
    onCard(latter);
    // Cancel stops the whole handing over, and the transfer keeps its account, as the 94 read
    // below shows.
    EXPECT_THROW(handOver({Answer::Cancel}), AbortError);
    EXPECT_EQ(user.take(),
              "? Odbiorcy tych przelewów mają teraz inne rachunki:\r\n\r\n10-03-2014, Jeż, 615,00 PLN\r\n"
              "    na przelewie:  94 5555 6666 0000 1234 0000 5678\r\n"
              "    w kartotece:  15 7777 8888 0000 0000 0000 0017\r\n\r\nWpisać do przelewów nowe rachunki?");
    // The table is opened before the answer is given, because the change must reach rows that are
    // already on the screen without opening it again.
    QzTable &shown = dataModule<TPrzDM>().NPrzelewT;
    shown.EnsureOpen();
    ASSERT_EQ(shown["Lk"].asString(), "94");
    EXPECT_THAT(handOver({Answer::Yes}), ElementsAre(latter));
    EXPECT_EQ(shown["Lk"].asString(), "15") << "the list has it, too";
    // No answer is queued: once transfer and card agree there is nothing to ask.
    EXPECT_THAT(handOver(), ElementsAre(latter));
}

/// He is asked once for each change on the card.
TEST_F(LaterChanges, LeaveTheAccountThatTheUserWants)
{
    const QString third = "82 7777 7888 8800 0022 2200 0033";
    buyAndPrepare(500);
    onCard(latter);
    // A refusal is remembered together with the account refused. The next call asks nothing, but a
    // third account on the card is a new change and brings the question back.
    EXPECT_THAT(handOver({Answer::No}), ElementsAre(former));
    EXPECT_THAT(handOver(), ElementsAre(former));
    onCard(third);
    EXPECT_THAT(handOver({Answer::Yes}), ElementsAre(third));

    QzTable &transfers = dataModule<TPrzDM>().NPrzelewT;
    // Now the user types the account himself while the card has another one. That is a choice, not
    // a change that came later, so it raises no question until the card changes again.
    transfers.BeforePostConfirmation = false;
    transfers.EnsureOpen();
    transfers.edit();
    dataModule<TPrzDM>().SplitRecipientAccount(former);
    transfers.post();
    user.take();
    EXPECT_THAT(handOver(), ElementsAre(former)) << "typed beside the one on the card";
    onCard(latter);
    EXPECT_THAT(handOver({Answer::No}), ElementsAre(former));
    EXPECT_EQ(user.byDefault, Answer::Cancel) << "nobody overrules him with Enter";
    EXPECT_THAT(user.take().toStdString(), HasSubstr("Na tych przelewach są inne rachunki niż w kartotece odbiorców"));
}

TEST_F(LaterChanges, HoldBackWhatItsDocumentDoesNotAskForAnyMore)
{
    storeUncounted(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Nazwa 1","@IWaluta") VALUES(8,'LIS','Lis',1))");
    TdtmPlatnosc &payments = dataModule<TdtmPlatnosc>();
    payments.tblForma.EnsureOpen();
    // Turns the payment of the current invoice into one made on 7.3.2014 in the given form; it
    // runs between the edit and the post of that invoice.
    const auto pay = [&](int form, Currency amount) {
        payments.tblPlatnosc.edit();
        payments.tblPlatnosc["@IForma"] = form;
        payments.tblPlatnosc["PaidWaluta"] = amount;
        payments.tblPlatnosc["Data"] = day("7.3.2014");
        payments.tblPlatnosc.post();
    };
    // An empty reason means that the transfer still goes. A story without a change removes the
    // invoice.
    struct Story {
        const char *reason;
        std::function<void()> change;
    };
    // The amounts come from 23% VAT: 500 net gives 615, 400 net gives 492. Typing the position
    // again ends at the same 615, so nothing is reported, and a part payment of 200 is enough to
    // hold the transfer back.
    for (const auto &[reason, change] : std::initializer_list<Story>{
             {"", [&] { entries["Nr dowodu"] = "FV 1/2014"; }},
             {"",
              [&] {
                  positions.remove();
                  addPosition("Netto", 500); // typed again
              }},
             {"do zapłaty jest teraz 492,00 PLN",
              [&] {
                  positions.edit();
                  positions["Netto"] = 400;
                  positions.post();
              }},
             {"zapłacono już 615,00 PLN, 07-03-2014", [&] { pay(payments.CashFormId(), 615); }},
             {"zapłacono już 200,00 PLN, 07-03-2014", [&] { pay(payments.CashFormId(), 200); }},
             {"", [&] { pay(payments.TransferFormId(), 615); }}, // by this one
             {"kontrahentem jest teraz Lis", [&] { entries["@IKontrah"] = 8; }},
             {"dokument usunięto", nullptr},
         }) {
        // Transfers of the story before would be handed over as well and spoil the count; its
        // invoice may stay.
        database().exec(R"(DELETE FROM firm."NPRZELEW")");
        const int entry = buyAndPrepare(500);
        entries.Locate("@I", {entry});
        if (change) {
            entries.edit();
            change();
            entries.post();
        } else {
            entries.remove();
        }
        user.take();
        const bool isChanged = *reason;
        // No holds the transfer back, so none is left. An unchanged one gets no answer queued,
        // since it must go without a question.
        EXPECT_EQ(handOver(isChanged ? std::initializer_list{Answer::No} : std::initializer_list<Answer>{}).size(),
                  isChanged ? 0 : 1)
            << reason;
        EXPECT_EQ(heldBack.join('|'), isChanged ? QString("10-03-2014, Jeż, 615,00 PLN - ") + reason : QString());
        if (isChanged) {
            // The transfer was held back, not deleted, so the user can still let it go in spite of
            // the reason.
            EXPECT_EQ(handOver({Answer::Yes}).size(), 1) << reason;
        }
    }
}

TEST_F(LaterChanges, GiveATransferTheNumberThatItsDocumentHasNow)
{
    // The title follows the number only while it is exactly what was made from it.
    entries.Locate("@I", {buyAndPrepare(500)});
    const auto rename = [&](const char *number) {
        entries.edit();
        entries["Nr dowodu"] = number;
        entries.post();
        handOver();
        return stored(R"(SELECT "Tytułem 1" FROM firm."NPRZELEW")");
    };
    EXPECT_EQ(rename("FV 21"), "FV 21");
    EXPECT_EQ(rename("FV 22"), "FV 22");
    // The old number is still in the title, but the user has added words, so his text stays as it
    // is.
    database().exec(R"(UPDATE firm."NPRZELEW" SET "Tytułem 1"='FV 22, dziękujemy')");
    EXPECT_EQ(rename("FV 23"), "FV 22, dziękujemy");
}

/// The rest of an invoice that was dearer for a while.
TEST_F(LaterChanges, LeaveOutWhatTheBankHasAlready)
{
    // The invoice is opened before its position and posted after it, so that its payments are
    // worked out from the new net amount.
    const auto setNet = [&](Currency net) {
        entries.edit();
        positions.edit();
        positions["Netto"] = net;
        positions.post();
        entries.post();
    };
    const int entry = buyAndPrepare(500);
    // As if the file with the 615 had gone to the bank; from now on `handOver` doesn't read this
    // transfer.
    database().exec(R"(UPDATE firm."NPRZELEW" SET "Wyeksportowany"=1)");
    entries.Locate("@I", {entry});
    setNet(600);
    TPrzelZwyklyRec rest =
        duePayments({database().value(R"(SELECT "@I" FROM firm."PLATNOSC" WHERE coalesce("Paid",0)=0)").toInt()})
            .transfers.first();
    ASSERT_EQ(rest.toPay, 738);
    // 600 net gives 738, and `toPay` holds that whole sum. Less the 615 already exported, 123 are
    // left to transfer.
    rest.amount = 123;
    rest.from = {3, "45 1111 2222 0000 0000 1234 5678", day("10.3.2014")};
    CreateLedgerTransfer(rest);
    EXPECT_EQ(handOver().size(), 1);
    // 550 net gives 676,50, less 615 is 61,50; 500 net gives 615 and leaves nothing. The same
    // transfer serves both rounds because No leaves it in the books.
    for (const auto &[net, reason] :
         {std::pair{550, "do zapłaty jest teraz 61,50 PLN"}, {500, "nie ma już nic do zapłaty"}}) {
        setNet(net);
        handOver({Answer::No});
        EXPECT_THAT(heldBack, ElementsAre(QString("10-03-2014, Jeż, 123,00 PLN - ") + reason));
    }
}

TEST_F(LaterChanges, AreLookedForAtOfficesAndInDeclarations)
{
    database().exec(R"(INSERT INTO bin."URZSKARB"("@I","Nazwa 1","VAT") VALUES(7,'Urząd',?1))", {former});
    storeUncounted(R"(INSERT INTO firm."VAT7"("@I","Rok","Miesiac","V_do_zaplaty") VALUES(5,2014,1,300))");
    // The declaration asks for 300 for January 2014. NIP and office are filled in by hand, since
    // the checks below compare them with the firm's card.
    TPrzelPitRec vat = vatTransfer(StoredRows("VAT7", "1=1", {}).first(), VatForm::Vat7);
    vat.nip = "5260250274";
    vat.taxOffice = 7;
    vat.from = {3, "45 1111 2222 0000 0000 1234 5678", day("25.2.2014")};
    CreateTaxTransfer(vat, TaxOfPayer::Vat, 1);
    EXPECT_THAT(handOver(), ElementsAre(former));

    database().exec(R"(UPDATE bin."URZSKARB" SET "VAT"=?1)", {latter});
    EXPECT_THAT(handOver({Answer::Yes}), ElementsAre(latter));
    // This time the firm's own account changes, which has a question of its own; the number the
    // transfer is drawn from is replaced, not the payee's.
    database().exec(R"(UPDATE bin."BANKACC" SET "Konto"=?1)", {former});
    user.take();
    handOver({Answer::Yes});
    EXPECT_THAT(user.take().toStdString(),
                HasSubstr("Rachunki, z których firma płaci te przelewy, mają teraz inne numery"));
    EXPECT_EQ(payerAccountOnPaper(StoredRows("NPRZELEW", "1=1", {}).first()), former);

    const UsesCountedByHand counted(database());
    database().exec(R"(INSERT INTO bin."URZSKARB"("@I","Nazwa 1") VALUES(8,'Drugi Urząd'))");
    // From here to the end each step first puts right what the step before had changed, so a
    // single reason is expected each time.
    database().exec(R"(UPDATE bin."FIRM" SET "@IUrzad"=8)");
    handOver({Answer::No});
    EXPECT_THAT(heldBack, ElementsAre("25-02-2014, Urząd, 300,00 PLN - właściwy jest teraz Drugi Urząd"));
    // The number is compared and shown without hyphens: 584-111-22-33 becomes 5841112233.
    database().exec(R"(UPDATE bin."FIRM" SET "@IUrzad"=7,"NIP"='584-111-22-33')");
    handOver({Answer::No});
    EXPECT_THAT(heldBack, ElementsAre("25-02-2014, Urząd, 300,00 PLN - płatnik ma teraz NIP 5841112233"));
    database().exec(R"(UPDATE bin."FIRM" SET "NIP"=NULL)");
    database().exec(R"(UPDATE firm."VAT7" SET "V_do_zaplaty"=0)");
    handOver({Answer::No});
    EXPECT_THAT(heldBack, ElementsAre("25-02-2014, Urząd, 300,00 PLN - nie ma już nic do zapłaty"));
    database().exec(R"(DELETE FROM firm."VAT7")");
    handOver({Answer::No});
    EXPECT_THAT(heldBack, ElementsAre("25-02-2014, Urząd, 300,00 PLN - deklarację usunięto"));
}

/// Its card had a slip. An edit of something else doesn't forget which account was meant.
TEST_F(LaterChanges, AreFoundInTransfersBetweenOwnAccounts)
{
    database().exec(R"(INSERT INTO bin."BANKACC"("@I","@IFirma","Konto") VALUES(4,1,?1))", {former});
    TPrzDM &module = dataModule<TPrzDM>();
    QzTable &transfers = module.NPrzelewT;
    transfers.BeforePostConfirmation = false;
    transfers.EnsureOpen();
    transfers.append();
    module.Put({{"Nazwa odbiorcy 1", "Firma"}, {"Nazwa zleceniodawcy 1", "Firma"}, {"Kwota", 100}, {"Tytułem 1", "."}});
    module.SplitPayerAccount("45 1111 2222 0000 0000 1234 5678");
    module.SplitRecipientAccount(former);
    transfers.post();
    // After this no own account has the former number. If the post below looked for the account by
    // its number again, the link to card 4 would be lost and the change never noticed.
    database().exec(R"(UPDATE bin."BANKACC" SET "Konto"=?1 WHERE "@I"=4)", {latter});
    transfers.edit();
    transfers["Tytułem 1"] = "Zasilenie";
    transfers.post();
    EXPECT_THAT(handOver({Answer::Yes}), ElementsAre(latter));
    // Here Yes is the default, unlike the case in which the user had typed the account himself.
    EXPECT_EQ(user.byDefault, Answer::Yes);
}

/// The usual way to pay the same supplier again.
TEST_F(LaterChanges, AreFoundInACopyOfAnEarlierTransfer)
{
    buyAndPrepare(500);
    onCard(latter);
    QzTable &transfers = dataModule<TPrzDM>().NPrzelewT;
    transfers.BeforePostConfirmation = false;
    transfers.EnsureOpen();
    // The copy is made when the card has the latter account already, but it carries the former one
    // from the buffer. The original is removed, so the list handed over holds the copy alone.
    transfers.StoreBuffer();
    transfers.remove();
    transfers.FillFromBuffer = true;
    transfers.append();
    transfers["Kwota"] = 100; // its own: no invoice asks for it
    transfers.post();
    EXPECT_THAT(handOver({Answer::Yes}), ElementsAre(latter));
}
