#pragma once

#include <QString>
#include <functional>

class QAction;
class QLabel;
class QMenu;
class QPushButton;

/// Runs what a signal of Qt asks for. An error is shown as every other one, but does not fly through Qt's own code.
void guarded(const std::function<void()> &action);
/// The same for a key: whether something was done with it, or failed.
bool guardedKey(const std::function<bool()> &action);

/// While it lives, the toolbar button shows held down: what it opened is still open.
class ButtonHeld {
public:
    explicit ButtonHeld(QAction &button);
    ~ButtonHeld();
    ButtonHeld(const ButtonHeld &) = delete;

private:
    QAction &m_button;
};

/// A button that does; Enter in another control doesn't press it.
QPushButton *commandButton(const QString &text, const std::function<void()> &click);
QLabel *labelFor(const QString &text, QWidget *control); ///< its letter leads to the control
/// A layout for the parts of a control or page, without a margin of its own.
template <class Layout> Layout *bareLayout(QWidget *around)
{
    auto *layout = new Layout(around);
    layout->setContentsMargins({});
    return layout;
}

void emptyMenu(QMenu &menu); ///< with the menus in it
/// A menu entry that runs `click` so. Its key stands behind a tab: "Nowy\tIns".
QAction *addEntry(QMenu &menu, const QString &text, const std::function<void()> &click);
