/*
 * Gives each test a database of its own, either copied from a template beside the program or made
 * on the test server. The template is built once for each build of the program, and several test
 * processes may try that at the same time.
 */
#include "support/database.h"

#include "support/server.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <filesystem>

/// Making a database takes longer than most tests. The first test of a freshly built program makes one beside it, the
/// others copy its files.
static QString templateFolder()
{
    const QFileInfo program(QFile::symLinkTarget("/proc/self/exe")); // benchmarks are no Qt application
    const QString folder = program.filePath() + QStringLiteral(".database");
    // Named after the program's modification time, so that a new build does not find the old
    // template.
    const QString made = folder + u'/' + QString::number(program.lastModified().toMSecsSinceEpoch());
    if (QFileInfo::exists(made))
        return made;
    // Each process drafts in its own folder; the finished one gets its final name in a single
    // step.
    const QString draft = folder + QStringLiteral("/draft") + QString::number(QCoreApplication::applicationPid());
    Database::create(draft);
    // The temporary object is gone at the end of this line, before the folder is renamed.
    Database(draft).setFirmFolder(draft + QStringLiteral("/DANE.1"));
    // Templates are milliseconds since 1970, which begin with 1 for now; drafts of other processes
    // do not match.
    for (const QString &old : QDir(folder).entryList({QStringLiteral("1*")}, QDir::Dirs))
        if (folder + u'/' + old != made)
            QDir(folder + u'/' + old).removeRecursively();
    if (!QDir().rename(draft, made)) // another test was quicker
        QDir(draft).removeRecursively();
    return made;
}

void makeDatabase(const QString &root)
{
    const QString source = templateFolder();
    for (const char *file : {"/BIN/lidvar.db", "/DANE.1/lidvar.db"}) {
        QDir().mkpath(QFileInfo(root + QLatin1String(file)).path());
        std::filesystem::copy_file((source + QLatin1String(file)).toStdString(),
                                   (root + QLatin1String(file)).toStdString());
    }
}

TestDatabase::TestDatabase() : m_root(areTestsOnServer() ? TestServer::instance().newBooks() : m_folder.path())
{
    if (!areTestsOnServer())
        makeDatabase(root());
    reopen();
}

TestDatabase::~TestDatabase()
{
    close();
    if (areTestsOnServer())
        TestServer::instance().drop(m_root);
}

void TestDatabase::reopen()
{
    // The old connection closes before the new one opens.
    m_database.reset();
    m_database = std::make_unique<Database>(root());
    m_database->setDurable(false);
    m_database->setFirmFolder(firmFolder());
}
