/*
 * Checks the language of layouts, meaning tags, conditions and loops, and the file format that
 * stores a layout. LayoutText parses a text when constructed and reports wrong commands there;
 * render then fills in the values, so the tests of output and of errors are separate. The tests of
 * files turn a Layout into bytes and back, and also read bytes edited by hand.
 */
#include "base/codepages.h"
#include "templates/layoutfile.h"
#include "templates/layouttext.h"
#include <gtest/gtest.h>

namespace {

// In the rendering tests expected is the output; in the test of errors it is the message, followed
// by " @" and the faulty piece of text.
struct Case {
    QString text;
    QString expected;
};

void expectRendered(std::initializer_list<Case> cases)
{
    const auto row = [](const QString &name, const QString &supplier) {
        return TagValues{{"#K_Nazwa#", name}, {"#K_Dostawca#", supplier}};
    };
    // K_Nazwa exists both here and in the loop's rows, to show which one wins. Pusty holds a
    // non-breaking space, the form in which an empty value is printed.
    const LayoutValues values{
        .tags = {{"#Tytuł#", "Umowa"},
                 {"#Tak#", "Tak"},
                 {"#Nie#", "Nie"},
                 {"#Pusty#", QString(QChar::Nbsp)},
                 {"#K_Nazwa#", QString("A&B #1")},
                 {"#K_Rabat_(%)#", "5,00"},
                 {"#K_Uwagi#", QString("<b>#Tytuł##ENDIF#")}},
        .loops = {{"ŚT - części", {row("x", "Tak"), row("y", "Nie"), row("z", "Tak")}}, {"Puste", {}}}};
    for (const auto &[text, expected] : cases)
        EXPECT_EQ(LayoutText(text).render(values), expected) << text.toStdString();
}

} // namespace

TEST(LayoutText, PutsValuesInPlaceOfTags)
{
    // A number sign that opens no known tag stays as it is, as in colours and entities. Values are
    // put in once and not scanned again.
    expectRendered({
        {"#Tytuł##K_Rabat_(%)#%\n", "Umowa5,00%\n"},
        {"#Obcy# #K_Obcy##Tytuł#", "#Obcy# #K_Obcy#Umowa"},
        {"<td bgcolor=#ffffff>#Tytuł#", "<td bgcolor=#ffffff>Umowa"},
        {"color:#fff; &#8594;#Tytuł# nr ##Tytuł# #", "color:#fff; &#8594;Umowa nr #Umowa #"},
        {"#IF Tak##K_Uwagi##ENDIF#", "&lt;b&gt;#Tytuł##ENDIF#"}, // a value is neither markup nor tags
    });
}

TEST(LayoutText, ChoosesByConditions)
{
    // A command alone on its line, with or without an HTML comment, takes the whole line away;
    // within a line the spaces stay. A bare condition holds for "Tak" but not for "Umowa", and an
    // unknown tag fails even when compared with "". Comparison uses the value before escaping.
    expectRendered({
        {"a\n#IF Tak#<!-- JEŚLI: -->\nb\n  #ELSE#\nc\n#ENDIF#<!-- KONIEC -->\nd", "a\nb\nd"},
        {"a #IF Nie#b#ELSE#c#ENDIF# d", "a c d"},
        {"#IF Tytuł#a#ENDIF##IF Obcy#b#ENDIF##IF Obcy=\"\"#c#ENDIF#", ""},
        {"#IF Tytuł=\"Umowa\"#a#ENDIF##IF Tytuł = \"Umow\"#b#ENDIF#", "a"},
        {"#IF K_Nazwa=\"A&B #1\"#a#ENDIF#", "a"},
        {"#IF Pusty=\"\"#a#ENDIF##IF Tytuł=\"\"#b#ENDIF#", "a"},
        {"#IF Nie##IF Tak#a#ELSE#b#ENDIF##ELSE##IF Nie#c#ELSE#d#ENDIF#e#ENDIF#f", "def"},
        {"#IF Tak#\n#IF Tak#\na\n#ENDIF#\n#ENDIF#", "a\n"},
    });
}

