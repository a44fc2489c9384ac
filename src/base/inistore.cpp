#include "base/inistore.h"

#include "base/filelock.h"
#include "base/files.h"
#include <QFile>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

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
    QByteArray stamp = stampOf(m_path);
    if (stamp.isEmpty() || stamp != m_stamp) {
        m_contents = IniFile::load(m_path);
        m_stamp = stamp;
    }
    return m_contents;
}

void IniStore::update(const std::function<void(IniFile &)> &change)
{
    if (!isOpen())
        return;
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
