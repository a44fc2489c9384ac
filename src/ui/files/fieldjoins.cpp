#include "ui/files/fieldjoins.h"

#include "base/polish.h"
#include "ui/controls/guarded.h"
#include <QBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QRegularExpression>

static const QString arrow = " -> ";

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

static void sortNames(QStringList &names)
{
    std::sort(names.begin(), names.end(), [](const QString &a, const QString &b) { return comparePolish(a, b) < 0; });
}

static QStringList textsOf(const QListWidget &list)
{
    QStringList texts;
    for (int i = 0; i < list.count(); ++i)
        texts.append(list.item(i)->text());
    return texts;
}

/// The chosen place stays, and so does what is scrolled to.
static void setTexts(QListWidget &list, const QStringList &texts)
{
    while (list.count() > texts.size())
        delete list.item(list.count() - 1);
    for (int i = 0; i < texts.size(); ++i)
        i < list.count() ? list.item(i)->setText(texts[i]) : list.addItem(texts[i]);
}

QString sourceOf(const QString &join)
{
    return join.section(arrow, 0, -2);
}

QString targetOf(const QString &join)
{
    return join.section(arrow, -1);
}

FieldJoins::FieldJoins(const Dataset &target) : QGroupBox("Przyporządkowanie pól"), m_target(target)
{
    auto *lists = new QHBoxLayout(this);
    const auto add = [&](const QString &title, QListWidget *&list, int characters) {
        auto *column = new QVBoxLayout;
        column->addWidget(new QLabel(title));
        column->addWidget(list = new QListWidget, 1);
        list->setMinimumWidth(fontMetrics().averageCharWidth() * characters);
        lists->addLayout(column, characters);
        connect(list, &QListWidget::currentItemChanged, this, [this](QListWidgetItem *item) {
            if (item) // also one that is current only because its list got the focus
                item->setSelected(true);
            showChoice();
        });
        return column;
    };
    const auto typeEdit = [] {
        auto *edit = new QLineEdit;
        edit->setReadOnly(true);
        edit->setFocusPolicy(Qt::NoFocus);
        return edit;
    };
    add("Pola źródłowe", m_sources, 22)->addWidget(m_sourceType = typeEdit());
    add("Pola docelowe", m_fields, 30)->addWidget(m_fieldType = typeEdit());
    auto *buttons = new QVBoxLayout;
    m_join = commandButton("Połą&cz", [this] { join(); });
    m_part = commandButton("&Rozłącz", [this] {
        delete m_joined->currentItem();
        fill();
    });
    m_partAll = commandButton("Rozłącz &wszystkie", [this] {
        setJoins({});
        Q_EMIT allParted();
    });
    buttons->addStretch();
    for (QPushButton *button : {m_join, m_part, m_partAll})
        buttons->addWidget(button);
    buttons->addStretch();
    lists->addLayout(buttons);
    m_joinedColumn = add("Połączone pola", m_joined, 38);
    fill();
}

FieldJoins::FieldJoins(const Dataset &target, int sources) : FieldJoins(target)
{
    m_numbered = true;
    for (int i = 1; i <= sources; ++i)
        m_names.append(QString::number(i));
    fill();
}

void FieldJoins::addOwnJoin(QWidget *source, const QString &target)
{
    auto *row = new QHBoxLayout;
    row->addWidget(source, 1);
    row->addWidget(new QLabel(arrow + target));
    m_joinedColumn->addLayout(row);
    setTabOrder(m_joined, source);
}

// --- Sources ---------------------------------------------------------------------------------------------------------

void FieldJoins::setSources(const Dataset &file)
{
    QHash<QString, QString> types;
    for (const auto &field : file.fields())
        types[field->name()] = typeText(*field);
    sourceType = [types](const QString &source) { return types.value(source); };
    setNames(types.keys());
}

QStringList FieldJoins::sourceLines() const
{
    return textsOf(*m_sources);
}

void FieldJoins::setSourceLines(const QStringList &lines)
{
    static const QRegularExpression mark(R"( <\d+>$)");
    QStringList names = lines;
    if (!m_numbered)
        setNames(names.replaceInStrings(mark, {}));
}

void FieldJoins::setNames(QStringList names)
{
    sortNames(names);
    m_names = names;
    fill();
    Q_EMIT sourcesChanged();
}

// --- Joins -----------------------------------------------------------------------------------------------------------

/// Not what the table keeps to itself, as a password, or gives by itself.
static bool isOffered(const Field *field)
{
    return field && field->kind() == Field::Kind::Data && field->visible && field->type() != FieldType::Autoinc;
}

QStringList FieldJoins::joins() const
{
    return textsOf(*m_joined);
}

void FieldJoins::setJoins(const QStringList &joins)
{
    m_joined->clear();
    for (const QString &join : joins)
        if (isOffered(m_target.findField(targetOf(join))) && (!m_numbered || m_names.contains(sourceOf(join))))
            m_joined->addItem(join);
    fill();
}

/// Goes on with the next source.
void FieldJoins::join()
{
    const int source = m_sources->currentRow();
    m_joined->addItem(m_names[source] + arrow + m_fields->currentItem()->text());
    m_sources->setFocus();
    m_sources->setCurrentRow(std::min(source + 1, m_sources->count() - 1));
    m_fields->setCurrentRow(-1);
    fill();
}

/// A source tells to how many fields it goes. Fields that are joined can't be chosen again.
void FieldJoins::fill()
{
    QStringList taken;
    QHash<QString, int> uses;
    for (const QString &join : joins()) {
        taken.append(targetOf(join));
        ++uses[sourceOf(join)];
    }
    QStringList sources;
    for (const QString &name : m_names)
        sources.append(uses.contains(name) ? name + " <" + QString::number(uses[name]) + '>' : name);
    QStringList fields;
    for (const auto &field : m_target.fields())
        if (isOffered(field.get()) && !taken.contains(field->name()))
            fields.append(field->name());
    if (!m_numbered)
        sortNames(fields);
    setTexts(*m_sources, sources);
    setTexts(*m_fields, fields);
    showChoice();
}

void FieldJoins::showChoice()
{
    const QString source = m_names.value(m_sources->currentRow());
    const QListWidgetItem *field = m_fields->currentItem();
    m_sourceType->setText(sourceType && !source.isEmpty() ? sourceType(source) : QString());
    m_fieldType->setText(field ? typeText(m_target[field->text()]) : QString());
    m_join->setEnabled(field && !source.isEmpty());
    m_part->setEnabled(m_joined->currentRow() >= 0);
    m_partAll->setEnabled(m_joined->count() > 0);
}
