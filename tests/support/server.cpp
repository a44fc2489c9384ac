#include "support/server.h"

#include "engine/server/serverconnection.h"
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <stdexcept>
#include <unistd.h>

/// What the script wrote, if that server still runs.
static std::optional<TestServer> serverIn(const QString &file)
{
    QFile address(file);
    if (!address.open(QIODevice::ReadOnly))
        return {};
    const QList<QByteArray> words = address.readAll().simplified().split(' ');
    const TestServer server{QString::fromUtf8(words.value(0)), words.value(1).toInt()};
    return QFile::exists(server.folder + QStringLiteral("/data/postmaster.pid")) ? std::optional(server) : std::nullopt;
}

const TestServer &TestServer::instance()
{
    static const TestServer server = [] {
        if (const auto shared = serverIn(QStringLiteral(LIDVAR_TEST_SERVER)))
            return *shared;
        const QTemporaryDir folder;
        const QString file = folder.filePath(QStringLiteral("address"));
        QProcess::execute(QStringLiteral(LIDVAR_SERVER_SCRIPT), {file});
        const auto own = serverIn(file);
        if (!own)
            throw std::runtime_error("No PostgreSQL server: is the package \"postgresql\" installed?");
        return *own;
    }();
    return server;
}

QString TestServer::newDatabase() const
{
    static int made = 0;
    const QString name = QStringLiteral("test_%1_%2").arg(::getpid()).arg(++made);
    ServerConnection line({folder, port, QStringLiteral("postgres")}, {QStringLiteral("lidvar"), {}});
    line.execute(QStringLiteral("CREATE DATABASE ") + name);
    return QStringLiteral("server:%1:%2/%3").arg(folder).arg(port).arg(name);
}
