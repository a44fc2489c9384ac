#include "cash/windows/numberbox.h"

#include "ui/controls/controllooks.h"
#include "ui/controls/dbcontrols.h"
#include <QEvent>
#include <QHBoxLayout>
#include <QLabel>

NumberBox::NumberBox(DataSource &source, QWidget *parent)
    : QWidget(parent), label(new QLabel), m_source(source), m_edit(new QzDBEdit(source, "@Nr")),
      m_automatic(new DBCheckBox(source, "@AutoUklad", "auto")), m_whole(shownField(source, "Numer"))
{
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->addWidget(m_edit);
    row->addWidget(m_automatic);
    row->addWidget(m_whole, 1);
    m_automatic->setToolTip("Układ numeru według definicji dokumentu");
    m_edit->setObjectName("edtNr");
    m_edit->installEventFilter(this);
    setFocusProxy(m_edit);
    label->setBuddy(m_edit);
    connect(m_automatic, &QCheckBox::toggled, this, [this] { followAutomatic(); });
    showNumber();
}

void NumberBox::show(const QString &field, const QString &title, const QString &hint)
{
    if (m_edit->fieldName() != field)
        m_edit->bind(&m_source, field);
    label->setText(title);
    m_edit->setToolTip(hint);
    m_automatic->setVisible(field == "@Uklad");
    const bool counted = field == "@Nr" || field == "@Uklad";
    m_whole->setVisible(counted);
    m_edit->setMaximumWidth(counted ? fontMetrics().horizontalAdvance("0000000000") + 16 : QWIDGETSIZE_MAX);
    followAutomatic();
}

void NumberBox::showNumber()
{
    if (m_edit->fieldName() != "@Uklad")
        show("@Nr", "Num&er", "Numer kolejny dokumentu\nKliknij dwa razy, aby przełączyć na układ numeru");
}

void NumberBox::showText(const QString &field)
{
    show(field, "Num&er", "Numer dokumentu");
}

/// An automatic pattern is that of the definition.
void NumberBox::followAutomatic()
{
    setControlReadOnly(*m_edit,
                       m_edit->fieldName() == "Numer" || (m_edit->fieldName() == "@Uklad" && m_automatic->isChecked()));
}

bool NumberBox::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() != QEvent::MouseButtonDblClick
        || (m_edit->fieldName() != "@Nr" && m_edit->fieldName() != "@Uklad"))
        return QWidget::eventFilter(watched, event);
    if (m_edit->fieldName() == "@Nr") {
        show("@Uklad", "&Układ", "Układ numeru\nKliknij dwa razy, aby przełączyć na numer kolejny");
    } else {
        m_edit->bind(&m_source, "@Nr");
        showNumber();
    }
    return true;
}
