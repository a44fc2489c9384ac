// An entry that is changed by mistake and back again has the payments, VAT and amounts of before.

#include "data/currencylist.h"
#include "ledger/undeductedvat.h"
#include "support/agreeing_user.h"
#include "support/booksfixture.h"

namespace {

constexpr int zloty = 1, euro = 2, other = 8, inEuro = 9; // contractors

struct Slips : BooksTest {
    Slips()
    {
        payments.tblForma.EnsureOpen();
        database().exec(R"(INSERT INTO bin."WALUTY"("@I","NAZWA_NUM") VALUES(?1,?2))", {euro, CurrencyPlace("EUR")});
        storeUncounted(R"(INSERT INTO bin."WALPOZ"("@I","@I_WALUTY","KURS","DATA") VALUES(2,2,4.2,'2014-02-28'))");
        storeUncounted(QString(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Termin","@IWaluta","@IForma")
                                  VALUES(%1,'INNY',3,1,%2),(%3,'OBCY',30,%4,NULL))")
                           .arg(other)
                           .arg(payments.CashFormId())
                           .arg(inEuro)
                           .arg(euro));
    }

    void sell(int contractor)
    {
        begin(EntryKind::Sale, QDate(2014, 3, 5));
        entries["@IKontrah"] = contractor;
        entries["Sposob rozlicz. vat"] = 13; // by payments
        addPosition(entries["@IWaluta"].asInteger() == euro ? "NettoWaluta" : "Netto", 100);
    }
    void retype(Currency net)
    {
        positions.edit();
        positions["Netto"] = net;
        positions.post();
    }
    int addAdvance(Currency net = 1000)
    {
        begin(EntryKind::Sale, QDate(2014, 3, 3));
        entries["Zaliczka"] = true;
        addPosition("Netto", net);
        entries.post();
        return entries["@I"].asInteger();
    }
    void settle(int advance, int finalInvoice)
    {
        QzTable &advances = ledger.tblZaliczkaKsg;
        advances.setSqlLayer("needed", R"("@I"=?)", {advance});
        advances.EnsureOpen();
        advances.edit();
        advances["@IZalKoncowa"] = finalInvoice;
    }
    /// Everything that is kept of the entry, but keys.
    static std::string books()
    {
        return stored(R"(SELECT "Rodzaj","ToPay","ToPayWaluta","@IWalutaToPay","ToPayKurs","Termin","@IForma","Paid",
                                "PaidWaluta","Kurs","Data","RoznicaKurs" FROM firm."PLATNOSC" ORDER BY "@I")")
            + "\n---\n" + vatRows() + "\n---\n"
            + stored(R"(SELECT "@IKontrah","@IWaluta","Kurs","Termin","Do zaplaty","DoZaplatyWaluta","RoznicaKurs",
                               "Terminowy","Przychod","Okres Vat","Sposob rozlicz. vat" FROM firm."KSIEGA")");
    }

    AgreeingUser agrees;
    TdtmPlatnosc &payments = dataModule<TdtmPlatnosc>();
    QzTable &payment = payments.tblPlatnosc;
};

} // namespace

