/*
 * Drives the dialog that asks how a VAT register is to be printed. Each call queues an answer
 * first and then opens the dialog, and the options that come back are compared with the ticks,
 * dates and keys that were given. The calls build on each other, because accepted answers are kept
 * for the next one.
 */
#include "core/settings.h"
#include "print/windows/bookdialogs.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include "ui/controls/dateedit.h"
#include "ui/dialogs/paneldialog.h"
#include <gmock/gmock.h>

TEST(BookDialogs, AskWhatARegisterShowsAndRememberIt)
{
    const OpenDatabase db;
    userIni(1).open(session().binFile("user1.ini"));
    session().setDates({.periodBegin = {2024, 6, 1}, .periodEnd = {2024, 6, 30}});
    const auto ask = [](Qt::Key key, const QString &tick = {}, QDate from = {}, QDate to = {}) {
        // The answer has to be queued before the call below, which doesn't return until the dialog
        // is closed.
        inDialog<PanelDialog>([=](PanelDialog &dialog) {
            picture(dialog, "register");
            if (!tick.isEmpty())
                click(dialog, tick);
            press(key, key == Qt::Key_PageDown ? Qt::AltModifier : Qt::NoModifier);
        });
        return AskVatRegisterPrintOptions(Book::PurchaseVat, nullptr, from, to);
    };
    // Escape gives no options, and the tick made here must not turn up in the next call.
    EXPECT_FALSE(ask(Qt::Key_Escape, "&Do rozliczenia w nast. miesiącach"));
    const auto options = ask(Qt::Key_PageDown, "&Skrócony (skróty nazw kontrahentów, bez opisu zdarzeń)");
    ASSERT_TRUE(options);
    EXPECT_TRUE(options->shortForm);
    EXPECT_FALSE(options->laterPeriods) << "given up";
    EXPECT_FALSE(options->from.isValid());
    EXPECT_TRUE(ask(Qt::Key_PageDown)->shortForm) << "remembered";
    // A ticked period of one's own starts out with the session's period, so it ends on 30 June.
    EXPECT_EQ(ask(Qt::Key_PageDown, "&Własny okres od")->to, QDate(2024, 6, 30));
    const auto ofDeclaration = ask(Qt::Key_Return, {}, {2024, 4, 1}, {2024, 4, 30});
    ASSERT_TRUE(ofDeclaration) << "one Enter prints the register of the declaration's month";
    EXPECT_EQ(ofDeclaration->from, QDate(2024, 4, 1));

    ScriptedMessages user;
    const QString own = "&Własny okres od";
    inDialog<PanelDialog>([&](PanelDialog &dialog) {
        click(dialog, own);
        // The last date field is the end of the period; 1 May lies before the session's June.
        dialog.findChildren<QzDateEdit *>().last()->setDate({2024, 5, 1});
        dialog.okButton->click();
        // The refusal leaves the dialog open, so the same answer can take the tick away and
        // accept.
        EXPECT_EQ(user.take(), "E Błędny okres wydruku.");
        click(dialog, own);
        dialog.okButton->click();
    });
    const auto withoutOwn = AskVatRegisterPrintOptions(Book::SalesVat, nullptr);
    ASSERT_TRUE(withoutOwn);
    EXPECT_FALSE(withoutOwn->from.isValid()) << "the refused period is given up with its tick";
    userIni(1).close();
}
