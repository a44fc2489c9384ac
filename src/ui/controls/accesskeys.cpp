#include "ui/controls/accesskeys.h"

#include <QGroupBox>
#include <QLabel>
#include <QPushButton>
#include <QStackedWidget>
#include <QTabBar>

/// Also what stands on another page of its tabs.
static bool canShow(const QWidget &control, const QWidget &window)
{
    for (const QWidget *part = &control; part && part != &window; part = part->parentWidget())
        if (part->isHidden() && !qobject_cast<const QStackedWidget *>(part->parentWidget()))
            return false;
    return true;
}

static QString takenLetters(const QWidget &window)
{
    QStringList texts;
    for (const QLabel *label : window.findChildren<QLabel *>())
        if (label->buddy() && canShow(*label, window))
            texts << label->text();
    for (const QAbstractButton *button : window.findChildren<QAbstractButton *>())
        if (canShow(*button, window))
            texts << button->text();
    for (const QGroupBox *box : window.findChildren<QGroupBox *>())
        if (canShow(*box, window))
            texts << box->title();
    for (const QTabBar *bar : window.findChildren<QTabBar *>())
        for (int tab = 0; canShow(*bar, window) && tab < bar->count(); ++tab)
            texts << bar->tabText(tab);
    QString letters;
    for (const QString &text : texts)
        if (const auto mark = text.indexOf(u'&'); mark >= 0)
            letters += text.mid(mark + 1, 1).toUpper();
    return letters;
}

void giveAccessKeys(QWidget &window)
{
    QList<QPushButton *> buttons = window.findChildren<QPushButton *>();
    std::ranges::stable_partition(buttons, [](const QPushButton *button) { return button->text() == "OK"; });
    QString taken = takenLetters(window);
    for (QPushButton *button : buttons) {
        const QString caption = button->text();
        if (caption.contains(u'&'))
            continue;
        const auto isFree = [&taken](QChar letter) { // Alt and "ł" are three keys
            return letter.toUpper() >= u'A' && letter.toUpper() <= u'Z' && !taken.contains(letter.toUpper());
        };
        const auto letter = std::ranges::find_if(caption, isFree);
        if (letter == caption.end())
            continue;
        taken += letter->toUpper();
        button->setText(QString(caption).insert(letter - caption.begin(), u'&'));
    }
}
