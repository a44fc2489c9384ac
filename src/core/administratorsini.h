#pragma once

#include "core/settings.h"

/// BIN/administrator.ini: what administrators decide for all, as where letters go and whom the program asks on the
/// internet. On a server nobody else writes there.
IniStore &administratorsIni();
IniStore &proxyIni(); ///< where the section "HProxy" lies: that of an office, too, is for administrators to choose
QString administratorsIniReadString(QStringView section, QStringView key, const QString &byDefault = {});
