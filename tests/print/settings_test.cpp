/*
 * Checks that print settings are saved by the kind of a printout and are picked up when a later
 * Printout of that kind is made. Each test gets an empty database folder and a scripted user who
 * collects the warnings.
 */
#include "core/session.h"
#include "print/printout.h"
#include "support/scripted_messages.h"
#include <QTemporaryDir>

namespace {

struct PrintSettings : testing::Test {
    PrintSettings() { session().databaseFolder = folder.path(); }
    // This runs before the members are destroyed, so the session lets go of the folder while it
    // still exists.
    ~PrintSettings() override { session().clear(); }
    QTemporaryDir folder;
    ScriptedMessages user;
};

TEST_F(PrintSettings, OfAKindOutliveThePrintout)
{
    Printout first(219, {.landscape = true});
    first.settings.leftMargin = 25;
    first.settings.fontName = "Times New Roman CE";
    first.settings.colours.noGreys = true;
    SavePrintSettings(first.kind, first.settings);

    // Kind 1219 shares the settings of 219, while 220 below keeps the default margin of 10.
    const Printout second(1219);
    EXPECT_EQ(second.settings.leftMargin, 25);
    EXPECT_TRUE(second.settings.landscape);
    // The ending " CE" of the saved font name is dropped.
    EXPECT_EQ(second.settings.fontName, "Times New Roman");
    EXPECT_EQ(second.settings.colours.colour(CellBgTable), "#bcbcbc");
    EXPECT_EQ(Printout(220).settings.leftMargin, 10);

    ClearPrintSettings(219);
    EXPECT_EQ(Printout(219).settings, second.defaults);
}

TEST_F(PrintSettings, WarnWhereAKindCantBeRead)
{
    SavePrintSettings(212, {.landscape = true, .fontSize = 11});
    // Making the Printout is enough to warn. The orientation given here outweighs the saved
    // landscape.
    Printout(212, {.landscape = false});
    EXPECT_EQ(user.take(),
              "W Wydruk KSIĘGA PRZYCHODÓW I ROZCHODÓW powinien być drukowany w orientacji poziomej.\r"
              "Wydruk w orientacji pionowej może być nieczytelny.\n"
              "W Największa czcionka dozwolona dla wydruku KSIĘGA PRZYCHODÓW I ROZCHODÓW to 10.\r"
              "Przy czcionce o podanym rozmiarze (11) wydruk może być nieczytelny.");
}

} // namespace
