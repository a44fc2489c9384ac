#include "core/settings.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include "transfers/windows/textlibrary.h"

/// They are one window with one layout.
TEST(TextLibrary, EachFieldsListHasItsTitleAndWidth)
{
    const OpenDatabase db;
    const ScriptedMessages user;
    userIni(1).open(db.folder() + "/BIN/user1.ini");
    const auto headed = [](auto &&window) {
        showAndActivate(window);
        const GridColumn column = window.LGrid->columns().at(0);
        window.LGrid->setColumns({column, "@I"}); // closing stores a changed layout
        window.close();
        return column.title + ' ' + QString::number(column.width);
    };
    EXPECT_EQ(headed(TTrescF({.category = 16, .title = "Symbol formularza lub płatności", .width = 220})),
              "Symbol formularza lub płatności 220");
    EXPECT_EQ(headed(TTrescF({.category = 17, .title = "Identyfikacja zobowiązania", .width = 300})),
              "Identyfikacja zobowiązania 300");
    EXPECT_EQ(headed(TMTrescF({.category = 27, .title = "Przyczyny"})), "Przyczyny 353");
    userIni(1).close();
}
