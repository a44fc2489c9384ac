#include "engine/files/share.h"
#include <gtest/gtest.h>

TEST(Share, RefusesWhereLocksDontReachOtherComputers)
{
    const QString disk = "22 1 254:0 / / rw,relatime shared:1 - ext4 /dev/vda rw\n";
    for (const auto &[type, isOurs] : std::initializer_list<std::pair<const char *, bool>>{
             {"ext4", true},
             {"fuseblk", true}, // a disk of another system
             {"nfs4", false},
             {"cifs", false},
             {"9p", false},
             {"fuse.sshfs", false},
             {"ceph", false},
         }) {
        const QString mounts = disk + "40 22 0:5 / /mnt/Nasze\\040biuro rw - " + type + " serwer:/b rw\n";
        const QString refusal = refusalOf("/mnt/Nasze biuro/Lidvar", mounts);
        EXPECT_EQ(refusal.isEmpty(), isOurs) << type;
        EXPECT_TRUE(isOurs || refusal.contains(type)) << refusal.toStdString();
        EXPECT_EQ(refusalOf("/mnt/Nasze biuro 2", mounts), QString()) << "only its name begins so";
    }
}
