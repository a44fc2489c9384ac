#pragma once

#include <QtGlobal>

/// How many stories are told: a few, unless LIDVAR_STORIES says how many.
inline int stories()
{
    const int asked = qEnvironmentVariableIntValue("LIDVAR_STORIES");
    return asked > 0 ? asked : qEnvironmentVariableIsSet("LIDVAR_ON_SERVER") ? 2 : 6;
}
