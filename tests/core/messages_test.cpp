#include "core/firstlines.h"
#include "core/messages.h"
#include "support/scripted_messages.h"

TEST(Messages, WarningsAboutManyRowsAreOneMessage)
{
    ScriptedMessages user;
    {
        const WarningsTogether together;
        WarningMsg("a");
    }
    EXPECT_EQ(user.take(), "W a");
    {
        const WarningsTogether together;
        WarningMsg("a");
        WarningMsg("b");
        EXPECT_EQ(user.take(), "");
    }
    EXPECT_EQ(user.take(), "D Liczba ostrzeżeń: 2. Pierwsze z nich:\r\n\r\na | a\r\nb");
}

TEST(Messages, GoToWhoeverIsInstalled)
{
    ScriptedMessages user{Answer::No};
    sounds().error = true;
    ErrorMsg("źle", false);
    DetailErrorMsg("nie można", "bo tak");
    sounds() = {};
    WarningMsg("uwaga");
    EXPECT_EQ(ConfirmMsg("Na pewno?", Buttons::YesNo, Answer::No), Answer::No);
    EXPECT_EQ(user.byDefault, Answer::No);
    EXPECT_EQ(user.take(), "E źle\nD nie można | bo tak\nW uwaga\n? Na pewno?");
    EXPECT_EQ(user.beeps, 2);
}

TEST(Messages, AQuestionToNobodyThrows)
{
    EXPECT_ANY_THROW(ConfirmMsg("Na pewno?"));
}

TEST(Messages, TellTheFirstLinesOfALongList)
{
    EXPECT_EQ(firstLines({"a", "b"}, 2), "a\r\nb");
    EXPECT_EQ(firstLines({"a", "b", "c"}, 2), "a\r\nb\r\n… (razem 3)");
}
