#include "engine/files/share.h"

#include "base/files.h"
#include "engine/files/locks.h"
#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <fcntl.h>

namespace {

const QString wayOut = QStringLiteral(
    "\r\n\r\nUmieść bazę danych na dysku tego komputera albo na serwerze z systemem Linux, udostępnioną przez NFS 4.2. "
    "Wszyscy mogą też pracować na jednym komputerze przez pulpit zdalny.");

struct Mount {
    QString folder;
    QString type;
    QStringList options;
};

/// `36 35 98:0 / /mnt/a\040b rw,noatime master:1 - nfs4 serwer:/ rw,vers=4.2`
Mount readMount(const QString &line)
{
    const QStringList mounted = line.section(QStringLiteral(" - "), 0, 0).split(u' ');
    const QStringList source = line.section(QStringLiteral(" - "), 1).split(u' ');
    QString folder = mounted.value(4);
    for (const auto &[code, letter] : {std::pair("\\040", " "), {"\\011", "\t"}, {"\\134", "\\"}})
        folder.replace(QLatin1String(code), QLatin1String(letter));
    return {folder, source.value(0), source.value(2).split(u',')};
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

/// For a type that nobody knows: whether one lock keeps another one out.
bool locksWork(const QString &folder)
{
    const QString file =
        folder + QStringLiteral("/lidvar.test-") + QString::number(QDateTime::currentMSecsSinceEpoch());
    bool work = false;
    try {
        LockFile first(file, 1);
        LockFile second(file, 2);
        work = first.lock(0, LockFile::Exclusive) == 0 && second.lock(0, LockFile::Exclusive) == 1;
    } catch (const Error &) { // they can't even be asked for
    }
    QFile::remove(file);
    return work;
}

} // namespace

FolderShare shareOf(const QString &folder, const QString &mounts)
{
    const Mount mount = mountOf(folder, mounts);
    if (isLocal(mount.type) || mount.type.isEmpty())
        return {};
    const QString where = QStringLiteral("Bazy danych nie można bezpiecznie używać w katalogu %1.\r\n\r\n").arg(folder);
    if (mount.type == QLatin1String("cifs") || mount.type.startsWith(QLatin1String("smb")))
        return {true,
                where
                    + QStringLiteral("Leży on na udziale sieci Windows (SMB), na którym komputery nie widzą "
                                     "nawzajem swoich blokad. Dane zostałyby zniszczone.")
                    + wayOut};
    if (mount.type == QLatin1String("9p") || mount.type == QLatin1String("virtiofs")
        || mount.type.startsWith(QLatin1String("fuse")))
        return {true,
                where
                    + QStringLiteral("Leży on na udziale \"%1\", na którym komputery nie widzą nawzajem swoich "
                                     "blokad. Dane zostałyby zniszczone.")
                          .arg(mount.type)
                    + wayOut};
    if (!mount.type.startsWith(QLatin1String("nfs")))
        return {true, {}};
    const bool newEnough = std::ranges::any_of(
        mount.options, [](const QString &option) { return option.startsWith(QLatin1String("vers=4")); });
    const bool locksOnServer = std::ranges::none_of(mount.options, [](const QString &option) {
        return option == QLatin1String("nolock")
            || (option.startsWith(QLatin1String("local_lock=")) && option != QLatin1String("local_lock=none"));
    });
    if (newEnough && locksOnServer && mount.options.contains(QStringLiteral("hard")))
        return {true, {}};
    return {true,
            where
                + QStringLiteral("Ten udział NFS jest podłączony z opcjami, przy których dane mogłyby zginąć. "
                                 "Poproś administratora, żeby podłączył go z opcjami \"vers=4.2,hard\", bez "
                                 "\"nolock\" i \"local_lock\".")};
}

bool checkShare(const QString &folder)
{
    QFile mounts(QStringLiteral("/proc/self/mountinfo"));
    if (!mounts.open(QIODevice::ReadOnly))
        return false;
    QString present = folder;
    while (!QFileInfo::exists(present + QStringLiteral("/.")) // has the system mount it, where it waits for that
           && present.contains(u'/'))
        present = present.section(u'/', 0, -2);
    const QString all = QString::fromUtf8(mounts.readAll());
    const QString path = QFileInfo(present).canonicalFilePath();
    FolderShare share = shareOf(path, all);
    if (share.isNetwork && share.refusal.isEmpty() && !mountOf(path, all).type.startsWith(QLatin1String("nfs"))
        && QFileInfo(path).isWritable() && !locksWork(path))
        share.refusal =
            QStringLiteral("W katalogu %1 nie działają blokady plików, bez których kilka programów zniszczyłoby "
                           "dane.")
                .arg(folder)
            + wayOut;
    if (!share.refusal.isEmpty())
        throw UnsafeFolder(share.refusal);
    return share.isNetwork;
}

void checkComputerName(const QString &installationFolder, const QString &name, const QByteArrayList &marks)
{
    constexpr int staleAfterDays = 3; // then another one may have the name
    const QString path = installationFolder + QStringLiteral("/lidvar.host-") + name;
    QFile file;
    if (const int found = openOwnFile(path, O_RDONLY);
        found >= 0 && file.open(found, QIODevice::ReadOnly, QFile::AutoCloseHandle)) {
        const QByteArrayList holder = file.readAll().split('\n');
        file.close();
        const bool isOurs = std::ranges::any_of(marks, [&](const QByteArray &mark) {
            return holder.contains(mark) || holder.contains(mark.split(' ').first()); // older programs know no cards
        });
        const bool isFresh = QFileInfo(path).lastModified().daysTo(QDateTime::currentDateTime()) < staleAfterDays;
        if (!holder.first().isEmpty() && !isOurs && isFresh)
            throw UnsafeFolder(
                QStringLiteral("Inny komputer w sieci też nazywa się \"%1\" i korzysta z tej bazy danych. Serwer "
                               "nie odróżniłby ich i dane zostałyby zniszczone.\r\n\r\nNadaj temu komputerowi "
                               "inną nazwę (plik /etc/hostname) i uruchom go ponownie. Jeżeli tamtego komputera "
                               "już nie ma, usuń plik %2.")
                    .arg(name, path));
    }
    if (const int made = openOwnFile(path, O_WRONLY | O_CREAT | O_TRUNC);
        made >= 0 && file.open(made, QIODevice::WriteOnly, QFile::AutoCloseHandle))
        file.write(marks.join('\n'));
}

static QByteArray firstLineOf(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readLine().trimmed() : QByteArray();
}

QByteArrayList marksOfComputer()
{
    const QByteArray system = firstLineOf(QStringLiteral("/etc/machine-id"));
    const QDir cards(QStringLiteral("/sys/class/net"));
    QByteArrayList marks;
    for (const QString &card : cards.entryList(QDir::Dirs | QDir::NoDotAndDotDot))
        if (cards.exists(card + QStringLiteral("/device"))) // no bridge or tunnel, whose address may change
            marks.append(system + ' ' + firstLineOf(cards.filePath(card + QStringLiteral("/address"))));
    return marks.isEmpty() ? QByteArrayList{system} : marks;
}
