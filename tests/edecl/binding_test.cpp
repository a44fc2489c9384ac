#include "base/errors.h"
#include "edecl/binding.h"
#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(Binding, PutsElementsInTheOrderInWhichTheyAreFirstWritten)
{
    const XmlNode d = NewDeklaracja("xsdVAT712_v10");
    EXPECT_EQ(d.element().toString(), "<Deklaracja></Deklaracja>");
    d["Naglowek"]["KodFormularza"]["kodSystemowy"] = "VAT-7 (11)";
    d["Naglowek"]["KodFormularza"]["kodSystemowy"] = "VAT-7 (12)";
    d["Naglowek"]["KodFormularza"] = "VAT-7";
    d["Naglowek"]["Rok"] = "2012";
    d["Naglowek"]["WariantFormularza"] = 12;
    d["Naglowek"]["Rok"] = "2011";
    EXPECT_EQ(d["Pouczenie"].text(), "");
    EXPECT_EQ(d["Podmiot1"]["OsobaFizyczna"]["NIP"].text(), "") << "and reading it adds nothing";
    EXPECT_EQ(d.element().toString(),
              "<Deklaracja><Naglowek><KodFormularza kodSystemowy=\"VAT-7 (12)\">VAT-7</KodFormularza><Rok>2011</Rok>"
              "<WariantFormularza>12</WariantFormularza></Naglowek></Deklaracja>");
    EXPECT_EQ(d["Naglowek"]["WariantFormularza"].number(), 12);
}

TEST(Binding, RefusesWhatTheSchemaDoesNotKnow)
{
    const XmlNode d = NewDeklaracja("xsdVAT7K5_v10");
    EXPECT_THROW(NewDeklaracja("xsdVAT7K9_v10"), Error);
    EXPECT_THROW(d["Naglowek"]["Miesiac"], Error);
    EXPECT_THROW(d["Naglowek"]["KodFormularza"]["wersjaSchemy"], Error);
    EXPECT_THROW(d["PozycjeSzczegolowe"]["P_73"], Error);
    EXPECT_THROW(d["PozycjeSzczegolowe"]["P_72"] = "1", Error);
    EXPECT_THROW(d["PozycjeSzczegolowe"]["P_72"] = 128, Error);
    EXPECT_THROW(d["PozycjeSzczegolowe"]["P_65"] = 1, Error);
    EXPECT_THROW(d["Naglowek"] = "x", Error);
    EXPECT_THROW(d["Naglowek"]["Kwartal"].number(), Error);
    EXPECT_EQ(d.element().toString(), "<Deklaracja></Deklaracja>");
}

TEST(Binding, KeepsRepeatedElementsAmongTheirSiblings)
{
    const XmlNode container = NewDeklaracja("xsdPIT2815_v10")["Zalaczniki"];
    const XmlNodeList list = container.list("Zalacznik_PIT-28_B");
    container["Zalacznik_PIT-28_A"]["Naglowek"]["KodFormularza"]["wersjaSchemy"] = "1-0";
    container["Zalacznik_ORD-ZU"]["PozycjeSzczegolowe"]["P_13"] = "x";
    list.Insert(1)["PozycjeSzczegolowe"]["P_7"] = "first";
    list.Add()["PozycjeSzczegolowe"]["P_7"] = "last";
    EXPECT_EQ(list.Count(), 2);
    EXPECT_EQ(list.Items(0)["PozycjeSzczegolowe"]["P_7"].text(), "first");
    EXPECT_THROW(list.Items(2), Error);
    EXPECT_THROW(container["Zalacznik_PIT-28_B"], Error);

    QStringList names;
    for (const XmlElement &child : container.element().children)
        names << child.name;
    EXPECT_THAT(names,
                ElementsAre("Zalacznik_PIT-28_A", "Zalacznik_PIT-28_B", "Zalacznik_ORD-ZU", "Zalacznik_PIT-28_B"));
}

/// How many positions each schema has, and how many of them are small and unsigned integers.
TEST(Schemas, HaveThePositionsOfTheirForms)
{
    struct Case {
        const char *schema, *path;
        int all, small, large;
        const char *last;
    };
    for (const Case &c : {
             Case{"xsdVAT79_v20", "", 46, 6, 0, "P_65"},
             {"xsdVAT710_v10", "", 49, 6, 0, "P_68"},
             {"xsdVAT7K5_v10", "", 53, 7, 0, "P_72"},
             {"xsdVAT712_v10", "", 52, 6, 0, "P_71"},
             {"xsdVAT712_v10", "Zalaczniki/Wniosek_VAT-ZZ", 3, 1, 0, "P_10"},
             {"xsdVAT7D1_v10", "", 56, 8, 0, "P_75"},
             {"xsdVAT7D2_v10", "", 60, 9, 0, "P_79"},
             {"xsdVAT7D3_v10", "", 59, 8, 0, "P_78"},
             {"xsdVAT7D3_v10", "Zalaczniki/Wniosek_NAD-ZP", 2, 0, 0, "P_9"},
             {"xsdPIT36L6_v10", "", 96, 5, 4, "P_115"},
             {"xsdPIT36L6_v10", "Zalaczniki/Zalacznik_PIT_B", 50, 0, 0, "P_56"},
             {"xsdPIT36L7_v10", "", 95, 4, 4, "P_113"},
             {"xsdPIT36L7_v10", "Zalaczniki/Zalacznik_PIT_B", 50, 0, 0, "P_55"},
             {"xsdPIT36L8_v10", "", 96, 4, 4, "P_114"},
             {"xsdPIT36L9_v10", "", 96, 4, 4, "P_104"},
             {"xsdPIT36L10_v10", "", 95, 4, 4, "P_103"},
             {"xsdPIT2815_v10", "", 122, 5, 7, "P_141"},
             {"xsdPIT2816_v10", "", 120, 5, 5, "P_138"},
             {"xsdPIT2816_v10", "Zalaczniki/Zalacznik_PIT-28_A", 16, 0, 0, "P_21"},
             {"xsdPIT2816_v10", "Zalaczniki/Zalacznik_PIT-28_B", 97, 0, 0, "P_102"},
             {"xsdPIT2818_v10", "Zalaczniki/Zalacznik_PIT-28_B", 71, 0, 0, "P_76"},
         }) {
        const ElementType *type = &schemaRoot(c.schema);
        for (const QString &name : QString(c.path).split('/', Qt::SkipEmptyParts))
            type = type->child(name);
        const auto &positions = type->child("PozycjeSzczegolowe")->children;
        const auto count = [&](ElementType::Value value) {
            return std::count_if(positions.begin(), positions.end(), [=](auto &p) { return p.value == value; });
        };
        EXPECT_EQ(int(positions.size()), c.all) << c.schema << c.path;
        EXPECT_EQ(count(ElementType::Value::SmallInteger), c.small) << c.schema << c.path;
        EXPECT_EQ(count(ElementType::Value::UnsignedInteger), c.large) << c.schema << c.path;
        EXPECT_EQ(positions.back().name, c.last) << c.schema << c.path;
    }
}
