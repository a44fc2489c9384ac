// What the server refuses, in words for the user.

#include "engine/server/serverconnection.h"
#include "engine/server/serverwait.h"
#include <QRegularExpression>

namespace {

struct Refusal {
    const char *code; ///< or how it begins
    ErrorKind kind;
    const char *text; ///< "%1": the server, "%2": the database
    bool isSystemText = false;
};

constexpr Refusal refusals[]{
    {"3D000", ErrorKind::FileError, "Na serwerze %1 nie ma bazy danych %2."},
    {"42501", ErrorKind::NoRight, "Nie masz prawa do tej zmiany w bazie danych na serwerze %1."},
    {"53100", ErrorKind::DiskFull, "Brak miejsca na dysku: %1", true},
    {"53300", ErrorKind::FileLocked, "Zbyt wielu użytkowników korzysta z serwera %1."},
    {"57P03", ErrorKind::FileError, "Serwer %1 właśnie się uruchamia. Spróbuj za chwilę."},
    {"22003", ErrorKind::InvalidValue, "Za duża kwota"},
    {"25006", ErrorKind::ReadOnlyFile, "Zbiór jest tylko do odczytu: %1", true},
    {"55P03", ErrorKind::FileLocked, "File is locked\r\nFile: %1", true},
    {"40", ErrorKind::FileLocked, "File is locked\r\nFile: %1", true},
};

/// Key ("Nazwa", "Data")=(…): the first of them.
QString firstKeyField(const QString &detail)
{
    static const QRegularExpression field(QStringLiteral("\\(\"?([^\",)]+)"));
    return field.match(detail).captured(1);
}

} // namespace

/// Of a refused command, or without one of the line.
QString ServerConnection::codeOf(const PGresult *result) const
{
    static const QRegularExpression codeOfLogon(QStringLiteral("FATAL: +([0-9A-Z]{5})|: +([0-9A-Z]{5})\\s*$"));
    const QString code = QString::fromUtf8(result ? PQresultErrorField(result, PG_DIAG_SQLSTATE) : "");
    const auto refusedLogon = codeOfLogon.match(QString::fromUtf8(PQerrorMessage(m_line)));
    return result || !code.isEmpty() ? code : refusedLogon.captured(refusedLogon.lastCapturedIndex());
}

void ServerConnection::failAsCutOff() const
{
    throw Error(ErrorKind::FileError,
                QStringLiteral("Połączenie z serwerem %1 zostało przerwane, a ostatnia zmiana nie została zapisana. "
                               "Sprawdź ją i wprowadź ponownie.")
                    .arg(m_address.host));
}

void ServerConnection::fail(const PGresult *result, const QString &sql) const
{
    const auto told = [&](int field) { return QString::fromUtf8(result ? PQresultErrorField(result, field) : ""); };
    const QString code = codeOf(result);
    if (code == QLatin1String("28000") && !m_process.isEmpty()) // whatever his password is
        throw WrongLogon(
            QStringLiteral("Serwer %1 nie zna już użytkownika %2.").arg(m_address.host, m_logon.user.section(u'/', 1)),
            ErrorKind::NoRight);
    if (code.startsWith(QLatin1String("28")))
        throw WrongLogon(
            QStringLiteral("Serwer %1 nie zna takiego użytkownika albo hasło jest inne.").arg(m_address.host));
    if (code == QLatin1String("42501")) {
        ++m_refusals;
        if (told(PG_DIAG_MESSAGE_PRIMARY).contains(QLatin1String(" firm_"))) // a schema, not one of its tables
            throw Error(ErrorKind::NoRight,
                        QStringLiteral("Nie masz dostępu do danych jednej z firm na serwerze %1.").arg(m_address.host));
    }
    for (const Refusal &one : refusals) {
        if (!code.startsWith(QLatin1String(one.code)))
            continue;
        Error error(one.kind,
                    QString::fromUtf8(one.text)
                        .replace(QLatin1String("%1"), m_address.host)
                        .replace(QLatin1String("%2"), m_address.database));
        error.isSystemText = one.isSystemText;
        if (one.kind == ErrorKind::FileLocked && m_inTheWay.valid()
            && m_inTheWay.wait_for(std::chrono::seconds(1)) == std::future_status::ready)
            error.user = m_inTheWay.get();
        throw error;
    }
    if (m_isFree && !m_process.isEmpty() && ServerQuestion::wasGivenUp())
        throw AbortError();
    if (isBroken() || code.startsWith(QLatin1String("08")) || code.startsWith(QLatin1String("57P"))) {
        if (!m_isFree)
            failAsCutOff();
        throw Error(
            ErrorKind::FileError,
            QStringLiteral("Nie można połączyć się z serwerem %1. Sprawdź, czy jest włączony i czy działa sieć.")
                .arg(m_address.host));
    }
    if (code.startsWith(QLatin1String("23"))) {
        SystemError error(ErrorKind::KeyViolation, QStringLiteral("Key violation"));
        error.table = told(PG_DIAG_TABLE_NAME);
        error.field = firstKeyField(told(PG_DIAG_MESSAGE_DETAIL));
        throw error;
    }
    if (code == QLatin1String("42P01") || code == QLatin1String("3F000"))
        throw SystemError(ErrorKind::TableMissing,
                          QStringLiteral("Table does not exist\r\nFile: ") + told(PG_DIAG_MESSAGE_PRIMARY));
    throw SystemError(ErrorKind::InvalidSql,
                      code + u' ' + told(PG_DIAG_MESSAGE_PRIMARY) + QStringLiteral("\r\n") + sql);
}
