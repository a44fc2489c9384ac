#include "data/parameters.h"

#include "data/prefilled.h"
#include "data/windows/parameters.h"
#include "support/day.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include <QLabel>

TEST(ParametersWindow, ASetOfParametersIsAddedAndTheOldOnesAreOutdated)
{
    const OpenDatabase db;
    ScriptedMessages user;
    fillDictionaries();
    TParametryF window;
    window.ShowWindow();
    showAndActivate(window);
    EXPECT_TRUE(std::ranges::any_of(window.findChildren<QLabel *>(), [](const QLabel *label) {
        return label->isVisible() && label->text().startsWith("Parametry kończą się 31-12-2021");
    }));
    picture(window, "parameters");
    press(Qt::Key_Insert);
    for (QTabWidget *pages : window.Pozycja->findChildren<QTabWidget *>())
        for (int page = 0; page < pages->count(); ++page) {
            pages->setCurrentIndex(page);
            picture(window, "parameters-" + QString::number(page));
        }
    user.answer(Answer::Yes); // store it?
    user.answer(Answer::Yes); // make it the active one?
    press(Qt::Key_PageDown);
    const QzTable &sets = dataModule<TdtmParam>().tblParam;
    EXPECT_EQ(sets["Od"].asDate(), day("1.1.2022"));
    EXPECT_EQ(database().value(R"(SELECT sum("Aktywny") FROM bin."PARAM")").toInt(), 1);
    EXPECT_TRUE(sets["Aktywny"].asBoolean());
    user.take();
    window.close();
}
