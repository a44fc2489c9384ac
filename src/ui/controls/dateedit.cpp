#include "ui/controls/dateedit.h"

#include "base/clock.h"
#include "base/dates.h"
#include "base/errors.h"
#include "base/formats.h"
#include "ui/controls/dropplace.h"
#include "ui/controls/guarded.h"
#include "ui/controls/icons.h"
#include <QAction>
#include <QBoxLayout>
#include <QCalendarWidget>
#include <QKeyEvent>
#include <QLabel>
#include <QRegularExpressionValidator>
#include <QToolButton>

namespace {

/// The calendar that drops down: a month with four buttons above it.
class CalendarPopup : public QFrame {
public:
    CalendarPopup(QDate date, QWidget *parent) : QFrame(parent, Qt::Popup), calendar(new QCalendarWidget)
    {
        setAttribute(Qt::WA_DeleteOnClose);
        setWindowTitle("Wybierz datę");
        setFrameShape(QFrame::StyledPanel);
        auto *layout = new QVBoxLayout(this);
        layout->setContentsMargins(2, 2, 2, 2);
        layout->setSpacing(0);
        auto *bar = new QHBoxLayout;
        addButton(*bar, "go-previous-skip", "«", "Poprzedni rok", [this] { calendar->showPreviousYear(); });
        addButton(*bar, "go-previous", "‹", "Poprzedni miesiąc", [this] { calendar->showPreviousMonth(); });
        auto *title = new QLabel;
        title->setAlignment(Qt::AlignCenter);
        bar->addWidget(title, 1);
        addButton(*bar, "go-next", "›", "Następny miesiąc", [this] { calendar->showNextMonth(); });
        addButton(*bar, "go-next-skip", "»", "Nastepny rok", [this] { calendar->showNextYear(); });
        layout->addLayout(bar);

        const auto showTitle = [title](int year, int month) {
            title->setText(MonthName(month) + ' ' + QString::number(year));
        };
        connect(calendar, &QCalendarWidget::currentPageChanged, title, showTitle);
        calendar->setLocale(QLocale(QLocale::Polish, QLocale::Poland));
        calendar->setFirstDayOfWeek(Qt::Monday);
        calendar->setNavigationBarVisible(false);
        calendar->setVerticalHeaderFormat(QCalendarWidget::NoVerticalHeader);
        calendar->setSelectedDate(date);
        showTitle(date.year(), date.month());
        layout->addWidget(calendar);
        setFocusProxy(calendar);
    }

    QCalendarWidget *calendar;

private:
    void addButton(QBoxLayout &bar, const char *icon, const char *text, const char *hint, std::function<void()> click)
    {
        auto *button = new QToolButton;
        button->setAutoRaise(true);
        setIconOrText(*button, icon, text);
        button->setToolTip(hint);
        button->setFocusPolicy(Qt::NoFocus);
        connect(button, &QToolButton::clicked, this, click);
        bar.addWidget(button);
    }
};

} // namespace

QzDateEdit::QzDateEdit(QWidget *parent) : QLineEdit(parent)
{
    setMaxLength(12);
    admit({});
    QAction *action = addAction(themeIcon("view-calendar"), TrailingPosition);
    action->setToolTip("Kalendarz");
    connect(action, &QAction::triggered, this, &QzDateEdit::showCalendar);
    setMinimumWidth(fontMetrics().horizontalAdvance("00-00-0000") + 40);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

/// Other keys do nothing.
void QzDateEdit::admit(const QString &orPattern)
{
    const QString date = R"([-./ \d]*)";
    setValidator(
        new QRegularExpressionValidator(QRegularExpression(orPattern.isEmpty() ? date : date + '|' + orPattern), this));
}

QDate QzDateEdit::date() const
{
    if (text().trimmed().isEmpty())
        return {};
    const auto part = dateFromPart(text(), replaced());
    return part ? *part : parseDate(text());
}

void QzDateEdit::setDate(QDate date)
{
    m_set = date;
    setText(formatDate(date));
}

QDate QzDateEdit::replaced() const
{
    return m_set.isValid() ? m_set : Clock::today();
}

void QzDateEdit::accept(QDate date)
{
    setDate(date);
    if (onChange)
        onChange();
}

void QzDateEdit::showCalendar()
{
    if (isReadOnly())
        return;
    QDate shown;
    try {
        shown = date();
    } catch (const Error &) { // half typed
    }
    auto *popup = new CalendarPopup(shown.isValid() ? shown : replaced(), this);
    const auto pick = [this, popup](QDate date) {
        popup->close();
        guarded([=, this] { accept(date); });
    };
    connect(popup->calendar, &QCalendarWidget::clicked, this, pick);
    connect(popup->calendar, &QCalendarWidget::activated, this, pick); // Enter; after a click the popup is closed
    popup->setGeometry(dropPlace(*this, popup->sizeHint(), Qt::RightEdge));
    popup->show();
    popup->calendar->setFocus();
}

void QzDateEdit::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Down && event->modifiers() & Qt::AltModifier)
        showCalendar();
    else if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        event->accept(); // never on to the window's default button
    else
        QLineEdit::keyPressEvent(event);
}

