#include "core/session.h"
#include "core/settings.h"
#include "data/parameters.h"
#include "support/day.h"
#include "support/open_database.h"
#include "support/rows.h"
#include "support/scripted_messages.h"

namespace {

struct Parameters : testing::Test {
    Parameters()
    {
        database().exec(R"(INSERT INTO bin."PARAM"("@I","Od","Do","Prog1","Procent1") VALUES
                           (1,'2005-01-01','2005-12-31',100,19),(2,'2006-01-01','2006-03-31',200,18))");
        module.tblParam.BeforePostConfirmation = false;
        sets.EnsureOpen();
    }

    OpenDatabase db;
    ScriptedMessages user;
    TdtmParam &module = dataModule<TdtmParam>();
    QzTable &sets = module.tblParam;
};

} // namespace

TEST_F(Parameters, HoldForTheirPeriod)
{
    for (const auto &[asked, value] : {std::pair{"1.1.2005", 100}, {"31.12.2005", 100}, {"31.3.2006", 200}}) {
        EXPECT_EQ(module.ParamAtDate("prog1", day(asked)), value);
        sets.first(); // where the window stands doesn't matter
    }
    EXPECT_EQ(user.take(), "");
    EXPECT_THROW(module.ParamAtDate("Prog9", day("1.1.2005")), Error);
}

TEST_F(Parameters, ADayAfterTheLastSetIsToldOnceAYear)
{
    EXPECT_EQ(module.ParamAtDate("Prog1", day("4.4.2006"), true), 200);
    EXPECT_EQ(user.take(), "");
    EXPECT_EQ(module.ParamAtDate("Prog1", day("4.4.2006")), 200);
    EXPECT_TRUE(user.take().startsWith("W Brak zestawu parametrów naliczania obejmującego datę 04-04-2006.\r"
                                       "Przyjęto wartość parametrów z okresu 01-01-2006 - 31-03-2006."));
    module.ParamAtDate("Procent1", day("5.5.2006"));
    EXPECT_EQ(user.take(), "");
    module.ParamAtDate("Procent1", day("5.5.2007"));
    EXPECT_NE(user.take(), "");
}

TEST_F(Parameters, ASetWithAnOpenEndHoldsForItsYear)
{
    sets.append();
    sets["Od"] = day("1.4.2006");
    sets["Prog1"] = 300;
    PostWithFieldCheck(sets);
    EXPECT_EQ(module.ParamAtDate("Prog1", day("31.12.2006")), 300);
    EXPECT_EQ(user.take(), "");
    EXPECT_EQ(module.ParamAtDate("Prog1", day("1.1.2007")), 300);
    EXPECT_NE(user.take(), "") << "amounts change with the year";
}

TEST_F(Parameters, ADayBeforeTheFirstSetHasNone)
{
    userIni(1).open(session().binFile("user1.ini"));
    user.dontShowAgain = true;
    EXPECT_EQ(module.ParamAtDate("Prog1", day("1.1.2004"), true), 0);
    EXPECT_NE(user.take(), "");
    module.ParamAtDate("Procent1", day("1.2.2004"));
    EXPECT_EQ(user.take(), "") << "a year's tax asks for each month";
    module.ParamAtDate("Prog1", day("1.1.2003"));
    EXPECT_NE(user.take(), "");
}

TEST_F(Parameters, ANewSetFollowsTheLastOne)
{
    sets.append();
    EXPECT_EQ(sets["Od"].asDate(), day("1.4.2006"));
    EXPECT_TRUE(sets["Do"].isNull());
    EXPECT_EQ(sets["Prog1"].asCurrency(), 200);
    sets["Od"] = day("1.3.2006");
    PostWithFieldCheck(sets);
    EXPECT_EQ(column(sets, "Do"), QStringList({"31-12-2005", "28-02-2006", ""}));

    sets.append(); // after one with an open end
    EXPECT_TRUE(sets["Od"].isNull());
    EXPECT_THROW(PostWithFieldCheck(sets), Error);
    sets["Od"] = day("1.1.2009");
    sets["Do"] = day("31.12.2009");
    PostWithFieldCheck(sets);
    sets.append();
    sets["Od"] = day("1.1.2012");
    PostWithFieldCheck(sets);
    sets.refresh();
    EXPECT_EQ(column(sets, "Do"), QStringList({"31-12-2005", "28-02-2006", "31-12-2006", "31-12-2009", ""}))
        << "nobody knows the amounts of the years between";
}

TEST_F(Parameters, GiveTheContributionsOfAnOwner)
{
    sets.edit();
    for (const auto &[name, value] : {std::pair{"Podst_wlasciciel_ER", 3155.40_zl},
                                      {"Podst_wlasciciel_Z", 4242.38_zl},
                                      {"Proc_skladki_E_zakl", 9.76_zl},
                                      {"Proc_skladki_E_prac", 9.76_zl},
                                      {"Proc_skladki_R_zakl", 6.5_zl},
                                      {"Proc_skladki_R_prac", 1.5_zl},
                                      {"Proc_skladki_Ch", 2.45_zl},
                                      {"Proc_skladki_W", 1.67_zl},
                                      {"Proc_skladki_Z", 9_zl},
                                      {"Proc_skladki_Z_odl", 7.75_zl}})
        sets[name] = value;
    EXPECT_EQ(sets["Podst_wlasciciel_CW"].asCurrency(), 3155.40_zl);
    EXPECT_EQ(sets["Ub.społ.wł."].asCurrency(), 998.37_zl); // 615.93 + 252.43 + 77.31 + 52.70
    EXPECT_EQ(sets["Ub.zdrow.wł."].asCurrency(), 381.81_zl);
    EXPECT_EQ(sets["Ub.zdrow.wł.odliczane"].asCurrency(), 328.78_zl);
}
