#include "banks/banks.h"
#include "base/text.h"
#include "currencies/currencies.h"
#include "engine/firmfolder.h"
#include "support/open_database.h"
#include "support/rows.h"
#include "support/scripted_messages.h"

namespace {

const QString nrb = "94 1090 1522 0000 0000 5225 5177";

struct Banks : testing::Test {
    Banks()
    {
        for (const char *row :
             {R"("FIRM"("@I","Nazwa","Katalog") VALUES(1,'PIERWSZA','DANE.1'),(2,'DRUGA','DANE.2'))",
              R"("WALUTY"("@I","NAZWA_NUM") VALUES(1,0),(2,144))",
              R"("BANK"("@I","Nazwa","Nr banku") VALUES(1,'Zachodni','10901522'),(2,'Narodowy','10101023-'))"})
            database().exec("INSERT INTO bin." + QString(row));
        dataModule<TdtmBanks>();
        DM().locateCurrentFirm();
        DM().BankT.EnsureOpen();
        accounts.EnsureOpen();
    }
    void add(const QString &name, int currency = 1, bool isDefault = false)
    {
        accounts.append();
        accounts["Nazwa"] = name;
        accounts["@IWaluta"] = currency;
        accounts["Domyślny"] = isDefault;
        accounts.post();
    }
    QString defaults()
    {
        return database().value(R"(SELECT group_concat("Nazwa") FROM bin."BANKACC" WHERE "Domyślny")").toString();
    }
    QString refusal(Dataset &table)
    {
        try {
            table.post();
        } catch (const Error &error) {
            return error.message;
        }
        return {};
    }

    OpenDatabase db;
    ScriptedMessages user;
    QzTable &firms = DM().FirmT;
    QzTable &accounts = DM().BankAccT;
};

} // namespace

TEST_F(Banks, ANumberBeginsWithEightDigits)
{
    for (const auto &[number, right] :
         {std::pair{"10201026", true}, {"10201027-1", true}, {"1020 1026", false}, {"1020102", false}, {"", false}}) {
        DM().BankT.append();
        DM().BankT["Nr banku"] = number;
        EXPECT_EQ(refusal(DM().BankT), right ? "" : "Nr banku musi się składać z ośmiu cyfr") << number;
        DM().BankT.cancel();
    }
}

TEST_F(Banks, OneThatOnlyAContractorOfAnotherFirmNamesStays)
{
    prepareFirmFolder(database(), db.folder() + "/DANE.2");
    database().exec("INSERT INTO " + database().schema(db.folder() + "/DANE.2")
                    + R"(."KONTRAH"("@I","Skrot","@IB") VALUES(1,'Cis',2))");
    QzTable &banks = DM().BankT;
    banks.BeforeDeleteConfirmation = false;
    ASSERT_TRUE(banks.Locate("@I", {2}));
    EXPECT_THROW(banks.remove(), Error);
    ASSERT_TRUE(banks.Locate("@I", {1}));
    banks.remove();
    EXPECT_EQ(column(banks, "Nazwa"), QStringList("Narodowy"));
}

TEST_F(Banks, AFirmStartsWithOneDefaultAccount)
{
    database().exec(R"(UPDATE bin."BANKACC" SET "Domyślny"=0)");
    accounts.close();
    accounts.open();
    EXPECT_EQ(column(accounts, "Nazwa"), QStringList("Główny"));
    EXPECT_EQ(defaults(), "Główny");
    EXPECT_EQ(accounts["Waluta"].displayText() + ' ' + accounts["Uklad"].asString(), "PLN #/RR");
    EXPECT_EQ(database().value(R"(SELECT "@UC" FROM bin."WALUTY" WHERE "@I"=1)").toInt(), 1);
}

