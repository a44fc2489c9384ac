#pragma once

#include "core/messages.h"
#include <QStringList>
#include <deque>
#include <gtest/gtest.h>

/// Stands for the user in a test: gives the answers in their order and records every text. A question without an answer
/// fails the test, and so does an answer that nobody asked for.
///
///     ScriptedMessages user {Answer::Yes, Answer::No};
///     table.remove();
///     EXPECT_EQ(user.take(), "? Na pewno usunąć?");
class ScriptedMessages : public Messages {
public:
    ScriptedMessages(std::initializer_list<Answer> answers = {}) : m_answers(answers), m_before(setMessages(this)) { }
    ~ScriptedMessages() override
    {
        setMessages(m_before);
        EXPECT_TRUE(m_answers.empty()) << m_answers.size() << " answers were not asked for";
    }

    void answer(Answer next) { m_answers.push_back(next); }
    /// Everything shown since the last call, a line each: "E " errors, "W " warnings, "I " informations, "? "
    /// questions, "D " errors with details, which follow after " | ".
    QString take() { return std::exchange(m_texts, {}).join('\n'); }
    const QStringList &texts() const { return m_texts; }
    int beeps = 0;
    bool dontShowAgain = false; ///< ticked in the next messages that can be switched off
    Buttons buttons = Buttons::YesNo; ///< of the last question
    Answer byDefault = Answer::None; ///< of the last question

    void error(const QString &text, const QString &) override { m_texts += "E " + text; }
    void warning(const QString &text, const QString &) override { m_texts += "W " + text; }
    void info(const QString &text, const QString &) override { m_texts += "I " + text; }
    void detailError(const QString &text, const QString &details, bool) override
    {
        m_texts += "D " + text + " | " + details;
    }
    Answer confirm(const QString &text, Buttons set, Answer first) override
    {
        buttons = set;
        byDefault = first;
        return next(text);
    }
    CondReply conditional(const QString &text, CondKind kind) override
    {
        if (kind != CondKind::Warning)
            return {next(text), dontShowAgain};
        m_texts += "W " + text;
        return {Answer::Ok, dontShowAgain};
    }
    void beep() override { ++beeps; }

private:
    Answer next(const QString &text)
    {
        m_texts += "? " + text;
        if (m_answers.empty()) {
            ADD_FAILURE() << "unexpected question: " << text.toStdString();
            return Answer::Cancel;
        }
        const Answer answer = m_answers.front();
        m_answers.pop_front();
        return answer;
    }

    std::deque<Answer> m_answers;
    Messages *m_before;
    QStringList m_texts;
};
