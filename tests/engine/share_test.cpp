#include "base/errors.h"
#include "base/files.h"
#include "engine/files/share.h"
#include <QDateTime>
#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(Share, RefusesWhereLocksDontReachOtherComputers)
{
    const QString disk = "22 1 254:0 / / rw,relatime shared:1 - ext4 /dev/vda rw\n";
    for (const auto &[type, options, isNetwork, refusal] :
         std::initializer_list<std::tuple<const char *, const char *, bool, const char *>>{
             {"ext4", "rw", false, ""},
             {"fuseblk", "rw", false, ""}, // a disk of another system
             {"nfs4", "rw,vers=4.2,hard,proto=tcp,local_lock=none", true, ""},
             {"nfs4", "rw,vers=4.2,soft,local_lock=none", true, "vers=4.2,hard"},
             {"nfs4", "rw,vers=4.2,hard,local_lock=all", true, "vers=4.2,hard"},
             {"nfs", "rw,vers=3,hard,local_lock=none", true, "vers=4.2,hard"},
             {"cifs", "rw,vers=3.1.1,hard", true, "SMB"},
             {"9p", "rw", true, "9p"},
             {"fuse.sshfs", "rw", true, "sshfs"},
             {"ceph", "rw", true, ""}, // its locks are tried
         }) {
        const QString mounts = disk + "40 22 0:5 / /mnt/Nasze\\040biuro rw - " + type + " serwer:/b " + options + "\n";
        const FolderShare share = shareOf("/mnt/Nasze biuro/Lidvar", mounts);
        EXPECT_EQ(share.isNetwork, isNetwork) << type << options;
        EXPECT_EQ(share.refusal.isEmpty(), !*refusal) << type << options;
        EXPECT_TRUE(share.refusal.contains(refusal)) << share.refusal.toStdString();
        EXPECT_FALSE(shareOf("/mnt/Nasze biuro 2", mounts).isNetwork) << "only its name begins so";
    }
}

TEST(Share, RefusesASecondComputerOfTheSameName)
{
    const QTemporaryDir folder;
    checkComputerName(folder.path(), "debian", {"a"}); // by an older program
    checkComputerName(folder.path(), "debian", {"a 1", "a 2"});
    checkComputerName(folder.path(), "debian", {"a 2", "a 3"}); // the same one with another network card
    checkComputerName(folder.path(), "biuro2", {"b 4"});
    for (const char *other : {"b 4", "a 5"}) // the second one began as a copy of its disk
        EXPECT_THROW(checkComputerName(folder.path(), "debian", {other}), UnsafeFolder) << other;
    EXPECT_FALSE(marksOfComputer().isEmpty());
}
