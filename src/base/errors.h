#pragma once

#include <QString>
#include <exception>

/// What went wrong, so that code can ask without reading texts.
enum class ErrorKind {
    General,
    Aborted, ///< the silent abort: nobody is told, the operation simply ends
    Fatal, ///< the user is told, then the program closes
    KeyViolation,
    FieldRequired,
    RecordLocked,
    RecordDeleted, ///< by another user, while it was shown here
    FileLocked,
    TableBusy,
    TableMissing,
    IndexOutOfDate,
    Corrupt,
    InvalidDate,
    InvalidInteger,
    InvalidFloat,
    InvalidValue,
    TypeMismatch,
    ReadOnlyField,
    ReadOnlyDataset,
    InvalidFilter,
    InvalidSql,
    DiskFull,
    ReadOnlyFile,
    FileError,
    NoRight, ///< of this user, on a server
    NewerSchema, ///< the database was made by a newer program
};

/// Every error of the program. `message` is written for the user, in Polish, and shown as it stands; `table`, `user`
/// and `field` name what it is about, where that is known.
class Error : public std::exception {
public:
    explicit Error(QString text) : Error(ErrorKind::General, std::move(text)) { }
    Error(ErrorKind errorKind, QString text) : kind(errorKind), message(std::move(text)), m_utf8(message.toUtf8()) { }

    const char *what() const noexcept override { return m_utf8.constData(); }

    ErrorKind kind;
    QString message;
    QString table;
    QString user;
    QString field;
    bool isSystemText = false; ///< see `SystemError`

private:
    QByteArray m_utf8;
};

/// What the engine, Qt or the system says, in English: the exception handler puts it into words for the user.
class SystemError : public Error {
public:
    SystemError(ErrorKind errorKind, QString text) : Error(errorKind, std::move(text)) { isSystemText = true; }
};

/// Ends the operation in progress without a message.
class AbortError : public Error {
public:
    AbortError() : Error(ErrorKind::Aborted, QStringLiteral("Operation aborted")) { }
};

/// Takes each of these steps, also when one before it fails; then throws the first error.
template <class... Steps> void doAll(const Steps &...steps)
{
    std::exception_ptr first;
    const auto take = [&first](const auto &step) {
        try {
            step();
        } catch (const Error &) {
            if (!first)
                first = std::current_exception();
        }
    };
    (take(steps), ...);
    if (first)
        std::rethrow_exception(first);
}
