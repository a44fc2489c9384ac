/*
 * Covers the small text helpers: padding and cutting, fields and quotes, Polish plurals, amounts
 * in words, bank accounts, tax and personal numbers, addresses and months. Nearly all are plain
 * functions from text to text, so the tests share no state and need no order. Where results are
 * joined into one string, each part shows a different edge of the same function. The account tests
 * lean on one another: the check digits computed by NrbCheckDigits are also what bankAccountFault
 * is given.
 */
#include "base/accounts.h"
#include "base/amounttext.h"
#include "base/errors.h"
#include "base/plurals.h"
#include "base/text.h"
#include "base/yearmonth.h"
#include <gtest/gtest.h>

TEST(Text, ReducesPadsAndCuts)
{
    EXPECT_EQ(LettersAndDigitsOnly(u"Ż1, -b"), "Ż1b");
    EXPECT_EQ(FirstDigitRun(u"FV 012/2024"), "012");
    // Padding also cuts what is too long: both calls with width 2 give ab.
    EXPECT_EQ(PadRight("abc", 5) + PadRight("abc", 2) + PadLeft("abc", 2) + PadZeros("7", 3), "abc  abab007");
    EXPECT_EQ(CenterText(" ab ", 5), " ab  ");
    // Three signs are to be shared out, and the odd one goes to the right.
    EXPECT_EQ(CenterWith("ab", 5, '*'), "*ab**");
    EXPECT_EQ(ShortenMiddle("abcdefghijklmnopqrstuvwxyz0123", 20), "abcdefghij...vwxyz0123");
    // A run at the front shrinks to one space, and the one at the end disappears.
    EXPECT_EQ(CollapseSpaces(" a   b c  "), " a b c");
    EXPECT_EQ(CapitalizeFirst("żÓŁW"), "Żółw");
    // The separator follows each piece, the last one too.
    EXPECT_EQ(SplitIntoChunks("abcde", 2, "-"), "ab-cd-e-");
}

TEST(Text, TakesPartsOut)
{
    QString source = "x 'one' 'two";
    // Taking a part removes it from the source, along with what stood before it. A quote that is
    // never closed still gives its text, but then the source is left as it was, as the third check
    // shows.
    EXPECT_EQ(TakeQuoted(source, '\''), "one");
    EXPECT_EQ(TakeQuoted(source, '\''), "two");
    EXPECT_EQ(source, " 'two");
    EXPECT_EQ(DequoteText("\"a \"b\" c\""), "a \"b\" c");
    // Fields are counted from 1, a comma between | signs doesn't part them, @$% turns into a line
    // break, and a field past the end is empty.
    EXPECT_EQ(CsvField("a,|b,c|,d@$%e", 2) + '/' + CsvField("a,|b,c|,d@$%e", 3) + CsvField("a", 2), "b,c/d\r\ne");
    // Both |13 and |1 stand for a line break. The longer one has to be tried first, or a 3 would
    // be left in the text.
    EXPECT_EQ(DecodePipeLineBreaks("a|13b|1"), "a\r\nb\r\n");
    // The second text closes the tag before opening it, so there is nothing to take out.
    EXPECT_EQ(XmlTagText("a", "<b>1</b><a>2</a>") + XmlTagText("a", "</a><a>"), "2");
}

TEST(Text, CountsNouns)
{
    const auto all = [](auto plural, std::initializer_list<int> numbers) {
        QStringList forms;
        for (int n : numbers)
            forms += plural(n);
        return forms.join(' ');
    };
    // Numbers ending in 2, 3 or 4 take the form dokumenty, except those ending in 12, 13 or 14:
    // hence 22 differs from 12 and 112.
    EXPECT_EQ(all([](int n) { return PluralDokument(n); }, {1, 3, 5, 12, 22, 112}),
              "dokument dokumenty dokumentów dokumentów dokumenty dokumentów");
    EXPECT_EQ(all([](int n) { return AccusativePozycja(n); }, {1, 3, 5, 13, 23}),
              "pozycję pozycje pozycji pozycji pozycje");
    EXPECT_EQ(all([](int n) { return AccusativeFirma(n); }, {1, 2, 5}), "firmę firmy firm");
    EXPECT_EQ(PluralDowodWewnetrzny(12), "dowodów wewnętrznych");
}

