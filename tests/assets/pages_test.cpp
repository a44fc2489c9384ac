#include "assets/assets.h"
#include "assets/pages/assetpages.h"
#include "base/codepages.h"
#include "base/files.h"
#include "data/dm.h"
#include <QDir>

using enum OperationKind;
using testing::HasSubstr;
using testing::Not;

namespace {

struct AssetPages : Assets {
    AssetPages() { DM().FirmT.EnsureOpen(); }

    /// The text of the cells, by rows.
    static std::string cells(const Printout &printout)
    {
        const QByteArray page = readFile(printout.firstFile());
        if (const QString folder = qEnvironmentVariable("LIDVAR_PICTURES"); !folder.isEmpty()) {
            QDir().mkpath(folder);
            replaceFile(folder + QString("/page%1.htm").arg(printout.kind), page);
        }
        QStringList rows;
        for (const QString &row : decodeWin1250(page).split("<TR")) {
            QStringList texts;
            for (const QString &cell : row.left(row.lastIndexOf("</TD>")).split("</TD>"))
                texts << plainText(cell.mid(cell.indexOf("<TD"))).simplified();
            rows << texts.join('|');
        }
        return rows.join('\n').toStdString();
    }
};

} // namespace

TEST_F(AssetPages, ShowTheYearOfEachAsset)
{
    addAsset();
    addOperation(Improvement, day("20.2.2014"), 6000);
    goToMonth(2014, 3);
    user.answer(Answer::Yes);
    typeInto("Amortyzacja", 300);
    addAsset(2400, "Wózek <stary>");

    EXPECT_THAT(cells(depreciationPlanPages()), HasSubstr("Luty 2014|40,00||40,00|2 360,00"));
    EXPECT_THAT(cells(depreciationTablePages({})),
                HasSubstr("741/1 Prasa||200,00|300,00|300,00|300,00|300,00|300,00|300,00|300,00|300,00|300,00|300,00|"
                          "3 200,00"));
    const std::string list = cells(assetRegisterPages({}));
    EXPECT_THAT(list,
                HasSubstr("1||10-01-2014|OT/1|741/1 Prasa|741|20,00|12 000,00|500,00|500,00|18 000,00|6 000,00|"));
    EXPECT_THAT(list, HasSubstr("Wózek <stary>"));
    EXPECT_THAT(cells(assetListPages({})), HasSubstr("Razem|20 400,00|19 900,00"));
}

TEST_F(AssetPages, EquipmentIsListedWhileItIsThere)
{
    struct Case {
        const char *name, *accepted, *liquidated;
    };
    for (const auto &[name, accepted, liquidated] : std::initializer_list<Case>{{"Krzesło", "1.2.2013", ""},
                                                                                {"Lampa", "1.2.2013", "5.6.2013"},
                                                                                {"Biurko", "3.4.2013", "5.6.2014"},
                                                                                {"Czajnik", "1.2.2015", ""}}) {
        module.tblWYP.append();
        module.tblWYP["Nazwa"] = name;
        module.tblWYP["Data przyjecia"] = day(accepted);
        module.tblWYP["Data likwidacji"] = day(liquidated);
        module.tblWYP["Wartosc przyjecia"] = 100;
        module.tblWYP.post();
    }
    const std::string list = cells(equipmentRegisterPages(module.tblWYP, "Biuro"));
    EXPECT_THAT(list, HasSubstr("1|01-02-2013|1|Krzesło|||100,00||||"));
    EXPECT_THAT(list, HasSubstr("Biurko|||100,00||05-06-2014||"));
    EXPECT_THAT(list, HasSubstr("Posumowanie:||||200,00||1||"));
    EXPECT_THAT(list, Not(HasSubstr("Lampa")));
    EXPECT_THAT(list, Not(HasSubstr("Czajnik")));
    database().exec(R"(UPDATE bin."FIRM" SET "Ksiegowosc"=1)");
    EXPECT_THAT(cells(equipmentRegisterPages(module.tblWYP, {})), HasSubstr("Posumowanie:||||200,00|1||"));
}
