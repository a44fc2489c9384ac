#pragma once

#include <QDateTime>
#include <optional>

/// The one source of "now" and "today". Tests set it; nothing else reads the system's clock for a value that is stored
/// or shown.
namespace Clock {
QDateTime now(); ///< local time, whole seconds
QDate today();
void set(std::optional<QDateTime> fixed); ///< nothing: the system's clock again
} // namespace Clock
