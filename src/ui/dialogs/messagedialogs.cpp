#include "ui/dialogs/messagedialogs.h"

#include "ui/dialogs/messageboxes.h"
#include <QCheckBox>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScreen>

static const QString unfold = "Szczegóły >>";
static const QString fold = "<< Bez szczegółów";

/// As wide as its longest line, but never wider than half the screen.
static QLabel *wrapped(const QString &text, const QWidget &dialog)
{
    auto *label = new QLabel(messageText(text));
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    const QRect widest(0, 0, dialog.screen()->availableSize().width() / 2, 0);
    const QRect needed =
        dialog.fontMetrics().boundingRect(widest, Qt::TextWordWrap | Qt::TextExpandTabs, label->text());
    label->setMinimumSize(needed.width() + 2, needed.height());
    return label;
}

IconDialog::IconDialog(const QString &caption, const QString &text, QWidget *parent)
    : QDialog(parent), m_layout(new QGridLayout(this)), m_buttons(new QHBoxLayout), m_icon(new QLabel)
{
    setWindowTitle(caption);
    m_layout->setSizeConstraint(QLayout::SetFixedSize);
    m_layout->setHorizontalSpacing(16);
    m_layout->addWidget(m_icon, 0, 0, Qt::AlignTop);
    m_layout->addWidget(wrapped(text, *this), 0, 1, Qt::AlignVCenter);
    m_layout->setColumnStretch(1, 1);
    m_layout->addLayout(m_buttons, 2, 0, 1, 2);
    m_buttons->setSpacing(8);
    m_buttons->addStretch();
    m_buttons->addStretch();
}

void IconDialog::setIcon(QStyle::StandardPixmap icon)
{
    m_icon->setPixmap(style()->standardIcon(icon, nullptr, this).pixmap(32));
}

QPushButton *IconDialog::addButton(const QString &text, int result)
{
    auto *button = new QPushButton(text);
    m_buttons->insertWidget(m_buttons->count() - 1, button);
    if (result != 0)
        connect(button, &QPushButton::clicked, this, [this, result] { done(result); });
    return button;
}

void IconDialog::keyPressEvent(QKeyEvent *event)
{
    const QKeySequence pressed(int(Qt::ALT) | event->key());
    const bool plain = !(event->modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
    for (auto *button : plain ? findChildren<QAbstractButton *>() : QList<QAbstractButton *>())
        if (QKeySequence::mnemonic(button->text()) == pressed)
            return button->click();
    QDialog::keyPressEvent(event);
}

TDetailErrF::TDetailErrF(const QString &text, const QString &details, bool warning, QWidget *parent)
    : IconDialog(warning ? "Ostrzeżenie" : "Błąd", text, parent), DetailsBtn(addButton(unfold, 0)),
      Memo(new QPlainTextEdit(withLineBreaks(details)))
{
    setIcon(warning ? QStyle::SP_MessageBoxWarning : QStyle::SP_MessageBoxCritical);
    QPushButton *ok = addButton("&OK", int(Answer::Ok));
    ok->setDefault(true);
    ok->setFocus();
    DetailsBtn->setAutoDefault(false);
    connect(DetailsBtn, &QPushButton::clicked, this, [this] { toggleDetails(); });

    Memo->setReadOnly(true);
    Memo->setFocusPolicy(Qt::ClickFocus);
    QPalette quiet = palette();
    quiet.setColor(QPalette::Base, quiet.color(QPalette::Window));
    Memo->setPalette(quiet);
    Memo->setFixedHeight(fontMetrics().lineSpacing() * 8);
    Memo->hide();
    m_layout->addWidget(Memo, 3, 0, 1, 2);
}

void TDetailErrF::toggleDetails()
{
    const bool show = Memo->isHidden();
    Memo->setVisible(show);
    DetailsBtn->setText(show ? fold : unfold);
}

ListQuestion::ListQuestion(const QString &text, const QString &list, QWidget *parent)
    : IconDialog("Potwierdzenie", text, parent)
{
    setIcon(QStyle::SP_MessageBoxWarning);
    auto *lines = new QPlainTextEdit(withLineBreaks(list));
    lines->setReadOnly(true);
    lines->setTabChangesFocus(true);
    lines->setFixedSize(fontMetrics().averageCharWidth() * 100, fontMetrics().lineSpacing() * 14);
    m_layout->addWidget(lines, 1, 0, 1, 2);
    addButton("&Tak", int(Answer::Yes));
    QPushButton *no = addButton("&Nie", int(Answer::No));
    no->setDefault(true);
    no->setFocus();
}

TCondWarnF::TCondWarnF(const QString &text, CondKind kind, QWidget *parent)
    : IconDialog(kind == CondKind::Question ? "Potwierdzenie" : "Uwaga", text, parent),
      CheckBox(new QCheckBox("Nie pokazuj &więcej tego komunikatu")), m_kind(kind)
{
    m_layout->addWidget(CheckBox, 1, 0, 1, 2);
    QPushButton *first = nullptr;
    switch (kind) {
    case CondKind::Warning:
        setIcon(QStyle::SP_MessageBoxWarning);
        first = addButton("&OK", int(Answer::Ok));
        break;
    case CondKind::Question:
        setIcon(QStyle::SP_MessageBoxQuestion);
        first = addButton("&Tak", int(Answer::Yes));
        addButton("&Nie", int(Answer::No));
        break;
    case CondKind::ThreeButtons:
        addButton("Twórz", int(Answer::Ok));
        addButton("Usuń", int(Answer::Yes));
        first = addButton("Ignoruj", int(Answer::No));
        break;
    }
    first->setDefault(true);
    first->setFocus();
}

CondReply TCondWarnF::Execute()
{
    const int result = exec();
    const Answer closed = m_kind == CondKind::Warning ? Answer::Ok : Answer::No; // with Esc
    return {result == 0 ? closed : Answer(result), CheckBox->isChecked()};
}
