#include "engine/server/serverconnection.h"

#include "base/currency.h"
#include "base/errors.h"
#include <QDateTime>
#include <QDeadlineTimer>
#include <QRegularExpression>
#include <charconv>
#include <poll.h>

namespace {

using Result = std::unique_ptr<PGresult, decltype(&PQclear)>;

// Types by the numbers that PostgreSQL gives them in every installation.
enum ServerType : Oid {
    Bool = 16,
    Bytes = 17,
    Int8 = 20,
    Int2 = 21,
    Int4 = 23,
    Oids = 26,
    Float4 = 700,
    Float8 = 701,
    Numeric = 1700
};

constexpr int preparedAtMost = 500;

/// As the server reads it; an amount of money has its own digits, and no others.
QByteArray written(const QVariant &value)
{
    switch (value.typeId()) {
    case QMetaType::Bool:
        return value.toBool() ? "1" : "0";
    case QMetaType::Double:
    case QMetaType::Float:
        return QByteArray::number(value.toDouble(), 'g', QLocale::FloatingPointShortest);
    case QMetaType::QDate:
        return value.toDate().toString(Qt::ISODate).toLatin1();
    case QMetaType::QTime:
        return value.toTime().toString(Qt::ISODate).toLatin1();
    case QMetaType::QDateTime:
        return value.toDateTime().toString(QStringLiteral("yyyy-MM-dd HH:mm:ss")).toLatin1();
    case QMetaType::QByteArray:
        return value.toByteArray();
    default:
        if (value.metaType() == QMetaType::fromType<Currency>())
            return value.value<Currency>().toString(0).toLatin1();
        return value.toString().toUtf8();
    }
}

bool isNothing(const QVariant &value)
{
    return !value.isValid() || (value.typeId() == QMetaType::QDate && !value.toDate().isValid())
        || (value.typeId() == QMetaType::QTime && !value.toTime().isValid())
        || (value.typeId() == QMetaType::QDateTime && !value.toDateTime().isValid());
}

QVariant whole(std::string_view text)
{
    qint64 number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number);
    return number == int(number) ? QVariant(int(number)) : QVariant(number);
}

QVariant real(std::string_view text)
{
    double number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number);
    return number;
}

/// A value as SQLite would hold it.
QVariant valueAt(const PGresult *result, int row, int column)
{
    if (PQgetisnull(result, row, column))
        return {};
    const std::string_view text(PQgetvalue(result, row, column), size_t(PQgetlength(result, row, column)));
    switch (PQftype(result, column)) {
    case Bool:
        return text == "t" ? 1 : 0;
    case Int2:
    case Int4:
    case Int8:
    case Oids:
        return whole(text);
    case Numeric: // without places it is a sum of whole numbers
        return text.find('.') == text.npos ? whole(text) : real(text);
    case Float4:
    case Float8:
        return real(text);
    case Bytes: // \x4c6964
        return QByteArray::fromHex(QByteArray::fromRawData(text.data() + 2, qsizetype(text.size()) - 2));
    default:
        return QString::fromUtf8(text.data(), qsizetype(text.size()));
    }
}

} // namespace

std::optional<ServerAddress> ServerAddress::fromRoot(const QString &root)
{
    const QLatin1String sign("server:");
    if (!root.startsWith(sign))
        return {};
    ServerAddress address;
    const QString place = root.mid(sign.size());
    address.database = place.section(u'/', -1);
    address.host = place.section(u'/', 0, -2);
    const QString port = address.host.section(u':', -1);
    bool isNumber = false;
    const int number = port.toInt(&isNumber);
    if (isNumber && address.host.contains(u':') && !address.host.endsWith(u']')) {
        address.port = number;
        address.host.chop(port.size() + 1);
    }
    return address;
}

ServerAddress ServerAddress::of(const QString &root)
{
    if (const auto address = fromRoot(root))
        return *address;
    throw Error(ErrorKind::FileError, QStringLiteral("To nie jest adres serwera: ") + root);
}

static ServerLogon &logonNow()
{
    static ServerLogon logon;
    return logon;
}

void setServerLogon(ServerLogon logon)
{
    logonNow() = std::move(logon);
}

const ServerLogon &serverLogon()
{
    return logonNow();
}

