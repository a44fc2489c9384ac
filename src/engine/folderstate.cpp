#include "engine/folderstate.h"

#include "engine/files/tablefiles.h"
#include "engine/foldertables.h"
#include <ctime>
#include <sys/stat.h>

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
