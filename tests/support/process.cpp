#include "support/process.h"

#include <csignal>
#include <cstdio>
#include <exception>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

void OtherProcess::Line::tell() const
{
    if (::write(m_file, "x", 1) != 1)
        std::perror("tell");
}

void OtherProcess::Line::await() const
{
    char sign;
    if (::read(m_file, &sign, 1) != 1)
        std::fputs("The other process is gone.\n", stderr);
}

OtherProcess::OtherProcess(const std::function<void(const Line &)> &work) : m_process(-1), m_file(-1), m_line(-1)
{
    int ends[2];
    if (::socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0)
        std::perror("socketpair");
    m_process = ::fork();
    if (m_process == 0) {
        ::close(ends[0]);
        int result = 0;
        try {
            work(Line(ends[1]));
        } catch (const std::exception &error) {
            std::fprintf(stderr, "The other process: %s\n", error.what());
            result = 1;
        }
        std::fflush(nullptr);
        ::_exit(result);
    }
    ::close(ends[1]);
    m_file = ends[0];
    m_line = Line(m_file);
}

OtherProcess::~OtherProcess()
{
    kill();
    ::close(m_file);
}

void OtherProcess::signal(int number) const
{
    if (m_process > 0)
        ::kill(m_process, number);
}

void OtherProcess::kill()
{
    if (m_process <= 0)
        return;
    ::kill(m_process, SIGKILL);
    ::waitpid(m_process, nullptr, 0);
    m_process = 0;
}

bool OtherProcess::isRunning()
{
    if (m_process > 0 && ::waitpid(m_process, nullptr, WNOHANG) == m_process)
        m_process = 0;
    return m_process > 0;
}

bool OtherProcess::finished()
{
    int status = 1;
    ::waitpid(m_process, &status, 0);
    m_process = 0;
    return WIFEXITED(status) && WEXITSTATUS(status) == 0;
}