ServerConnection::ServerConnection(ServerAddress address, ServerLogon logon)
    : m_address(std::move(address)), m_logon(std::move(logon))
{
    try {
        open();
    } catch (...) {
        PQfinish(m_line); // else the server waits for a password
        throw;
    }
}

ServerConnection::~ServerConnection()
{
    PQfinish(m_line);
}

void ServerConnection::open()
{
    if (m_opening > 0 && m_logon.user == serverLogon().user)
        m_logon = serverLogon(); // he may have a new password since
    const bool isHere = m_address.host.startsWith(u'/');
    const std::pair<const char *, QByteArray> settings[]{
        {"host", m_address.host.toUtf8()},
        {"port", QByteArray::number(m_address.port)},
        {"dbname", m_address.database.toUtf8()},
        {"user", m_logon.user.toUtf8()},
        {"password", m_logon.password.toUtf8()},
        {"application_name", "Lidvar"},
        {"client_encoding", "UTF8"},
        // Who sits between us and the server learns nothing and can't pretend to be it.
        {"sslmode", isHere ? "disable" : "require"},
        {"channel_binding", isHere ? "disable" : "require"},
        {"gssencmode", "disable"},
        // A cable that is pulled is noticed within ten seconds, by both sides.
        {"connect_timeout", "5"},
        {"tcp_user_timeout", "8000"},
        {"keepalives_idle", "3"},
        {"keepalives_interval", "2"},
        {"keepalives_count", "3"},
        {"options",
         "-c search_path=lidvar -c client_min_messages=error -c jit=off -c idle_in_transaction_session_timeout=5s"
         " -c tcp_user_timeout=8000 -c tcp_keepalives_idle=3 -c tcp_keepalives_interval=2 -c tcp_keepalives_count=3"},
    };
    std::vector<const char *> names;
    std::vector<const char *> values;
    for (const auto &[name, value] : settings) {
        if (value.isEmpty())
            continue;
        names.push_back(name);
        values.push_back(value.constData());
    }
    names.push_back(nullptr);
    values.push_back(nullptr);
    PQfinish(m_line);
    m_line = PQconnectStartParams(names.data(), values.data(), 0);
    m_prepared.clear();
    m_isFree = true;
    ++m_opening;
    connect();
    if (isBroken())
        fail(nullptr, {});
    PQsetNoticeProcessor(
        m_line, [](void *, const char *) {}, nullptr);
    takeRole();
    if (onOpened)
        onOpened();
}

/// In an office tables belong to its administrators, and not to the person who makes them. A server without its roles
/// (src/office/setup.sql) asks for none.
void ServerConnection::takeRole()
{
    const Result result(
        PQexec(m_line,
               "SELECT coalesce(administrator,true),"
               " set_config('role', CASE WHEN administrator THEN current_database() || '/administrators'"
               " WHEN NOT administrator THEN current_database() ELSE 'none' END, false) FROM (SELECT "
               "pg_has_role(session_user, to_regrole(quote_ident(current_database()"
               " || '/administrators')), 'MEMBER') AS administrator) AS person"),
        PQclear);
    if (PQresultStatus(result.get()) != PGRES_TUPLES_OK)
        fail(result.get(), {});
    m_isAdministrator = PQgetvalue(result.get(), 0, 0)[0] == 't';
}

/// As libpq does it alone, but a refusal comes with its code: its text is in the server's language.
void ServerConnection::connect()
{
    constexpr int patience = 8'000; // milliseconds
    PQsetErrorVerbosity(m_line, PQERRORS_SQLSTATE);
    const QDeadlineTimer end(patience);
    PostgresPollingStatusType state = PGRES_POLLING_WRITING;
    while (state == PGRES_POLLING_READING || state == PGRES_POLLING_WRITING) {
        pollfd line{PQsocket(m_line), short(state == PGRES_POLLING_READING ? POLLIN : POLLOUT), 0};
        if (line.fd < 0 || (::poll(&line, 1, int(end.remainingTime())) == 0 && end.hasExpired()))
            break;
        state = PQconnectPoll(m_line);
    }
    PQsetErrorVerbosity(m_line, PQERRORS_DEFAULT);
}

void ServerConnection::openAs(ServerLogon logon)
{
    m_logon = std::move(logon);
    open();
}

