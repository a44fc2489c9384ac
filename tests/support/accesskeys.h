/*
 * Finds letters that Alt would bring to more than one control. The texts of visible labels,
 * buttons, group boxes and tabs give one letter each, and neighbours that are equal after sorting
 * are doubled. For an entry with tab widgets this is repeated page by page on the whole window, so
 * controls outside the entry count too. The window must be shown, or nothing is visible and the
 * answer is empty.
 */
#pragma once

#include <QAbstractButton>
#include <QGroupBox>
#include <QLabel>
#include <QTabBar>
#include <QTabWidget>

/// The letters that Alt reaches on what shows now.
inline QString mnemonics(const QWidget &window)
{
    QStringList texts;
    const auto add = [&](const auto &widgets) {
        for (const auto *widget : widgets)
            if (widget->isVisible())
                texts << widget->text();
    };
    add(window.findChildren<QLabel *>());
    add(window.findChildren<QAbstractButton *>());
    for (const QGroupBox *box : window.findChildren<QGroupBox *>())
        if (box->isVisible())
            texts << box->title();
    for (const QTabBar *bar : window.findChildren<QTabBar *>())
        for (int tab = 0; bar->isVisible() && tab < bar->count(); ++tab)
            texts << bar->tabText(tab);
    QString letters;
    for (const QString &text : texts)
        if (const auto at = text.indexOf('&'); at >= 0)
            letters += text[at + 1].toUpper();
    // doubledNow() compares neighbours only, so equal letters must stand together: "ABA" becomes
    // "AAB" and gives "A".
    std::ranges::sort(letters);
    return letters;
}

/// Those of them that reach two controls.
inline QString doubledNow(const QWidget &window)
{
    const QString letters = mnemonics(window);
    QString doubled;
    for (qsizetype i = 1; i < letters.size(); ++i)
        if (letters[i] == letters[i - 1])
            doubled += letters[i];
    return doubled;
}

/// Turns to every page of an entry, also inside other pages, and tells the letters that reach two controls there.
inline QString doubledMnemonics(const QWidget &entry)
{
    const auto pagesOf = entry.findChildren<QTabWidget *>();
    if (pagesOf.isEmpty())
        return doubledNow(*entry.window());
    QString doubled;
    for (QTabWidget *tabs : pagesOf)
        for (int page = 0; page < tabs->count(); ++page) {
            // A page's parent is the stack inside the tab widget, hence two parents up. Outer
            // pages must be turned too, or the inner one stays hidden.
            for (QWidget *inner = tabs->widget(page); inner != &entry; inner = inner->parentWidget())
                if (auto *pages = qobject_cast<QTabWidget *>(inner->parentWidget()->parentWidget());
                    pages && pages->indexOf(inner) >= 0)
                    pages->setCurrentWidget(inner);
            if (const QString letters = doubledNow(*entry.window()); !letters.isEmpty())
                doubled += tabs->tabText(page) + ": " + letters + '\n';
        }
    return doubled;
}