TEST_F(Slips, LeaveNoTrace)
{
    using Typing = std::function<void()>;
    const auto pay = [&](const char *column, const QVariant &value) {
        return [=, this] {
            payment.edit();
            payment[column].setValue(value);
            payment.post();
        };
    };
    const int cash = payments.CashFormId();
    const std::pair<const char *, Typing> paid[]{
        {"unpaid", [] {}},
        {"in cash, by its form", pay("@IForma", cash)},
        {"typed", pay("Paid", 123)},
        {"typed in part",
         [&] {
             payment.edit();
             payment["PaidWaluta"] = 50;
             payment["Data"] = QDate(2014, 3, 12);
             payment.post();
         }},
        {"in two instalments",
         [&] {
             payment.edit();
             payment["ToPayWaluta"] = 40;
             payment.post();
             payment.last();
             pay("Termin", QDate(2014, 4, 30))();
         }},
    };
    struct Slip {
        const char *what;
        Typing made, corrected;
    };
    const auto contractor = [&](int id) { return [=, this] { entries["@IKontrah"] = id; }; };
    const auto type = [&](const char *column, const QVariant &value) {
        return [=, this] { entries[column].setValue(value); };
    };
    const Slip slips[]{
        {"a position deleted", [&] { positions.remove(); }, [&] { addPosition("Netto", 100); }},
        {"a wrong sign", [&] { retype(-100); }, [&] { retype(100); }},
        {"a wrong amount", [&] { retype(1000); }, [&] { retype(100); }},
        {"another contractor", contractor(other), contractor(7)},
        {"one who pays in euro", contractor(inEuro), contractor(7)},
        {"another day", type("Data wystawienia", QDate(2014, 3, 20)), type("Data wystawienia", QDate(2014, 3, 5))},
    };
    for (const auto &[how, pays] : paid)
        for (const Slip &slip : slips)
            for (const bool stored : {false, true}) {
                if (stored && slip.what == slips[0].what && how == std::end(paid)[-1].first)
                    continue; // its user is asked, see below
                sell(7);
                entries.post();
                pays();
                if (entries.isEditing())
                    entries.post();
                const std::string before = books();
                entries.edit();
                slip.made();
                if (stored) {
                    entries.post();
                    entries.edit();
                }
                slip.corrected();
                entries.post();
                EXPECT_EQ(books(), before) << how << ", " << slip.what << (stored ? ", in two edits" : "");
                entries.remove();
            }
}

TEST_F(Slips, TypedInstalmentsGoOnlyWhenTheirUserKnows)
{
    sell(7);
    entries.post();
    payment.edit();
    payment["ToPay"] = 40;
    payment["Termin"] = QDate(2014, 4, 30);
    payment.post();
    const std::string typed = instalments();
    EXPECT_EQ(typed, "0 40 2014-04-30\n0 83 2014-03-19");
    positions.remove();
    {
        ScriptedMessages no{Answer::No};
        no.answer(Answer::No);
        EXPECT_THROW(entries.post(), AbortError);
        EXPECT_TRUE(no.take().contains("- rata 40,00"));
        EXPECT_THROW(entries.post(), AbortError);
    }
    addPosition("Netto", 100);
    entries.post();
    EXPECT_EQ(instalments(), typed);
}

/// Where an instalment was divided outside its document, only its due date tells.
TEST_F(Slips, DividedInstalmentsGoOnlyWhenTheirUserKnows)
{
    sell(7);
    entries.post();
    payment.edit();
    payment["ToPay"] = 83;
    payment.post();
    payment.last();
    payment.edit();
    payment["Termin"] = QDate(2014, 4, 30);
    payment.post();
    entries.post();
    database().exec(R"(UPDATE firm."PLATNOSC" SET "@Typed"=NULL)");
    entries.edit();
    retype(10);
    ScriptedMessages no{Answer::No};
    EXPECT_THROW(entries.post(), AbortError);
    EXPECT_TRUE(no.take().contains("- rata 40,00 PLN z terminem 30-04-2014"));
}

TEST_F(Slips, TheVatOfFuelGoesWithIt)
{
    begin(EntryKind::Purchase, QDate(2014, 3, 5));
    const auto buy = [this](Purpose purpose, VatRate rate, Currency net) {
        positions.append();
        positions["Vat%"] = int(rate);
        positions["Cel"] = int(purpose);
        positions["Netto"] = net;
        positions.post();
    };
    const auto all = [] {
        return stored(R"(SELECT "Netto","Vat" FROM firm."KSIEGPOZ" ORDER BY "@I")") + ": " + instalments();
    };
    buy(Purpose::So, VatRate::R23, 100);
    const std::string before = all();
    buy(Purpose::Bp, VatRate::R23, 300);
    EXPECT_EQ(all(), "100 23\n300 69\n69 -: 1 492 2014-03-19");
    positions.Locate("Netto", {69});
    positions.remove();
    EXPECT_EQ(all(), "100 23\n300 69: 1 492 2014-03-19") << "the VAT is paid, but no cost";
    positions.Locate("Netto", {300});
    positions.remove();
    buy(Purpose::Bp, VatRate::R23, 300);
    positions.Locate("Netto", {300});
    positions.remove();
    EXPECT_EQ(all(), before);

    buy(Purpose::Bo, VatRate::R8, 200); // a hotel
    {
        const ScriptedMessages otherCost{Answer::No};
        buy(Purpose::Bo, VatRate::Np, 16); // and its car park
    }
    EXPECT_EQ(all(), "100 23\n200 16\n16 -: 1 355 2014-03-19");
    entries.post();
}

