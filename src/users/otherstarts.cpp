#include "users/otherstarts.h"

#include "core/session.h"
#include <QCoreApplication>
#include <QLocalServer>
#include <QLocalSocket>
#include <QStandardPaths>

static QString socketOf(const QString &connectionId)
{
    return QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + "/lidvar-" + connectionId;
}

void answerOtherStarts(const std::function<void()> &show)
{
    auto *server = new QLocalServer(QCoreApplication::instance());
    server->setSocketOptions(QLocalServer::UserAccessOption);
    QObject::connect(server, &QLocalServer::newConnection, server, [server, show] {
        QLocalSocket *other = server->nextPendingConnection();
        QObject::connect(other, &QLocalSocket::disconnected, other, &QObject::deleteLater);
        show();
        other->write("1"); // a program that hangs says nothing
    });
    server->listen(socketOf(session().connectionId));
}

bool showRunningProgram(const QString &connectionId)
{
    constexpr int patience = 2000; // milliseconds
    QLocalSocket program;
    program.connectToServer(socketOf(connectionId));
    return !connectionId.isEmpty() && program.waitForConnected(patience) && program.waitForReadyRead(patience);
}
