#pragma once

#include <QStringList>

class Field;

/// What the user answered. The numbers are stored with remembered answers.
enum class Answer { None = 0, Ok = 1, Cancel = 2, Yes = 6, No = 7 };
enum class Buttons { OkCancel, YesNo, YesNoCancel };

/// How a message that can be switched off looks: an "OK" warning, a "Tak"/"Nie" question, or "Twórz" (Ok), "Usuń" (Yes)
/// and "Ignoruj" (No).
enum class CondKind { Warning = 0, Question = 1, ThreeButtons = 2 };
struct CondReply {
    Answer answer = Answer::None;
    bool dontShowAgain = false;
};

/// Who shows the program's messages and asks its questions: message boxes while the program runs, a script in tests.
class Messages {
public:
    virtual ~Messages() = default;
    virtual void error(const QString &text, const QString &caption) = 0;
    virtual void warning(const QString &text, const QString &caption) = 0;
    virtual void info(const QString &text, const QString &caption) = 0;
    virtual Answer confirm(const QString &text, Buttons buttons, Answer byDefault) = 0;
    virtual void detailError(const QString &text, const QString &details, bool warning) = 0;
    virtual CondReply conditional(const QString &text, CondKind kind) = 0;
    virtual void beep() { }
    virtual bool note(const Field &, const QString &) { return false; } ///< see `showFieldNote`; false: not shown
};

/// Installs one and returns the one before; null: nobody. Then messages go to the standard error output, and a question
/// throws, because nobody can answer it. The caller keeps the ownership.
Messages *setMessages(Messages *messages);

// Questions come before a transaction: inside one they throw, because the whole office would wait for the answer.
// Warnings and informations are shown when it has ended.

/// Shows an error. `log` also writes it to the session log, after the box is closed.
void ErrorMsg(const QString &text, bool log = true, const QString &caption = "Błąd");
void WarningMsg(const QString &text, const QString &caption = {}); ///< "Uwaga"
void InfoMsg(const QString &text, const QString &caption = {}); ///< "Informacja"
/// For a check of what was typed: says beside the field that the value is doubtful, and the user goes on typing. An
/// empty text takes that back. Where no window shows the field, it is a warning.
void showFieldNote(const Field &field, const QString &text);
/// Asks. `byDefault` is the button that Enter presses at once; None is the first. Closing the box with Esc answers
/// Cancel, or No where there is no such button.
Answer ConfirmMsg(const QString &text, Buttons buttons = Buttons::YesNo, Answer byDefault = Answer::None);
/// A question that Enter answers with "Tak" …
inline bool userAgrees(const QString &question)
{
    return ConfirmMsg(question, Buttons::YesNo, Answer::Yes) == Answer::Yes;
}
/// … and one whose "Tak" costs something, so Enter answers "Nie".
inline bool confirmed(const QString &question)
{
    return ConfirmMsg(question, Buttons::YesNo, Answer::No) == Answer::Yes;
}
/// "Przerwać operację?" The one question that may come inside a transaction: the work that runs there is to stop.
bool confirmBreak();
/// An error with a text that the user can unfold; `warning` makes it a warning.
void DetailErrorMsg(const QString &text, const QString &details, bool warning = false);

/// While it lives, warnings wait; at its end they are shown together. For work on many rows, each of which may be
/// warned about.
class WarningsTogether {
public:
    WarningsTogether();
    ~WarningsTogether();
    WarningsTogether(const WarningsTogether &) = delete;
    WarningsTogether &operator=(const WarningsTogether &) = delete;

private:
    QStringList m_texts;
    QStringList *m_before; ///< an outer one
};

/// Shows a message that can be switched off; settings and numbers are kept by core/condmessages.h.
CondReply showConditional(const QString &text, CondKind kind);

/// Which kinds of messages beep first; all off at the start, then from the user's settings.
struct Sounds {
    bool error = false;
    bool warning = false;
    bool information = false;
    bool confirmation = false;
};
Sounds &sounds();
