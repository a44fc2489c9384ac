/*
 * Checks the numbers of boxes on tax forms, variant by variant, and the small language of lists
 * that gives them. The first tests compare real forms with tables of expected numbers, each row a
 * variant. The later ones use made-up lists to pin down how names, ranges and jumps are read, and
 * what is refused. A box that a variant lacks has the number 0, while a name that the form doesn't
 * know throws an Error.
 */
#include "base/errors.h"
#include "tax/forms.h"
#include <gtest/gtest.h>

TEST(FormBoxes, NumberEachVariantOfVat7)
{
    // the variant's total of output tax, the tax to pay, the refund, what goes to the next period, the signature's name
    // and the last box
    struct Case {
        int variant, outputTax, toPay, refund, next, name, last;
    };
    // Variants 11 to 13 agree in the four tax boxes and differ only from the signature on, so the
    // last two columns tell them apart.
    for (const Case &c : {Case{8, 38, 50, 53, 55, 61, 68},
                          {9, 41, 53, 56, 59, 66, 73},
                          {10, 43, 55, 58, 62, 69, 76},
                          {11, 46, 58, 61, 65, 73, 80},
                          {12, 46, 58, 61, 65, 72, 79},
                          {13, 46, 58, 61, 65, 75, 82}}) {
        const FormBoxes &boxes = *formVariant("VAT-7", c.variant).boxes;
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
        const FormBoxes &boxes = *formVariant("VAT-7D", variant).boxes;
        EXPECT_EQ(boxes.number("V7d_do_zaplaty"), toPay) << variant;
        EXPECT_EQ(boxes.number("NADZP-Kwota"), overpaid) << variant;
        EXPECT_EQ(boxes.number("V_do_przen"), next) << variant;
        EXPECT_EQ(boxes.last(), last) << variant;
    }
}

TEST(FormBoxes, NumberTheAnnualReturn)
{
    // The zeros are expected results: variants 2 and 3 have neither the January advance nor the
    // KRS number, and asking for them must not throw.
    for (auto [variant, tax, toPay, january, krs, last] : {std::array{2, 39, 50, 0, 0, 110},
                                                           {3, 39, 50, 0, 0, 112},
                                                           {4, 47, 63, 89, 109, 114},
                                                           {5, 49, 67, 93, 106, 120},
                                                           {6, 49, 67, 93, 105, 119},
                                                           {7, 49, 66, 92, 104, 117},
                                                           {8, 49, 66, 92, 105, 118},
                                                           {9, 39, 56, 82, 95, 108},
                                                           {10, 39, 55, 81, 94, 107}}) {
        const FormBoxes &boxes = *formVariant("PIT-36L", variant).boxes;
        EXPECT_EQ(boxes.number("tax"), tax) << variant;
        EXPECT_EQ(boxes.number("toPay"), toPay) << variant;
        EXPECT_EQ(boxes.number("advance1"), january) << variant;
        EXPECT_EQ(boxes.number("NumerKRS"), krs) << variant;
        EXPECT_EQ(boxes.last(), last) << variant;
    }
}

TEST(FormBoxes, TellAMissingBoxFromAMisspeltOne)
{
    // "S_ImpTow" came with variant 10, so variant 9 knows the name but has no such box. Small
    // letters find it too. "S_ImpTov" is in no variant and throws.
    EXPECT_FALSE(formVariant("VAT-7", 9).boxes->has("S_ImpTow"));
    EXPECT_TRUE(formVariant("VAT-7", 10).boxes->has("s_imptow"));
    EXPECT_THROW(formVariant("VAT-7", 10).boxes->number("S_ImpTov"), Error);
}

/// A list as forms of several variants need it: boxes that move, runs, addresses and gaps.
TEST(FormBoxes, FollowTheirListInEachVariant)
{
    // A range after ":" limits an entry to some variants, and a single number means from that one
    // on: "=20:13" also moves "last" to 20 in variant 14. "rate*3" makes rate1 to rate3,
    // "month*4-5" makes month4 and month5, and an address takes ten boxes. In variant 12 nip is 1,
    // moved 2, the address 3 to 12, the rates 13 to 15 and the months 16 and 17, which leaves 18
    // for last.
    const QString list = "nip moved:12-13 address:12-13 rate*3 sum:13- month*4-5 moved:14 =20:13 last";
    for (auto [variant, boxes] :
         {std::pair{12, "nip=1 moved=2 country=3 postOffice=12 rate3=15 sum=0 month4=16 last=18"},
          {13, "nip=1 moved=2 country=3 postOffice=12 rate3=15 sum=16 month5=18 last=20"},
          {14, "nip=1 country=0 rate1=2 sum=5 month4=6 moved=8 last=20"}}) {
        const FormBoxes form(list, variant);
        for (const QString &box : QString(boxes).split(' '))
            EXPECT_EQ(form.number(box.section('=', 0, 0)), box.section('=', 1).toInt()) << variant << ' ' << box;
    }
    // "a" is 1, so the address begins at 2 with the country, and the street is its fifth box. The
    // word before the dot becomes part of each name.
    EXPECT_EQ(FormBoxes("a seat.address", 1).number("seat.street"), 6);
}

TEST(FormBoxes, RefuseSlips)
{
    // In turn: a name used twice; the same in variant 13 only, where "a:12" still holds; two
    // ranges that can't be read; and a jump back to 3, which "c" already has.
    for (const char *list : {"a b a", "a:12 b a:13", "a:1x", "a:-", "a b c =3 d"})
        EXPECT_THROW(FormBoxes(list, 13), Error) << list;
}

TEST(Forms, AreNeverTakenForOneAnother)
{
    // The variant changes between June and July 2013, so this catches a limit that is a month off.
    EXPECT_EQ(formOf("VAT-UE", 2013, 6).variant, 2);
    EXPECT_EQ(formOf("VAT-UE", 2013, 7).variant, 3);
    EXPECT_EQ(newestForm("VAT-7K").edition, 14);
    // Numbers beyond the known variants on either side throw, and so does an unknown form, instead
    // of giving the nearest one.
    EXPECT_THROW(formVariant("VAT-7", 15), Error);
    EXPECT_THROW(formVariant("VAT-7", 7), Error);
    EXPECT_THROW(newestForm("VAT-9"), Error);
}