TEST(LayoutText, RepeatsLoopsAndCounts)
{
    // Within a loop the row's value hides the outer one. #Lp# advances only in rows that print it:
    // x and z pass the condition, so z gets 2 and y uses up no number. The last number remains
    // after the loop, and a new loop starts again from 1.
    expectRendered({
        {"#LOOP ŚT - części#<!-- POCZĄTEK PĘTLI -->\n#Lp#.#K_Nazwa# #Tytuł#\n#ENDLOOP#\n#K_Nazwa#",
         "1.x Umowa\n2.y Umowa\n3.z Umowa\nA&amp;B #1"},
        {"a#LOOP Puste#b#ENDLOOP##LOOP Obca#c#ENDLOOP#d", "ad"},
        {"#LOOP ŚT - części##IF K_Dostawca##Lp##K_Nazwa##Lp# #ENDIF##ENDLOOP#razem #Lp#", "1x1 2z2 razem 2"},
        {"#LOOP ŚT - części##Lp##ENDLOOP# #LOOP ŚT - części##Lp##ENDLOOP#", "123 123"},
        {"#IF Nie##LOOP ŚT - części#a#ENDLOOP##ENDIF#b", "b"},
        {"§#Licznik# #IF Nie#§#Licznik# #ENDIF#§#Licznik#", "§1 §2"},
    });
}

TEST(LayoutText, TellsWhereCommandsAreWrong)
{
    for (const auto &[text, expected] : std::initializer_list<Case>{
             {"a\n#IF A#\n#IF B#\n#ENDIF#", "Niezamknięte polecenie warunkowe (brak #ENDIF) @#IF A#"},
             {"#IF A#a#ELSE#b", "Niezamknięte polecenie warunkowe (brak #ENDIF) @#IF A#"},
             {"#LOOP G##IF A##ENDLOOP##ENDIF#", "Niezamknięte polecenie warunkowe (brak #ENDIF) @#IF A#"},
             {"#IF A##LOOP G##ENDIF##ENDLOOP#", "Niezamknięta pętla (brak #ENDLOOP) @#LOOP G#"},
             {"#IF A##ELSE##ELSE##ENDIF#", "Polecenie #ELSE bez #IF @#ELSE#"},
             {"a #ENDIF#", "Polecenie #ENDIF bez #IF @#ENDIF#"},
             {"#ENDLOOP#", "Polecenie #ENDLOOP bez #LOOP @#ENDLOOP#"},
             {"#LOOP G##LOOP H##ENDLOOP##ENDLOOP#", "Pętla nie może zawierać innej pętli @#LOOP H#"},
             {"#IF A=b##ENDIF#", "Błąd składni polecenia (#IF A=b#) @#IF A=b#"},
             {"#LOOP G\n#ENDLOOP#", "Błąd składni polecenia (#LOOP G) @#LOOP G"},
         })
        try {
            // The braces matter: with round brackets this would declare a new variable called text
            // and parse nothing.
            LayoutText{text};
            ADD_FAILURE() << text.toStdString();
        } catch (const LayoutError &error) {
            EXPECT_EQ(error.message + " @" + text.mid(error.position, error.length), expected);
        }
}

TEST(LayoutFile, KeepsSettingsInTwentyLinesBeforeTheText)
{
    const Layout layout{.description = "Żółta #2",
                        .page = {1, 2, 3, 4, true, "Courier New", 9, {.lightCell = 4, .table = 2, .noGreys = true}},
                        .inPrintMenu = false,
                        .header = false,
                        .text = "<P>Łódź\n\n#A#\n"};
    const QByteArray bytes = layoutBytes(layout);
    const QStringList lines = decodeWin1250(bytes).split("\r\n");
    // The value starts after the first number sign, so a description may contain another.
    EXPECT_TRUE(lines[2].endsWith(" #Żółta #2"));
    EXPECT_EQ(lines[20], "<P>Łódź");
    EXPECT_EQ(parseLayout(bytes), layout);

    const auto odd = parseLayout(layoutBytes({.description = "a\nb", .text = "→"}));
    // A line break in the description would push the text off its place after the twenty lines, so
    // it becomes a space.
    EXPECT_EQ(odd->description, "a b");
    EXPECT_EQ(odd->text, "&#8594;") << "not in Windows-1250";
}

TEST(LayoutFile, ReadsWhatAnEditorLeft)
{
    // Five lines and fifteen empty ones make the twenty, so "a" is the text. A margin that isn't a
    // number becomes 15, one of 900 is cut to 100, and empty lines leave the switches on.
    const auto layout = parseLayout("\n\n#Opis\nlewy_margines #x\nprawy_margines#900\n" + QByteArray(15, '\n') + "a");
    EXPECT_EQ(layout->description, "Opis");
    EXPECT_EQ(layout->page.leftMargin, 15);
    EXPECT_EQ(layout->page.rightMargin, 100);
    EXPECT_TRUE(layout->header && layout->footer && layout->inPrintMenu);
    EXPECT_EQ(layout->text, "a");
    EXPECT_FALSE(parseLayout("<HTML>\n</HTML>\n"));
}
