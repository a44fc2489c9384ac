#include "engine/server/serverconnection.h"

#include "base/currency.h"
#include "engine/server/serveropening.h"
#include "engine/server/serverwait.h"
#include <QDateTime>
#include <QRegularExpression>
#include <QThread>
#include <charconv>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <thread>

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

QVariant real(std::string_view text)
{
    double number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number);
    return number;
}

QVariant whole(std::string_view text)
{
    qint64 number = 0;
    if (std::from_chars(text.data(), text.data() + text.size(), number).ec != std::errc())
        return real(text); // NaN, which SQLite takes for null, or a sum that is too large
    return number == int(number) ? QVariant(int(number)) : QVariant(number);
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
    const ServerQuestion question(m_address.host);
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

ServerOpening::Settings ServerConnection::settings() const
{
    const bool isHere = m_address.host.startsWith(u'/');
    return {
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
        {"tcp_user_timeout", "8000"},
        {"keepalives_idle", "3"},
        {"keepalives_interval", "2"},
        {"keepalives_count", "3"},
        // Who hangs while he writes is thrown out before others lose their patience (`Store::patience`).
        {"options",
         "-c search_path=lidvar -c client_min_messages=error -c jit=off -c idle_in_transaction_session_timeout=3s"
         " -c lock_timeout=30s" // by who locks a table with another program
         " -c tcp_user_timeout=8000 -c tcp_keepalives_idle=3 -c tcp_keepalives_interval=2 -c tcp_keepalives_count=3"},
    };
}

/// Before it is opened anew: its user may have another password since.
void ServerConnection::renewLogon()
{
    if (m_opening > 0 && m_logon.user == serverLogon().user)
        m_logon = serverLogon();
}

/// Who has worked here isn't sent away for a password that was changed meanwhile: he is asked for the new one.
void ServerConnection::open()
{
    renewLogon();
    m_next.reset();
    for (bool isAsked = false;; isAsked = true) {
        PGconn *line = connect();
        if (isAsked && PQstatus(line) == CONNECTION_OK)
            setServerLogon(m_logon); // other lines need it, too
        try {
            return begin(line);
        } catch (const WrongLogon &error) {
            m_refused = m_logon.password;
            if (m_process.isEmpty() || m_logon.user != serverLogon().user || error.kind == ErrorKind::NoRight)
                throw;
            m_logon.password = ServerQuestion::newPassword(isAsked);
            if (m_logon.password.isEmpty())
                throw;
        }
    }
}

/// One that broke is sought until it is there, as long as the user likes to wait.
PGconn *ServerConnection::connect()
{
    const bool isAgain = !m_process.isEmpty();
    PQfinish(std::exchange(m_line, nullptr));
    while (!isAgain || !ServerQuestion::wasGivenUp()) {
        ServerOpening opening(settings(), m_logon.fingerprint);
        while (!opening.isDone(ServerQuestion::turn))
            if (!ServerQuestion::goesOn(isAgain))
                return nullptr;
        m_line = take(opening);
        static const QRegularExpression passing(QStringLiteral("^(|08...|53300|57P0.)$"));
        if (!isBroken() || !isAgain || !ServerQuestion::isTold() || !passing.match(codeOf(nullptr)).hasMatch())
            return std::exchange(m_line, nullptr);
        PQfinish(std::exchange(m_line, nullptr));
        for (int turns = 0; turns < 5; ++turns) {
            QThread::msleep(ServerQuestion::turn);
            if (!ServerQuestion::goesOn(isAgain))
                return nullptr;
        }
    }
    return nullptr;
}

PGconn *ServerConnection::take(ServerOpening &opening)
{
    ServerOpening::Opened opened = opening.take();
    if (!m_logon.fingerprint.isEmpty() && !opened.fingerprint.isEmpty() && opened.fingerprint != m_logon.fingerprint)
        throw ChangedServer(QStringLiteral("Komputer %1 przedstawia się inaczej niż dotychczas. Uruchom program "
                                           "ponownie i zapytaj administratora, czy zainstalowano go na nowo.")
                                .arg(m_address.host),
                            opened.fingerprint);
    if (PQstatus(opened.line.get()) == CONNECTION_OK)
        m_logon.fingerprint = opened.fingerprint;
    return opened.line.release();
}

void ServerConnection::begin(PGconn *line)
{
    PQfinish(std::exchange(m_line, line));
    m_prepared.clear();
    m_told = 0;
    m_isFree = true;
    ++m_opening;
    if (isBroken())
        fail(nullptr, {});
    m_refused.reset();
    PQsetnonblocking(m_line, 1);
    PQsetNoticeProcessor(
        m_line, [](void *, const char *) {}, nullptr);
    try {
        endFormerLine();
        takeRole();
        if (onOpened)
            onOpened();
    } catch (...) {
        PQfinish(std::exchange(m_line, nullptr)); // the next question tries again
        throw;
    }
}

bool ServerConnection::comesBack()
{
    if (!isBroken() || !m_isFree)
        return !isBroken();
    constexpr int often = 2'000; // milliseconds
    if (!m_next && m_nextTry.hasExpired()) {
        renewLogon();
        if (m_logon.password == m_refused) // he is asked for the new one when he wants something
            return false;
        m_next = std::make_unique<ServerOpening>(settings(), m_logon.fingerprint);
        m_nextTry.setRemainingTime(often);
    }
    if (!m_next || !m_next->isDone())
        return false;
    try {
        const ServerQuestion question(m_address.host);
        begin(take(*std::exchange(m_next, {})));
    } catch (const WrongLogon &) {
        m_refused = m_logon.password;
    } catch (const Error &) {
    }
    return !isBroken();
}

bool ServerConnection::logsOnAgain()
{
    try {
        if (m_refused)
            run(QStringLiteral("SELECT 1"));
    } catch (const Error &) {
    }
    return !isBroken();
}

/// Where only the cable broke, the server may still see us there, with all our locks and a transaction half done. One
/// of another user ends by itself in a moment.
void ServerConnection::endFormerLine()
{
    const auto isThere = [this] {
        return !exchange({{QStringLiteral("SELECT 1 FROM pg_stat_activity WHERE pid=$1::int"), {m_process[0]}}})
                    .cells.empty();
    };
    if (!m_process.isEmpty())
        exchange(
            {{QStringLiteral("SELECT pg_terminate_backend(pid,5000) FROM pg_stat_activity"
                             " WHERE pid=$1::int AND backend_start=$2::text::timestamptz AND usename=session_user"),
              m_process}});
    for (int turns = 0; turns < 20 && !m_process.isEmpty() && isThere(); ++turns)
        QThread::msleep(ServerQuestion::turn);
    // A server on Linux notices that we are gone while it works for us; others refuse to be asked for that.
    const StoreAnswer now =
        exchange({{QStringLiteral("SELECT pid, backend_start::text, CASE WHEN version() LIKE '%linux%'"
                                  " THEN set_config('client_connection_check_interval','2s',false) END"
                                  " FROM pg_stat_activity WHERE pid=pg_backend_pid()"),
                   {}}});
    m_process = {now.cells.at(0), now.cells.at(1)};
}

/// In an office tables belong to its administrators, and not to the one who makes them. Others work as themselves. A
/// server without its roles (src/office/setup.sql) knows neither.
void ServerConnection::takeRole()
{
    const StoreAnswer answer = exchange(
        {{QStringLiteral("SELECT coalesce(administrator,true),"
                         " set_config('role', CASE WHEN administrator THEN current_database() || '/administrators'"
                         " ELSE 'none' END, false) FROM (SELECT "
                         "pg_has_role(session_user, to_regrole(quote_ident(current_database()"
                         " || '/administrators')), 'MEMBER') AS administrator) AS person"),
          {}}});
    m_isAdministrator = answer.cells.at(0).toInt() != 0;
}

/// What we sent comes back from nowhere: a cable may be pulled. A server that only has much to do still confirms it.
static bool isSilent(int socket)
{
    tcp_info state{};
    socklen_t size = sizeof state;
    return ::getsockopt(socket, IPPROTO_TCP, TCP_INFO, &state, &size) == 0
        && (state.tcpi_retransmits > 1 || state.tcpi_probes > 1);
}

/// The server tells nobody for whom he waits. So another line asks, beside this one, and who has forgotten his locks is
/// sent away.
std::future<QString> ServerConnection::askWhoIsInTheWay() const
{
    std::packaged_task<QString()> work([settings = settings(), known = m_logon.fingerprint] {
        const ServerOpening::Opened other = ServerOpening(settings, known).take();
        if (PQstatus(other.line.get()) != CONNECTION_OK)
            return QString();
        const Result answer(PQexec(other.line.get(), "SELECT logins.make_way()"), PQclear);
        return PQntuples(answer.get()) > 0 ? valueAt(answer.get(), 0, 0).toString() : QString(); // an older server
    });
    std::future<QString> name = work.get_future();
    std::thread(std::move(work)).detach();
    return name;
}

/// Until the next answer can be read, or the line breaks.
void ServerConnection::await()
{
    QDeadlineTimer patience(2'000); // less than any of our waits for a lock
    for (;;) {
        const int unsent = PQflush(m_line);
        if (unsent < 0 || !PQisBusy(m_line))
            return;
        pollfd line{PQsocket(m_line), short(unsent > 0 ? POLLIN | POLLOUT : POLLIN), 0};
        if (::poll(&line, 1, ServerQuestion::turn) > 0) {
            if ((line.revents & ~POLLOUT) != 0 && !PQconsumeInput(m_line))
                return;
        } else if (const bool silent = isSilent(line.fd); !ServerQuestion::goesOn(silent)) {
            PQfinish(std::exchange(m_line, nullptr)); // the server notices it, and ends what it does for us
            return;
        } else if (!silent && patience.hasExpired()) {
            m_inTheWay = askWhoIsInTheWay();
            patience.setRemainingTime(5'000);
        }
    }
}

void ServerConnection::openAs(ServerLogon logon)
{
    const ServerQuestion question(m_address.host);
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
    if (m_isFree)
        m_lostFrom = INT_MAX;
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

/// Answers each by the command that it takes.
std::vector<const ServerConnection::Message *> ServerConnection::send(const Messages &messages)
{
    std::vector<const Message *> commands;
    for (const Message &message : messages)
        commands.insert(commands.end(), size_t(send(message)), &message);
    if (!messages.empty())
        PQpipelineSync(m_line);
    return commands;
}

/// All of them go in one message, and their answers come in one; what the last one answers is wanted.
StoreAnswer ServerConnection::exchange(const Messages &messages, const Messages &ahead)
{
    m_inTheWay = {};
    PQenterPipelineMode(m_line);
    const std::vector<const Message *> sent = send(messages);
    const std::vector<const Message *> sentAhead = send(ahead);
    ++m_waits;
    hearTold(true);
    Result last(nullptr, PQclear);
    Result refusal(nullptr, PQclear);
    QString refused;
    std::vector<std::pair<const Message *, StoreAnswer>> heard;
    const auto next = [this] {
        await();
        return PQgetResult(m_line);
    };
    const auto awaitEnd = [&] {
        while (!isBroken() && PQresultStatus(Result(next(), PQclear).get()) != PGRES_PIPELINE_SYNC) { }
    };
    for (const Message *message : sent) {
        while (PGresult *one = next()) {
            last.reset(one);
            const ExecStatusType status = PQresultStatus(one);
            if (status == PGRES_TUPLES_OK && message->heard)
                heard.emplace_back(message, answerOf(one));
            if (status == PGRES_COMMAND_OK || status == PGRES_TUPLES_OK)
                continue;
            m_prepared.remove(message->sql); // it may have been refused there already
            if (!refusal) {
                refusal = std::move(last);
                refused = message->sql;
            } else if (message->sql.startsWith(partEnd)) {
                m_lostFrom = std::min(m_lostFrom, message->sql.mid(partEnd.size()).toInt());
            }
            if (isBroken())
                fail(refusal.get(), refused);
        }
    }
    awaitEnd();
    Result refusalAhead(nullptr, PQclear);
    for (const Message *message : sentAhead) {
        while (PGresult *one = isBroken() ? nullptr : next()) {
            Result answer(one, PQclear);
            if (PQresultStatus(one) == PGRES_TUPLES_OK)
                heard.emplace_back(message, answerOf(one));
            if (PQresultStatus(one) == PGRES_TUPLES_OK || PQresultStatus(one) == PGRES_COMMAND_OK)
                continue;
            m_prepared.remove(message->sql);
            if (!refusalAhead)
                refusalAhead = std::move(answer);
        }
    }
    if (!sentAhead.empty())
        awaitEnd();
    PQexitPipelineMode(m_line);
    noteTransaction();
    if (!refusal && refusalAhead && hasFailed()) // it has ended the transaction
        refusal = std::move(refusalAhead);
    if (isBroken() || refusal)
        fail(refusal.get(), refused);
    for (auto &[message, answer] : heard)
        message->heard(std::move(answer));
    return answerOf(last.get());
}

static const auto oneView = {
    QStringLiteral("BEGIN ISOLATION LEVEL REPEATABLE READ, READ ONLY"),
    QStringLiteral("SET LOCAL idle_in_transaction_session_timeout=0"), // nobody waits for us
};

void ServerConnection::readTogether(bool on)
{
    m_isReading = on;
    if (on)
        for (const QString &command : oneView)
            later(command);
}

StoreAnswer ServerConnection::run(const QString &sql, const QVariantList &values)
{
    const ServerQuestion question(m_address.host);
    Messages messages = std::exchange(m_waiting, {});
    messages.push_back({sql, values});
    const Messages ahead = std::exchange(m_ahead, {});
    openIfBroken();
    if (m_prepared.size() > preparedAtMost && !hasFailed()) // a failed transaction takes nothing but its end
        execute(QStringLiteral("DEALLOCATE ALL"));
    const bool canRepeat = m_isFree || m_isReading;
    try {
        return exchange(messages, ahead);
    } catch (const Error &) {
        if (m_isReading && hasFailed()) {
            exchange({{QStringLiteral("ROLLBACK"), {}}});
            readTogether(true);
        }
        if (!isBroken() || !canRepeat)
            throw;
    }
    const bool isReading = m_isReading;
    for (int tries = 1;; ++tries) {
        m_isReading = false;
        open();
        if (isReading) {
            readTogether(true);
            messages = std::exchange(m_waiting, {});
            messages.push_back({sql, values});
        }
        try {
            return exchange(messages);
        } catch (const Error &) { // the new line may break, too
            constexpr int atMost = 5; // else it is the question that breaks them
            if (!isBroken() || tries == atMost)
                throw;
        }
    }
}

QVariant ServerConnection::value(const QString &sql, const QVariantList &values)
{
    const StoreAnswer answer = run(sql, values);
    return answer.cells.empty() ? QVariant() : answer.cells.front();
}

QStringList ServerConnection::texts(const QString &sql, const QVariantList &values)
{
    QStringList texts;
    for (const QVariant &cell : run(sql, values).cells)
        if (!cell.isNull())
            texts.append(cell.toString());
    return texts;
}

bool ServerConnection::hasFunction(const QString &name)
{
    return !value(QStringLiteral("SELECT to_regproc($1)::text"), {name}).isNull();
}

void ServerConnection::later(const QString &sql, const QVariantList &values, Heard heard)
{
    const ServerQuestion question(m_address.host); // refused where `run` would be
    constexpr size_t atMost = 100; // in memory
    m_waiting.push_back({sql, values, std::move(heard)});
    if (m_waiting.size() >= atMost)
        run(QStringLiteral("SELECT 1"));
}

void ServerConnection::ahead(const QString &sql, const QVariantList &values, Heard heard)
{
    m_ahead.push_back({sql, values, std::move(heard)});
}

void ServerConnection::tell(const QString &sql, const QVariantList &values)
{
    constexpr int atMost = 100; // their answers have to find room
    const ServerQuestion question(m_address.host);
    if (isBroken())
        return; // it was about this line
    hearTold(m_told >= atMost);
    PQenterPipelineMode(m_line);
    send({sql, values});
    PQpipelineSync(m_line);
    ++m_told;
}

void ServerConnection::hearTold(bool waits)
{
    while (m_told > 0 && !isBroken() && (waits || !PQisBusy(m_line))) {
        await(); // windows that live meanwhile may hear the answer, too
        if (m_told > 0 && PQresultStatus(Result(PQgetResult(m_line), PQclear).get()) == PGRES_PIPELINE_SYNC)
            --m_told;
    }
}

bool ServerConnection::canTakeBackPart(int depth)
{
    if (depth >= m_lostFrom)
        return false;
    m_lostFrom = INT_MAX;
    return true;
}

bool ServerConnection::forgetSince(const QString &sql)
{
    const auto last = std::ranges::find(m_waiting.rbegin(), m_waiting.rend(), sql, &Message::sql);
    if (last == m_waiting.rend())
        return false;
    m_waiting.erase(last.base() - 1, m_waiting.end());
    return true;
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
    const ServerQuestion question(m_address.host);
    openIfBroken();
    hearTold(true);
    PQexitPipelineMode(m_line);
    m_inTheWay = {};
    ++m_waits;
    Result last(nullptr, PQclear); // after an error nothing more comes
    PQsendQuery(m_line, commands.toUtf8().constData());
    for (await(); PGresult *one = PQgetResult(m_line); await())
        last.reset(one);
    noteTransaction();
    const ExecStatusType status = PQresultStatus(last.get());
    if (isBroken() || (status != PGRES_COMMAND_OK && status != PGRES_TUPLES_OK))
        fail(last.get(), commands);
    if (commands == QLatin1String("DEALLOCATE ALL"))
        m_prepared.clear();
}

QStringList ServerConnection::notices()
{
    QStringList found;
    if (PQconsumeInput(m_line)) {
        hearTold(false);
        while (PGnotify *notice = PQnotifies(m_line)) {
            found.append(QString::fromUtf8(notice->extra));
            PQfreemem(notice);
        }
    }
    return found;
}
