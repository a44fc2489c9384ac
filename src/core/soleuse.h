#pragma once

#include "engine/files/repair.h"
#include <optional>

/// The database for this program alone while it lives: archives, conversions, verification. Nobody can log on
/// meanwhile. Throws when others work in it, with their names and what to ask of them.
class SoleUse {
public:
    SoleUse();
    /// Of the database in that folder, while none is open. This program can't open it meanwhile either.
    explicit SoleUse(const QString &root);

private:
    std::optional<AloneInClosedDatabase> m_closed;
    std::optional<AloneInDatabase> m_alone;
};
