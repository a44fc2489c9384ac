#include "core/beingtyped.h"

#include "core/datamodule.h"

static bool belongsTo(const QzTable &row, const QzTable &owner)
{
    const auto *master = dynamic_cast<const QzTable *>(row.master());
    return master && (master == &owner || belongsTo(*master, owner));
}

bool isBeingTyped(const QzTable &table)
{
    bool found = table.isEditing();
    DataModules::forEachTable([&](const QzTable &other) { found |= other.isEditing() && belongsTo(other, table); });
    return found;
}
