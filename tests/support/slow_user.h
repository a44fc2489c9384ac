#pragma once

#include "support/agreeing_user.h"
#include <functional>

/// Answers "Tak" to every question, but lets a colleague on another computer work while the first one is open.
class SlowUser : public AgreeingUser {
public:
    explicit SlowUser(std::function<void()> colleague) : m_colleague(std::move(colleague)) { }

    Answer confirm(const QString &, Buttons, Answer) override { return afterColleague(); }
    CondReply conditional(const QString &, CondKind) override { return {afterColleague()}; }

private:
    Answer afterColleague()
    {
        if (const auto work = std::exchange(m_colleague, {}))
            work();
        return Answer::Yes;
    }

    std::function<void()> m_colleague;
};
