#pragma once

#include "core/messages.h"

/// Answers "Tak" to every question and reads no message: for long work whose questions don't matter.
class AgreeingUser : public Messages {
public:
    AgreeingUser() : m_before(setMessages(this)) { }
    ~AgreeingUser() override { setMessages(m_before); }

    void error(const QString &, const QString &) override { }
    void warning(const QString &, const QString &) override { }
    void info(const QString &, const QString &) override { }
    void detailError(const QString &, const QString &, bool) override { }
    Answer confirm(const QString &, Buttons, Answer) override { return Answer::Yes; }
    CondReply conditional(const QString &, CondKind) override { return {Answer::Yes}; }

private:
    Messages *m_before;
};

/// Goes on with nothing that is asked about.
class DecliningUser : public AgreeingUser {
public:
    Answer confirm(const QString &, Buttons, Answer) override { return Answer::No; }
};
