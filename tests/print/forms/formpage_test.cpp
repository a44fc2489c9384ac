/*
 * Builds pages of a small made-up form and reads back the numbers of their boxes. FormBoxes lists
 * the boxes in their order, which gives each its number, and the page's calls then place them by
 * name. A number thus depends on the list and the form's variant, not on what was drawn before.
 */
#include "base/errors.h"
#include "print/forms/formpage.h"
#include "support/formreading.h"
#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

/// A page of a small form of rates, as the lump-sum tax has them.
struct SmallForm {
    // A star repeats a box, so D_p*3 stands for D_p1 to D_p3. An address takes ten numbers: nip is
    // 1, home 2 to 11, seat 12 to 21, and D_p1 is 22. The box last begins with variant 13 and is
    // missing from this one, 12.
    FormBoxes boxes{"nip home.address seat.address D_p*3 D_razem N_p3 N_razem U_p*3 last:13", 12};
    Printout printout{225};
    FormVariant form{"TEST", 12, 12, 0, &boxes};
    // Declared last because it is built from the printout and the form above it.
    FormPage page{printout, 1,
                  form,     {.file = "_t", .pages = 1, .styles = WriteFormPageStylesNagGlow},
                  1,        Row{{"D_p1", QVariant::fromValue(1234567.89_zl)}, {"U_p1", 12.5}, {"seat.town", "Łódź"}}};
};

} // namespace

TEST(FormPage, LaysBoxesOutInAGrid)
{
    SmallForm f;
    FormPage &p = f.page;
    p.showGrosze(true);
    p.section("C. PRZYCHODY");
    p.grid({40, 55, 70, 85, 100});
    p.titles({{"Przychody:", 1, 2}, {"według stawki:", 3}, {"Ogółem", 1, 2}});
    p.titles({"3,0%", "5,5%", "8,5%"});
    p.units({{}, zlotyAndGrosze()});
    p.heavy("R").gridRow("1. z działalności", "D_p*3 D_razem");
    p.gridRow("2. z najmu", "- - N_p3 N_razem");
    // The row's only box is not in this variant, so the whole row is left out.
    p.gridRow("3. nie w tym wariancie", "last - - -");
    p.gridAside("100%", 2);
    p.after(" %").gridRow("4. udział", "U_p*3");
    // Seven boxes do not fit into the grid's four columns beside the label.
    EXPECT_THROW(p.gridRow("6.", "D_p*3 D_razem U_p*3"), Error);
    const QString file = p.save();
    const QString text = pageText(file);
    EXPECT_EQ(boxNumbers(text), (std::vector{22, 23, 24, 25, 26, 27, 28, 29, 30}));
    EXPECT_THAT(text.toStdString(), HasSubstr(">1&nbsp;234&nbsp;567,89<"));
    EXPECT_THAT(text.toStdString(), HasSubstr(">12,50<SPAN style=\"font-weight:normal;\"> %</SPAN><"));
    EXPECT_FALSE(text.contains("nie w tym wariancie"));
    EXPECT_TRUE(fitsOneSheet(file));
}

/// Some forms ask for the residence and for the seat.
TEST(FormPage, HoldsSeveralAddresses)
{
    SmallForm f;
    f.page.section("B. ADRES ZAMIESZKANIA");
    f.page.address("home.");
    f.page.section("C. ADRES SIEDZIBY");
    f.page.height(33).address("seat.");
    const QString text = pageText(f.page.save());
    EXPECT_EQ(boxNumbers(text).size(), 20u);
    EXPECT_THAT(text.section("19. Miejscowo", 1).toStdString(), HasSubstr("class=\"WartoscT\""));
    // The height holds for the ten boxes of the seat and not for those of the residence before it.
    EXPECT_EQ(text.count("height=33"), 10);
    // Both sections begin below a heavy line.
    EXPECT_EQ(text.count("border-top-width:2px"), 3);
}
