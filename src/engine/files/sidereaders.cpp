#include "engine/files/sidereaders.h"

#include "engine/connection.h"
#include "engine/values.h"
#include <QScopeGuard>
#include <QSet>
#include <atomic>
#include <sqlite3.h>

struct SideReaders::Reading {
    const std::vector<ReadingPart> parts;
    const std::vector<View> views;
    std::atomic<size_t> next = 0; ///< part that nobody has begun
    // Under `m_mutex`
    std::vector<std::optional<QByteArray>> answers = std::vector<std::optional<QByteArray>>(parts.size());
    size_t known = 0; ///< how many

    void note(size_t part, QByteArray answer) ///< the first one counts
    {
        if (answers[part])
            return;
        answers[part] = std::move(answer);
        ++known;
    }
};

/// One thread with its connection. What fails here is read by the caller, who tells why it can't be.
struct SideReaders::Reader {
    std::thread thread;
    sqlite3 *handle = nullptr;
    QSet<QString> attached;
    int calls = 0; ///< followed so far
    sqlite3_stmt *statement = nullptr; ///< of the part read last, until the reading ends
    QString preparedSql;

    ~Reader() { close(); }
    void close()
    {
        endStatement();
        sqlite3_close_v2(std::exchange(handle, nullptr));
        attached.clear();
    }
    bool execute(const QString &sql) const
    {
        return sqlite3_exec(handle, sql.toUtf8().constData(), nullptr, nullptr, nullptr) == SQLITE_OK;
    }

    bool open()
    {
        if (handle)
            return true;
        constexpr int flags = SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE | SQLITE_OPEN_URI | SQLITE_OPEN_NOMUTEX;
        if (sqlite3_open_v2(":memory:", &handle, flags, nullptr) != SQLITE_OK) {
            close();
            return false;
        }
        sqlite3_db_config(handle, SQLITE_DBCONFIG_DQS_DML, 0, nullptr);
        registerFunctions(handle);
        return execute(QStringLiteral("PRAGMA temp_store=MEMORY; PRAGMA query_only=1"));
    }

    /// Begins a transaction that sees the same state of each file; false where that can't be.
    bool sees(const std::vector<View> &views)
    {
        if (!open())
            return false;
        for (const View &view : views)
            if (!attached.contains(view.schema)) {
                if (!execute(QStringLiteral("ATTACH '%1' AS \"%2\"").arg(view.file, view.schema)))
                    return false;
                attached.insert(view.schema);
            }
        return execute(QStringLiteral("BEGIN")) && std::ranges::all_of(views, [this](const View &view) {
                   const auto commits = answer({commitsSql(view.schema), {}});
                   return commits && commits->toLongLong() == view.commits;
               });
    }

    std::optional<QByteArray> answer(const ReadingPart &part)
    {
        if (!statement || preparedSql != part.sql) { // slices of one table differ in their values alone
            endStatement();
            sqlite3_prepare_v2(handle, part.sql.toUtf8().constData(), -1, &statement, nullptr);
            preparedSql = part.sql;
        }
        const auto done = qScopeGuard([&] { sqlite3_reset(statement); });
        if (!statement)
            return {};
        for (int i = 0; i < part.values.size(); ++i)
            if (bindValue(statement, i + 1, part.values[i]) != SQLITE_OK)
                return {};
        if (sqlite3_step(statement) != SQLITE_ROW)
            return {};
        const auto *bytes = static_cast<const char *>(sqlite3_column_blob(statement, 0));
        return QByteArray(bytes, sqlite3_column_bytes(statement, 0));
    }
    void endStatement() { sqlite3_finalize(std::exchange(statement, nullptr)); }
};

QString SideReaders::commitsSql(const QString &schema)
{
    return QStringLiteral("SELECT CAST(coalesce(sum(commits),0) AS TEXT) FROM %1.lidvar_changes").arg(schema);
}

SideReaders::SideReaders(int count) : m_count(count)
{
}

SideReaders::~SideReaders()
{
    {
        const std::lock_guard lock(m_mutex);
        m_isEnding = true;
    }
    m_called.notify_all();
    for (const auto &reader : m_readers)
        reader->thread.join();
}

void SideReaders::start()
{
    while (int(m_readers.size()) < m_count) {
        auto reader = std::make_unique<Reader>();
        try {
            reader->thread = std::thread([this, &self = *reader] { work(self); });
        } catch (const std::system_error &) { // the computer has no more of them
            return;
        }
        m_readers.push_back(std::move(reader));
    }
}

void SideReaders::closeFiles()
{
    std::unique_lock lock(m_mutex);
    if (m_reading)
        m_reading->next = m_reading->parts.size();
    m_answered.wait(lock, [this] { return m_busy == 0; });
    m_reading.reset(); // who comes late to it finds nothing
    for (const auto &reader : m_readers)
        reader->close();
}

std::vector<QByteArray> SideReaders::read(std::vector<ReadingPart> parts, std::vector<View> views,
                                          const std::function<QByteArray(const ReadingPart &part)> &readHere)
{
    const size_t count = parts.size();
    const auto reading = std::make_shared<Reading>(std::move(parts), std::move(views));
    {
        const std::lock_guard lock(m_mutex);
        m_reading = reading;
        ++m_calls;
    }
    m_called.notify_all();
    start();
    const auto over = qScopeGuard([&] { // also after an error
        reading->next = count;
        const std::lock_guard lock(m_mutex);
        m_reading.reset();
    });

    const auto readPart = [&](size_t part) {
        QByteArray answer = readHere(reading->parts[part]);
        const std::lock_guard lock(m_mutex);
        reading->note(part, std::move(answer));
    };
    for (size_t part = reading->next++; part < count; part = reading->next++)
        readPart(part);

    // The others are about to end, unless something failed, or the system lets them wait: then we don't.
    constexpr std::chrono::milliseconds patience(3);
    std::unique_lock lock(m_mutex);
    while (!m_answered.wait_for(lock, patience, [&] { return reading->known == count; })) {
        const auto missing = std::ranges::find_if_not(reading->answers, &std::optional<QByteArray>::has_value);
        lock.unlock();
        readPart(size_t(missing - reading->answers.begin()));
        lock.lock();
    }
    std::vector<QByteArray> answers;
    for (auto &answer : reading->answers)
        answers.push_back(*std::move(answer));
    return answers;
}

void SideReaders::work(Reader &reader)
{
    std::unique_lock lock(m_mutex);
    for (;;) {
        m_called.wait(lock, [&] { return m_isEnding || reader.calls != m_calls; });
        if (m_isEnding)
            return;
        reader.calls = m_calls;
        if (const auto reading = m_reading) {
            ++m_busy;
            lock.unlock();
            help(reader, *reading);
            lock.lock();
            --m_busy;
            m_answered.notify_all();
        }
    }
}

void SideReaders::help(Reader &reader, Reading &reading)
{
    if (reader.sees(reading.views)) {
        for (size_t part = reading.next++; part < reading.parts.size(); part = reading.next++) {
            std::optional<QByteArray> answer = reader.answer(reading.parts[part]);
            const std::lock_guard lock(m_mutex);
            if (answer)
                reading.note(part, *std::move(answer));
            if (reading.known == reading.parts.size())
                m_answered.notify_all();
        }
    }
    reader.endStatement();
    if (reader.handle && !sqlite3_get_autocommit(reader.handle))
        reader.execute(QStringLiteral("COMMIT"));
}
