#include "slowshare.h"

#include <cstdarg>
#include <ctime>
#include <fcntl.h>
#include <initializer_list>
#include <sys/syscall.h>
#include <unistd.h>

static bool isSlow = false;

static void wait(long microseconds)
{
    const timespec time{0, microseconds * 1'000};
    if (isSlow)
        ::nanosleep(&time, nullptr);
}

SlowShare::SlowShare()
{
    isSlow = true;
}

SlowShare::~SlowShare()
{
    isSlow = false;
}

// SQLite and the engine call these; the linker lets a program have its own.
extern "C" int fdatasync(int file)
{
    wait(2'000);
    return isSlow ? 0 : int(::syscall(SYS_fdatasync, file)); // the disk of this machine is not what is measured
}

extern "C" int fsync(int file)
{
    wait(2'000);
    return isSlow ? 0 : int(::syscall(SYS_fsync, file));
}

static int controlled(int file, int command, void *argument)
{
    for (const int lock : {F_SETLK, F_GETLK, F_SETLKW, F_OFD_SETLK, F_OFD_GETLK, F_OFD_SETLKW})
        if (command == lock)
            wait(150); // a sleep takes 50 µs more
    return int(::syscall(SYS_fcntl, file, command, argument));
}

extern "C" int fcntl(int file, int command, ...)
{
    va_list arguments;
    va_start(arguments, command);
    void *argument = va_arg(arguments, void *);
    va_end(arguments);
    return controlled(file, command, argument);
}

extern "C" int fcntl64(int file, int command, ...)
{
    va_list arguments;
    va_start(arguments, command);
    void *argument = va_arg(arguments, void *);
    va_end(arguments);
    return controlled(file, command, argument);
}