TEST_F(Banks, AccountAndBankFollowEachOther)
{
    accounts.edit();
    for (const auto &[account, bank] : {std::pair<QString, QString>{"83101010230000261395100000", "Narodowy"},
                                        {"10901522-1699986-128", "Zachodni"},
                                        {"95109015220000000052255177", ""}, // wrong check digits
                                        {nrb, "Zachodni"}}) {
        accounts["Konto"] = account;
        EXPECT_EQ(accounts["Bank"].asString(), bank) << account;
        EXPECT_EQ(accounts["Konto"].asString(), account);
    }
    EXPECT_EQ(accounts["Lk"].asString(), "94");
    accounts["@IBank"].clear();
    accounts["@IBank"] = 1;
    EXPECT_EQ(accounts["Konto"].asString(), nrb) << "naming its own bank doesn't wipe it out";
    accounts["@IBank"] = 2;
    EXPECT_EQ(accounts["Konto"].asString(), "10101023-");
    accounts["Konto"] = nrb;
    accounts.post();

    ASSERT_TRUE(DM().BankT.Locate("@I", {1}));
    EXPECT_THROW(DM().BankT.remove(), AbortError);
    EXPECT_TRUE(user.take().contains("- RACHUNKI BANKOWE FIRMY"));
    accounts.remove();
    DM().BankT.remove();
    EXPECT_EQ(column(DM().BankT, "Nazwa"), QStringList("Narodowy"));
}

TEST_F(Banks, ThePrefixShowsInFirmsWithForeignTransactions)
{
    accounts.edit();
    accounts["Prefix"] = "PL";
    accounts["Konto"] = nrb;
    EXPECT_EQ(accounts["@Konto"].asString(), nrb);
    firms.edit();
    firms["Transakcje zagraniczne"] = true;
    accounts.edit();
    EXPECT_EQ(accounts["@Konto"].asString(), "PL " + nrb);
    accounts["Konto"] = "94109015220000000052255177";
    EXPECT_EQ(accounts["@Konto"].asString(), "PL94109015220000000052255177");
}

TEST_F(Banks, EachFirmHasOneDefaultAccountForEachCurrency)
{
    add("Euro", 2, true);
    add("Zwykły");
    firms.Locate("@I", {2});
    add("Drugiej"); // its first one
    firms.Locate("@I", {1});
    EXPECT_EQ(defaults(), "Główny,Euro,Drugiej");

    accounts.first();
    accounts.storeBuffer();
    accounts.FillFromBuffer = true;
    accounts.append();
    EXPECT_FALSE(accounts["Domyślny"].asBoolean()) << "a copy doesn't take the mark away";
    accounts["Nazwa"] = "Nowy";
    accounts["Aktywny"] = false;
    accounts["Domyślny"] = true;
    accounts.post();
    EXPECT_EQ(defaults(), "Euro,Drugiej,Nowy");
    EXPECT_TRUE(accounts["Aktywny"].asBoolean());
    accounts.first();
    EXPECT_FALSE(accounts["Domyślny"].asBoolean()) << "and the list shows it";
}

TEST_F(Banks, AnAccountIsCheckedWhenItIsStored)
{
    database().exec(R"(UPDATE bin."FIRM" SET "KasaWlaczona"=1)");
    firms.refresh();
    accounts.append();
    accounts["Nazwa"] = "Drugi";
    EXPECT_EQ(accounts["Uklad"].asString(), "#/RR/2") << "proposed without a word against it";
    accounts["Wroku"] = 0;
    accounts["Uklad"].clear();
    EXPECT_EQ(refusal(accounts), "Nieokreślone pola w oknie RACHUNKI BANKOWE FIRMY:\r- W roku\r- Układ\r");
    EXPECT_THROW(firms.next(), Error);
    EXPECT_EQ(firms["@I"].asInteger(), 1) << "the firm waits for its account";
    EXPECT_THROW(accounts["@ZbiorczeWyplatyPowyzej"] = -1, Error);

    accounts["Wroku"] = 2026;
    accounts["Uklad"] = "#/RR";
    accounts["Konto"] = "49" + nrb.mid(2);
    accounts.post();
    ASSERT_EQ(user.texts().size(), 2);
    EXPECT_EQ(user.texts()[0], "W Zadany układ numeru raportu bankowego istnieje już w rachunkach: \r - Główny");
    EXPECT_TRUE(user.texts()[1].contains("Liczba kontrolna"));
}

