#include "base/inistore.h"

#include "base/errors.h"
#include "base/filelock.h"
#include "base/files.h"
#include "base/iniplace.h"
#include <QFile>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

static std::function<IniPlace *()> &serverPlace()
{
    static std::function<IniPlace *()> place;
    return place;
}

void setIniPlace(std::function<IniPlace *()> place)
{
    serverPlace() = std::move(place);
}

/// None for a path of this computer. While its database is closed, a server's files can't be had.
static IniPlace *placeOf(const QString &path)
{
    if (!path.startsWith(QLatin1String("server:")))
        return nullptr;
    if (IniPlace *place = serverPlace() ? serverPlace()() : nullptr)
        return place;
    throw Error(ErrorKind::FileError, QStringLiteral("Nie otwarto bazy danych: ") + path);
}

/// Differs whenever the file was replaced or written; empty when there is none.
static QByteArray stampOf(const QString &path)
{
    struct stat info;
    if (::stat(QFile::encodeName(path).constData(), &info) != 0)
        return {};
    const qint64 values[]{qint64(info.st_ino), info.st_mtim.tv_sec, info.st_mtim.tv_nsec, info.st_size};
    return QByteArray(reinterpret_cast<const char *>(values), sizeof values);
}

const IniFile &IniStore::read() const
{
    if (!isOpen())
        return m_contents;
    IniPlace *place = placeOf(m_path);
    QByteArray stamp = place ? place->stamp(m_path) : stampOf(m_path);
    if (stamp.isEmpty() || stamp != m_stamp) {
        m_contents = place ? IniFile(place->contents(m_path)) : IniFile::load(m_path);
        m_stamp = stamp;
    }
    return m_contents;
}

void IniStore::update(const std::function<void(IniFile &)> &change)
{
    if (!isOpen())
        return;
    if (IniPlace *place = placeOf(m_path)) {
        place->update(m_path, [&](const QByteArray &before) {
            IniFile changed(before);
            change(changed);
            return changed.isChanged() ? std::optional(changed.contents()) : std::nullopt;
        });
        return;
    }
    m_path = findPath(m_path);
    ForceFileFolder(m_path);
    const auto lock = FileLock::wait(m_path + ".lock");
    if (const int file = openOwnFile(m_path, O_RDONLY); file >= 0) // only then network folders tell of others' writes
        ::close(file);
    IniFile changed = read();
    change(changed);
    if (!changed.isChanged())
        return;
    replaceFile(m_path, changed.contents());
    changed.setUnchanged();
    m_contents = std::move(changed);
    m_stamp = stampOf(m_path);
}
