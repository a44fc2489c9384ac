// Preloaded into Lidvar it gives the program a hand where there is no display: keys, clicks and questions come by a
// local socket, a line each, and the answer tells what the windows show. `hand.py` speaks to it.

#include <QtNetwork>
#include <QtTest>
#include <QtWidgets>
#include <deque>

namespace {

std::deque<std::function<void()>> waiting; ///< keys and clicks that haven't begun yet
bool withNames = false; ///< fields are told with their names

// --- Windows

QList<QPointer<QWidget>> used; ///< windows that had the keyboard, the last one at the end

QWidget *topWindow()
{
    if (QWidget *popup = QApplication::activePopupWidget())
        return popup;
    if (QWidget *modal = QApplication::activeModalWidget())
        return modal;
    if (QWidget *active = QApplication::activeWindow(); active && active->isVisible())
        return active;
    used.removeIf([](const auto &window) { return !window || !window->isVisible(); });
    if (!used.isEmpty()) // a desktop gives it back to the window in which a dialog came up
        return used.last();
    QWidget *largest = nullptr;
    for (QWidget *window : QApplication::topLevelWidgets())
        if (window->isVisible()
            && (!largest || window->width() * window->height() > largest->width() * largest->height()))
            largest = window;
    return largest;
}

void noteUsed()
{
    QWidget *window = QApplication::activeWindow();
    if (!window)
        return;
    used.removeAll(window);
    used << window;
}

/// Without a display no window gets the keyboard back by itself when a dialog has closed. A new dialog is read first:
/// it takes no key from somebody who goes on typing.
void giveKeyboard()
{
    static QPointer<QWidget> read;
    QWidget *top = topWindow();
    if (top && top->isModal() && top != read)
        QTest::qWait(400);
    read = top;
    if (top && !QApplication::activePopupWidget() && QApplication::activeWindow() != top) {
        top->activateWindow();
        QTest::qWait(5);
    }
}

QWindow *windowWithKeyboard()
{
    const QWidget *top = topWindow();
    return top ? top->windowHandle() : nullptr;
}

/// Timers stand still while the program waits for its server, and only that box can be used.
void soon(const std::function<void()> &act, int milliseconds = 0)
{
    if (const QWidget *box = QApplication::activeModalWidget(); box && box->objectName() == "ServerWait")
        QMetaObject::invokeMethod(qApp, act, Qt::QueuedConnection);
    else
        QTimer::singleShot(milliseconds, qApp, act);
}

/// One after the other, also those that come while a new dialog is read.
void doNext()
{
    static bool isReading = false;
    if (isReading || waiting.empty())
        return;
    isReading = true;
    giveKeyboard();
    isReading = false;
    const std::function<void()> act = std::move(waiting.front());
    waiting.pop_front();
    soon(doNext); // this one may open a dialog that waits for the next ones
    act();
}

void later(const std::function<void()> &act)
{
    waiting.push_back(act);
    soon(doNext);
}

/// Not by `QTest::sendKeyEvent`, which presses Shift first and lets the next key pass by.
void click(Qt::Key key, Qt::KeyboardModifiers modifiers, const QString &text)
{
    const QPointer<QWindow> window = windowWithKeyboard();
    for (const bool down : {true, false})
        if (window) // which the key may have closed
            QTest::simulateEvent(window.data(), down, key, modifiers, text, false);
}

void press(const QString &name)
{
    const QKeySequence sequence = QKeySequence::fromString(name, QKeySequence::PortableText);
    if (sequence.isEmpty())
        return;
    const Qt::Key key = sequence[0].key();
    const Qt::KeyboardModifiers modifiers = sequence[0].keyboardModifiers();
    if (QWidget *control = QApplication::focusWidget(); control && key == Qt::Key_Menu) {
        const QPoint middle = control->rect().center();
        QContextMenuEvent menu(QContextMenuEvent::Keyboard, middle, control->mapToGlobal(middle));
        QApplication::sendEvent(control, &menu);
        return;
    }
    QString text;
    if (key < Qt::Key_Escape && !(modifiers & (Qt::ControlModifier | Qt::AltModifier)))
        text = modifiers & Qt::ShiftModifier ? QChar(key) : QChar(key).toLower();
    click(key, modifiers, text);
}

void type(QChar character)
{
    click(character == '\n' ? Qt::Key_Return : Qt::Key(character.toUpper().unicode()), Qt::NoModifier, character);
}

// --- What they show

QString withoutMarks(QString text)
{
    return text.replace("&&", "\1").remove('&').replace('\1', '&');
}

QString plain(const QString &text)
{
    return withoutMarks(Qt::mightBeRichText(text) ? QTextDocumentFragment::fromHtml(text).toPlainText() : text)
        .trimmed();
}

QString labelOf(const QAbstractButton &button)
{
    return button.text().isEmpty() ? plain(button.toolTip()).section('\n', 0, 0) : withoutMarks(button.text());
}

QString rowsOf(const QAbstractItemView &view, int most)
{
    const QAbstractItemModel *model = view.model();
    if (!model)
        return {};
    const auto *table = qobject_cast<const QTableView *>(&view);
    QList<int> columns;
    QStringList titles;
    for (int i = 0; i < model->columnCount(view.rootIndex()); ++i) {
        const int column = table ? table->horizontalHeader()->logicalIndex(i) : i;
        if (table && table->isColumnHidden(column))
            continue;
        columns << column;
        titles << model->headerData(column, Qt::Horizontal).toString().simplified();
    }
    QString text = table ? "    " + titles.join(" | ") + '\n' : QString();
    const QModelIndex current = view.currentIndex();
    const int rows = model->rowCount(view.rootIndex());
    const int first = qMax(0, qMin(current.row() - most / 2, rows - most)), end = qMin(rows, first + most);
    if (first > 0)
        text += QString("    … %1 above\n").arg(first);
    for (int row = first; row < end; ++row) {
        QStringList cells;
        for (const int column : columns) {
            const QModelIndex index = model->index(row, column, view.rootIndex());
            const QVariant check = index.data(Qt::CheckStateRole);
            const QString cell =
                (check.isValid() ? check.toInt() ? "[x]" : "[ ]" : "") + index.data().toString().simplified();
            cells << (index == current ? "«" + cell + "»" : cell);
        }
        text += (row == current.row() ? "  > " : "    ") + cells.join(" | ") + '\n';
    }
    return text + (rows == 0 ? "    (no rows)\n" : end < rows ? QString("    … %1 below\n").arg(rows - end) : "");
}

QString entriesOf(const QMenu &menu)
{
    QString text;
    for (const QAction *action : menu.actions()) {
        if (!action->isVisible())
            continue;
        text += (action == menu.activeAction() ? "  > " : "    ")
            + (action->isSeparator() ? "----" : withoutMarks(action->text()).replace('\t', "   "));
        if (action->isCheckable())
            text += action->isChecked() ? " [x]" : " [ ]";
        text += QString(action->isEnabled() ? "" : " ~") + (action->menu() ? " >>\n" : "\n");
    }
    return text;
}

/// What a control shows; none where its children are to be told instead.
std::optional<QString> textOf(QWidget &control, int most)
{
    if (const auto *label = qobject_cast<QLabel *>(&control))
        return plain(label->text());
    if (const auto *edit = qobject_cast<QLineEdit *>(&control))
        return '[' + edit->text() + ']' + (edit->isReadOnly() ? "=" : "");
    if (const auto *edit = qobject_cast<QPlainTextEdit *>(&control))
        return "[[" + edit->toPlainText() + "]]";
    if (const auto *edit = qobject_cast<QTextEdit *>(&control))
        return "[[" + edit->toPlainText() + "]]";
    if (const auto *spin = qobject_cast<QAbstractSpinBox *>(&control))
        return '[' + spin->text() + ']';
    if (const auto *combo = qobject_cast<QComboBox *>(&control)) {
        struct Painted : QComboBox {
            using QComboBox::initStyleOption;
        };
        QStyleOptionComboBox option; // has the text also where a combo box paints its own
        (combo->*(&Painted::initStyleOption))(&option);
        return '[' + (combo->isEditable() ? combo->currentText() : option.currentText) + "]v";
    }
    if (const auto *button = qobject_cast<QAbstractButton *>(&control)) {
        const QString label = labelOf(*button);
        if (qobject_cast<const QCheckBox *>(button) || qobject_cast<const QRadioButton *>(button))
            return (button->isChecked() ? "[x]" : "[ ]") + label;
        return label.isEmpty() ? label : '<' + label + (button->isChecked() ? " on>" : ">");
    }
    if (const auto *view = qobject_cast<QAbstractItemView *>(&control))
        return "\n" + rowsOf(*view, most);
    if (const auto *menu = qobject_cast<QMenu *>(&control))
        return "\n" + entriesOf(*menu);
    if (const auto *bar = qobject_cast<QMenuBar *>(&control)) {
        QStringList names;
        for (const QAction *action : bar->actions())
            names << withoutMarks(action->text());
        return "menu: " + names.join(" / ");
    }
    if (const auto *tabs = qobject_cast<QTabBar *>(&control)) {
        QStringList names;
        for (int i = 0; i < tabs->count(); ++i)
            names << QString(i == tabs->currentIndex() ? "{%1}" : "%1").arg(withoutMarks(tabs->tabText(i)));
        return names.isEmpty() ? QString() : "tabs: " + names.join(" / ");
    }
    return {};
}

struct Seen {
    QRect place;
    QString text;
};

void look(QWidget &control, QWidget &window, int most, QList<Seen> &seen)
{
    if (!control.isVisible() || (&control != &window && control.isWindow()))
        return;
    const QWidget *focus = QApplication::focusWidget();
    const auto tell = [&](const QString &text) {
        const QString name = withNames && !control.objectName().startsWith("qt_") ? control.objectName() : QString();
        if (!text.isEmpty())
            seen << Seen{{control.mapTo(&window, QPoint()), control.size()},
                         (focus && (&control == focus || control.focusProxy() == focus) ? "*" : "")
                             + QString(control.isEnabled() ? "" : "~") + text
                             + (name.isEmpty() || text.startsWith('\n') ? "" : '{' + name + '}')};
    };
    if (const auto text = textOf(control, most)) {
        tell(*text);
        if (!qobject_cast<QAbstractItemView *>(&control))
            return;
    } else if (const auto *box = qobject_cast<QGroupBox *>(&control)) {
        tell(box->title().isEmpty() ? QString() : "— " + withoutMarks(box->title()) + " —");
    }
    for (QObject *child : control.children()) // of a list, too: the editor of its cell
        if (auto *widget = qobject_cast<QWidget *>(child); widget && !qobject_cast<QHeaderView *>(child))
            look(*widget, window, most, seen);
}

/// The controls of a window as they stand there, from line to line.
QString look(QWidget &window, int most)
{
    QList<Seen> seen;
    look(window, window, most, seen);
    const auto middle = [](const Seen &one) { return one.place.center().y(); };
    std::stable_sort(seen.begin(), seen.end(), [&](const Seen &a, const Seen &b) { return middle(a) < middle(b); });
    QString text = "== " + window.windowTitle() + " (" + window.metaObject()->className() + ")\n";
    for (auto one = seen.begin(); one != seen.end();) {
        if (one->text.contains('\n')) {
            text += (one++)->text + '\n';
            continue;
        }
        const auto end = std::find_if(one, seen.end(), [&](const Seen &other) {
            return other.text.contains('\n') || middle(other) - middle(*one) > 8;
        });
        std::sort(one, end, [](const Seen &a, const Seen &b) { return a.place.x() < b.place.x(); });
        QStringList line;
        for (; one != end; ++one)
            line << one->text;
        text += line.join("  ") + '\n';
    }
    return text;
}

// --- What is meant by a name

QAbstractButton *buttonCalled(const QString &name, QWidget &window)
{
    for (const bool whole : {true, false})
        for (QAbstractButton *button : window.findChildren<QAbstractButton *>())
            for (const QString &label : {withoutMarks(button->text()), plain(button->toolTip())})
                if (button->isVisible() && !label.isEmpty()
                    && (whole ? label.compare(name, Qt::CaseInsensitive) == 0
                              : label.startsWith(name, Qt::CaseInsensitive)))
                    return button;
    return nullptr;
}

/// By its own name, or by the label before or above it.
QWidget *fieldCalled(const QString &name, QWidget &window)
{
    const QList<QWidget *> all = window.findChildren<QWidget *>();
    const auto takesKeys = [](const QWidget *w) { return w->isVisible() && w->focusPolicy() & Qt::TabFocus; };
    for (QWidget *control : all)
        if (control->objectName() == name && takesKeys(control))
            return control;
    for (const QLabel *label : window.findChildren<QLabel *>()) {
        if (!label->isVisible() || !plain(label->text()).startsWith(name, Qt::CaseInsensitive))
            continue;
        if (label->buddy())
            return label->buddy();
        const QPoint from = label->mapTo(&window, label->rect().center());
        const auto way = [&](QWidget *control) {
            const QPoint to = control->mapTo(&window, QPoint(0, control->height() / 2)) - from;
            return qAbs(to.y()) < 12 && to.x() > 0 ? to.x()
                : to.y() > 0 && qAbs(to.x()) < 90  ? 2000 + to.y()
                                                   : 1'000'000;
        };
        QWidget *nearest = nullptr;
        for (QWidget *control : all)
            if (takesKeys(control) && !qobject_cast<QAbstractButton *>(control)
                && way(control) < (nearest ? way(nearest) : 1'000'000))
                nearest = control;
        if (nearest)
            return nearest;
    }
    return nullptr;
}

QString click(const QString &name, QWidget &window)
{
    for (QTabBar *tabs : window.findChildren<QTabBar *>())
        for (int i = 0; i < tabs->count(); ++i)
            if (tabs->isVisible() && withoutMarks(tabs->tabText(i)).compare(name, Qt::CaseInsensitive) == 0) {
                later([tabs, i] { QTest::mouseClick(tabs, Qt::LeftButton, {}, tabs->tabRect(i).center()); });
                return {};
            }
    QPointer<QAbstractButton> button = buttonCalled(name, window);
    if (!button && !window.isModal() && !QApplication::activePopupWidget())
        for (QWidget *other : QApplication::topLevelWidgets())
            if (!button && other->isVisible())
                button = buttonCalled(name, *other);
    if (!button)
        return "nothing is called " + name;
    later([button] {
        if (!button)
            return;
        button->window()->activateWindow();
        const bool ticked = qobject_cast<QCheckBox *>(button) || qobject_cast<QRadioButton *>(button);
        QTest::mouseClick(button, Qt::LeftButton, {},
                          ticked ? QPoint(8, button->height() / 2) : button->rect().center());
    });
    return {};
}

/// "Zbiory/Archiwizacja"; of a menu in place of a command its entries are told.
QString choose(const QString &way)
{
    QMenuBar *bar = nullptr;
    for (const QWidget *window : QApplication::topLevelWidgets())
        for (QMenuBar *one : window->findChildren<QMenuBar *>())
            if (one->isVisible())
                bar = one;
    if (!bar)
        return "no menu bar";
    QList<QAction *> offered = bar->actions();
    QAction *chosen = nullptr;
    for (const QString &name : way.split('/')) {
        chosen = nullptr;
        for (QAction *action : offered)
            if (!chosen && action->isVisible() && withoutMarks(action->text()).startsWith(name, Qt::CaseInsensitive))
                chosen = action;
        if (!chosen)
            return "no entry " + name;
        if (chosen->menu()) {
            chosen->menu()->aboutToShow();
            offered = chosen->menu()->actions();
        }
    }
    if (chosen->menu())
        return entriesOf(*chosen->menu());
    if (!chosen->isEnabled())
        return "switched off: " + way;
    later([action = QPointer(chosen)] {
        if (action)
            action->trigger();
    });
    return {};
}

// --- The socket

QString answer(const QString &line)
{
    const QString order = line.section(' ', 0, 0), rest = line.section(' ', 1);
    QWidget *window = topWindow();
    if (!window)
        return "no window";
    if (order == "key") {
        const int times = qMax(1, rest.section('*', 1).toInt());
        for (int i = 0; i < times; ++i)
            later([key = rest.section('*', 0, 0)] { press(key); });
    } else if (order == "type") {
        for (const QChar character : rest)
            later([character] { type(character); });
    } else if (order == "field") {
        const QPointer<QWidget> field = fieldCalled(rest, *window);
        if (!field)
            return "no field is called " + rest;
        later([field] {
            if (field)
                field->setFocus(Qt::TabFocusReason);
        });
    } else if (order == "click") {
        return click(rest, *window);
    } else if (order == "menu") {
        return choose(rest);
    } else if (order == "picture") {
        return window->grab().save(rest) ? "" : "can't write " + rest;
    } else if (order == "title") {
        return window->windowTitle();
    } else if (order == "see" || order == "names") {
        withNames = order == "names";
        return look(*window, rest.isEmpty() ? 30 : rest.toInt());
    } else {
        return "unknown: " + order;
    }
    return {};
}

/// Once all keys before it have begun and the program rests, in whichever dialog it waits then.
void answerAtRest(const QPointer<QLocalSocket> &socket, const QString &line, int rounds = 4)
{
    soon(
        [=] {
            if (!socket)
                return;
            if (!waiting.empty() || rounds > 0)
                return answerAtRest(socket, line, waiting.empty() ? rounds - 1 : 4);
            socket->write(answer(line).toUtf8() + '\0');
            socket->flush();
        },
        waiting.empty() ? 0 : 1);
}

void listen()
{
    const QString path = qEnvironmentVariable("LIDVAR_HAND");
    if (path.isEmpty() || !qobject_cast<QApplication *>(qApp))
        return;
    qunsetenv("LD_PRELOAD"); // for what the program starts
    QObject::connect(qApp, &QApplication::focusChanged, qApp, noteUsed);
    auto *server = new QLocalServer(qApp);
    server->setSocketOptions(QLocalServer::UserAccessOption);
    QLocalServer::removeServer(path);
    if (!server->listen(path))
        qFatal("%s: %s", qPrintable(path), qPrintable(server->errorString()));
    QObject::connect(server, &QLocalServer::newConnection, server, [server] {
        QLocalSocket *socket = server->nextPendingConnection();
        QObject::connect(socket, &QLocalSocket::disconnected, socket, &QObject::deleteLater);
        QObject::connect(socket, &QLocalSocket::readyRead, socket, [socket] {
            while (socket->canReadLine())
                answerAtRest(socket, QString::fromUtf8(socket->readLine()).chopped(1));
        });
    });
}
Q_COREAPP_STARTUP_FUNCTION(listen)

} // namespace
