#pragma once

#include <QtGlobal>

/// How many stories are told: the usual number, unless LIDVAR_STORIES says how many.
inline int stories(int usual = 6)
{
    const int asked = qEnvironmentVariableIntValue("LIDVAR_STORIES");
    return asked > 0 ? asked : qEnvironmentVariableIsSet("LIDVAR_ON_SERVER") ? 2 : usual;
}
