#include "core/soleuse.h"

#include "core/opendatabase.h"

SoleUse::SoleUse()
{
    try {
        m_alone.emplace(database());
    } catch (const Error &error) {
        if (error.kind != ErrorKind::TableBusy)
            throw;
        throw Error("Wybrałeś funkcję, którą można wykonać tylko jeśli nikt inny nie pracuje w programie.\r\n"
                    "Aktualnie w programie pracują użytkownicy:\r\n\r\n"
                    + database().otherUsers().join("\r\n")
                    + "\r\n\r\nPoproś ich żeby opuścili program i spróbuj ponownie");
    }
}
