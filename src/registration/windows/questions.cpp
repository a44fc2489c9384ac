#include "registration/windows/questions.h"

#include "base/errors.h"
#include "base/mapped.h"
#include "core/settings.h"
#include "ui/controls/dateedit.h"
#include "ui/controls/entryparts.h"
#include "ui/controls/guarded.h"
#include "ui/controls/radiobox.h"
#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QSpinBox>
#include <QTabWidget>
#include <algorithm>

QuestionPanel::QuestionPanel(const std::vector<QuestionPage> &pages)
{
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    if (pages.size() > 1)
        m_tabs = new QTabWidget;
    for (const QuestionPage &page : pages) {
        QWidget *shown = column(mapped(page.groups, [this](const QuestionGroup &group) { return makeGroup(group); }));
        if (m_tabs)
            m_tabs->addTab(shown, page.title);
        else
            layout->addWidget(shown);
    }
    if (m_tabs)
        layout->addWidget(m_tabs);
    enable();
}

QWidget *QuestionPanel::makeGroup(const QuestionGroup &group)
{
    const bool framed = *group.title;
    QWidget *box = framed ? new QGroupBox(group.title) : new QWidget;
    auto *grid = new QGridLayout(box);
    if (!framed)
        grid->setContentsMargins({});
    int place = 0;
    for (const Question &question : group.questions) {
        QWidget *control = makeControl(question);
        control->setObjectName(question.name);
        const int row = place / group.columns, column = place % group.columns * 2;
        const bool saysItself = question.kind == Question::Mark || question.kind == Question::Radio;
        QLabel *label = nullptr;
        if (saysItself) {
            grid->addWidget(control, row, column, 1, 2);
        } else {
            label = labelFor(question.caption, control);
            grid->addWidget(label, row, column);
            grid->addWidget(control, row, column + 1);
        }
        m_asked.push_back({question, group.userSection, control, label});
        ++place;
    }
    return box;
}

QWidget *QuestionPanel::makeControl(const Question &question)
{
    const auto tell = [this, name = QString(question.name)] { changed(name); };
    switch (question.kind) {
    case Question::Mark: {
        auto *box = new QCheckBox(question.caption);
        connect(box, &QCheckBox::toggled, this, tell);
        return box;
    }
    case Question::Text: {
        auto *edit = new QLineEdit;
        connect(edit, &QLineEdit::textChanged, this, tell);
        return edit;
    }
    case Question::Date: {
        auto *edit = new QzDateEdit;
        connect(edit, &QLineEdit::textChanged, this, tell);
        return edit;
    }
    case Question::Number: {
        auto *number = new QSpinBox;
        number->setRange(question.choices[0].toInt(), question.choices[1].toInt());
        return number;
    }
    case Question::List: {
        auto *list = new QComboBox;
        list->addItems(question.choices);
        connect(list, &QComboBox::currentIndexChanged, this, tell);
        return list;
    }
    case Question::Radio: {
        auto *choice = new RadioBox(question.caption, question.choices);
        choice->onChange = tell;
        return choice;
    }
    }
    return nullptr;
}

const QuestionPanel::Asked &QuestionPanel::find(const QString &name) const
{
    const auto found =
        std::ranges::find(m_asked, name, [](const Asked &asked) { return QString(asked.question.name); });
    if (found == m_asked.end())
        throw Error("Nobody asks for \"" + name + '"');
    return *found;
}

QWidget *QuestionPanel::control(const QString &name) const
{
    return find(name).control;
}

void QuestionPanel::goTo(const QString &name)
{
    QWidget *wanted = control(name);
    for (int i = 0; m_tabs && i < m_tabs->count(); ++i)
        if (m_tabs->widget(i)->isAncestorOf(wanted))
            m_tabs->setCurrentIndex(i);
    wanted->setFocus();
}

// --- Answers

QVariant QuestionPanel::answer(const QString &name) const
{
    const Asked &asked = find(name);
    switch (asked.question.kind) {
    case Question::Mark:
        return static_cast<QCheckBox *>(asked.control)->isChecked();
    case Question::Text:
        return static_cast<QLineEdit *>(asked.control)->text().trimmed();
    case Question::Date:
        return static_cast<QzDateEdit *>(asked.control)->date();
    case Question::Number:
        return static_cast<QSpinBox *>(asked.control)->value();
    case Question::List:
        return static_cast<QComboBox *>(asked.control)->currentIndex();
    case Question::Radio:
        return static_cast<RadioBox *>(asked.control)->chosen();
    }
    return {};
}