TEST_F(Slips, AFinalInvoiceFollowsItsAdvance)
{
    const int advance = addAdvance();
    const int final = add(EntryKind::Sale, QDate(2014, 3, 20), Currency(5000));
    const auto settleWith = [&](int invoice) { settle(advance, invoice); };
    const auto vat = [] { return stored(R"(SELECT sum("Vat") FROM firm."KSIEGVAT")"); };
    settleWith(final);
    EXPECT_EQ(vat(), "1150");

    ASSERT_TRUE(entries.Locate("@I", {advance}));
    positions.edit();
    positions["Netto"] = 2000;
    positions.post();
    entries.post();
    EXPECT_EQ(vat(), "1150") << "the final invoice asks for less";
    EXPECT_EQ(entries["@I"].asInteger(), advance);
    settleWith(0);
    EXPECT_EQ(vat(), "1610");
    settleWith(final);
    ASSERT_TRUE(entries.Locate("@I", {advance}));
    entries.remove();
    EXPECT_EQ(vat(), "1150");
}

TEST_F(Slips, AnAdvanceIsTakenOffTheContractsThatItHad)
{
    storeUncounted(R"(INSERT INTO firm."KNTRKTKS"("@I","Kontrakt") VALUES(1,'DOM'),(2,'MOST'))");
    begin(EntryKind::Sale, QDate(2014, 3, 3));
    entries["Zaliczka"] = true;
    for (const int contract : {1, 2}) {
        positions.append();
        positions["@IKontrakt"] = contract;
        positions["Netto"] = contract * 1000;
        positions.post();
    }
    entries.post();
    const int advance = entries["@I"].asInteger();
    const int final = add(EntryKind::Sale, QDate(2014, 3, 20), Currency(5000));
    settle(advance, final);
    const auto takenOff = [] {
        return stored(R"(SELECT "@IKontrakt","Netto" FROM firm."KSIEGPOZ" WHERE "@IAdvance">0 ORDER BY "Netto" DESC)");
    };
    EXPECT_EQ(takenOff(), "1 -1000\n2 -2000");

    ASSERT_TRUE(entries.Locate("@I", {final}) && positions.Locate("@IKontrakt", {1}));
    positions.edit();
    positions["@IKontrakt"] = 2;
    positions.post();
    entries.post();
    ASSERT_TRUE(entries.Locate("@I", {advance}));
    entries.edit();
    entries.post();
    EXPECT_EQ(takenOff(), "2 -1000\n2 -2000") << "its user may choose";
}

TEST_F(Slips, APaidFinalInvoiceFollowsItsAdvanceLater)
{
    const int advance = addAdvance();
    const int final = add(EntryKind::Sale, QDate(2014, 3, 20), Currency(5000));
    settle(advance, final);
    const auto markPaid = [&](const QVariant &mark) {
        storeUncounted(R"(UPDATE firm."KSIEGA" SET "KasaBank"=?2 WHERE "@I"=?1)", {final, mark});
        entries.refresh();
    };
    const auto vat = [] { return stored(R"(SELECT sum("Vat") FROM firm."KSIEGVAT")"); };
    const auto advanceOf = [&](Currency net) {
        ASSERT_TRUE(entries.Locate("@I", {advance}));
        retype(net);
        entries.post();
    };
    markPaid("X");
    for (const auto &[net, isTold, sum] :
         {std::tuple{Currency(2000), true, "1380"}, {Currency(1000), false, "1150"}, {Currency(2000), true, "1380"}}) {
        ScriptedMessages correcting;
        if (isTold)
            correcting.answer(Answer::Yes);
        advanceOf(net);
        EXPECT_EQ(correcting.take().contains("W Faktura końcowa"), isTold) << net.toString().toStdString();
        EXPECT_EQ(vat(), sum);
    }
    const auto storeFinal = [&] {
        markPaid({});
        ASSERT_TRUE(entries.Locate("@I", {final}));
        entries.edit();
        entries.post();
    };
    storeFinal();
    EXPECT_EQ(vat(), "1150");

    settle(advance, 0);
    markPaid("X");
    settle(advance, final);
    EXPECT_EQ(vat(), "1610") << "which is told";
    storeFinal();
    EXPECT_EQ(vat(), "1150");
}