TEST(AmountText, InWords)
{
    struct Case {
        Currency amount;
        Words style;
        const char *words;
    };
    // Only 1 itself takes the singular, so 21 is followed by złotych. Grosze are left out when
    // there are none, and złote when there are only grosze. Syllables give three letters to each
    // digit: 1234.05 is *jed*dwa*trz*czt*5/100.
    for (auto [amount, style, words] : std::initializer_list<Case>{
             {1, Words::Zloty, "jeden złoty"},
             {2, Words::Zloty, "dwa złote"},
             {12, Words::Zloty, "dwanaście złotych"},
             {22, Words::Zloty, "dwadzieścia dwa złote"},
             {21, Words::Zloty, "dwadzieścia jeden złotych"},
             {0.01_zl, Words::Zloty, "jeden grosz"},
             {1000, Words::Zloty, "jeden tysiąc złotych"},
             {2000000, Words::Zloty, "dwa miliony złotych"},
             {-1112113.14_zl, Words::Zloty,
              "minus jeden milion sto dwanaście tysięcy sto trzynaście złotych czternaście groszy"},
             {999999999999.99_zl, Words::Zloty,
              "dziewięćset dziewięćdziesiąt dziewięć miliardów dziewięćset dziewięćdziesiąt dziewięć milionów "
              "dziewięćset "
              "dziewięćdziesiąt dziewięć tysięcy dziewięćset dziewięćdziesiąt dziewięć złotych dziewięćdziesiąt "
              "dziewięć groszy"},
             {0, Words::Zloty, "zero złotych"},
             {12.05_zl, Words::Hundredths, "dwanaście 05/100"},
             {-3.5_zl, Words::Hundredths, "minus trzy 50/100"},
             {1234.05_zl, Words::Syllables, "*jed*dwa*trz*czt*5/100"},
             {1.13_zl, Words::Syllables, "*jed*13/100"}, // 1.13 × 100 is 112.99… in binary
             {0, Words::Syllables, "zero"}})
        EXPECT_EQ(CurrencyInWords(style, amount), words);
    // Words go up to miliardy; one grosz more than the largest amount above is refused.
    EXPECT_THROW(CurrencyInWords(Words::Zloty, 1000000000000_zl), Error);
}

TEST(AmountText, PatternsOfTransferOrders)
{
    // A pattern without an N comes out once, from just one of the two functions, so joining them
    // never doubles it.
    EXPECT_EQ(TextBeforeN("**N zł") + '|' + TextAfterN("**N zł") + TextBeforeN("zł") + TextAfterN("zł"), "**| złzł");
}

TEST(Accounts, CheckDigitsOfAccounts)
{
    // The remainder is taken modulo 97 over the digits alone, so spaces in any places don't
    // matter.
    for (const char *right :
         {"94109015220000000052255177", "94 10901522 00000000 52255177", "94 1090 1522 0000 0000 5225 5177"}) {
        EXPECT_TRUE(IsValidNrb(right)) << right;
        EXPECT_EQ(NrbCheckDigits(right, AccountText::Whole), "94");
    }
    EXPECT_EQ(NrbCheckDigits("109015220000000052255177", AccountText::WithoutCheckDigits), "94");
    EXPECT_EQ(NrbCheckDigits("12-10901522-0000000052255177", AccountText::Whole), "94"); // wrong ones are left out
    EXPECT_FALSE(IsValidNrb("84109015220000000052255177"));
    // Hyphens are refused here, although NrbCheckDigits reads past them.
    EXPECT_FALSE(IsValidNrb("94-1090-1522-0000-0000-5225-5177"));
    EXPECT_EQ(NrbCheckDigits("PL94 1090 1522 0000 0000 5225 5177", AccountText::Whole), "94");
    EXPECT_EQ(NrbCheckDigits("1234567", AccountText::Whole), "");
}

TEST(Accounts, LayoutsAndTheirFaults)
{
    struct Case {
        const char *account;
        AccountLayout layout;
        bool right;
    };
    // Groups printed with spaces are known by their look, so wrong check digits leave the layout
    // PrintedNrb and are reported as a fault. The same digits without spaces are Unknown.
    for (auto [account, layout, right] :
         std::initializer_list<Case>{{"10901522-1699986-128-00-0-999", AccountLayout::BankAndAccount, true},
                                     {"94 1090 1522 0000 0000 5225 5177", AccountLayout::PrintedNrb, true},
                                     {"95 1090 1522 0000 0000 5225 5177", AccountLayout::PrintedNrb, false},
                                     {"94109015220000000052255177", AccountLayout::Nrb, true},
                                     {"95109015220000000052255177", AccountLayout::Unknown, false},
                                     {"10901522 0000 0000 5225 5177", AccountLayout::Groups, true},
                                     {"94-10901522-1", AccountLayout::Unknown, false}, // nothing much after the bank
                                     {"94-10901522-12", AccountLayout::CheckBankAccount, false}}) {
        EXPECT_EQ(ClassifyBankAccount(account), layout) << account;
        EXPECT_EQ(bankAccountFault(account, NrbCheckDigits(account, AccountText::Whole)).isEmpty(), right) << account;
    }
}

