// An entry that is changed by mistake and back again has the payments, VAT and amounts of before.

#include "currencies/currencylist.h"
#include "support/agreeing_user.h"
#include "support/booksfixture.h"

namespace {

constexpr int zloty = 1, euro = 2, other = 8, inEuro = 9, inEuroCash = 10; // contractors

struct Slips : BooksTest {
    Slips()
    {
        payments.tblForma.EnsureOpen();
        database().exec(R"(INSERT INTO bin."WALUTY"("@I","NAZWA_NUM") VALUES(?1,?2))", {euro, currencyPlace("EUR")});
        storeUncounted(R"(INSERT INTO bin."WALPOZ"("@I","@I_WALUTY","KURS","DATA") VALUES(2,2,4.2,'2014-02-28'))");
        storeUncounted(QString(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Termin","@IWaluta","@IForma")
                                  VALUES(%1,'INNY',3,1,%2),(%3,'OBCY',30,%4,NULL),(%5,'OBCY 2',30,%4,%2))")
                           .arg(other)
                           .arg(payments.CashFormId())
                           .arg(inEuro)
                           .arg(euro)
                           .arg(inEuroCash));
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
        {"typed and taken back",
         [&] {
             pay("Paid", 123)();
             pay("Paid", {})();
         }},
        {"typed in part",
         [&] {
             payment.edit();
             payment["PaidWaluta"] = 50;
             payment["Data"] = QDate(2014, 3, 12);
             payment.post();
         }},
        {"in two instalments",
         [&] {
             if (!payment["Paid"].isNull()) // in cash
                 pay("Paid", {})();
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
    int own = 0;
    const auto contractor = [&](int id) { return [=, this] { entries["@IKontrah"] = id; }; };
    const auto ownContractor = [&] { entries["@IKontrah"] = own; };
    const auto type = [&](const char *column, const QVariant &value) {
        return [=, this] { entries[column].setValue(value); };
    };
    const Slip slips[]{
        {"a position deleted", [&] { positions.remove(); }, [&] { addPosition("Netto", 100); }},
        {"a wrong sign", [&] { retype(-100); }, [&] { retype(100); }},
        {"a wrong amount", [&] { retype(1000); }, [&] { retype(100); }},
        {"another contractor", [&] { entries["@IKontrah"] = own == other ? 7 : other; }, ownContractor},
        {"one who pays in euro", contractor(inEuro), ownContractor},
        {"one who pays in euro, in cash", contractor(inEuroCash), ownContractor},
        {"another day", type("Data wystawienia", QDate(2014, 3, 20)), type("Data wystawienia", QDate(2014, 3, 5))},
    };
    for (const auto &[how, pays] : paid)
        for (const Slip &slip : slips)
            for (const auto &[buyer, stored] : {std::pair{7, false}, {7, true}, {other, false}, {other, true}}) {
                own = buyer;
                sell(own);
                entries.post();
                pays();
                if (entries.isEditing())
                    entries.post();
                const std::string before = books();
                entries.edit();
                slip.made();
                const bool isAsked =
                    slip.what == slips[0].what && !ledger.details.droppedPayments().empty(); // see below
                if (stored && !isAsked) {
                    entries.post();
                    entries.edit();
                }
                slip.corrected();
                entries.post();
                EXPECT_EQ(books(), before)
                    << buyer << ' ' << how << ", " << slip.what << (stored ? ", in two edits" : "");
                entries.remove();
            }
}

TEST_F(Slips, APartlyPaidEntryThatIsGivenUpIsAsBefore)
{
    sell(7);
    entries.post();
    payment.edit();
    payment["PaidWaluta"] = 50;
    payment.post();
    entries.post();
    const auto all = [] {
        return books() + stored(R"(SELECT "DataW","@IKontrah" FROM firm."PLATNOSC" ORDER BY "@I")");
    };
    const std::string before = all();
    entries.edit();
    entries["Data wystawienia"] = QDate(2014, 3, 20);
    entries["@IKontrah"] = other;
    for (const int net : {30, 100}) // less than was paid
        retype(net);
    entries.cancel();
    EXPECT_EQ(all(), before);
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
