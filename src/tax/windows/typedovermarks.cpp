#include "tax/windows/typedovermarks.h"

#include "base/formats.h"
#include "ui/controls/dbcontrol.h"
#include "ui/controls/guarded.h"
#include <QApplication>
#include <QEvent>

void TypedOverMarks::watch(QWidget &control)
{
    auto *shown = dynamic_cast<DBControl *>(&control);
    if (!shown)
        return;
    m_controls << shown;
    control.installEventFilter(this);
    connect(&control, &QObject::destroyed, this, [this, shown] { m_controls.removeOne(shown); });
}

void TypedOverMarks::show()
{
    for (const DBControl *control : m_controls) {
        const auto reckoned = control->field() ? m_reckoned(control->fieldName()) : std::nullopt;
        QWidget &widget = control->widget();
        QPalette colours = widget.palette();
        colours.setColor(QPalette::Text, reckoned ? QColor(Qt::red) : QApplication::palette().color(QPalette::Text));
        widget.setPalette(colours);
        widget.setToolTip(reckoned ? "Domyślna kwota za bieżący okres wynosi " + formatAmount(*reckoned)
                                  + ".\nKliknij dwukrotnie aby ustawić wartość domyślną."
                                   : QString());
    }
}

bool TypedOverMarks::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() != QEvent::MouseButtonDblClick)
        return false;
    auto *control = dynamic_cast<DBControl *>(watched);
    const auto reckoned = control && control->field() ? m_reckoned(control->fieldName()) : std::nullopt;
    if (!reckoned)
        return false;
    guarded([&] {
        if (control->dataSource()->edit())
            *control->field() = *reckoned;
    });
    return true;
}
