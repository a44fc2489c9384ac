#include "core/program.h"

#include "core/opendatabase.h"

ProgramServices &program()
{
    static ProgramServices services;
    return services;
}

bool hasRight(const QString &right)
{
    // Windows ask this while they close, too, when the groups can't be read any more.
    return !program().hasRight || (isDatabaseOpen() && program().hasRight(right));
}
