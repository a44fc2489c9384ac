#pragma once

#include <QString>
#include <functional>

/// The short name for a new contractor: the one that another program gave him, or "Nowak_1", "Nowak_2" … "Nowak10"
/// while somebody has it.
QString freeSkrot(const QString &skrot, const std::function<bool(const QString &)> &isTaken);
