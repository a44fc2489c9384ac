#pragma once

#include <QAbstractButton>
#include <QApplication>
#include <QDir>
#include <QTest>
#include <QTimer>
#include <QWidget>
#include <functional>
#include <gtest/gtest.h>

// For tests that use windows as a user does: by keyboard.

/// Shows a window and waits until it has the keyboard.
inline void showAndActivate(QWidget &window)
{
    window.show();
    window.activateWindow();
    [[maybe_unused]] const bool active = QTest::qWaitForWindowActive(&window);
}

/// The control that has the keyboard. Without a display no window gets it back by itself when a dialog has closed.
inline QWidget *focused()
{
    if (QWidget *popup = QApplication::activePopupWidget())
        return popup->focusWidget() ? popup->focusWidget() : popup;
    if (!QApplication::focusWidget())
        for (QWidget *window : QApplication::topLevelWidgets())
            if (window->isVisible() && !window->parentWidget())
                showAndActivate(*window);
    return QApplication::focusWidget();
}

inline void press(Qt::Key key, Qt::KeyboardModifiers modifiers = Qt::NoModifier)
{
    QTest::keyClick(focused(), key, modifiers);
    QApplication::processEvents();
}

/// Presses the button with this text, "&" included.
inline void click(const QWidget &window, const QString &text)
{
    for (QAbstractButton *button : window.findChildren<QAbstractButton *>())
        if (button->text() == text)
            return button->click();
    ADD_FAILURE() << "no button is called " << text.toStdString();
}

inline void type(const QString &text)
{
    for (const QChar character : text) { // "ł" has no key of its own
        QKeyEvent down(QEvent::KeyPress, 0, Qt::NoModifier, character);
        QApplication::sendEvent(focused(), &down);
    }
}

/// Runs `inside` once the next dialog shows, while the caller waits for that dialog.
template <class Dialog = QWidget> void inDialog(const std::type_identity_t<std::function<void(Dialog &)>> &inside)
{
    QTimer::singleShot(0, qApp, [inside] {
        QWidget *dialog =
            QApplication::activePopupWidget() ? QApplication::activePopupWidget() : QApplication::activeModalWidget();
        auto *found = dynamic_cast<Dialog *>(dialog);
        if (found && !QApplication::activePopupWidget())
            found->activateWindow();
        const auto ready = [dialog] {
            return QApplication::activePopupWidget() || QApplication::activeWindow() == dialog;
        };
        if (found && QTest::qWaitFor(ready))
            inside(*found);
        else
            inDialog<Dialog>(inside); // not there yet
    });
}

/// Saves what a window looks like, when LIDVAR_PICTURES names a folder.
inline void picture(QWidget &window, const QString &name)
{
    const QString folder = qEnvironmentVariable("LIDVAR_PICTURES");
    if (folder.isEmpty())
        return;
    QApplication::processEvents();
    QDir().mkpath(folder);
    window.grab().save(folder + '/' + name + ".png");
}
