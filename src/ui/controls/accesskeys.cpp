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

static QChar letterOf(const QString &caption)
{
    return caption.section(u'&', 1).left(1).toUpper().append(u' ').front();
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
        letters += letterOf(text);
    return letters;
}

/// The caption with the first of its letters that nobody has yet; without one when all are taken.
static QString withFreeLetter(QString caption, QString &taken)
{
    const auto isFree = [&taken](QChar letter) { // Alt and "ł" are three keys
        return letter.toUpper() >= u'A' && letter.toUpper() <= u'Z' && !taken.contains(letter.toUpper());
    };
    const auto letter = std::ranges::find_if(std::as_const(caption), isFree);
    if (letter == caption.cend())
        return caption;
    taken += letter->toUpper();
    return caption.insert(letter - caption.cbegin(), u'&');
}

/// Whoever has the letter of "OK" takes another one.
static void yieldTo(const QPushButton &ok, const QWidget &window, QString &taken)
{
    const auto yield = [&](auto *control) {
        if (static_cast<const QWidget *>(control) != &ok && letterOf(control->text()) == u'O')
            control->setText(withFreeLetter(control->text().remove(u'&'), taken));
    };
    for (QLabel *label : window.findChildren<QLabel *>())
        if (label->buddy())
            yield(label);
    for (QAbstractButton *button : window.findChildren<QAbstractButton *>())
        yield(button);
    for (QTabBar *bar : window.findChildren<QTabBar *>())
        for (int tab = 0; tab < bar->count(); ++tab)
            if (letterOf(bar->tabText(tab)) == u'O')
                bar->setTabText(tab, withFreeLetter(bar->tabText(tab).remove(u'&'), taken));
}

void giveAccessKeys(QWidget &window)
{
    const QList<QPushButton *> buttons = window.findChildren<QPushButton *>();
    QString taken = takenLetters(window);
    for (QPushButton *button : buttons)
        if (button->text().remove(u'&') == "OK") {
            button->setText("&OK");
            taken += u'O';
            yieldTo(*button, window, taken);
        }
    for (QPushButton *button : buttons)
        if (!button->text().contains(u'&'))
            button->setText(withFreeLetter(button->text(), taken));
}

bool useAccessKey(const QWidget &window, QChar letter)
{
    const auto isCalled = [letter](const QWidget *control, const QString &caption) {
        return control->isVisible() && control->isEnabled() && letterOf(caption) == letter.toUpper();
    };
    for (const QLabel *label : window.findChildren<QLabel *>())
        if (label->buddy() && isCalled(label, label->text())) {
            label->buddy()->setFocus(Qt::ShortcutFocusReason);
            return true;
        }
    for (QAbstractButton *button : window.findChildren<QAbstractButton *>())
        if (isCalled(button, button->text())) {
            button->setFocus(Qt::ShortcutFocusReason);
            button->click();
            return true;
        }
    for (QTabBar *bar : window.findChildren<QTabBar *>())
        for (int tab = 0; tab < bar->count(); ++tab)
            if (isCalled(bar, bar->tabText(tab))) {
                bar->setCurrentIndex(tab);
                return true;
            }
    return false;
}
