#include "app/program.h"
#include "base/files.h"
#include "core/opendatabase.h"
#include "maintenance/coherence.h"
#include "maintenance/windows/vercoherrors.h"
#include "maintenance/windows/verifycoherence.h"
#include <QLabel>
#include <gmock/gmock.h>

using testing::HasSubstr;

/// The books are checked as soon as the window shows; what is wrong can be looked at, and mended.
TEST_F(Program, ChecksAndMendsItsBooks)
{
    start();
    database().exec(R"(INSERT INTO firm."KSIEGA"("@I","Nr dowodu","Data wpisu","Rodzaj","VatSumaNetto")
                       VALUES(1,'FV 1','2024-05-06',1,10))");
    user.answer(Answer::Yes);
    inDialog<TfrmVerifyCoherence>([&](TfrmVerifyCoherence &dialog) {
        QApplication::processEvents();
        EXPECT_EQ(user.take(), "E Weryfikacja zakończona. Wykryto błędy.");
        picture(dialog, "coherence");
        click(dialog, "...");
        auto *list = dialog.findChild<TfrmVerCohErrors *>();
        ASSERT_TRUE(list);
        picture(*list, "coherence_errors");
        EXPECT_EQ(list->Query["Nr dowodu"].asString(), "FV 1");
        list->close();
        click(dialog, "&Napraw");
        EXPECT_THAT(user.take().toStdString(), HasSubstr("Nie wykryto żadnych błędów."));
        picture(dialog, "coherence_mended");
        click(dialog, "&Zakończ");
    });
    for (QAction *action : window->findChildren<QAction *>())
        if (action->text() == "Weryfikacja spójności danych")
            action->trigger();
    EXPECT_TRUE(database().value(R"(SELECT "VatSumaNetto" FROM firm."KSIEGA")").isNull());
    EXPECT_THAT(readFile(coherenceReportFile()).toStdString(), HasSubstr("- 1; FV 1; "));
}
