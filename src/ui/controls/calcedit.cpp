#include "ui/controls/calcedit.h"

#include "base/errors.h"
#include "base/formats.h"
#include "ui/controls/dropplace.h"
#include "ui/controls/guarded.h"
#include "ui/controls/icons.h"
#include <QAction>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>

void Calculator::press(QChar key)
{
    if (key == u'C') {
        *this = Calculator();
    } else if (key.isDigit()) {
        m_typed += key;
    } else if (key == u',' || key == u'.') {
        if (!m_typed.contains(u'.'))
            m_typed += m_typed.isEmpty() ? "0." : ".";
    } else if (QStringLiteral("+-*/=").contains(key)) {
        m_result = value();
        m_typed.clear();
        m_operation = key == u'=' ? QChar() : key;
    }
}

Currency Calculator::value() const
{
    if (m_typed.isEmpty())
        return m_result;
    const Currency typed = Currency::fromText(m_typed).value_or(Currency());
    switch (m_operation.unicode()) {
    case u'+':
        return m_result + typed;
    case u'-':
        return m_result - typed;
    case u'*':
        return m_result * typed;
    case u'/':
        return typed.isZero() ? Currency() : m_result / typed;
    default:
        return typed;
    }
}

QString Calculator::display() const
{
    return m_typed.isEmpty() ? formatAmount(m_result) : QString(m_typed).replace(u'.', formats().decimalPoint);
}

namespace {

class CalculatorPopup : public QFrame {
public:
    CalculatorPopup(Currency start, QWidget *parent, std::function<void(Currency)> done)
        : QFrame(parent, Qt::Popup), m_calculator(start), m_display(new QLabel), m_done(std::move(done))
    {
        setAttribute(Qt::WA_DeleteOnClose);
        setFrameShape(QFrame::StyledPanel);
        auto *layout = new QGridLayout(this);
        layout->setSpacing(2);
        m_display->setAlignment(Qt::AlignRight);
        m_display->setMargin(3);
        m_display->setFrameShape(QFrame::StyledPanel);
        m_display->setBackgroundRole(QPalette::Base);
        m_display->setAutoFillBackground(true);
        layout->addWidget(m_display, 0, 0, 1, 4);
        const QString keys = "789/456*123-0,=+";
        for (int i = 0; i < keys.size(); ++i)
            layout->addWidget(button(keys[i], [this, key = keys[i]] { press(key); }), 1 + i / 4, i % 4);
        layout->addWidget(button("C", [this] { press(u'C'); }), 5, 0, 1, 2);
        layout->addWidget(button("OK", [this] { finish(); }), 5, 2, 1, 2);
        m_display->setText(m_calculator.display());
    }

protected:
    void keyPressEvent(QKeyEvent *event) override
    {
        if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
            finish();
        else if (event->key() == Qt::Key_Escape)
            close();
        else if (!event->text().isEmpty())
            press(event->text().at(0).toUpper());
    }

private:
    QPushButton *button(const QString &text, const std::function<void()> &click)
    {
        auto *button = new QPushButton(text);
        button->setFocusPolicy(Qt::NoFocus);
        button->setMinimumWidth(fontMetrics().height() * 2);
        connect(button, &QPushButton::clicked, this, [click] { guarded(click); });
        return button;
    }

    void press(QChar key)
    {
        m_calculator.press(key);
        m_display->setText(m_calculator.display());
    }

    void finish()
    {
        const Currency value = m_calculator.value();
        close();
        guarded([&] { m_done(value); });
    }

    Calculator m_calculator;
    QLabel *m_display;
    std::function<void(Currency)> m_done;
};

} // namespace

CalcEdit::CalcEdit(QWidget *parent) : QzDBEdit(parent)
{
    setAlignment(Qt::AlignRight);
    QAction *action = addAction(themeIcon("view-group"), TrailingPosition);
    action->setToolTip("Kalkulator");
    connect(action, &QAction::triggered, this, &CalcEdit::showCalculator);
}

CalcEdit::CalcEdit(DataSource &source, const QString &field, QWidget *parent) : CalcEdit(parent)
{
    bind(&source, field);
}

Currency CalcEdit::value() const
{
    if (!isRate && !dataSource()) // a field tells itself what it holds
        refuseThirdDecimal(text());
    return text().trimmed().isEmpty() ? Currency() : parseAmount(text());
}

void CalcEdit::setValue(Currency value)
{
    setText(formatAmount(value));
}

void CalcEdit::showCalculator()
{
    if (isReadOnly())
        return;
    Currency start;
    guarded([&] { start = value(); });
    auto *popup = new CalculatorPopup(start, this, [this](Currency value) {
        if (!typed())
            return;
        setText(formatAmount(value));
        storeTyped();
    });
    popup->setGeometry(dropPlace(*this, popup->sizeHint(), Qt::RightEdge));
    popup->show();
    popup->setFocus();
}

void CalcEdit::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Down && event->modifiers() & Qt::AltModifier)
        showCalculator();
    else
        QLineEdit::keyPressEvent(event);
}

void CalcEdit::focusOutEvent(QFocusEvent *event)
{
    bool valid = dataSource() || !isModified() || event->reason() == Qt::ActiveWindowFocusReason;
    if (!valid)
        guarded([&] {
            setValue(value());
            valid = true;
        });
    const QSignalBlocker quiet(valid ? nullptr : this); // who reckons with it would refuse it once more
    QzDBEdit::focusOutEvent(event);
    if (!valid)
        QMetaObject::invokeMethod(
            this, [this] { setFocus(); }, Qt::QueuedConnection);
}

// ---------------------------------------------------------------------------------------------------------------------

SpinEdit::SpinEdit(int from, int to, QWidget *parent) : QSpinBox(parent)
{
    setRange(from, to);
}

void SpinEdit::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_PageDown || event->key() == Qt::Key_PageUp)
        event->ignore(); // the window's
    else
        QSpinBox::keyPressEvent(event);
}
