#pragma once

#include <QScopedValueRollback>
#include <QString>

/// A server that keeps this program waiting.
struct ServerWait {
    QString computer;
    int seconds = 0;
    bool isCutOff = false; ///< nothing comes through, and a new line is sought; else the server has not answered yet
};

/// Who tells the user of it, and lets the windows live meanwhile.
class ServerWaitView {
public:
    virtual ~ServerWaitView() = default;
    /// Called ten times a second from the second second on. False: the user gives up, and what he wanted ends with an
    /// error. What happens meanwhile can ask no server: it ends with AbortError.
    virtual bool waits(const ServerWait &wait) = 0;
    /// The user's password was changed while he works: answers what he types for the new one, "" when he gives up.
    /// `isWrong`: his last answer was refused. Meanwhile nothing can ask a server, either.
    virtual QString newPassword([[maybe_unused]] bool isWrong) { return {}; }
    virtual void isOver() { } ///< after the last of these calls, however it ended
};

/// Without one, a line that broke is sought only once. The caller keeps the ownership.
void setServerWaitView(ServerWaitView *view);

/// No server is waited for any more: the program ends.
void giveUpServers();

/// What the program asks by itself while this lives may come in the middle of typing: nobody is asked for a password.
QScopedValueRollback<bool> askNoPassword();

/// One question to a server, for as long as its answer takes; those that a new line needs first belong to it.
class ServerQuestion {
public:
    explicit ServerQuestion(const QString &computer); ///< throws AbortError while the user is being told of another one
    ~ServerQuestion();
    ServerQuestion(const ServerQuestion &) = delete;
    ServerQuestion &operator=(const ServerQuestion &) = delete;

    static constexpr int turn = 100; ///< milliseconds between two calls of
    static bool goesOn(bool isCutOff); ///< false when the user gave up
    static QString newPassword(bool isWrong); ///< "" also when nobody can ask him
    static bool isTold(); ///< somebody tells the user
    static bool wasGivenUp(); ///< a moment ago: what comes next, such as the log of the error, doesn't wait again
};