TEST_F(Slips, WhatIsTakenOffFollowsItsAdvanceAgainWhenItIsTypedBack)
{
    const int advance = addAdvance();
    const int final = add(EntryKind::Sale, QDate(2014, 3, 20), Currency(5000));
    settle(advance, final);
    const auto typeInto = [this](int entry, Currency net) {
        ASSERT_TRUE(entries.Locate("@I", {entry}));
        positions.last();
        retype(net);
        entries.post();
    };
    for (const auto &[typed, following] : {std::pair{-900, "-900"}, {-1000, "-2000"}}) {
        typeInto(final, typed);
        typeInto(advance, 2000);
        EXPECT_EQ(stored(R"(SELECT "Netto" FROM firm."KSIEGPOZ" WHERE "Netto"<0)"), following);
        typeInto(advance, 1000);
    }
}

/// The power fails while he reads the question.
TEST_F(Slips, WhoeverIsCutOffBeforeHeTakesOffAnAdvanceIsAskedAgain)
{
    struct CutOff : AgreeingUser {
        Answer confirm(const QString &, Buttons, Answer) override { throw AbortError(); }
    };
    const int advance = addAdvance(), finalInvoice = add(EntryKind::Sale, QDate(2014, 3, 10), 10000);
    {
        CutOff user;
        EXPECT_THROW(settle(advance, finalInvoice), AbortError);
    }
    ledger.tblZaliczkaKsg.close();
    entries.Locate("@I", {finalInvoice});
    entries.edit();
    entries["Uwagi"] = "x";
    entries.post();
    EXPECT_EQ(stored(R"(SELECT "VatToPay" FROM firm."KSIEGA" ORDER BY "@I")"), "230\n2070");
}

TEST_F(Slips, ACreditNoteForAnAdvanceIsTakenIntoItsFinalInvoice)
{
    const auto toPay = [](int entry) {
        return stored(QString(R"(SELECT "VatToPay","Do zaplaty" FROM firm."KSIEGA" WHERE "@I"=%1)").arg(entry));
    };
    for (const bool isNoteFirst : {false, true}) {
        const int advance = addAdvance(1000), note = addAdvance(-300),
                  final = add(EntryKind::Sale, QDate(2014, 3, 20), Currency(5000));
        for (const int one : {isNoteFirst ? note : advance, isNoteFirst ? advance : note})
            settle(one, final);
        EXPECT_EQ(toPay(final), "989 5289") << "of 1150 and 6150";
    }
}

TEST_F(Slips, AnAdvanceForSeveralInvoicesIsNotTakenOffTheFirstUnasked)
{
    const int advance = addAdvance(10000), first = add(EntryKind::Sale, QDate(2014, 3, 20), Currency(6000));
    ScriptedMessages user{Answer::No, Answer::No};
    settle(advance, first);
    EXPECT_TRUE(user.take().contains("Zaliczka jest większa od tej faktury."));
}

TEST_F(Slips, AnAdvanceForTheWholeInvoiceIsNotLargerWhenTheRateFalls)
{
    storeUncounted(R"(INSERT INTO bin."WALPOZ"("@I","@I_WALUTY","KURS","DATA") VALUES(3,2,4.1,'2014-03-10'))");
    const auto exportGoods = [&](bool isAdvance, int day) {
        begin(EntryKind::GoodsExport, QDate(2014, 3, day));
        entries["@IWaluta"] = euro;
        entries["Zaliczka"] = isAdvance;
        addPosition("NettoWaluta", 9000);
        entries.post();
        return entries["@I"].asInteger();
    };
    const int advance = exportGoods(true, 5), final = exportGoods(false, 20);
    ScriptedMessages user{Answer::Yes};
    settle(advance, final);
    EXPECT_EQ(user.byDefault, Answer::Yes);
    EXPECT_FALSE(user.take().contains("większa"));
    EXPECT_EQ(stored(QString(R"(SELECT "DoZaplatyWaluta" FROM firm."KSIEGA" WHERE "@I"=%1)").arg(final)), "-");
}

