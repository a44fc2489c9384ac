#include "ui/controls/controllooks.h"

#include <QApplication>
#include <QComboBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QStyle>

namespace {

/// Keeps a combo box as it is: its text can be read, but neither keys nor the mouse change it.
class Untouched : public QObject {
public:
    using QObject::QObject;
    bool eventFilter(QObject *, QEvent *event) override
    {
        switch (event->type()) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
        case QEvent::Wheel:
        case QEvent::KeyPress:
            return true;
        default:
            return false;
        }
    }
};

class KeyboardHabits : public QObject {
public:
    using QObject::QObject;
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        if (event->type() == QEvent::Show && watched->isWidgetType()) {
            if (auto *widget = static_cast<QWidget *>(watched); widget->isWindow())
                widget->setAttribute(Qt::WA_KeyboardFocusChange);
        } else if (event->type() == QEvent::KeyPress) {
            auto *button = qobject_cast<QPushButton *>(watched);
            const int key = static_cast<QKeyEvent *>(event)->key();
            if (button && button->hasFocus() && (key == Qt::Key_Return || key == Qt::Key_Enter)) {
                button->click();
                return true;
            }
        }
        return false;
    }
};

void setComboReadOnly(QComboBox &combo, bool readOnly)
{
    static const QString name = "Untouched";
    auto *guard = combo.findChild<QObject *>(name, Qt::FindDirectChildrenOnly);
    if (!guard && readOnly) {
        guard = new Untouched(&combo);
        guard->setObjectName(name);
    }
    if (guard && readOnly)
        combo.installEventFilter(guard);
    else if (guard)
        combo.removeEventFilter(guard);
}

/// By the control's own means; false when it has none and must be disabled.
bool setOwnReadOnly(QWidget &control, bool readOnly)
{
    if (auto *combo = qobject_cast<QComboBox *>(&control)) {
        setComboReadOnly(*combo, readOnly);
        return true;
    }
    const char *const property = "readOnly"; // of edits, memos and spin boxes
    return control.metaObject()->indexOfProperty(property) >= 0 && control.setProperty(property, readOnly);
}

} // namespace

void setControlReadOnly(QWidget &control, bool readOnly, const QColor &color)
{
    const char *const policy = "focusPolicyWhenEditable";
    if (!control.property(policy).isValid())
        control.setProperty(policy, int(control.focusPolicy()));
    const int editable = control.property(policy).toInt();
    control.setFocusPolicy(Qt::FocusPolicy(readOnly ? editable & Qt::ClickFocus : editable));
    if (!setOwnReadOnly(control, readOnly))
        control.setEnabled(!readOnly);

    QPalette palette = control.palette();
    const QColor window = control.style()->standardPalette().color(QPalette::Base);
    palette.setColor(QPalette::Base, !readOnly ? window : color.isValid() ? color : QColor(223, 223, 223));
    control.setPalette(palette);
}

bool canTakeFocus(const QWidget &control)
{
    return control.isVisible() && control.isEnabled() && control.focusPolicy() & Qt::TabFocus && !control.focusProxy();
}

bool FocusControlOrFirst(Focus focus, QWidget &container, QWidget *control)
{
    if (!control || !canTakeFocus(*control)) {
        control = nullptr;
        for (QWidget *next = container.nextInFocusChain(); next != &container && !control;
             next = next->nextInFocusChain())
            if (container.isAncestorOf(next) && canTakeFocus(*next))
                control = next;
    }
    if (control && focus == Focus::Set) {
        control->setFocus(Qt::TabFocusReason);
        if (auto *line = qobject_cast<QLineEdit *>(control))
            line->selectAll(); // also when it had the focus already
    }
    return control != nullptr;
}

void makeWindowsWorkByKeyboard()
{
    qApp->installEventFilter(new KeyboardHabits(qApp));
}

void chooseFirstEntry()
{
    QKeyEvent down(QEvent::KeyPress, Qt::Key_Down, Qt::NoModifier);
    if (auto *menu = qobject_cast<QMenu *>(QApplication::activePopupWidget()))
        QApplication::sendEvent(menu, &down);
}

void FitImageToBox(QLabel &control, const QPixmap &picture, int maxWidth, int maxHeight)
{
    const bool fits = picture.width() <= maxWidth && picture.height() <= maxHeight;
    const QPixmap shown =
        fits ? picture : picture.scaled(maxWidth, maxHeight, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    control.setPixmap(shown);
    control.setFixedSize(shown.isNull() ? QSize(maxWidth, maxHeight) : shown.size());
}
