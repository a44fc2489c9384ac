#include "app/commandbars.h"

#include "core/program.h"
#include "ui/controls/guarded.h"
#include "ui/controls/icons.h"
#include "ui/windows/registry.h"
#include <QMainWindow>
#include <QMenuBar>
#include <QToolBar>
#include <QToolButton>

namespace {

const QStringList topMenus{"&Zbiory", "&Okna", "Rapor&ty", "&Ustawienia", "Pomo&c"};
const QStringList toolbars{"Główne okna", "Kasa / Windykacja", "Dodatkowe okna",
                           "Firmy / Użytkownicy"}; // left to right

/// The underlined letter works alone (`CommandBars::press`). With Alt it belongs to the menus.
void setButtonText(QAction &action, const QString &text)
{
    action.setIconText(text);
    for (QObject *shownBy : action.associatedObjects())
        if (const auto *bar = qobject_cast<QToolBar *>(shownBy))
            if (auto *button = qobject_cast<QToolButton *>(bar->widgetForAction(&action)))
                button->setShortcut({});
}

} // namespace

CommandBars::CommandBars(QMainWindow &window, const QList<Command> &own) : m_window(window)
{
    const QList<ModuleWindow> &modules = WindowRegistry::instance().all();
    for (const QString &title : toolbars)
        if (std::ranges::any_of(modules, [&](const ModuleWindow &module) { return module.toolbar == title; }))
            toolbar(title);

    QList<Entry> entries;
    for (const Command &command : own) {
        auto *action = new QAction(themeIcon(command.icon), command.caption, &window);
        action->setShortcut(command.key);
        action->setVisible(!command.hidden);
        QObject::connect(action, &QAction::triggered, &window, [run = command.run] { guarded(run); });
        m_own.append({action, command.enabled});
        entries.append({command.menu, command.place, action});
    }
    for (const ModuleWindow &module : modules)
        entries.append({module.menu, module.place, moduleAction(module)});
    fillMenus(entries);
}

QAction *CommandBars::moduleAction(const ModuleWindow &module)
{
    auto *action = new QAction(themeIcon(module.icon), module.caption, &m_window);
    action->setShortcut(module.key);
    action->setCheckable(!module.toolbar.isEmpty());
    QObject::connect(action, &QAction::triggered, &m_window, [name = module.name, action] {
        guarded([&] { WindowRegistry::instance().open(name); });
        action->setChecked(WindowRegistry::instance().isOpen(name));
    });
    m_modules.insert(module.name, action);
    if (!module.toolbar.isEmpty())
        toolbar(module.toolbar)->addAction(action);
    return action;
}

void CommandBars::fillMenus(QList<Entry> entries)
{
    for (const QString &title : topMenus)
        m_menus.insert(title, new QMenu(title, &m_window));
    for (qsizetype i = 0; i < entries.size(); ++i) { // grows by the submenus that entries name
        const auto [path, place, action] = entries[i];
        if (m_menus.contains(path))
            continue;
        auto *submenu = new QMenu(path.section(u'/', -1), &m_window);
        m_menus.insert(path, submenu);
        int first = place;
        for (const Entry &other : entries)
            if (other.menu == path)
                first = std::min(first, other.place);
        entries.append({path.section(u'/', 0, -2), first, submenu->menuAction()});
    }
    std::ranges::stable_sort(entries, {}, &Entry::place);
    QHash<QString, int> hundreds;
    for (const auto &[path, place, action] : entries) {
        if (hundreds.contains(path) && hundreds[path] != place / 100)
            m_menus[path]->addSeparator();
        hundreds[path] = place / 100;
        m_menus[path]->addAction(action);
    }
    for (const QString &title : topMenus) {
        if (m_menus[title]->isEmpty())
            continue;
        m_window.menuBar()->addMenu(m_menus[title]);
        QObject::connect(m_menus[title], &QMenu::aboutToShow, &m_window, [] { guarded(program().checkSessionAlive); });
    }
}

QToolBar *CommandBars::toolbar(const QString &title)
{
    if (auto *made = m_window.findChild<QToolBar *>(title))
        return made;
    QToolBar *bar = m_window.addToolBar(title);
    bar->setObjectName(title);
    bar->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
    bar->setIconSize({32, 32});
    return bar;
}

void CommandBars::update(bool ready)
{
    for (const auto &[action, enabled] : m_own)
        action->setEnabled(!enabled || enabled());
    for (const ModuleWindow &module : WindowRegistry::instance().all()) {
        QAction *action = m_modules.value(module.name);
        if (!action)
            continue;
        action->setText(module.caption);
        setButtonText(*action, module.shortCaption);
        action->setToolTip(QString(module.hint.isEmpty() ? module.caption : module.hint).remove(u'&'));
        action->setVisible(!ready || !module.visible || module.visible());
        action->setEnabled(ready && mayOpen(module));
        action->setChecked(WindowRegistry::instance().isOpen(module.name));
    }
    QStringList menus = m_menus.keys();
    std::ranges::sort(menus, std::greater(), &QString::size); // menus before those that they stand in
    for (const QString &path : menus) {
        if (const auto allowed = m_rules.value(path); allowed && !allowed())
            for (QAction *entry : m_menus[path]->actions())
                entry->setEnabled(false);
        m_menus[path]->menuAction()->setEnabled(std::ranges::any_of(m_menus[path]->actions(), [](const QAction *entry) {
            return entry->isEnabled() && !entry->isSeparator();
        }));
    }
}

/// "ł" is typed with two keys, and no button has an "l".
static QChar plainKey(QChar letter)
{
    return letter.toUpper() == u'Ł' ? u'L' : letter.toUpper();
}

bool CommandBars::press(QChar letter)
{
    for (const QToolBar *bar : m_window.findChildren<QToolBar *>())
        for (QAction *action : bar->actions()) {
            const QString caption = action->iconText();
            const auto mark = caption.indexOf(u'&');
            if (mark >= 0 && plainKey(caption[mark + 1]) == plainKey(letter) && action->isEnabled()) {
                action->trigger();
                return true;
            }
        }
    return false;
}
