#pragma once

#include <functional>
#include <sys/types.h>

/// Another computer at the same database: a child process that runs `work`. Begin it before this process opens the
/// database, and open a `Database` of its own in it. It ends with this object at the latest.
class OtherProcess {
public:
    /// The two processes meet: `tell` lets the other side go on that waits in `await`.
    class Line {
    public:
        explicit Line(int file) : m_file(file) { }
        void tell() const;
        void await() const;

    private:
        int m_file;
    };

    explicit OtherProcess(const std::function<void(const Line &parent)> &work);
    ~OtherProcess();
    OtherProcess(const OtherProcess &) = delete;
    OtherProcess &operator=(const OtherProcess &) = delete;

    void tell() const { m_line.tell(); }
    void await() const { m_line.await(); }
    void signal(int number) const; ///< such as SIGSTOP
    void kill(); ///< at once, as when the power fails
    bool isRunning();
    bool finished(); ///< waits for its end; whether it ran to it without an error

private:
    pid_t m_process;
    int m_file;
    Line m_line;
};