/// Their total is without VAT then.
TEST_F(Slips, AnAdvanceInEuroWithVatInZlotyIsTakenOffTheTotal)
{
    const auto sell = [&](bool isAdvance, int net) {
        begin(EntryKind::Sale, QDate(2014, 3, isAdvance ? 5 : 20));
        entries["@IWaluta"] = euro;
        entries["VatInPLN"] = true;
        entries["Zaliczka"] = isAdvance;
        entries["Kwota brutto"] = net;
        addPosition("NettoWaluta", net);
        entries.post();
        return entries["@I"].asInteger();
    };
    const int advance = sell(true, 1000), final = sell(false, 5000);
    ScriptedMessages user{Answer::Yes};
    settle(advance, final);
    EXPECT_TRUE(entries.Locate("@I", {final}));
    EXPECT_EQ(entries["Kwota brutto"].asCurrency(), 4000);
    EXPECT_TRUE(entries["Pozostalo"].asCurrency().isZero());
}

TEST_F(Slips, EachAdvanceOfAFinalInvoiceIsAskedAboutOnce)
{
    const int final = add(EntryKind::Sale, QDate(2014, 3, 20), Currency(5000));
    for (const int net : {1000, 2000}) {
        ScriptedMessages asked{Answer::Yes};
        settle(addAdvance(net), final);
        EXPECT_EQ(asked.byDefault, Answer::Yes) << net;
    }
    ScriptedMessages user{Answer::Yes};
    user.answer(Answer::Yes);
    ASSERT_TRUE(entries.Locate("@I", {final}));
    entries.edit();
    entries["@IKontrah"] = other;
    entries.post();
    EXPECT_EQ(user.take().count("Usunąć to rozliczenie"), 2);
    const std::string id = std::to_string(final);
    EXPECT_EQ(stored(R"(SELECT "@ISettledBefore" FROM firm."KSIEGA" WHERE "Zaliczka"=1)"), id + "\n" + id)
        << "both are offered to the next one";
}

/// Its positions are deleted and typed again, without what took the advance off.
TEST_F(Slips, AnAdvanceIsTakenOffAFinalInvoiceThatIsTypedAgain)
{
    const int final = add(EntryKind::Sale, QDate(2014, 3, 20), Currency(5000));
    settle(addAdvance(), final);
    const auto typeAgain = [&] {
        ASSERT_TRUE(entries.Locate("@I", {final}));
        entries.edit();
        while (!positions.isEmpty())
            positions.remove();
        addPosition("Netto", 5000);
        entries.post();
    };
    const auto vat = [&] { return stored(R"(SELECT sum("Vat") FROM firm."KSIEGPOZ")"); };
    typeAgain();
    EXPECT_EQ(vat(), "1150");
    EXPECT_EQ(stored(R"(SELECT "Przychod" FROM firm."KSIEGA" WHERE "Zaliczka"=0)"), "5000");
    ScriptedMessages user{Answer::No, Answer::No};
    typeAgain();
    EXPECT_TRUE(user.take().contains("Odjąć zaliczkę w fakturze końcowej?"));
    typeAgain();
    EXPECT_EQ(user.take(), "") << "he knows";
    EXPECT_EQ(vat(), "1380");
}

