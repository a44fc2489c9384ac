#pragma once

#include <QString>
#include <chrono>
#include <optional>

/// A lock between processes and computers on a file that exists only for it. The system drops it when its holder ends,
/// however that happens. The file stays behind; never delete it, or two holders may lock two different files.
class FileLock {
public:
    enum Mode { Shared, Exclusive };

    /// Takes the lock or returns nothing when another holds it. Throws ErrorKind::FileError when the file can't be
    /// made.
    static std::optional<FileLock> tryLock(const QString &path, Mode mode = Exclusive);
    /// Whether somebody holds it, this process included. Asks without taking it, so that nobody who wants it at this
    /// moment is refused. Throws ErrorKind::FileError when the file can't be opened; one that isn't there is free.
    static bool isHeld(const QString &path);
    /// Waits for the lock; throws ErrorKind::FileLocked when patience ends.
    static FileLock wait(const QString &path, Mode mode = Exclusive,
                         std::chrono::milliseconds patience = std::chrono::seconds(10));

    /// Shared to exclusive or back, without letting go; false, and the lock as it was, when others hold it too.
    bool change(Mode mode);

    FileLock(FileLock &&other) noexcept : m_file(std::exchange(other.m_file, -1)) { }
    FileLock &operator=(FileLock &&other) noexcept
    {
        std::swap(m_file, other.m_file);
        return *this;
    }
    ~FileLock();

private:
    explicit FileLock(int file) : m_file(file) { }
    int m_file;
};
