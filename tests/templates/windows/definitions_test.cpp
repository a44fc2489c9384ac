// Definitions of documents, of the kinds that several modules have.

#include "data/documentkinds.h"
#include "support/accesskeys.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include "templates/windows/definitions.h"
#include "ui/controls/choicebox.h"
#include <QGroupBox>

TEST(DocumentDefinitions, EachKindHasItsNumbers)
{
    const OpenDatabase database;
    ScriptedMessages user;
    struct Modules : DataModule {
        Modules() : DataModule("dtmTest")
        {
            bindDefinitions(invoices, {5, "Faktura wewnętrzna", {{"", "", "FW/#/RRRR", 261}}});
            bindDefinitions(desks,
                            {7,
                             "Kasa",
                             {{"", "Raporty", "RK/#/RRRR", 751},
                              {"KP", "Dowody KP", "KP/#/RRRR", 750},
                              {"KW", "Dowody KW", "KW/#/RRRR", 750}},
                             true});
        }
        QzTable invoices{*this, "invoices", "DOCTYPE"};
        QzTable desks{*this, "desks", "DOCTYPE"};
    } modules;

    TfrmDocument window;
    showAndActivate(window);
    press(Qt::Key_Insert);
    QzTable &definitions = *window.Table;
    const auto blocks = [&] {
        QStringList titles;
        for (const QGroupBox *block : window.Pozycja->findChildren<QGroupBox *>())
            if (block->isVisible() && block->title().contains(u'o'))
                titles << block->title();
        return titles;
    };
    EXPECT_EQ(definitions["Uklad"].asString(), "FW/#/RRRR");
    picture(window, "definitions-invoice");
    type("Kasa");
    QApplication::processEvents();
    press(Qt::Key_Tab);
    EXPECT_EQ(definitions["UkladKW"].asString(), "KW/#/RRRR");
    EXPECT_TRUE(blocks().contains("Dowody KW"));
    picture(window, "definitions-desk");
    EXPECT_EQ(doubledNow(window), "");
    EXPECT_EQ(definitions["Nazwa"].asString(), "Kasa") << "it was proposed, and follows the kind";
    definitions["Nazwa"] = "Kasa trzecia";
    for (const int slip : {5, 7})
        definitions["Rodzaj"] = slip;
    EXPECT_EQ(definitions["Nazwa"].asString(), "Kasa trzecia");
    definitions["UkladKW"] = "KW";
    EXPECT_THROW(definitions.post(), Error) << "without # every payment would have one number";
    definitions["UkladKW"] = "KW/#";
    press(Qt::Key_PageDown);
    EXPECT_EQ(definitions.state(), DatasetState::Browse);

    modules.desks.EnsureOpen();
    modules.invoices.EnsureOpen();
    EXPECT_EQ(modules.desks.recordCount(), 1);
    EXPECT_EQ(modules.invoices.recordCount(), 0);
    EXPECT_EQ(firstDefinition(7), modules.desks["@I"].asInteger());
    window.close();
    modules.desks.close();
    modules.invoices.close();
}