QString ServerConnection::verifierOf(const QString &password) const
{
    const std::unique_ptr<char, decltype(&PQfreemem)> verifier(
        PQencryptPasswordConn(m_line, password.toUtf8().constData(), m_logon.user.toUtf8().constData(),
                              "scram-sha-256"),
        PQfreemem);
    if (!verifier)
        throw Error(ErrorKind::General, QStringLiteral("Nie można zapisać hasła."));
    return QString::fromLatin1(verifier.get());
}

void ServerConnection::openIfBroken()
{
    if (isBroken() && m_isFree)
        open();
}

/// Its text is prepared first, in the same message, unless the server knows it.
int ServerConnection::send(const Message &message)
{
    const bool isKnown = m_prepared.contains(message.sql);
    if (!isKnown) {
        m_prepared.insert(message.sql, 's' + QByteArray::number(++m_names));
        PQsendPrepare(m_line, m_prepared[message.sql].constData(), message.sql.toUtf8().constData(), 0, nullptr);
    }
    const auto count = size_t(message.values.size());
    std::vector<QByteArray> texts(count);
    std::vector<const char *> values(count);
    std::vector<int> lengths(count);
    std::vector<int> formats(count);
    for (size_t i = 0; i < count; ++i) {
        const QVariant &value = message.values[int(i)];
        if (isNothing(value))
            continue;
        texts[i] = written(value);
        values[i] = texts[i].constData();
        lengths[i] = int(texts[i].size());
        formats[i] = value.typeId() == QMetaType::QByteArray;
    }
    PQsendQueryPrepared(m_line, m_prepared[message.sql].constData(), int(count), values.data(), lengths.data(),
                        formats.data(), 0);
    return isKnown ? 1 : 2;
}

void ServerConnection::noteTransaction()
{
    if (!isBroken())
        m_isFree = PQtransactionStatus(m_line) == PQTRANS_IDLE;
}

static StoreAnswer answerOf(const PGresult *result)
{
    StoreAnswer answer;
    answer.columns = PQnfields(result);
    answer.changed = QByteArray(PQcmdTuples(const_cast<PGresult *>(result))).toInt();
    const int rows = PQntuples(result);
    answer.cells.reserve(size_t(rows) * size_t(answer.columns));
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < answer.columns; ++column)
            answer.cells.push_back(valueAt(result, row, column));
    return answer;
}

/// All of them go in one message, and their answers come in one; what the last one answers is wanted.
StoreAnswer ServerConnection::exchange(const std::vector<Message> &messages)
{
    PQenterPipelineMode(m_line);
    std::vector<const Message *> sent; // by command
    for (const Message &message : messages)
        sent.insert(sent.end(), size_t(send(message)), &message);
    PQpipelineSync(m_line);
    Result last(nullptr, PQclear);
    Result refusal(nullptr, PQclear);
    QString refused;
    for (const Message *message : sent) {
        while (PGresult *one = PQgetResult(m_line)) {
            last.reset(one);
            const ExecStatusType status = PQresultStatus(one);
            if (status == PGRES_COMMAND_OK || status == PGRES_TUPLES_OK)
                continue;
            m_prepared.remove(message->sql); // it may have been refused there already
            if (!refusal) {
                refusal = std::move(last);
                refused = message->sql;
            }
            if (isBroken())
                fail(refusal.get(), refused);
        }
    }
    while (!isBroken() && PQresultStatus(Result(PQgetResult(m_line), PQclear).get()) != PGRES_PIPELINE_SYNC) { }
    PQexitPipelineMode(m_line);
    noteTransaction();
    if (isBroken() || refusal)
        fail(refusal.get(), refused);
    return answerOf(last.get());
}

StoreAnswer ServerConnection::run(const QString &sql, const QVariantList &values)
{
    std::vector<Message> messages = std::exchange(m_waiting, {});
    messages.push_back({sql, values});
    openIfBroken();
    if (m_prepared.size() > preparedAtMost && !hasFailed()) // a failed transaction takes nothing but its end
        execute(QStringLiteral("DEALLOCATE ALL"));
    const bool canRepeat = m_isFree;
    try {
        return exchange(messages);
    } catch (const Error &) {
        if (!isBroken() || !canRepeat)
            throw;
    }
    open();
    return exchange(messages);
}

