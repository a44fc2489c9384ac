#include "data/windows/help.h"

#include "base/files.h"
#include "support/windows.h"
#include <QDir>
#include <QDirIterator>
#include <QLineEdit>
#include <QRegularExpression>
#include <QTextBrowser>
#include <gtest/gtest.h>

namespace {

/// Letters that open a menu or a control aren't shown as "&".
QString asShown(QString text)
{
    return text.remove('&').simplified().toLower();
}

/// All texts that the program can show, each in a line of its own: what stands in quotes, and the tables' texts.
QString programTexts()
{
    static const QRegularExpression literal(R"~("((?:[^"\\\n]|\\.)*)"(?:\s*"((?:[^"\\\n]|\\.)*)")*)~"),
        joint(R"~("\s*")~"), comment(R"((?<!\S)//[^\n]*)");
    QString texts;
    QDirIterator files(LIDVAR_SOURCES, {"*.cpp", "*.h", "*.txt"}, QDir::Files, QDirIterator::Subdirectories);
    while (files.hasNext()) {
        const QString file = files.next(), text = QString::fromUtf8(readFile(file)).remove(comment);
        if (file.endsWith(".txt"))
            texts += asShown(text) + '\n';
        else
            for (const QRegularExpressionMatch &found : literal.globalMatch(text))
                texts += asShown(found.captured().remove(joint)) + '\n';
    }
    return texts;
}

} // namespace

/// Who reads the help looks for these words in the windows. „Zbiory – Archiwizacja” is a way: each step is looked for.
TEST(Help, QuotesWhatTheProgramShows)
{
    static const QRegularExpression quoted("„([^”]+)”"), markup("<[^>]+>");
    const QString texts = programTexts();
    helpWindow();
    for (const QString &module : QDir(":/help").entryList())
        for (const QRegularExpressionMatch &found : quoted.globalMatch(QString::fromUtf8(readFile(":/help/" + module))))
            for (const QString &words : asShown(found.captured(1).remove(markup)).split(" – ")) {
                const QRegularExpression whole("(?<!\\w)" + QRegularExpression::escape(words) + "(?!\\w)",
                                               QRegularExpression::UseUnicodePropertiesOption);
                EXPECT_TRUE(texts.contains(whole)) << module.toStdString() << ": " << words.toStdString();
            }
}

TEST(Help, ShowsWhatIsSoughtWithTheLinesAroundIt)
{
    QWidget &window = *helpWindow();
    showAndActivate(window);
    const auto &page = *window.findChild<QTextBrowser *>();
    window.findChild<QLineEdit *>()->setFocus();
    type("konwerter"); // far down
    for (int hit = 1; hit <= 2; ++hit) {
        EXPECT_EQ(page.textCursor().selectedText().toLower(), "konwerter");
        EXPECT_NEAR(page.cursorRect().center().y(), page.viewport()->height() / 2, 2) << hit;
        press(Qt::Key_Return);
    }
}
