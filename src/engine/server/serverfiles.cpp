#include "engine/server/serverfiles.h"

#include "base/errors.h"
#include "engine/server/serverlocks.h"

static QString nameIn(const QString &path)
{
    return path.section(QStringLiteral("/BIN/"), -1);
}

static QString keyOf(const QString &path)
{
    return nameIn(path).toLower();
}

static const QString tryLockSql = QStringLiteral("SELECT lidvar.lock('file',$1,'try')");

ServerFiles::ServerFiles(const QString &root) : m_line(ServerAddress::of(root), serverLogon())
{
    introduce();
    m_line.onOpened = [this] { introduce(); };
}

void ServerFiles::introduce()
{
    m_line.execute(QStringLiteral("LISTEN lidvar_files"));
    m_names.clear();
    m_files.clear();
    for (const QString &key : std::as_const(m_locks))
        m_line.run(tryLockSql, {key});
}

/// "1207 program.ini": the number of the process that changed it comes first.
void ServerFiles::hearOthers()
{
    if (!m_line.comesBack())
        return;
    for (const QString &notice : m_line.notices()) {
        if (notice.section(u' ', 0, 0).toInt() == m_line.process())
            continue;
        m_names.clear();
        m_files.remove(notice.section(u' ', 1));
    }
}

QStringList ServerFiles::names()
{
    hearOthers();
    if (m_names.isEmpty()) {
        const StoreAnswer answer = m_line.run(QStringLiteral("SELECT key, name FROM bin.lidvar_files"));
        for (size_t i = 0; i < answer.cells.size(); i += 2)
            m_names.insert(answer.cells[i].toString(), answer.cells[i + 1].toString());
    }
    return m_names.values();
}

bool ServerFiles::has(const QString &name)
{
    names();
    return m_names.contains(keyOf(name));
}

const ServerFiles::File &ServerFiles::known(const QString &key)
{
    hearOthers();
    auto found = m_files.find(key);
    if (found == m_files.end()) {
        const QVariant contents =
            m_line.value(QStringLiteral("SELECT contents FROM bin.lidvar_files WHERE key=$1"), {key});
        found = m_files.insert(key, {contents.toByteArray(), ++m_stamps});
    }
    return *found;
}

QByteArray ServerFiles::stamp(const QString &name)
{
    return QByteArray::number(known(keyOf(name)).stamp);
}

QByteArray ServerFiles::contents(const QString &name)
{
    return known(keyOf(name)).contents;
}

static void tell(ServerConnection &line, const QString &key)
{
    line.later(QStringLiteral("SELECT pg_notify('lidvar_files',pg_backend_pid()||' '||$1)"), {key});
}

void writeServerFile(ServerConnection &line, const QString &name, const std::optional<QByteArray> &contents)
{
    const QString key = keyOf(name);
    if (contents)
        line.later(QStringLiteral("INSERT INTO bin.lidvar_files(key,name,contents) VALUES($1,$2,$3::bytea)"
                                  " ON CONFLICT(key) DO UPDATE SET contents=excluded.contents"),
                   {key, nameIn(name), *contents});
    else
        line.later(QStringLiteral("DELETE FROM bin.lidvar_files WHERE key=$1"), {key});
    tell(line, key);
}

void ServerFiles::update(const QString &name, const Change &change)
{
    const QString key = keyOf(name);
    hearOthers();
    const auto before = m_files.constFind(key);
    if (before != m_files.constEnd() && !m_line.isBroken() && !change(before->contents))
        return; // windows write their layout whenever they close, and mostly it is the same
    m_line.later(QStringLiteral("BEGIN"));
    m_line.later(QStringLiteral("SELECT lidvar.lock('file',$1||' changes','transaction')"), {key});
    try {
        const QVariant now = m_line.value(QStringLiteral("SELECT contents FROM bin.lidvar_files WHERE key=$1"), {key});
        const std::optional<QByteArray> contents = change(now.toByteArray());
        if (contents)
            writeServerFile(m_line, name, contents);
        m_line.run(QStringLiteral("COMMIT"));
        if (contents && !m_names.isEmpty())
            m_names.insert(key, m_names.value(key, nameIn(name)));
        m_files.insert(key, {contents.value_or(now.toByteArray()), ++m_stamps});
    } catch (...) {
        m_line.rollBack();
        throw;
    }
}

void ServerFiles::append(const QString &name, QByteArrayView contents)
{
    const QString key = keyOf(name);
    m_files.remove(key);
    if (!m_names.isEmpty())
        m_names.insert(key, m_names.value(key, nameIn(name)));
    tell(m_line, key);
    m_line.run(QStringLiteral("INSERT INTO bin.lidvar_files AS known(key,name,contents) VALUES($1,$2,$3::bytea)"
                              " ON CONFLICT(key) DO UPDATE SET contents=known.contents||excluded.contents"),
               {key, nameIn(name), contents.toByteArray()});
}

void ServerFiles::remove(const QString &name)
{
    const QString key = keyOf(name);
    m_files.remove(key);
    m_names.remove(key);
    writeServerFile(m_line, name, {});
    m_line.run(QStringLiteral("SELECT 1")); // it is gone when this returns
}

std::shared_ptr<void> ServerFiles::tryLock(const QString &name)
{
    const QString key = keyOf(name);
    if (m_locks.contains(key) || m_line.value(tryLockSql, {key}).toInt() == 0)
        return {};
    m_locks.append(key);
    append(name + QStringLiteral(".lock"), {}); // by which the locks of a kind are found, as on a disk
    return {this, [key, files = shared_from_this()](void *) { files->unlock(key); }};
}

void ServerFiles::unlock(const QString &key)
{
    m_locks.removeAll(key);
    try {
        m_line.run(QStringLiteral("SELECT pg_advisory_unlock($1)"), {lockNumber(QStringLiteral("file"), key)});
    } catch (const Error &) { // it went with the line
    }
}

bool ServerFiles::isLocked(const QString &name)
{
    const QString key = keyOf(name);
    return m_locks.contains(key)
        || !m_line.value(holdersSql.arg(QStringLiteral("1")), {lockNumber(QStringLiteral("file"), key)}).isNull();
}
