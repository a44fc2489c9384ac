#include "engine/folderstate.h"

#include "base/errors.h"
#include "engine/files/fileconnection.h"
#include "engine/files/tablefiles.h"
#include "engine/foldertables.h"
#include <atomic>
#include <ctime>
#include <sys/stat.h>
#include <thread>

QByteArray folderState(const QString &folder)
{
    if (isServerPlace(folder))
        return {};
    QByteArray state;
    for (const char *part : {"", "-wal", "-journal"}) { // a log is made and emptied by readers, too
        struct stat file = {};
        if (::stat((databaseFile(folder) + QLatin1String(part)).toUtf8().constData(), &file) != 0 || file.st_size == 0)
            continue;
        constexpr int clockStep = 1; // seconds: two writes at once could look like one
        if (std::time(nullptr) - file.st_ctim.tv_sec <= clockStep)
            return {};
        for (const auto number :
             {qint64(file.st_ino), qint64(file.st_size), qint64(file.st_ctim.tv_sec), qint64(file.st_ctim.tv_nsec)})
            state += QByteArray::number(number) + ' ';
        state += '/';
    }
    return state;
}

static QStringList textsIn(const QString &folder, const QStringList &selects)
{
    const QByteArray state = folderState(folder);
    if (state.count('/') != 1) // a log goes on with the file
        return {};
    QStringList texts;
    try {
        FileConnection tables(databaseFile(folder), FileConnection::ReadUnlocked);
        if (tables.version() != declaredVersion())
            return {};
        for (const QString &select : selects)
            texts << tables.texts(select).value(0).value(0);
        if (texts.contains(QString())) // it couldn't be read
            return {};
    } catch (const Error &) { // who opens the folder tells what is wrong
        return {};
    }
    return folderState(folder) == state ? texts : QStringList();
}

std::vector<QStringList> textsInFolders(const QStringList &folders, const QStringList &selects)
{
    constexpr int threadsAtMost = 4;
    std::vector<QStringList> texts(size_t(folders.size()));
    std::atomic<qsizetype> next = 0;
    const auto read = [&] {
        for (qsizetype i = next++; i < folders.size(); i = next++)
            texts[size_t(i)] = textsIn(folders[i], selects);
    };
    std::vector<std::jthread> others;
    const int threads = std::min({threadsAtMost, int(std::thread::hardware_concurrency()), int(folders.size())});
    try {
        for (int thread = 1; thread < threads; ++thread)
            others.emplace_back(read);
    } catch (const std::system_error &) { // the computer has no more of them
    }
    read();
    others.clear(); // waits for them
    return texts;
}