TEST(Accounts, NumbersOfPayersAndPeople)
{
    EXPECT_EQ(NormalizeNip("PL 526-000-12-46"), "5260001246");
    EXPECT_EQ(NormalizeNip("PL"), "");
    EXPECT_TRUE(isValidNip("526-000-12-46") && !isValidNip("526-000-12-47") && !isValidNip(""));
    // 5·6 + 2·5 + 6·7 + 1·5 = 87, and 87 mod 11 is 10. The last digit is 0, so a remainder cut to
    // one digit would let this number pass.
    EXPECT_FALSE(isValidNip("5260001000")); // a remainder of 10 is never given out
    EXPECT_TRUE(isValidPesel("44051401359") && !isValidPesel("44051401358"));
}

TEST(Accounts, Addresses)
{
    // Positions are counted from 1: "Kraków " takes seven.
    EXPECT_EQ(FindPostalCodePos("Kraków 30-001"), 8);
    // 30-0011 has a digit too many, so the search goes on to the next one.
    EXPECT_EQ(FindPostalCodePos("30-0011 x 30-001 Kraków"), 11);
    // The order is street, house, flat, code, town, post office. The town is named separately only
    // when it differs from the post office.
    EXPECT_EQ(formatAddress({"Polna", "5", "7", "00-001", "Zalesie", "Piaseczno"}),
              "ul.Polna 5/7, Zalesie, 00-001 Piaseczno");
    EXPECT_EQ(formatAddress({"Polna", "5", "", "00-001", "Warszawa", "Warszawa"}), "ul.Polna 5, 00-001 Warszawa");
    // Without a street the town takes its place before the house number, and also stands in for
    // the missing post office.
    EXPECT_EQ(formatAddress({"", "5", "", "00-001", "Zalesie", ""}), "Zalesie 5, 00-001 Zalesie");
    EXPECT_EQ(formatAddress({"Polna", "5", "", "", "", "Piaseczno"}), "ul.Polna 5, Piaseczno");
    EXPECT_EQ(formatAddress({}), "");
}

TEST(TRokMiesiac, StepsOverTheYear)
{
    TRokMiesiac month = TRokMiesiac::of(QDate(2024, 12, 5));
    month.NextMonth();
    EXPECT_EQ(month, (TRokMiesiac{2025, 1}));
    // Months are compared by year first: 2025-1 is after 2024-12, though 1 is less than 12.
    EXPECT_GT(month, TRokMiesiac::of(QDate(2024, 12, 31)));
    month.PriorMonth();
    EXPECT_EQ(month.LastDayDate(), QDate(2024, 12, 31));
}

TEST(Accounts, EveryLayoutIsSplit)
{
    // Expected are the check digits, the bank and the rest, parted by |. The rest keeps its own
    // spaces and hyphens. With 84 in place of 83 the check fails, so the first eight digits,
    // 84101010, are taken for the bank. Four groups alone have no bank at all.
    for (const auto &[account, expected] : {
             std::pair{"83 1010 1023 0000 2613 9510 0000", "83|10101023|0000 2613 9510 0000"},
             {"1010 1023 0000 2613 9510 0000", "|10101023|0000 2613 9510 0000"},
             {"83101010230000261395100000", "83|10101023|0000261395100000"},
             {"83-10101023-26-139", "83|10101023|26-139"},
             {"10101023-26-139-51", "|10101023|26-139-51"},
             {"84101010230000261395100000", "|84101010|30000261395100000"},
             {"0000 2613 9510 0000", "||0000 2613 9510 0000"},
         }) {
        const AccountParts parts = SplitRecipientAccount(account);
        EXPECT_EQ(parts.checkDigits + '|' + parts.bank + '|' + parts.rest, expected);
    }
}
