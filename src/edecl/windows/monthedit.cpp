#include "edecl/windows/monthedit.h"

#include "core/session.h"
#include "ui/controls/guarded.h"
#include <QHBoxLayout>
#include <QSpinBox>

DeclarationMonthEdit::DeclarationMonthEdit(QWidget *parent)
    : QWidget(parent), m_month(new QSpinBox), m_year(new QSpinBox)
{
    TRokMiesiac before = TRokMiesiac::of(WorkingDate());
    before.PriorMonth();
    m_month->setRange(1, 12);
    m_month->setValue(before.miesiac);
    m_year->setRange(1990, 2100);
    m_year->setValue(before.rok);
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    for (const auto &[text, edit] : {std::pair("&Miesiąc", m_month), {"&Rok", m_year}}) {
        row->addWidget(labelFor(text, edit));
        row->addWidget(edit);
    }
    row->addStretch();
    setFocusProxy(m_month);
    setFocusPolicy(Qt::StrongFocus);
}

TRokMiesiac DeclarationMonthEdit::month() const
{
    return {m_year->value(), m_month->value()};
}
