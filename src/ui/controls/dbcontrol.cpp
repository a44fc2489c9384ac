#include "ui/controls/dbcontrol.h"

#include "ui/controls/controlnote.h"
#include "ui/controls/guarded.h"
#include <QEvent>
#include <QFocusEvent>
#include <QLineEdit>
#include <QRegularExpression>
#include <QScopeGuard>

void typeAnew(QWidget &control)
{
    control.setFocus();
    if (auto *line = qobject_cast<QLineEdit *>(&control))
        line->selectAll(); // a message box that closed gave the focus back without it
}

/// Sees the control shown, entered and left.
class DBControl::Watcher : public QObject {
public:
    explicit Watcher(DBControl &control) : m_control(control) { control.m_widget.installEventFilter(this); }

    bool eventFilter(QObject *, QEvent *event) override
    {
        if (!m_control.m_source) // a plain control keeps what it has
            return false;
        if (event->type() == QEvent::Show && m_control.m_stale)
            m_control.refresh();
        if (event->type() == QEvent::Hide && m_control.m_typed)
            m_control.onEvent(DataEvent::StateChanged); // it hears of no cancel while the server is away
        if (event->type() == QEvent::FocusIn) {
            if (!m_control.m_typed)
                m_control.refresh(); // as it is edited, not as it is displayed
            enter(static_cast<QFocusEvent *>(event)->reason());
        }
        if (event->type() == QEvent::MouseButtonRelease)
            selectZero();
        if (event->type() == QEvent::FocusOut)
            leave(static_cast<QFocusEvent *>(event)->reason());
        return false;
    }

private:
    /// A message that came up on the way from another control takes the selection of what is to be typed over.
    void enter(Qt::FocusReason reason)
    {
        static QPointer<QWidget> last;
        const bool fromAnother = last != &m_control.m_widget;
        last = &m_control.m_widget;
        if (auto *line = qobject_cast<QLineEdit *>(last); line && fromAnother && reason == Qt::ActiveWindowFocusReason)
            line->selectAll();
    }

    /// A clicked 0 gives way to the next key as one that was reached by Tab: "1000" would become "01000".
    void selectZero()
    {
        static const QRegularExpression zero("^0([.,]0*)?$");
        auto *line = qobject_cast<QLineEdit *>(&m_control.m_widget);
        if (line && !line->hasSelectedText() && zero.match(line->text()).hasMatch())
            line->selectAll();
    }

    void leave(Qt::FocusReason reason)
    {
        if (reason == Qt::ActiveWindowFocusReason || reason == Qt::PopupFocusReason)
            return; // it comes back to this control, and a message box must not ask for another one
        guarded([this] { m_control.storeTyped(); });
        if (m_control.m_typed) // refused
            QMetaObject::invokeMethod(
                &m_control.m_widget, [&control = m_control] { control.takeBack(); }, Qt::QueuedConnection);
        else
            m_control.refresh();
    }

    DBControl &m_control;
};

void DBControl::takeBack()
{
    m_widget.setFocus();
}

DBControl::DBControl(QWidget &widget) : m_widget(widget), m_watcher(std::make_unique<Watcher>(*this))
{
}

DBControl::~DBControl()
{
    if (m_source)
        m_source->ignore(m_listener);
}

void DBControl::bind(DataSource *source, const QString &field)
{
    if (m_source)
        m_source->ignore(m_listener);
    m_source = source;
    m_fieldName = field;
    m_typed = false;
    if (m_source)
        m_listener = m_source->listen([this](DataEvent event, Field *) { onEvent(event); });
    refresh();
}

Field *DBControl::field() const
{
    Dataset *dataset = m_source ? m_source->dataset() : nullptr;
    return dataset && dataset->active() && !m_fieldName.isEmpty() ? &(*dataset)[m_fieldName] : nullptr;
}

void DBControl::showNote(const QString &text)
{
    delete m_note;
    if (!text.isEmpty() && m_widget.isVisible())
        m_note = new ControlNote(m_widget, text);
}

void DBControl::onEvent(DataEvent event)
{
    if (event == DataEvent::RowChanged)
        showNote({});
    if (event == DataEvent::UpdateRecord)
        storeTyped();
    else if (event == DataEvent::StateChanged && m_typed && field() && !field()->dataset().isEditing())
        refresh(); // cancelled
    else if (!m_typed)
        refresh();
}

void DBControl::refresh()
{
    m_typed = false;
    m_stale = m_source && !m_widget.isVisible();
    if (m_stale)
        return;
    const Field *shown = field();
    showField(shown && !shown->dataset().isEmpty() ? shown : nullptr);
}

void DBControl::storeTyped()
{
    Field *target = m_typed ? targetField() : nullptr;
    if (!target || !target->dataset().isEditing())
        return;
    m_typed = false; // the field's handlers may show the row again
    m_storing = true;
    const auto done = qScopeGuard([this] { m_storing = false; });
    showNote({}); // it was about what stood here
    try {
        storeField(*target);
    } catch (...) {
        m_typed = true;
        throw;
    }
    refresh();
}

bool DBControl::startEdit()
{
    const Field *target = targetField();
    return target && mayWrite(*target) && m_source->edit();
}

bool DBControl::typed()
{
    if (m_typed || !m_source)
        return true;
    m_typed = true; // the edit shows the row again, which must not undo the first character
    try {
        if (startEdit())
            return true;
    } catch (...) {
        refresh();
        throw;
    }
    refresh();
    return false;
}

void DBControl::typedAndDone()
{
    if (!typed())
        return;
    try {
        storeTyped();
    } catch (...) {
        refresh();
        throw;
    }
}

bool mayWrite(const Field &field)
{
    const Dataset &rows = field.dataset();
    return !field.readOnly && field.kind() == Field::Kind::Data && !field.isConcealed() && rows.canModify()
        && !rows.isEmpty(); // a new row is begun by its command alone
}
