#pragma once

#include "core/messages.h"

/// The messages of the running program: message boxes over the active window. In force for its lifetime.
class MessageBoxes : public Messages {
public:
    MessageBoxes() : m_before(setMessages(this)) { }
    ~MessageBoxes() override { setMessages(m_before); }

    void error(const QString &text, const QString &caption) override;
    void warning(const QString &text, const QString &caption) override;
    void info(const QString &text, const QString &caption) override;
    Answer confirm(const QString &text, Buttons buttons, Answer byDefault) override;
    void detailError(const QString &text, const QString &details, bool warning) override;
    CondReply conditional(const QString &text, CondKind kind) override;
    void beep() override;
    bool note(const Field &field, const QString &text) override;

private:
    Messages *m_before;
};

/// The program's texts as a widget shows them: "\r" and "\r\n" break the line, an amount or an account stays in one.
QString withLineBreaks(QString text);
/// The same for a message, which may repeat what somebody pasted: what is taller than the screen loses its middle.
/// Questions that propose "Nie" show theirs in a list then.
QString messageText(const QString &text);
