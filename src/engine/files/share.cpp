#include "engine/files/share.h"

#include <QFile>
#include <QFileInfo>

namespace {

struct Mount {
    QString folder;
    QString type;
};

/// `36 35 98:0 / /mnt/a\040b rw,noatime master:1 - nfs4 serwer:/ rw,vers=4.2`
Mount readMount(const QString &line)
{
    const QStringList mounted = line.section(QStringLiteral(" - "), 0, 0).split(u' ');
    QString folder = mounted.value(4);
    for (const auto &[code, letter] : {std::pair("\\040", " "), {"\\011", "\t"}, {"\\134", "\\"}})
        folder.replace(QLatin1String(code), QLatin1String(letter));
    return {folder, line.section(QStringLiteral(" - "), 1).section(u' ', 0, 0)};
}

Mount mountOf(const QString &folder, const QString &mounts)
{
    Mount found;
    for (const QString &line : mounts.split(u'\n', Qt::SkipEmptyParts)) {
        Mount mount = readMount(line);
        const QString below = mount.folder.endsWith(u'/') ? mount.folder : mount.folder + u'/';
        if ((folder + u'/').startsWith(below)
            && mount.folder.size() >= found.folder.size()) // the last one covers others
            found = std::move(mount);
    }
    return found;
}

bool isLocal(const QString &type)
{
    static const QStringList types =
        QStringLiteral("ext2 ext3 ext4 xfs btrfs f2fs jfs nilfs2 bcachefs zfs reiserfs tmpfs "
                       "ramfs overlay aufs ecryptfs vfat exfat msdos ntfs ntfs3 fuseblk "
                       "hfsplus udf iso9660 squashfs")
            .split(u' ');
    return types.contains(type);
}

} // namespace

QString refusalOf(const QString &folder, const QString &mounts)
{
    const QString type = mountOf(folder, mounts).type;
    if (type.isEmpty() || isLocal(type))
        return {};
    return QStringLiteral(
               "Bazy danych nie można bezpiecznie używać w katalogu %1.\r\n\r\nLeży na udostępnionym dysku "
               "(%2), na którym komputery nie widzą nawzajem swoich blokad. Dane zostałyby zniszczone.\r\n\r\n"
               "Umieść bazę danych na dysku tego komputera. Jeżeli ma z niej korzystać kilka komputerów, "
               "udostępnij ją im potem poleceniem:\r\nZBIORY-NARZĘDZIA-UDOSTĘPNIJ INNYM KOMPUTEROM\r\n\r\n"
               "Bazę z udostępnionego dysku przenosi się razem z całym katalogiem: skopiuj go, gdy nikt w niej "
               "nie pracuje.")
        .arg(folder, type);
}

void checkShare(const QString &folder)
{
    QFile mounts(QStringLiteral("/proc/self/mountinfo"));
    if (!mounts.open(QIODevice::ReadOnly))
        return;
    QString present = folder;
    while (!QFileInfo::exists(present + QStringLiteral("/.")) // has the system mount it, where it waits for that
           && present.contains(u'/'))
        present = present.section(u'/', 0, -2);
    const QString refusal = refusalOf(QFileInfo(present).canonicalFilePath(), QString::fromUtf8(mounts.readAll()));
    if (!refusal.isEmpty())
        throw UnsafeFolder(refusal);
}
