#pragma once

#include <QString>
#include <exception>

/// What went wrong, so that code can ask without reading texts.
enum class ErrorKind {
    General,
    Aborted, ///< the silent abort: nobody is told, the operation simply ends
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
    NewerSchema, ///< the database was made by a newer program
};

/// Every error of the program. `message` is what the exception handler translates and shows; `table`, `user` and
/// `field` name what it is about, where that is known.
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

private:
    QByteArray m_utf8;
};

/// Ends the operation in progress without a message.
class AbortError : public Error {
public:
    AbortError() : Error(ErrorKind::Aborted, QStringLiteral("Operation aborted")) { }
};
