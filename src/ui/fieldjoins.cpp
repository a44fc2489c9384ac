#include "ui/fieldjoins.h"

#include "ui/guarded.h"
#include <QBoxLayout>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>

/// "String (40)"
static QString typeText(const Field &field)
{
    static const QHash<FieldType, const char *> names{
        {FieldType::Text, "String"},
        {FieldType::Smallint, "SmallInt"},
        {FieldType::Integer, "Integer"},
        {FieldType::Word, "Word"},
        {FieldType::Boolean, "Boolean"},
        {FieldType::Float, "Float"},
        {FieldType::Currency, "Currency"},
        {FieldType::Date, "Date"},
        {FieldType::Time, "Time"},
        {FieldType::DateTime, "DateTime"},
        {FieldType::Autoinc, "AutoInc"},
        {FieldType::Memo, "Memo"},
        {FieldType::FormattedMemo, "FormattedMemo"},
        {FieldType::Blob, "Blob"},
        {FieldType::Graphic, "Bitmap"},
        {FieldType::Bytes, "Bytes"},
    };
    const QString name = names.value(field.type(), "???");
    const bool sized = field.type() == FieldType::Text || field.type() == FieldType::Memo;
    return sized && field.size() > 0 ? name + " (" + QString::number(field.size()) + ')' : name;
}

static QString fieldOf(const QString &join)
{
    return join.section(joinArrow, 1);
}

FieldJoins::FieldJoins(const Dataset &target, int sources) : m_target(target), m_type(new QLabel)
{
    auto *lists = new QHBoxLayout(this);
    lists->setContentsMargins({});
    const auto add = [&](const QString &title) {
        auto *column = new QVBoxLayout;
        auto *label = new QLabel(title);
        auto *list = new QListWidget;
        label->setBuddy(list);
        column->addWidget(label);
        column->addWidget(list, 1);
        lists->addLayout(column, 1);
        connect(list, &QListWidget::currentRowChanged, this, [this] { showChoice(); });
        return list;
    };
    m_sources = add("Pola źródłowe");
    m_fields = add("Pola docelowe");
    static_cast<QBoxLayout *>(lists->itemAt(1)->layout())->addWidget(m_type);
    auto *buttons = new QVBoxLayout;
    m_join = commandButton("&Połącz", [this] { join(); });
    m_part = commandButton("&Rozłącz", [this] {
        delete m_joined->currentItem();
        fill();
    });
    m_partAll = commandButton("Rozłącz &wszystkie", [this] { setJoins({}); });
    buttons->addStretch();
    for (QPushButton *button : {m_join, m_part, m_partAll})
        buttons->addWidget(button);
    buttons->addStretch();
    lists->addLayout(buttons);
    m_joined = add("Połączone pola");

    for (int i = 1; i <= sources; ++i)
        m_sources->addItem(QString::number(i));
    fill();
}

QStringList FieldJoins::joins() const
{
    QStringList joins;
    for (int i = 0; i < m_joined->count(); ++i)
        joins.append(m_joined->item(i)->text());
    return joins;
}

void FieldJoins::setJoins(const QStringList &joins)
{
    m_joined->clear();
    for (const QString &join : joins)
        if (const Field *field = m_target.findField(fieldOf(join));
            field && field->visible && join.section(joinArrow, 0, 0).toInt() > 0)
            m_joined->addItem(join);
    fill();
}

/// Goes on with the next source.
void FieldJoins::join()
{
    const int source = m_sources->currentRow();
    m_joined->addItem(QString::number(source + 1) + joinArrow + m_fields->currentItem()->text());
    fill();
    m_sources->setCurrentRow(std::min(source + 1, m_sources->count() - 1));
    m_sources->setFocus();
}

/// A source tells to how many fields it goes: "3 <2>". Fields that are joined can't be chosen again.
void FieldJoins::fill()
{
    QStringList taken;
    QHash<int, int> uses;
    for (const QString &join : joins()) {
        taken.append(fieldOf(join));
        ++uses[join.section(joinArrow, 0, 0).toInt()];
    }
    for (int i = 1; i <= m_sources->count(); ++i) {
        const int count = uses.value(i);
        m_sources->item(i - 1)->setText(QString::number(i) + (count > 0 ? " <" + QString::number(count) + '>' : ""));
    }
    m_fields->clear();
    for (const auto &field : m_target.fields())
        if (field->kind() == Field::Kind::Data && field->visible && !taken.contains(field->name()))
            m_fields->addItem(field->name());
    showChoice();
}

void FieldJoins::showChoice()
{
    const QListWidgetItem *field = m_fields->currentItem();
    m_type->setText(field ? typeText(m_target[field->text()]) : QString());
    m_join->setEnabled(field && m_sources->currentRow() >= 0);
    m_part->setEnabled(m_joined->currentRow() >= 0);
    m_partAll->setEnabled(m_joined->count() > 0);
}
