#include "core/soleuse.h"

#include "core/opendatabase.h"
#include "engine/files/share.h"

static void refuseIfBusy(const std::function<void()> &take, const std::function<QStringList()> &others)
{
    try {
        take();
    } catch (const Error &error) {
        if (error.kind != ErrorKind::TableBusy)
            throw;
        QStringList names = others();
        if (!error.user.isEmpty() && !names.contains(error.user))
            names << error.user; // by another program
        throw Error("Wybrałeś funkcję, którą można wykonać tylko jeśli nikt inny nie pracuje w programie.\r\n"
                    "Aktualnie w programie pracują użytkownicy:\r\n\r\n"
                    + names.join("\r\n") + "\r\n\r\nPoproś ich żeby opuścili program i spróbuj ponownie");
    }
}

SoleUse::SoleUse()
{
    refuseIfBusy([this] { m_alone.emplace(database()); }, [] { return database().otherUsers(); });
}

SoleUse::SoleUse(const QString &root)
{
    checkShare(root);
    refuseIfBusy([&] { m_closed.emplace(root); }, [&] { return usersOfDatabase(root); });
}
