/*
 * Puts messages and questions before the user and returns his answer, or shows a note at the
 * controls of a field. Simple boxes go through show(), which shortens the text to fit the screen
 * and maps the clicked button to an Answer; long questions, errors with details and conditional
 * warnings have dialogs of their own. Each of these boxes is opened over owner() with a
 * TypingPassesBy alive, so that keys meant for the window below don't answer it.
 */
#include "ui/dialogs/messageboxes.h"

#include "ui/controls/controllooks.h"
#include "ui/controls/dbcontrol.h"
#include "ui/dialogs/arrowmeanwhile.h"
#include "ui/dialogs/messagedialogs.h"
#include <QAbstractItemView>
#include <QApplication>
#include <QElapsedTimer>
#include <QHash>
#include <QMessageBox>
#include <QPointer>
#include <QPushButton>
#include <QRegularExpression>
#include <QScreen>

namespace {

/// A box that opens while somebody types must not be answered by the next letter: until the typing pauses it takes no
/// key. Keys that command something, such as Delete, are followed by an answer, and the box takes it at once.
class TypingPassesBy : public QObject {
public:
    TypingPassesBy() : m_typing(isTyping())
    {
        m_pause.start();
        // Installed on the application, since the keys go to whichever widget of the box has the
        // focus.
        qApp->installEventFilter(this);
    }

    ~TypingPassesBy() override { endTyping(); }

    bool eventFilter(QObject *, QEvent *event) override
    {
        // One key can arrive as several events; a shortcut let through would press a button just
        // as Enter does.
        const bool key = event->type() == QEvent::KeyPress || event->type() == QEvent::ShortcutOverride
            || event->type() == QEvent::Shortcut;
        if (!key || !m_typing)
            return false;
        // restart() returns the time since the last key and begins anew. With keys 100, 300 and
        // 800 ms after opening, the gaps are 100, 200 and 500: two are swallowed, the third gets
        // through and ends the waiting for good.
        m_typing = m_pause.restart() < 350;
        return m_typing;
    }

private:
    bool m_typing;
    QElapsedTimer m_pause;
};

/// The window that asks. Between two questions none is active for a moment: then it is that of the first.
QWidget *owner()
{
    // Becomes null by itself when the window is destroyed; a hidden one isn't used either, and the
    // box then has no parent.
    static QPointer<QWidget> last;
    QWidget *modal = QApplication::activeModalWidget();
    if (QWidget *now = modal ? modal : QApplication::activeWindow())
        last = now;
    return last && last->isVisible() ? last.data() : nullptr;
}

struct BoxButton {
    const char *text;
    Answer answer;
};

Answer show(QMessageBox::Icon icon, const QString &caption, const QString &text, const QList<BoxButton> &buttons,
            Answer byDefault = Answer::None)
{
    const ArrowMeanwhile arrow;
    QMessageBox box(icon, caption, messageText(text), QMessageBox::NoButton, owner());
    // Keeps a "<" in the message from being taken for markup.
    box.setTextFormat(Qt::PlainText);
    QHash<QAbstractButton *, Answer> answers;
    for (const BoxButton &one : buttons) {
        QPushButton *button = box.addButton(one.text, QMessageBox::ActionRole);
        answers.insert(button, one.answer);
        // The first button is the default until a later one matches byDefault: for Yes and No with
        // No wanted, Yes is set first and then replaced.
        if (one.answer == byDefault || &one == &buttons.first())
            box.setDefaultButton(button);
        if (&one == &buttons.last()) // Cancel, No or the only one
            box.setEscapeButton(button);
    }
    const TypingPassesBy pass;
    box.exec();
    return answers.value(box.clickedButton());
}

const QList<BoxButton> onlyOk{{"&OK", Answer::Ok}};

} // namespace

QString withLineBreaks(QString text)
{
    // Binds a blank after a digit when a group of 3 or 4 digits or "zł" follows: both blanks in
    // "12 500 zł" hold, the one in "5 12" may still break.
    static const QRegularExpression blankInNumber("(?<=\\d) (?=\\d{3,4}(?!\\d)|zł)");
    // The pairs go first, or each "\r\n" would become two line ends.
    return text.replace("\r\n", "\n").replace(u'\r', u'\n').replace(blankInNumber, QString(QChar::Nbsp));
}

constexpr qsizetype mostOnScreen = 10'000; // characters

