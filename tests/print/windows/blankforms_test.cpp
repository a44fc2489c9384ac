/*
 * Prints blank forms through printBlankForm and searches the text of the written pages. One test
 * goes through the whole menu and checks title, variant and empty fields; the other looks for box
 * numbers that occur twice on a page.
 */
#include "print/windows/blankforms.h"

#include "support/formreading.h"
#include "support/scripted_messages.h"

/// Every form of the menu: its caption names the variant that is printed, nothing is filled and nobody is asked.
TEST(BlankForms, PrintTheVariantOfTheirCaption)
{
    ScriptedMessages user;
    for (const BlankForm &form : blankForms()) {
        Printout printout(form.code, form.settings);
        printout.noPictures = true;
        printBlankForm(printout);
        // Stops here when nothing was printed, since the next line takes the first document.
        ASSERT_FALSE(printout.documents().empty()) << form.caption.toStdString();
        for (const PrintoutPage &written : printout.documents()[0].pages) {
            const QString page = pageText(written.file);
            EXPECT_TRUE(page.contains("<TITLE>" + form.caption.section(u' ', 0, 0))) << form.caption.toStdString();
            // The first word of a caption is the title and the rest is the variant: "AB 12 C"
            // gives "AB" and "12 C".
            const QString variant = form.caption.section(u' ', 1);
            EXPECT_TRUE(variant.isEmpty() || page.contains("<SUB>" + variant + "</SUB>")) << "in the box of the form";
            // A value counts as empty when its tag is followed by another tag, by a lone &nbsp; or
            // by an underscore. So "12" is found as filled, and so is "&nbsp;12".
            static const QRegularExpression filled("class=\"Wartosc[LT]\"[^>]*>(?!&nbsp;<|<|_)");
            EXPECT_FALSE(page.contains(filled)) << filled.match(page).captured().toStdString();
            EXPECT_FALSE(page.contains("[x]")) << form.caption.toStdString();
        }
    }
    EXPECT_EQ(user.take(), "");
}

TEST(BlankForms, NumberTheBoxesOfAPayersRegistrationOnce)
{
    for (const int code : {PrintKind::VatR, PrintKind::VatRUE, PrintKind::VatZ}) {
        Printout printout(code);
        printBlankForm(printout);
        for (const PrintoutPage &written : printout.documents()[0].pages) {
            static const QRegularExpression number(">(\\d+)\\. ?[A-ZŁŚŻ<]");
            // The set starts anew on each page, so a number may return on another page of the
            // form.
            QSet<QString> numbers;
            for (const auto &box : number.globalMatch(pageText(written.file))) {
                EXPECT_FALSE(numbers.contains(box.captured(1))) << code << ": " << box.captured(1).toStdString();
                numbers << box.captured(1);
            }
            // Without this the test would also pass if the pattern found no numbers at all.
            EXPECT_GT(numbers.size(), 5);
        }
    }
}