/// Its VAT summary has no more. What was paid in advance is revenue or cost all the same.
TEST_F(Slips, AFinalInvoiceThatHasOnlyTheRestGetsItsAdvanceAsRevenueOrCost)
{
    struct Case {
        EntryKind kind;
        int column;
        VatRate rate;
        int currency;
    };
    for (const auto &[kind, column, rate, currency] :
         std::initializer_list<Case>{{EntryKind::Sale, 7, VatRate::R8, zloty},
                                     {EntryKind::Sale, 6, VatRate::Zw, zloty},
                                     {EntryKind::Sale, 6, VatRate::R23, euro},
                                     {EntryKind::Purchase, 13, VatRate::R23, zloty},
                                     {EntryKind::Purchase, 18, VatRate::R23, zloty}}) {
        SCOPED_TRACE(std::to_string(column) + " " + std::to_string(int(rate)) + " " + std::to_string(currency));
        const char *const net = currency == euro ? "NettoWaluta" : "Netto";
        const auto type = [&](bool isAdvance, int amount) {
            begin(kind, QDate(2014, 3, isAdvance ? 5 : 20));
            entries["@IWaluta"] = currency;
            entries["Zaliczka"] = isAdvance;
            positions.append();
            if (!isAdvance)
                positions["Kolumna"] = column;
            positions["Vat%"] = int(rate);
            positions[net] = amount;
            positions.post();
            entries.post();
            return entries["@I"].asInteger();
        };
        const int advance = type(true, 1000), final = type(false, 4000);
        const auto retype = [&](int entry, int amount) {
            ASSERT_TRUE(entries.Locate("@I", {entry}));
            entries.edit();
            positions.first();
            positions.edit();
            positions[net] = amount;
            positions.post();
            entries.post();
        };
        /// In the ledger, in VAT's registers and to pay, in its currency.
        const auto amounts = [&] {
            return stored(QString(R"(SELECT
                (SELECT sum("%1") FROM firm."KSIEGPOZ" WHERE "@IKsiega"=%2 AND "Kolumna"=%3),
                (SELECT sum("Netto"/k."Kurs") FROM firm."KSIEGVAT" WHERE "@IKsiega"=%2),
                "DoZaplatyWaluta"/(CASE WHEN k."Rodzaj"=1 THEN -1 ELSE 1 END) FROM firm."KSIEGA" k WHERE "@I"=%2)")
                              .arg(net)
                              .arg(final)
                              .arg(column));
        };
        const std::string rest = amounts();
        const QString once = "Odjąć zaliczkę w fakturze końcowej?", missing = "Dopisać ją w fakturze końcowej";
        ScriptedMessages user{Answer::No, Answer::Yes};
        settle(advance, final);
        EXPECT_TRUE(user.take().contains(missing));
        const std::string whole = "5" + rest.substr(1);
        EXPECT_EQ(amounts(), whole);

        user.answer(Answer::Yes);
        retype(advance, 1100);
        EXPECT_TRUE(user.take().contains("dopisano zaliczkę"));
        EXPECT_EQ(amounts(), "51" + rest.substr(2)) << "it follows the advance";
        user.answer(Answer::Yes);
        retype(advance, 1000);
        user.take();
        EXPECT_EQ(amounts(), whole);

        ASSERT_TRUE(entries.Locate("@I", {final}));
        entries.edit();
        positions.last();
        positions.remove();
        user.answer(Answer::Yes);
        entries.post();
        EXPECT_TRUE(user.take().contains(missing));
        EXPECT_EQ(amounts(), whole) << "what takes it off was deleted";

        user.answer(Answer::Yes);
        retype(final, 5000);
        EXPECT_TRUE(user.take().contains("Usunąć dopisaną zaliczkę?"));
        EXPECT_EQ(amounts(), whole) << "the whole amount is typed now";
        user.answer(Answer::Yes);
        retype(final, 4000);
        EXPECT_TRUE(user.take().contains("żeby była odjęta raz?"));
        EXPECT_EQ(amounts(), whole) << "and the rest again";

        user.answer(Answer::Yes);
        settle(advance, 0);
        user.take();
        EXPECT_EQ(amounts(), rest) << "it isn't its final invoice after all";
        user.answer(Answer::No);
        user.answer(Answer::No);
        settle(advance, final);
        EXPECT_EQ(amounts(), rest) << "as its user wants it";
        user.take();
        retype(final, 4100);
        EXPECT_EQ(user.take(), "");
    }
}

