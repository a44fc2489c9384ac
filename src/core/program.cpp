#include "core/program.h"

ProgramServices &program()
{
    static ProgramServices services;
    return services;
}

bool hasRight(const QString &right)
{
    return !program().hasRight || program().hasRight(right);
}
