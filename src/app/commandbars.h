#pragma once

#include <QHash>
#include <QKeySequence>
#include <QList>
#include <QString>
#include <functional>

class QAction;
class QMainWindow;
class QMenu;
class QToolBar;
struct ModuleWindow;

/// An entry of the menus that is not a module window.
struct Command {
    QString menu; ///< "&Zbiory", or "&Zbiory/&Narzędzia"
    int place = 0; ///< order in its menu; a separator stands before each new hundred
    QString caption;
    QString icon; ///< its name in the icon theme
    std::function<void()> run;
    std::function<bool()> enabled; ///< empty: always
    QKeySequence key;
    bool hidden = false;
};

/// The menus and toolbars of the main window, made from its own commands and the registry of module windows. A submenu
/// stands where its first entry's place puts it.
class CommandBars {
public:
    CommandBars(QMainWindow &window, const QList<Command> &own);

    /// Captions, rights, the firm's switches, and which buttons are pressed. `ready`: a database is open.
    void update(bool ready);
    /// Runs the enabled toolbar button whose caption has this letter underlined.
    bool press(QChar letter);
    QMenu *menu(const QString &path) const { return m_menus.value(path); }
    /// A whole menu is closed while this answers false.
    void closeMenuUnless(const QString &path, std::function<bool()> allowed) { m_rules[path] = std::move(allowed); }
    QToolBar *toolbar(const QString &title); ///< made when there is none yet

private:
    struct Entry {
        QString menu;
        int place;
        QAction *action;
    };
    void fillMenus(QList<Entry> entries);
    QAction *moduleAction(const ModuleWindow &module);

    QMainWindow &m_window;
    QHash<QString, QMenu *> m_menus; ///< by path
    QHash<QString, std::function<bool()>> m_rules; ///< by path of the menu
    QList<std::pair<QAction *, std::function<bool()>>> m_own;
    QHash<QString, QAction *> m_modules; ///< by command name
};