TEST_F(Slips, AFinalInvoiceOfACarOrFuelIsTheSameWholeOrWithTheRestAlone)
{
    const auto buy = [&](Purpose purpose, int net, bool isAdvance) {
        begin(EntryKind::Purchase, QDate(2014, 4, isAdvance ? 5 : 20));
        entries["Zaliczka"] = isAdvance;
        positions.append();
        positions["Cel"] = int(purpose);
        positions["Netto"] = net;
        positions.post();
        entries.post();
        return entries["@I"].asInteger();
    };
    for (const Purpose purpose : {Purpose::Bp, Purpose::Bl}) {
        std::string amounts[2];
        for (const bool isRest : {false, true}) {
            const int advance = buy(purpose, 1000, true), final = buy(purpose, isRest ? 4000 : 5000, false);
            ScriptedMessages user;
            for (const Answer answer : isRest ? std::vector{Answer::No, Answer::Yes} : std::vector{Answer::Yes})
                user.answer(answer);
            settle(advance, final);
            amounts[isRest] =
                stored(QString(R"(SELECT "Kolumna","Vat%","Cel",sum("Netto"),sum("Vat") FROM firm."KSIEGPOZ"
                                  WHERE "@IKsiega"=%1 GROUP BY 1,2,3 ORDER BY 1,2,3)")
                           .arg(final))
                + " to pay "
                + stored(
                    QString(R"(SELECT "Rozchod","VatToPay","Do zaplaty" FROM firm."KSIEGA" WHERE "@I"=%1)").arg(final));
        }
        EXPECT_EQ(amounts[true], amounts[false]);
    }
}

TEST_F(Slips, AnExemptAdvanceIsTakenOffAFinalInvoiceThatHasTheWholeAmount)
{
    for (const int currency : {zloty, euro}) {
        const auto sell = [&](bool isAdvance, std::initializer_list<int> amounts) {
            begin(EntryKind::Sale, QDate(2014, 3, isAdvance ? 5 : 20));
            entries["@IWaluta"] = currency;
            entries["Zaliczka"] = isAdvance;
            for (const int amount : amounts) {
                positions.append();
                positions["Vat%"] = int(VatRate::Zw);
                positions[currency == euro ? "NettoWaluta" : "Netto"] = amount;
                positions.post();
            }
            entries.post();
            return entries["@I"].asInteger();
        };
        const int advance = sell(true, {1000}), reduced = sell(false, {5000, -1000}), whole = sell(false, {5000});
        for (const auto &[final, isAsked, left] :
             {std::tuple{reduced, false, "4000 4000"}, {whole, true, "5000 4000"}}) {
            ScriptedMessages user;
            if (isAsked)
                user.answer(Answer::Yes);
            settle(advance, final);
            EXPECT_EQ(user.take().contains("Kwota z faktury zaliczkowej"), isAsked);
            EXPECT_EQ(stored(QString(R"(SELECT "Przychod"/"Kurs","DoZaplatyWaluta" FROM firm."KSIEGA" WHERE "@I"=%1)")
                                 .arg(final)),
                      left);
        }
    }
}

TEST_F(Slips, AnAdvanceInAnotherCurrencyThatItsFinalInvoiceDoesNotTakeOffIsTold)
{
    const int advance = addAdvance();
    ASSERT_TRUE(entries.Locate("@I", {advance}));
    entries.edit();
    entries["@IWaluta"] = euro;
    entries.post();
    const int whole = add(EntryKind::Sale, QDate(2014, 3, 20), Currency(5000));
    const int reduced = add(EntryKind::Sale, QDate(2014, 3, 21), Currency(5000));
    addPosition("Netto", -1000);
    entries.post();
    for (const auto &[final, isTold] : {std::pair{whole, true}, {reduced, false}}) {
        ScriptedMessages user;
        if (isTold)
            user.answer(Answer::No); // it has more than the rest
        settle(advance, final);
        EXPECT_EQ(user.take().contains("nie odjęto w fakturze końcowej"), isTold);
    }
}

