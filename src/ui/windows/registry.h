#pragma once

#include <QHash>
#include <QKeySequence>
#include <QList>
#include <QPointer>
#include <QString>
#include <QWidget>
#include <functional>

/// One module window as the program offers it: menus, toolbar and rights are made from these.
struct ModuleWindow {
    /// How it behaves beside the others.
    enum class Kind {
        Main, ///< one at a time: opening it closes the other main windows, which may refuse
        Companion, ///< stands beside the main window
        Dialog, ///< modal
    };

    QString name; ///< of the command, "actKsiega": what other windows and the remembered windows call it by
    Kind kind = Kind::Main;
    QString caption; ///< in the menu, with "&": "Księg&a - księga przychodów i rozchodów"
    QString shortCaption; ///< on its toolbar button; "" gives it no button
    QString hint; ///< "" takes the caption
    QString icon; ///< its name in the icon theme
    QKeySequence key;
    QString menu = QStringLiteral("&Okna"); ///< or "&Okna/&Biblioteki", "&Ustawienia"
    int place = 0; ///< order in its menu and toolbar; a separator stands before each new hundred
    QString toolbar; ///< "Główne okna", "Dodatkowe okna", "Kasa / Windykacja"
    QString right; ///< column of RIGHTS that allows it: "GO_KS"; "" is open to everybody
    QString firmSwitch; ///< boolean column of FIRM that must be on as well: "KasaWlaczona"
    std::function<bool()> visible; ///< the command is hidden while it answers false
    std::function<bool()> enabled; ///< what must hold beside right and switch

    /// The window to show: `kept<TfrmKasa>`, or a function that chooses between several kept ones.
    std::function<QWidget *()> window;
    /// Shows it, where it is not simply shown: `[](QWidget &w) { … }`.
    std::function<void(QWidget &)> show;
    /// In place of a window: a command that does something else, as printing a blank form.
    std::function<void()> run;
};

/// By the rights of the user's group and the firm's switches.
bool mayOpen(const ModuleWindow &window);
bool mayOpen(const QString &name); ///< false also where there is no such window

/// The program's one window of this class, made on the first call and again when it was deleted.
template <class Window> QWidget *kept()
{
    static QPointer<Window> window;
    if (!window)
        window = new Window;
    return window;
}

/// Picks a row in that window: for the dictionary of a lookup combo, `combo->OnKartotekaClick = pickIn<TfrmForma>`.
template <class Window> int pickIn(int key, int current)
{
    return static_cast<Window *>(kept<Window>())->Choose(key, current);
}

/// The module windows of the program, filled once at start: each module adds its own.
class WindowRegistry {
public:
    static WindowRegistry &instance();

    void add(const ModuleWindow &window);
    /// A dictionary that others choose from: a dialog in "Okna", "Biblioteki".
    void addLibrary(const QString &name, const QString &caption, const QString &icon, int place,
                    const std::function<QWidget *()> &window, const QString &hint = {});
    const QList<ModuleWindow> &all() const { return m_windows; } ///< by menu and place
    const ModuleWindow *find(const QString &name) const; ///< null when there is none

    /// Captions that follow the firm: "Ewidencj&a" in place of "Księg&a".
    void setCaption(const QString &name, const QString &caption, const QString &shortCaption = {});

    /// What the command does. A main or companion window that shows already comes to the front, or closes when it was
    /// the one in use. False when it did not open: the user may not, another main window refused to close, or showing
    /// it failed.
    bool open(const QString &name);
    /// Opens a list window on the row with that key, whatever part of the list it showed.
    bool openOn(const QString &name, int row);
    /// Leads the user back to where he came from once he closes that window. Not when another main window takes its
    /// place, or all are closed.
    void onceClosed(const QString &name, std::function<void()> back);
    bool isOpen(const QString &name) const; ///< its button is pressed
    QWidget *window(const QString &name) const { return m_made.value(name); } ///< shown last by the command, or null
    /// Closes the visible main windows; false as soon as one refuses.
    bool closeMainWindows(const QWidget *except = nullptr);

    /// Runs when a caption changed or a window came or went, so that menus and buttons follow.
    std::function<void()> onChange;

private:
    QList<ModuleWindow> m_windows;
    QHash<QString, QPointer<QWidget>> m_made; ///< by command: the window it showed last
    QHash<QString, std::function<void()>> m_back; ///< see `onceClosed`
};
