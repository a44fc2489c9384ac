/*
 * Hooks the statements into the program: keeps their data module, sets the handler for the grid
 * menus and adds the menu entry for SQL statements. The windows themselves are fetched when a
 * handler runs.
 */
#include "reports/windows/register.h"

#include "reports/dtmzestaw.h"
#include "reports/usersql.h"
#include "reports/windows/zestawf.h"
#include "reports/windows/zestsql.h"
#include "ui/windows/registry.h"
#include "ui/windows/windowroom.h"

// The class of the window decides how its statements are found; other kinds of window get nothing.
static void showStatements(GridWindow &window)
{
    auto &statements = static_cast<TZestawF &>(*kept<TZestawF>());
    if (auto *list = qobject_cast<TLForm *>(&window))
        statements.ShowForList(*list);
    else if (auto *query = qobject_cast<T_frmQueryForm *>(&window))
        statements.ShowForQuery(*query);
}

static void showSqlWindow()
{
    QWidget &window = *kept<TfrmZestSQL>();
    window.show();
    showOnTop(window);
}

void registerReportWindows(WindowRegistry &windows)
{
    keepDataModule<TdtmZestaw>();
    gridMenus().statements = showStatements;
    // `visible` takes the function itself, not its result at registration.
    windows.add({.name = "actZestSQL",
                 .caption = "Zestawienia SQL",
                 .icon = "code-context",
                 .menu = "Rapor&ty",
                 .place = 150,
                 .visible = mayUseSql,
                 .run = showSqlWindow});
}
