#pragma once

#include "engine/database.h"
#include <optional>

/// The database for this program alone while it lives: archives, conversions, verification. Nobody can log on
/// meanwhile. Throws when others work in it, with their names and what to ask of them.
class SoleUse {
public:
    SoleUse();

private:
    std::optional<AloneInDatabase> m_alone;
};
