#include "ui/dialogs/messageboxes.h"

#include "ui/dialogs/messagedialogs.h"
#include <QApplication>
#include <QHash>
#include <QMessageBox>
#include <QPushButton>

namespace {

/// The plain arrow while a message waits for the user, also in the middle of long work.
class ArrowMeanwhile {
public:
    ArrowMeanwhile() { QApplication::setOverrideCursor(Qt::ArrowCursor); }
    ~ArrowMeanwhile() { QApplication::restoreOverrideCursor(); }
    ArrowMeanwhile(const ArrowMeanwhile &) = delete;
    ArrowMeanwhile &operator=(const ArrowMeanwhile &) = delete;
};

QWidget *owner()
{
    QWidget *modal = QApplication::activeModalWidget();
    return modal ? modal : QApplication::activeWindow();
}

struct BoxButton {
    const char *text;
    Answer answer;
};

Answer show(QMessageBox::Icon icon, const QString &caption, const QString &text, const QList<BoxButton> &buttons,
            Answer byDefault = Answer::None)
{
    const ArrowMeanwhile arrow;
    QMessageBox box(icon, caption, withLineBreaks(text), QMessageBox::NoButton, owner());
    box.setTextFormat(Qt::PlainText);
    QHash<QAbstractButton *, Answer> answers;
    for (const BoxButton &one : buttons) {
        QPushButton *button = box.addButton(one.text, QMessageBox::ActionRole);
        answers.insert(button, one.answer);
        if (one.answer == byDefault || &one == &buttons.first())
            box.setDefaultButton(button);
        if (&one == &buttons.last()) // Cancel, No or the only one
            box.setEscapeButton(button);
    }
    box.exec();
    return answers.value(box.clickedButton());
}

const QList<BoxButton> onlyOk{{"&OK", Answer::Ok}};

} // namespace

QString withLineBreaks(QString text)
{
    return text.replace("\r\n", "\n").replace(u'\r', u'\n');
}

void MessageBoxes::error(const QString &text, const QString &caption)
{
    show(QMessageBox::Critical, caption, text, onlyOk);
}

void MessageBoxes::warning(const QString &text, const QString &caption)
{
    show(QMessageBox::Warning, caption, text, onlyOk);
}

void MessageBoxes::info(const QString &text, const QString &caption)
{
    show(QMessageBox::Information, caption, text, onlyOk);
}

Answer MessageBoxes::confirm(const QString &text, Buttons buttons, Answer byDefault)
{
    static const QList<BoxButton> sets[]{{{"&OK", Answer::Ok}, {"Anuluj", Answer::Cancel}},
                                         {{"&Tak", Answer::Yes}, {"&Nie", Answer::No}},
                                         {{"&Tak", Answer::Yes}, {"&Nie", Answer::No}, {"Anuluj", Answer::Cancel}}};
    return show(QMessageBox::Question, "Potwierdzenie", text, sets[int(buttons)], byDefault);
}

void MessageBoxes::detailError(const QString &text, const QString &details, bool warning)
{
    const ArrowMeanwhile arrow;
    TDetailErrF(text, details, warning, owner()).exec();
}

CondReply MessageBoxes::conditional(const QString &text, CondKind kind)
{
    const ArrowMeanwhile arrow;
    return TCondWarnF(text, kind, owner()).Execute();
}

void MessageBoxes::beep()
{
    QApplication::beep();
}
