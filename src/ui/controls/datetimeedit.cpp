#include "ui/controls/datetimeedit.h"

#include "ui/controls/guarded.h"
#include <QHBoxLayout>
#include <QKeyEvent>

DBTimeEdit::DBTimeEdit(DataSource &source, const QString &field, QWidget *parent)
    : QTimeEdit(parent), DBControl(static_cast<QWidget &>(*this))
{
    setDisplayFormat("HH:mm");
    connect(this, &QTimeEdit::userTimeChanged, this, [this] { guarded([this] { typed(); }); });
    bind(&source, field);
}

/// PgDn confirms the window.
void DBTimeEdit::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_PageDown || event->key() == Qt::Key_PageUp)
        event->ignore();
    else
        QTimeEdit::keyPressEvent(event);
}

void DBTimeEdit::showField(const Field *field)
{
    const QSignalBlocker quiet(this);
    setTime(field ? field->asTime() : QTime(0, 0));
}

void DBTimeEdit::storeField(Field &field)
{
    if (!field.isNull())
        field = QDateTime(field.asDate(), time());
}

namespace {

class DayEdit : public QzDBDate {
public:
    using QzDBDate::QzDBDate;

protected:
    void storeField(Field &field) override
    {
        const QDate day = date();
        field.setValue(day.isNull() ? QVariant() : QDateTime(day, field.isNull() ? QTime(0, 0) : field.asTime()));
    }
};

} // namespace

DBDateTime::DBDateTime(DataSource &source, const QString &field, QWidget *parent)
    : QWidget(parent), day(new DayEdit(source, field)), time(new DBTimeEdit(source, field))
{
    auto *row = bareLayout<QHBoxLayout>(this);
    row->addWidget(day);
    row->addWidget(time);
    row->addStretch();
    time->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    setFocusProxy(day);
    setFocusPolicy(Qt::StrongFocus); // else the letter of its label leads nowhere
    day->setObjectName(field);
    time->setObjectName(field + "Czas");
}
