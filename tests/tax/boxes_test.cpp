#include "base/errors.h"
#include "tax/boxes.h"
#include <gtest/gtest.h>

TEST(FormBoxes, NumberEachVariantOfVat7)
{
    // the variant's total of output tax, the tax to pay, the refund, what goes to the next period, the signature's name
    // and the last box
    struct Case {
        int variant, outputTax, toPay, refund, next, name, last;
    };
    for (const Case &c : {Case{8, 38, 50, 53, 55, 61, 68},
                          {9, 41, 53, 56, 59, 66, 73},
                          {10, 43, 55, 58, 62, 69, 76},
                          {11, 46, 58, 61, 65, 73, 80},
                          {12, 46, 58, 61, 65, 72, 79},
                          {13, 46, 58, 61, 65, 75, 82}}) {
        const FormBoxes &boxes = vat7Boxes(c.variant);
        EXPECT_EQ(boxes.number("Vs_razem"), c.outputTax) << c.variant;
        EXPECT_EQ(boxes.number("V_do_zaplaty"), c.toPay) << c.variant;
        EXPECT_EQ(boxes.number("V_do_zwrotu"), c.refund) << c.variant;
        EXPECT_EQ(boxes.number("V_do_przen"), c.next) << c.variant;
        EXPECT_EQ(boxes.number("Imie"), c.name) << c.variant;
        EXPECT_EQ(boxes.last(), c.last) << c.variant;
    }
}

TEST(FormBoxes, NumberTheAdvancesOfVat7D)
{
    for (auto [variant, toPay, overpaid, next, last] : {std::array{1, 58, 61, 68, 83},
                                                        {2, 61, 64, 71, 87},
                                                        {3, 61, 64, 71, 86},
                                                        {4, 61, 64, 71, 89},
                                                        {5, 51, 54, 61, 79}}) {
        const FormBoxes &boxes = vat7dBoxes(variant);
        EXPECT_EQ(boxes.number("V7d_do_zaplaty"), toPay) << variant;
        EXPECT_EQ(boxes.number("NADZP-Kwota"), overpaid) << variant;
        EXPECT_EQ(boxes.number("V_do_przen"), next) << variant;
        EXPECT_EQ(boxes.last(), last) << variant;
    }
}

TEST(FormBoxes, NumberTheAnnualReturn)
{
    for (auto [variant, tax, toPay, january, krs, last] :
         {std::array{9, 39, 56, 82, 95, 108}, {10, 39, 55, 81, 94, 107}}) {
        const FormBoxes &boxes = pit36lBoxes(variant);
        EXPECT_EQ(boxes.number("tax"), tax) << variant;
        EXPECT_EQ(boxes.number("toPay"), toPay) << variant;
        EXPECT_EQ(boxes.number("advance1"), january) << variant;
        EXPECT_EQ(boxes.number("NumerKRS"), krs) << variant;
        EXPECT_EQ(boxes.last(), last) << variant;
    }
}

TEST(FormBoxes, TellAMissingBoxFromAMisspeltOne)
{
    EXPECT_FALSE(vat7Boxes(9).has("S_ImpTow"));
    EXPECT_TRUE(vat7Boxes(10).has("s_imptow"));
    EXPECT_THROW(vat7Boxes(10).number("S_ImpTov"), Error);
}
