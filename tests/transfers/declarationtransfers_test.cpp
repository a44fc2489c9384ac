#include "transfers/declarationtransfers.h"

#include "base/errors.h"
#include "core/settings.h"
#include "engine/server/serverlogins.h"
#include "support/agreeing_user.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "support/server.h"
#include "support/uncounted.h"

static QString line(const TPrzelPitRec &tax)
{
    return tax.symbol + ' ' + QString::number(tax.year) + tax.periodType + tax.period + ' ' + tax.amount.toString();
}

TEST(DeclarationTransfers, TakeSymbolPeriodAndAmountFromTheDeclaration)
{
    const auto vat = [](std::initializer_list<std::pair<const char *, QVariant>> values, VatForm form = VatForm::Vat7) {
        Row row{{"Rok", 2012},
                {"Miesiac", 2},
                {"Kwartał", "III"},
                {"V_do_zaplaty", QVariant::fromValue(500_zl)},
                {"V7d_do_zaplaty", QVariant::fromValue(120.50_zl)}};
        row.set(values);
        return line(vatTransfer(row, form));
    };
    EXPECT_EQ(vat({}), "VAT7 2012M03 500.00");
    EXPECT_EQ(vat({}, VatForm::Vat12), "VAT12 2012M03 500.00");
    EXPECT_EQ(vat({{"@VAT7K", true}}), "VAT7K 2012K03 500.00");
    EXPECT_EQ(vat({{"@VAT7D", true}}), "VAT7D 2012K03 120.50"); // the advances are paid already

    const Row owner{{"Imię", "Żaneta"},
                    {"Nazwisko", "Ćwik"},
                    {"Z adres", "Pruszków"},
                    {"NIP", "526-025-02-74"},
                    {"PESEL", "800101 12345"}};
    const Row pit{{"Rok", 2012}, {"Miesiac", 11}, {"T_do_zaplaty", QVariant::fromValue(77_zl)}};
    const TPrzelPitRec tax = incomeTaxTransfer(pit, owner, "PIT-36");
    EXPECT_EQ(line(tax), "PIT-36 2012M12 77.00");
    Row lumpSum = pit;
    lumpSum.set("@PIT28K", true);
    EXPECT_EQ(line(incomeTaxTransfer(lumpSum, owner, "PIT-28")), "PIT-28 2012K04 77.00");
    EXPECT_EQ(tax.payerName1 + ", " + tax.payerName2, "Żaneta Ćwik, Pruszków");
    const TPrzelZusRec zus = zusTransfer(pit, owner);
    EXPECT_EQ(zus.payerName + ' ' + zus.identifier + ' ' + QString::number(zus.month), "Ćwik Żaneta 80010112345 12");
}

TEST(DeclarationTransfers, WarnOfASymbolThatIsNotSet)
{
    const OpenDatabase db;
    programIni().open(db.folder() + "/BIN/program.ini");
    ScriptedMessages user;
    EXPECT_EQ(symbolForTransfer(IncomeTax::Linear), "PIT-36L");
    EXPECT_TRUE(user.take().endsWith("nie jest określony symbol przelewu dla podatku liniowego.\r\n"
                                     "Przyjęty zostanie symbol domyślny - PIT-36L."));
    ProgIniWriteString(u"Przelew_PIT", u"_P5L", "PPL");
    EXPECT_EQ(symbolForTransfer(IncomeTax::Linear), "PPL");
    EXPECT_EQ(user.take(), "");
    programIni().close();
}

/// An office's server opens no other firm to her, and no list of its transfers. It tells whether his stand there
/// already.
TEST(DeclarationTransfers, ArePreparedInFirmsThatTheUserMayOpen)
{
    const TestServer &server = TestServer::instance();
    const QString root = server.newOffice("PIERWSZE1");
    workOnServerAs(root, "ADMIN");
    openDatabase(root);
    storeUncounted(R"(INSERT INTO bin."FIRM"("@I","Nazwa","Katalog") VALUES(1,'A','DANE.1'),(2,'B','DANE.2'))");
    storeUncounted(R"(INSERT INTO bin."PRZYCH"("@I","@IOwner","@IFirma") VALUES(1,5,1),(2,5,2))");
    for (const int firm : {2, 1})
        openFirm(root + "/DANE." + QString::number(firm));
    EXPECT_EQ(firmsThatPayFor(5), (QList{1, 2}));
    TPrzelPitRec tax;
    tax.owner = 5;
    tax.symbol = "PIT-36";
    tax.year = 2012;
    tax.periodType = "M";
    tax.amount = 100_zl;
    tax.from.date = {2012, 5, 20};
    TPrzelZusRec zus;
    zus.owner = 5;
    zus.year = 2012;
    zus.social = 100_zl;
    zus.from.date = {2012, 5, 10};
    const auto pay = [&](int month, int firm) {
        tax.period = "0" + QString::number(zus.month = month);
        tax.declaration = {"@IPit5", month};
        const DecliningUser unasked;
        EXPECT_EQ(CreateTaxTransfer(tax, TaxOfPayer::Pit, firm) + CreateZusTransfers(zus, firm), 2);
    };
    pay(4, 2);
    keepLogin(database(), "ANNA", false, {});
    openFirmsTo(database(), 2, {1});
    limitLogin(database(), "ANNA", true, 2);
    closeDatabase();
    workOnServerAs(root, "ANNA");
    openDatabase(root);
    EXPECT_EQ(firmsThatPayFor(5), QList{1});
    pay(5, 1);
    tax.period = "04";
    tax.declaration.id = zus.month = 4;
    tax.symbol = "PPE"; // set meanwhile
    ScriptedMessages user{Answer::No, Answer::No};
    EXPECT_THROW(CreateTaxTransfer(tax, TaxOfPayer::Pit, 1), AbortError);
    EXPECT_THROW(CreateZusTransfers(zus, 1), AbortError);
    const QString asked = user.take();
    EXPECT_EQ(asked.count("w firmie, do której nie masz dostępu"), 2);
    EXPECT_TRUE(asked.contains("o symbolu PPE") && asked.contains("do ZUS za okres 042012")) << asked;
    closeDatabase();
    workOnServerAs(root, "");
    server.drop(root);
}
