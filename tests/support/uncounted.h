#pragma once

#include "core/opendatabase.h"

/// SQL of a test that writes references which are counted, without their use counters.
inline int storeUncounted(const QString &sql, const QVariantList &values = {})
{
    const UsesCountedByHand here(database());
    return database().exec(sql, values);
}