static bool isTall(const QString &text)
{
    // With 1920 by 1080 available, the text is measured 500 wide and may be 720 high. Texts over
    // mostOnScreen count as tall without the cost of measuring.
    const QSize screen = QGuiApplication::primaryScreen()->availableSize();
    const QRect widest(0, 0, std::min(500, screen.width() / 2), 0); // as message boxes are
    return text.size() > mostOnScreen
        || QFontMetrics(QApplication::font("QLabel")).boundingRect(widest, Qt::TextWordWrap, text).height()
        > screen.height() * 2 / 3;
}

QString messageText(const QString &text)
{
    // The zero-width space lets a word of 200 characters wrap after 80 and 160.
    static const QRegularExpression longWord("(\\S{80})");
    const QString whole = withLineBreaks(text).replace(longWord, "\\1\u200B"); // where a line may end
    QString shown = whole;
    // Cuts out the middle and keeps two thirds from the front and one from the end, a fifth less
    // each time. Of 30,000 characters 6666 and 3333 are tried first, then 5333 and 2666, until it
    // fits. A text that isn't tall stays whole.
    for (qsizetype kept = std::min(whole.size(), mostOnScreen); isTall(shown); kept = kept * 4 / 5)
        shown = whole.left(kept * 2 / 3) + "\n[…]\n" + whole.right(kept / 3); // questions stand at the end
    return shown;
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
    // Indexed by the value of Buttons, so the order must match that enum. In each set the last
    // button is also what Esc answers.
    static const QList<BoxButton> sets[]{{{"&OK", Answer::Ok}, {"Anuluj", Answer::Cancel}},
                                         {{"&Tak", Answer::Yes}, {"&Nie", Answer::No}},
                                         {{"&Tak", Answer::Yes}, {"&Nie", Answer::No}, {"Anuluj", Answer::Cancel}}};
    // Only a question whose default is No is shown in full when it is too tall; the others are
    // shortened by messageText().
    const bool mustBeRead = buttons == Buttons::YesNo && byDefault == Answer::No;
    if (mustBeRead && isTall(withLineBreaks(text))) {
        const ArrowMeanwhile arrow;
        const TypingPassesBy pass;
        // "A\r\rB\r\rDelete?" splits into the question "Delete?" and the reasons "A\r\rB". This
        // needs the raw text, as withLineBreaks() replaces every "\r". Without a "\r\r" the whole
        // text serves as both.
        const QString question = text.section("\r\r", -1), reasons = text.section("\r\r", 0, -2);
        return ListQuestion(question, reasons.isEmpty() ? text : reasons, owner()).Execute() ? Answer::Yes : Answer::No;
    }
    return show(QMessageBox::Question, "Potwierdzenie", text, sets[int(buttons)], byDefault);
}

void MessageBoxes::detailError(const QString &text, const QString &details, bool warning)
{
    const ArrowMeanwhile arrow;
    const TypingPassesBy pass;
    TDetailErrF(text, details, warning, owner()).exec();
}

CondReply MessageBoxes::conditional(const QString &text, CondKind kind)
{
    const ArrowMeanwhile arrow;
    const TypingPassesBy pass;
    return TCondWarnF(text, kind, owner()).Execute();
}

/// A cell editor is gone when the user reads it.
static bool isCell(const QWidget &control)
{
    // The editor's parent is the viewport, and the view is the parent of that. The control must
    // have a parent, which holds for those found by findChildren().
    return qobject_cast<QAbstractItemView *>(control.parentWidget()->parentWidget());
}

bool MessageBoxes::note(const Field &field, const QString &text)
{
    QList<DBControl *> controls; // first, as notes come and go among them
    // Takes at most one control from each visible window, and only one bound to this very Field
    // object, not to another of the same name.
    for (const QWidget *window : QApplication::topLevelWidgets())
        for (QWidget *part : window->isVisible() ? window->findChildren<QWidget *>() : QList<QWidget *>())
            if (auto *control = dynamic_cast<DBControl *>(part);
                control && control->field() == &field && part->isVisible() && !isCell(*part)) {
                controls.append(control);
                break; // day and time are two controls of one field
            }
    for (DBControl *control : controls)
        control->showNote(text);
    // False tells the caller that the note appeared nowhere.
    return !controls.isEmpty();
}

void MessageBoxes::beep()
{
    QApplication::beep();
}