/// A date is typed whole: what stands there gives way to it, also when it was refused.
void QzDateEdit::focusInEvent(QFocusEvent *event)
{
    QLineEdit::focusInEvent(event);
    if (event->reason() == Qt::OtherFocusReason)
        selectAll();
}

void QzDateEdit::focusOutEvent(QFocusEvent *event)
{
    QLineEdit::focusOutEvent(event);
    if (event->reason() == Qt::ActiveWindowFocusReason || event->reason() == Qt::PopupFocusReason || !isModified())
        return;
    bool valid = false;
    guarded([&] {
        setDate(date());
        valid = true;
    });
    if (!valid)
        QMetaObject::invokeMethod(
            this, [this] { typeAnew(*this); }, Qt::QueuedConnection);
    else if (onChange)
        onChange();
}

// ---------------------------------------------------------------------------------------------------------------------

/// A number and its letter: a single "d" or "m" is a slip of the finger, and must not move a date.
static const char shortcutDays[] = R"((\d{1,2}\D\d{1,2}\D\d{4})?(\d{1,3})[dD])", shortcutMonth[] = R"((\d{1,2})[mM])";

QzDBDate::QzDBDate(QWidget *parent) : QzDateEdit(parent), DBControl(static_cast<QWidget &>(*this))
{
    admit(shortcutDays + QString('|') + shortcutMonth);
    connect(this, &QLineEdit::textEdited, this, [this] { guarded([this] { onEdited(); }); });
}

QzDBDate::QzDBDate(DataSource &source, const QString &field, QWidget *parent) : QzDBDate(parent)
{
    bind(&source, field);
}

void QzDBDate::showField(const Field *field)
{
    const QString shown = field ? formatDate(field->asDate()) : QString();
    if (text() != shown)
        setText(shown);
}

void QzDBDate::storeField(Field &field)
{
    field.setValue(date());
}

void QzDBDate::accept(QDate date)
{
    if (!dataSource())
        return QzDateEdit::accept(date);
    if (!typed())
        return;
    setDate(date);
    storeTyped();
}

QDate QzDBDate::replaced() const
{
    const Field *shown = field();
    return shown && !shown->isNull() ? shown->asDate() : QzDateEdit::replaced();
}

void QzDBDate::focusOutEvent(QFocusEvent *event)
{
    if (dataSource())
        QLineEdit::focusOutEvent(event); // the field has checked the date
    else
        QzDateEdit::focusOutEvent(event);
}

void QzDBDate::onEdited()
{
    const Field *shown = field();
    const auto meant = dateFromShortcut(text(), shown ? shown->asDate() : QDate(), Clock::today());
    if (meant)
        accept(*meant);
    else
        typed();
}

std::optional<QDate> dateFromPart(const QString &text, QDate replaced)
{
    static const QRegularExpression parts(R"(^\s*(\d{1,2})(?:[-./ ](\d{1,2})|(\d\d))?[-./ ]*$)");
    const auto match = parts.match(text);
    QStringList typed = match.capturedTexts().mid(1);
    typed.removeAll(QString());
    if (typed.size() == 2 && formats().date.startsWith(u'y')) // month and day, as the whole date has them
        typed.swapItemsAt(0, 1);
    const QDate date(replaced.year(), typed.size() == 2 ? typed[1].toInt() : replaced.month(), typed.value(0).toInt());
    return date.isValid() ? std::optional(date) : std::nullopt;
}

std::optional<QDate> dateFromShortcut(const QString &text, QDate field, QDate today)
{
    static const QRegularExpression days(QRegularExpression::anchoredPattern(shortcutDays)),
        month(QRegularExpression::anchoredPattern(shortcutMonth));
    if (const auto match = days.match(text); match.hasMatch()) {
        const QDate from = match.captured(1).isEmpty() ? today : parseDate(match.captured(1));
        return from.addDays(match.captured(2).toInt());
    }
    const int number = month.match(text).captured(1).toInt();
    if (number < 1 || number > 12)
        return {};
    const QDate from = field.isNull() ? today : field;
    return QDate(from.year(), number, std::min(from.day(), DaysInMonth(from.year(), number)));
}
