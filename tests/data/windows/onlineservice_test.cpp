#include "base/errors.h"
#include "data/windows/newversion.h"
#include "data/windows/onlineservice.h"
#include <gtest/gtest.h>

TEST(OnlineService, MessagesAreWrittenAndRead)
{
    const QByteArray request = soapRequest("SendRecomendation", {{"Tresc", "<Żółw> & co"}});
    EXPECT_EQ(soapAnswer(request)["Tresc"], "<Żółw> & co");
    EXPECT_TRUE(request.contains("urn:OnlineServiceIntf-IOnlineService"));
    EXPECT_THROW(soapAnswer("<a><faultstring>Nie</faultstring></a>"), Error);
    EXPECT_THROW(soapAnswer("<html><p>"), Error);
}

TEST(OnlineService, ANewerProgramIsRecognised)
{
    const QDateTime built(QDate(2024, 5, 10), QTime(8, 0));
    const struct {
        const char *line;
        bool newer;
    } cases[]{
        {"3.08.12 z dnia 01-01-2020 godz.08:00:00 (data", true},
        {"3.08.9 z dnia 10-05-2024 godz.08:00:01 (data", true},
        {"3.08.9 z dnia 10-05-2024 godz.08:00:00 (data", false},
        {"3.08.8 z dnia 01-01-2030 godz.08:00:00 (data", false},
        {"<html>", false},
        {"", false},
    };
    for (const auto &[line, newer] : cases)
        EXPECT_EQ(ProgramRelease::fromLine(line).isNewerThan("3.08.9", built), newer) << line;
    EXPECT_EQ(ProgramRelease::fromLine(cases[0].line).text, "3.08.12 z dnia 01-01-2020 godz.08:00:00");
}
