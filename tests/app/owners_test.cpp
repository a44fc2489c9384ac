#include "app/program.h"
#include "core/session.h"
#include "data/taxpayer.h"
#include "firms/dtmowners.h"
#include "firms/windows/localities.h"
#include "firms/windows/owners.h"
#include "firms/windows/shareholders.h"
#include "support/rows.h"
#include <QLabel>

// Owners and shareholders in the running program.

namespace {

struct OwnersInTheProgram : Program {
    OwnersInTheProgram()
    {
        start();
        firms().cancel(); // the card of the first firm stands open
    }
    ~OwnersInTheProgram() override { EXPECT_TRUE(window->close()); }
    static QzTable &firms() { return DM().FirmT; }
    static QzTable &holders() { return dataModule<TdtmOwners>().tblUdzialowcy; }

    void typeOwner()
    {
        inDialog<TfrmOwners>([this](TfrmOwners &owners) {
            press(Qt::Key_Insert);
            type("nowak");
            press(Qt::Key_Return);
            type("anna");
            user.answer(Answer::Yes);
            press(Qt::Key_PageDown);
            owners.close();
        });
        showAndActivate(*window);
        QTest::keyClick(window.get(), Qt::Key_E);
    }
    static QWidget &openShareholders()
    {
        showAndActivate(*WindowRegistry::instance().window("actFirmy"));
        press(Qt::Key_F3);
        press(Qt::Key_Return);
        QWidget &shareholders = *kept<TfrmUdzialowcy>();
        EXPECT_TRUE(shareholders.isVisible());
        showAndActivate(shareholders);
        return shareholders;
    }
    void typeShareholder()
    {
        press(Qt::Key_Insert);
        type("n");
        press(Qt::Key_Return);
        showAndActivate(*kept<TfrmUdzialowcy>()); // without a display nobody does when the list has closed
        user.answer(Answer::Yes);
        press(Qt::Key_PageDown);
    }
};

} // namespace

TEST_F(OwnersInTheProgram, TheFirmGetsItsTaxpayer)
{
    picture(*window, "main-owners");
    typeOwner();
    openShareholders();
    typeShareholder();
    EXPECT_EQ(user.take(),
              "? Zatwierdzić nową pozycję w oknie WŁAŚCICIELE?\n? Zatwierdzić nową pozycję w oknie UDZIAŁOWCY?");
    EXPECT_EQ(currentTaxpayer().surname, "Nowak");
}

TEST_F(OwnersInTheProgram, ShareholdersFollowFirmsThatComeAndGo)
{
    typeOwner();
    QWidget &shareholders = openShareholders();
    typeShareholder();
    user.take();

    firms().append();
    firms()["Nazwa"] = "DRUGA";
    EXPECT_TRUE(holders().isEmpty());
    press(Qt::Key_Insert);
    EXPECT_EQ(user.take(), "E Udziałowców można określić dopiero po zatwierdzeniu firmy.");
    user.answer(Answer::Yes);
    firms().post();
    EXPECT_EQ(shareholders.windowTitle(), "UDZIAŁOWCY - DRUGA");
    showAndActivate(shareholders);
    typeShareholder();
    EXPECT_EQ(holders()["@IFirma"].asInteger(), 2);

    ASSERT_TRUE(switchFirm(2));
    EXPECT_FALSE(shareholders.isVisible());
    firms().Locate("@I", {1});
    openShareholders();
    EXPECT_EQ(column(holders(), "Nazwisko Imię") + column(dataModule<TdtmOwners>().tblUdzialy, "Udzial"),
              QStringList({"Nowak Anna", "100"}));
    for (int question = 0; question < 4; ++question) // one for the shareholder, three for the firm
        user.answer(Answer::Yes);
    press(Qt::Key_Delete);
    firms().remove();
    EXPECT_EQ(shareholders.windowTitle(), "UDZIAŁOWCY - DRUGA");
    EXPECT_EQ(database().value(R"(SELECT "@UC" FROM bin."OWNERS")").toInt(), 1);
}

TEST_F(OwnersInTheProgram, OwnersNeedTheRightAndAFirmOfPersons)
{
    const ModuleWindow &owners = *WindowRegistry::instance().find("actOwners");
    EXPECT_TRUE(mayOpen(owners));
    database().exec(R"(UPDATE bin."FIRM" SET "RodzajPodatnika"=2)");
    EXPECT_FALSE(mayOpen(owners));
    database().exec(R"(UPDATE bin."FIRM" SET "RodzajPodatnika"=1)");
    database().exec(R"(UPDATE bin."RIGHTS" SET "GO_OWN"=0)");
    EXPECT_FALSE(mayOpen(owners));
}

TEST_F(OwnersInTheProgram, PlacesAndPostalCodesAreThereWhenTheyAreOpened)
{
    EXPECT_TRUE(DM().tblMSC.isEmpty() && DM().tblKOD.isEmpty());
    for (const char *command : {"actMSC", "actKodyPoczt"}) {
        inDialog<PrefilledList>([command](PrefilledList &list) {
            picture(list, command);
            EXPECT_GT(list.Table->recordCount(), 50000);
            press(Qt::Key_Escape);
        });
        EXPECT_TRUE(WindowRegistry::instance().open(command));
    }
    EXPECT_EQ(user.take(), "");
}