QVariant ServerConnection::value(const QString &sql, const QVariantList &values)
{
    const StoreAnswer answer = run(sql, values);
    return answer.cells.empty() ? QVariant() : answer.cells.front();
}

void ServerConnection::later(const QString &sql, const QVariantList &values)
{
    constexpr size_t atMost = 100; // their answers have to find room while we still write
    m_waiting.push_back({sql, values});
    if (m_waiting.size() >= atMost)
        run(QStringLiteral("SELECT 1"));
}

bool ServerConnection::forgetLater()
{
    return !std::exchange(m_waiting, {}).empty() && m_isFree;
}

void ServerConnection::rollBack()
{
    m_waiting.clear();
    if (isBroken())
        forgetTransaction();
    else
        run(QStringLiteral("ROLLBACK"));
}

void ServerConnection::execute(const QString &commands)
{
    if (!m_waiting.empty())
        run(QStringLiteral("SELECT 1"));
    openIfBroken();
    const Result result(PQexec(m_line, commands.toUtf8().constData()), PQclear);
    noteTransaction();
    const ExecStatusType status = PQresultStatus(result.get());
    if (status != PGRES_COMMAND_OK && status != PGRES_TUPLES_OK)
        fail(result.get(), commands);
    if (commands == QLatin1String("DEALLOCATE ALL"))
        m_prepared.clear();
}

QList<ServerConnection::Notice> ServerConnection::notices()
{
    QList<Notice> found;
    if (PQconsumeInput(m_line))
        while (PGnotify *notice = PQnotifies(m_line)) {
            found.append({QString::fromUtf8(notice->relname), QString::fromUtf8(notice->extra)});
            PQfreemem(notice);
        }
    return found;
}

// --- Errors

namespace {

struct Refusal {
    const char *code; ///< or how it begins
    ErrorKind kind;
    const char *text; ///< "%1": the server, "%2": the database
    bool isSystemText = false;
};

constexpr Refusal refusals[]{
    {"3D000", ErrorKind::FileError, "Na serwerze %1 nie ma bazy danych %2."},
    {"42501", ErrorKind::FileError, "Nie masz prawa do tej zmiany w bazie danych na serwerze %1."},
    {"53100", ErrorKind::DiskFull, "Brak miejsca na dysku: %1", true},
    {"53300", ErrorKind::FileLocked, "Zbyt wielu użytkowników korzysta z serwera %1."},
    {"57P03", ErrorKind::FileError, "Serwer %1 właśnie się uruchamia. Spróbuj za chwilę."},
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

void ServerConnection::fail(const PGresult *result, const QString &sql) const
{
    const auto told = [&](int field) { return QString::fromUtf8(result ? PQresultErrorField(result, field) : ""); };
    static const QRegularExpression codeOfLogon(QStringLiteral("FATAL: +([0-9A-Z]{5})|: +([0-9A-Z]{5})\\s*$"));
    const auto refusedLogon = codeOfLogon.match(QString::fromUtf8(PQerrorMessage(m_line)));
    const QString code = !told(PG_DIAG_SQLSTATE).isEmpty() ? told(PG_DIAG_SQLSTATE)
        : result                                           ? QString()
                                                           : refusedLogon.captured(refusedLogon.lastCapturedIndex());
    if (code.startsWith(QLatin1String("28")))
        throw WrongLogon(
            QStringLiteral("Serwer %1 nie zna takiego użytkownika albo hasło jest inne.").arg(m_address.host));
    for (const Refusal &one : refusals) {
        if (!code.startsWith(QLatin1String(one.code)))
            continue;
        Error error(one.kind,
                    QString::fromUtf8(one.text)
                        .replace(QLatin1String("%1"), m_address.host)
                        .replace(QLatin1String("%2"), m_address.database));
        error.isSystemText = one.isSystemText;
        throw error;
    }
    if (isBroken() || code.startsWith(QLatin1String("08")) || code.startsWith(QLatin1String("57P")))
        throw Error(ErrorKind::FileError,
                    (m_isFree ? QStringLiteral("Nie można połączyć się z serwerem %1. Sprawdź, czy jest włączony i czy "
                                               "działa sieć.")
                              : QStringLiteral("Połączenie z serwerem %1 zostało przerwane, a ostatnia zmiana nie "
                                               "została zapisana. Sprawdź ją i wprowadź ponownie."))
                        .arg(m_address.host));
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
