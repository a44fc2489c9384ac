#include "core/messages.h"
#include "support/scripted_messages.h"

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
