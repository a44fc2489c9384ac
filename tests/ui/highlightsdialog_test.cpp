#include "core/qztable.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include "ui/dialogs/highlightsdialog.h"
#include <QComboBox>
#include <QDialog>

// Named sets of highlighted rows, saved and read back by keyboard.

class HighlightDefinitions : public testing::Test {
protected:
    /// Types into the next dialog that opens, key after key.
    void typeIntoNext(const QString &text, std::initializer_list<Qt::Key> keys, const QString &pictureName = {})
    {
        inDialog<QDialog>([=, sequence = std::vector(keys)](QDialog &dialog) {
            type(text);
            if (!pictureName.isEmpty())
                picture(dialog, pictureName);
            for (const Qt::Key key : sequence)
                press(key);
        });
    }
    static void tabTo(const QString &button)
    {
        for (int tabs = 0; tabs < 10 && focused()->property("text") != button; ++tabs)
            press(Qt::Key_Tab);
    }
    void save(const QString &name, const QList<int> &ids)
    {
        typeIntoNext(name, {Qt::Key_Return});
        saveHighlightDefinition("frmKsiega", ids);
    }

    OpenDatabase database;
    ScriptedMessages user;
};

TEST_F(HighlightDefinitions, AreSavedUnderANameAndReadBack)
{
    typeIntoNext("Zaległe", {Qt::Key_Return}, "highlights-save");
    saveHighlightDefinition("frmKsiega", {3, 12});
    save("Drugie", {7});
    user.answer(Answer::Yes);
    save("Zaległe", {4});
    EXPECT_EQ(user.take(), "? Definicja o podanej nazwie już istnieje. Nadpisać?");

    typeIntoNext("", {Qt::Key_Up, Qt::Key_Return}, "highlights-read");
    EXPECT_EQ(chooseHighlightDefinition("frmKsiega"), QList<int>{4});
    typeIntoNext("", {Qt::Key_Return});
    EXPECT_EQ(chooseHighlightDefinition("frmKsiega"), QList<int>{7}) << "the last one stands ready";
    typeIntoNext("", {Qt::Key_Escape});
    EXPECT_FALSE(chooseHighlightDefinition("frmKsiega"));
    QzTable table("DEFPODSW");
    table.open();
    EXPECT_EQ(table["Nazwa"].asString(), "Zaległe (USER1)");
}

TEST_F(HighlightDefinitions, OfOthersAreShownWhenAskedFor)
{
    save("Moje", {1});
    OpenDatabase::setUser(2);
    typeIntoNext("", {Qt::Key_Tab, Qt::Key_Space, Qt::Key_Return});
    EXPECT_EQ(chooseHighlightDefinition("frmKsiega"), QList<int>{1});
    EXPECT_EQ(user.take(), "W Brak definicji podświetleń w tym oknie dla bieżącego użytkownika.");

    EXPECT_FALSE(chooseHighlightDefinition("frmKontr")) << "everybody's are still asked for, and there is none";
    EXPECT_EQ(user.take(), "W Brak definicji podświetleń w tym oknie.");

    user.answer(Answer::Yes);
    inDialog<QDialog>([](QDialog &dialog) {
        tabTo("&Usuń");
        press(Qt::Key_Space);
        EXPECT_EQ(dialog.findChild<QComboBox *>()->count(), 0);
        tabTo("Definicje wszystkich użytkowników");
        press(Qt::Key_Space); // as it was, for the next test
        press(Qt::Key_Return);
    });
    EXPECT_FALSE(chooseHighlightDefinition("frmKsiega"));
    EXPECT_EQ(user.take(), "? Na pewno chcesz usunąć definicję Moje (USER1)?\nE Brak definicji o podanej nazwie");
}
