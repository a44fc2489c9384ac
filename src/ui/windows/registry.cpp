/*
 * Holds the commands of the modules in menu order and opens, brings forward or closes their
 * windows. open checks the rights, gets the window from the command, closes other main windows if
 * need be, and shows it. A watcher put on each window reports its showing and hiding through
 * onChange, and on closing runs the step that onceClosed left for that command. The windows made
 * are held by QPointer, so a deleted one reads as null.
 */
#include "ui/windows/registry.h"

#include "core/program.h"
#include "core/session.h"
#include "core/tablehelpers.h"
#include "ui/controls/guarded.h"
#include "ui/controls/icons.h"
#include "ui/windows/tlform.h"
#include "ui/windows/windowroom.h"
#include <QEvent>
#include <QTimer>

WindowRegistry &WindowRegistry::instance()
{
    static WindowRegistry registry;
    return registry;
}

// Keeps the list sorted by menu, then place; an equal place goes behind those already there. With
// places 10 and 20, another 10 lands between them. Adding may move the list in memory, so a
// pointer from find must not be held across it.
void WindowRegistry::add(const ModuleWindow &window)
{
    const auto before = [](const ModuleWindow &a, const ModuleWindow &b) {
        return std::tie(a.menu, a.place) < std::tie(b.menu, b.place);
    };
    m_windows.insert(std::upper_bound(m_windows.begin(), m_windows.end(), window, before), window);
}

void WindowRegistry::addLibrary(const QString &name, const QString &caption, const QString &icon, int place,
                                const std::function<QWidget *()> &window, const QString &hint)
{
    // No right and no short caption are set, so a library is open to everybody and gets no toolbar
    // button.
    add({.name = name,
         .kind = ModuleWindow::Kind::Dialog,
         .caption = caption,
         .hint = hint,
         .icon = icon,
         .menu = "&Okna/&Biblioteki",
         .place = place,
         .window = window});
}

// A condition left empty counts as met. `visible` is not asked here, so a hidden command may still
// be opened by name.
bool mayOpen(const ModuleWindow &window)
{
    return (window.right.isEmpty() || hasRight(window.right))
        && (window.firmSwitch.isEmpty() || GetFirmBoolean(window.firmSwitch)) && (!window.enabled || window.enabled());
}

bool mayOpen(const QString &name)
{
    const ModuleWindow *window = WindowRegistry::instance().find(name);
    return window && mayOpen(*window);
}

const ModuleWindow *WindowRegistry::find(const QString &name) const
{
    const auto found = std::ranges::find(m_windows, name, &ModuleWindow::name);
    return found == m_windows.end() ? nullptr : &*found;
}

void WindowRegistry::setCaption(const QString &name, const QString &caption, const QString &shortCaption)
{
    // An empty short caption leaves the old one in place.
    for (ModuleWindow &window : m_windows)
        if (window.name == name) {
            window.caption = caption;
            window.shortCaption = shortCaption.isEmpty() ? window.shortCaption : shortCaption;
        }
    if (onChange)
        onChange();
}

namespace {

/// Tells the registry when a window comes or goes, whoever shows or closes it.
class ShowWatcher : public QObject {
public:
    // The watcher is a child of the window and goes with it.
    ShowWatcher(QWidget *window, std::function<void()> closed) : QObject(window), m_closed(std::move(closed)) { }
    bool eventFilter(QObject *, QEvent *event) override
    {
        const auto &registry = WindowRegistry::instance();
        if ((event->type() == QEvent::Show || event->type() == QEvent::Hide) && registry.onChange)
            registry.onChange();
        if (event->type() == QEvent::Hide && !event->spontaneous()) // else the desktop made it an icon
            m_closed();
        // False lets the window handle the event as usual.
        return false;
    }

private:
    std::function<void()> m_closed;
};

void show(const ModuleWindow &command, QWidget &window)
{
    // The command's own way of showing comes first. exec returns only when the dialog closes, so
    // the caller must expect the window to be gone by then.
    if (command.show)
        return command.show(window);
    if (auto *dialog = qobject_cast<QDialog *>(&window); dialog && command.kind == ModuleWindow::Kind::Dialog)
        dialog->exec();
    else
        window.show();
}

} // namespace

bool WindowRegistry::open(const QString &name)
{
    const ModuleWindow *command = find(name);
    if (!command || !mayOpen(*command)) // windows remembered from yesterday too
        return false;
    if (program().checkSessionAlive)
        program().checkSessionAlive();
    if (command->run) {
        command->run();
        return true;
    }
    QWidget *window = command->window();
    // The window shown last time has its watcher already; another one, or one made anew, needs its
    // own.
    if (m_made.value(name) != window)
        window->installEventFilter(new ShowWatcher(window, [this, name] {
            // take removes the step, so it runs once. The zero timer lets the closing finish
            // first, and is dropped if the window is deleted meanwhile.
            if (const auto back = m_back.take(name))
                QTimer::singleShot(0, this->window(name), [back] { guarded(back); });
        }));
    m_made[name] = window;
    if (!window->testAttribute(Qt::WA_SetWindowIcon) && !command->icon.isEmpty())
        window->setWindowIcon(themeIcon(command->icon)); // that of its command

    if (window->isVisible()) {
        // The window in use closes. The answer is false once it did, and true when it refused and
        // still stands.
        if (window->objectName() == session().activeWindow && !window->isMinimized())
            return !window->close();
        showOnTop(*window);
        return true;
    }
    if (command->kind == ModuleWindow::Kind::Main && !closeMainWindows(window))
        return false;
    const QPointer<QWidget> still = window;
    show(*command, *window);
    if (!still) // the program ended while it was open
        return true;
    // TLForm::showFailed sets OpenFailed; for other kinds of window the showing counts as done.
    if (const auto *list = dynamic_cast<TLForm *>(window); !list || !list->OpenFailed)
        return true;
    window->deleteLater(); // the next command makes it anew
    return false;
}

bool WindowRegistry::openOn(const QString &name, int row)
{
    auto *list = open(name) ? dynamic_cast<TLForm *>(window(name)) : nullptr;
    if (!list)
        return false;
    // A row outside the highlighted ones couldn't be found while only those are shown.
    list->ShowHighlightedOnly(false);
    return list->Table->Locate("@I", {row});
}

void WindowRegistry::onceClosed(const QString &name, std::function<void()> back)
{
    m_back[name] = std::move(back);
}

bool WindowRegistry::isOpen(const QString &name) const
{
    const QWidget *window = m_made.value(name);
    return window && window->isVisible();
}

bool WindowRegistry::closeMainWindows(const QWidget *except)
{
    for (const ModuleWindow &command : m_windows) {
        QWidget *window = command.kind == ModuleWindow::Kind::Main ? m_made.value(command.name).data() : nullptr;
        if (!window || window == except || !window->isVisible())
            continue;
        // Closing hides the window, and its watcher would then lead the user back although another
        // window takes its place. So the step is taken away first, and returned if the window
        // refuses.
        const auto back = m_back.take(command.name);
        if (window->close())
            continue;
        if (back)
            m_back[command.name] = back;
        return false;
    }
    return true;
}
