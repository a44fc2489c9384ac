#include "ui/files/fieldlengths.h"

#include <QFormLayout>
#include <QListWidget>
#include <QSpinBox>

FieldLengths::FieldLengths(const QStringList &fields, const QList<int> &lengths)
    : m_fields(new QListWidget), m_lengths(lengths)
{
    auto *length = new QSpinBox;
    length->setRange(0, 9999);
    m_fields->addItems(fields);
    m_fields->setFixedHeight(fontMetrics().lineSpacing() * 6);
    auto *form = new QFormLayout(this);
    form->setContentsMargins({});
    form->addRow("Pole", m_fields);
    form->addRow("Długość", length);
    connect(m_fields, &QListWidget::currentRowChanged, length,
            [=, this](int row) { length->setValue(m_lengths.value(row)); });
    connect(length, &QSpinBox::valueChanged, this, [this](int value) {
        if (const int row = m_fields->currentRow(); row >= 0)
            m_lengths[row] = value;
    });
    m_fields->setCurrentRow(0);
}