bool QuestionPanel::isAnswered(const QString &name) const
{
    const Asked &asked = find(name);
    if (asked.question.kind == Question::Date) // half a date is being typed
        return !static_cast<QLineEdit *>(asked.control)->text().isEmpty();
    const QVariant value = answer(name);
    return value.typeId() == QMetaType::QString ? !value.toString().isEmpty() : value.toInt() > 0;
}

void QuestionPanel::setAnswer(const QString &name, const QVariant &answer)
{
    const Asked &asked = find(name);
    switch (asked.question.kind) {
    case Question::Mark:
        return static_cast<QCheckBox *>(asked.control)->setChecked(answer.toBool());
    case Question::Text:
        return static_cast<QLineEdit *>(asked.control)->setText(answer.toString());
    case Question::Date:
        return static_cast<QzDateEdit *>(asked.control)->setDate(answer.toDate());
    case Question::Number:
        return static_cast<QSpinBox *>(asked.control)->setValue(answer.toInt());
    case Question::List:
        return static_cast<QComboBox *>(asked.control)->setCurrentIndex(answer.toInt());
    case Question::Radio:
        static_cast<RadioBox *>(asked.control)->choose(answer.toInt());
        return enable(); // it only tells of the user's choices
    }
}

void QuestionPanel::setChoices(const QString &name, const QStringList &choices)
{
    auto *list = static_cast<QComboBox *>(control(name));
    list->clear();
    list->addItems(choices);
}

Row QuestionPanel::answers() const
{
    Row answers;
    for (const Asked &asked : m_asked)
        if (asked.control->isEnabledTo(this))
            if (const QVariant value = answer(asked.question.name); value != QVariant(QString()))
                answers.set(asked.question.name, value);
    return answers;
}

void QuestionPanel::changed(const QString &name)
{
    if (m_loading)
        return;
    enable();
    if (onAnswer)
        guarded([&] { onAnswer(name); });
}

/// Questions stand behind those that they need.
void QuestionPanel::enable()
{
    for (const Asked &asked : m_asked) {
        bool on = true;
        for (const QString &needed : QString(asked.question.needs).split(u' ', Qt::SkipEmptyParts))
            on = on && isAnswered(needed) && control(needed)->isEnabledTo(this);
        asked.control->setEnabled(on);
        if (asked.label)
            asked.label->setEnabled(on);
    }
}

// --- Settings

void QuestionPanel::load(const QString &section, const Row &proposed)
{
    m_loading = true;
    for (const Asked &asked : m_asked) {
        const QString key = asked.question.key;
        QVariant value = proposed[asked.question.name].value();
        if (!key.isEmpty() && *asked.userSection)
            value = IniReadString(QString(asked.userSection), key, 1, value.toString());
        else if (!key.isEmpty())
            switch (asked.question.kind) {
            case Question::Mark:
                value = ProgIniReadBool(section, key, value.toBool());
                break;
            case Question::Text:
                value = ProgIniReadString(section, key, value.toString());
                break;
            case Question::Date:
                value = ProgIniReadDate(section, key, value.toDate());
                break;
            default:
                value = ProgIniReadInteger(section, key, value.toInt());
            }
        if (!value.isNull())
            setAnswer(asked.question.name, value);
    }
    m_loading = false;
    enable();
}

void QuestionPanel::save(const QString &section) const
{
    for (const Asked &asked : m_asked) {
        const QString key = asked.question.key;
        if (key.isEmpty())
            continue;
        const QVariant value = answer(asked.question.name);
        if (*asked.userSection)
            IniWriteString(QString(asked.userSection), key, 1, value.toString());
        else if (asked.question.kind == Question::Mark)
            ProgIniWriteBool(section, key, value.toBool());
        else if (asked.question.kind == Question::Text)
            ProgIniWriteString(section, key, value.toString());
        else if (asked.question.kind == Question::Date)
            ProgIniWriteDate(section, key, value.toDate());
        else
            ProgIniWriteInteger(section, key, value.toInt());
    }
}