TEST_F(Banks, ReportsFollowThePatternInTheFolderOfTheirOwnFirm)
{
    const QString folder = db.folder() + "/DANE.2";
    prepareFirmFolder(database(), folder);
    firms.Locate("@I", {2});
    add("Drugiej");
    const QString reports = database().schema(folder) + R"(."KASA")";
    storeUncounted("INSERT INTO " + reports + R"(("@I","@IBankAcc") VALUES(1,?1),(2,0))", {accounts["@I"].value()});
    for (const auto &[pattern, divided] : {std::pair{"#/$U/'RR", 1}, {"#/RR", 0}}) {
        accounts.edit();
        accounts["Uklad"] = pattern;
        accounts.post();
        EXPECT_EQ(database().value(R"(SELECT sum("DivideIntoUsers") FROM )" + reports).toInt(), divided);
    }
    accounts.setFilterLayer("window", "[Nazwa]='Drugiej'"); // hides it once it is stored
    accounts.edit();
    accounts["Nazwa"] = "Inna";
    accounts["Uklad"] = "#/$U/'RR";
    accounts.post();
    EXPECT_EQ(database().value(R"(SELECT sum("DivideIntoUsers") FROM )" + reports).toInt(), 1);
}

TEST_F(Banks, SystemsAreStoredByTheirCodes)
{
    accounts.edit();
    EXPECT_EQ(accounts["@System"].displayText() + '|' + accounts["@SystemImp"].displayText(), "DB-Direct|");
    accounts["@System"].setText("KB24");
    accounts["@SystemImp"].setText("BZWBK");
    EXPECT_EQ(accounts["@System"].asString() + accounts["@SystemImp"].asString(), "C5");
}

TEST_F(Banks, ATaxOfficeHasTheBankOfItsAccounts)
{
    QzTable &office = DM().UrzSkarbT;
    office.EnsureOpen();
    office.append();
    office["VAT"] = nrb;
    office["INNE"] = "";
    EXPECT_EQ(office["Bank"].asString() + ' ' + office["LkVAT"].asString() + ' ' + office["Domyślny"].displayText(),
              "Zachodni 94 VAT");
    office["VAT"] = "";
    EXPECT_TRUE(office["@IBank"].isNull());
    office["Nazwa"] = "Wola";
    office["PIT"] = "95" + nrb.mid(2);
    office.post();
    EXPECT_TRUE(user.take().startsWith("W Nieprawidłowy numer rachunku")) << "check digits";
}

TEST_F(Banks, TheZlotyStaysAndNoCurrencyStandsTwice)
{
    QzTable &currencies = dataModule<TdtmWaluty>().tblWaluty;
    currencies.EnsureOpen();
    currencies.first();
    accounts.remove(); // nothing uses it
    EXPECT_THROW(currencies.remove(), Error);
    currencies.edit();
    currencies["NAZWA_NUM"].setText("USD");
    EXPECT_EQ(refusal(currencies), "Nie można zmienić waluty, która jest używana.");
    currencies.cancel();
    currencies.append();
    for (const auto &[code, fault] :
         {std::pair{"?", "Nieokreślona waluta"}, {"EUR", "Taka pozycja już istnieje"}, {"USD", ""}}) {
        currencies["NAZWA_NUM"].setText(code);
        EXPECT_EQ(refusal(currencies), fault);
    }
    EXPECT_EQ(currencies["NAZWA_NUM"].asInteger(), 148);
}

TEST_F(Banks, AnOwnAccountIsKnownByItsDigits)
{
    accounts.edit();
    accounts["Konto"] = nrb;
    accounts.post();
    add("Drugi");
    EXPECT_TRUE(IsOwnBankAccount(DigitsOnly(nrb)));
    EXPECT_EQ(BankAccPrintSection(), "Przelewy do rachunku " + accounts["@I"].asString());
    EXPECT_EQ(accounts["Konto"].asString(), nrb);
    EXPECT_FALSE(IsOwnBankAccount("12 3456")) << "and no account is one without digits";
    EXPECT_FALSE(IsOwnBankAccount(""));
}