TEST_F(Slips, AnAdvanceInZlotyIsConvertedForAFinalInvoiceInEuro)
{
    const int advance = addAdvance(20);
    const int final = add(EntryKind::Sale, QDate(2014, 3, 20), Currency(5000));
    settle(advance, final);
    ASSERT_TRUE(entries.Locate("@I", {final}));
    entries.edit();
    entries["@IWaluta"] = euro;
    entries.post();
    EXPECT_EQ(stored(R"(SELECT "Netto","Brutto","NettoWaluta","BruttoWaluta" FROM firm."KSIEGPOZ"
                        WHERE "@IAdvance">0)"),
              "-20 -24.6 -4.76 -5.86");
}

TEST_F(Slips, AnAdvanceInEuroIsTakenOffAFinalInvoiceThatIsPutRightToEuro)
{
    const auto sell = [&](bool isAdvance, int currency) {
        begin(EntryKind::Sale, QDate(2014, 3, isAdvance ? 5 : 20));
        entries["@IWaluta"] = currency;
        entries["Zaliczka"] = isAdvance;
        addPosition(currency == euro ? "NettoWaluta" : "Netto", isAdvance ? 1000 : 5000);
        entries.post();
        return entries["@I"].asInteger();
    };
    const int advance = sell(true, euro), final = sell(false, zloty);
    ScriptedMessages user{Answer::No};
    settle(advance, final);
    EXPECT_TRUE(user.take().contains("nie odjęto w fakturze końcowej"));
    const auto store = [&](int currency) {
        ASSERT_TRUE(entries.Locate("@I", {final}));
        entries.edit();
        entries["@IWaluta"] = currency;
        entries.post();
    };
    store(zloty);
    EXPECT_EQ(user.take(), "") << "he knows";
    for (const Answer answer : {Answer::Yes, Answer::Yes}) // first to the currency that its buyer hasn't
        user.answer(answer);
    store(euro);
    EXPECT_TRUE(user.take().contains("Odjąć zaliczkę w fakturze końcowej?"));
    EXPECT_EQ(stored(R"(SELECT "DoZaplatyWaluta" FROM firm."KSIEGA" WHERE "Zaliczka"=0)"), "4000");
}

TEST_F(Slips, AnAdvanceComesBackToItsFinalInvoice)
{
    const int advance = addAdvance();
    const int final = add(EntryKind::Sale, QDate(2014, 3, 20), Currency(5000));
    settle(advance, final);
    const auto all = [] {
        return stored(R"(SELECT "Przychod","VatToPay","Do zaplaty","@IZalKoncowa" FROM firm."KSIEGA" ORDER BY "@I")");
    };
    const auto change = [this](int entry, const char *column, const QVariant &value) {
        ASSERT_TRUE(entries.Locate("@I", {entry}));
        entries.edit();
        entries[column].setValue(value);
        entries.post();
    };
    const std::string before = all();
    EXPECT_EQ(before, "- 230 1230 " + std::to_string(final) + "\n5000 920 4920 0");
    const int sale = int(EntryKind::Sale), purchase = int(EntryKind::Purchase);
    struct Slip {
        int entry;
        const char *column;
        QVariant wrong, right;
    };
    for (const auto &[entry, column, wrong, right] : std::initializer_list<Slip>{{final, "@IKontrah", other, 7},
                                                                                 {final, "Zaliczka", true, false},
                                                                                 {final, "Rodzaj", purchase, sale},
                                                                                 {advance, "@IKontrah", other, 7},
                                                                                 {advance, "Zaliczka", false, true},
                                                                                 {advance, "Rodzaj", purchase, sale}}) {
        SCOPED_TRACE(std::string(entry == final ? "final invoice, " : "advance, ") + column);
        change(entry, column, wrong);
        EXPECT_EQ(stored(R"(SELECT count(*) FROM firm."KSIEGA" WHERE "@IZalKoncowa">0)"), "0");
        change(entry, column, right);
        EXPECT_EQ(all(), before);
        {
            ScriptedMessages user{Answer::No};
            change(entry, column, wrong);
            EXPECT_TRUE(user.take().contains("Usunąć to rozliczenie i odjęcie zaliczki w fakturze końcowej?"));
            change(entry, column, right);
            EXPECT_EQ(user.take(), "");
        }
        EXPECT_EQ(all(), before);
    }
}
