#pragma once

#include <QString>
#include <cerrno>

/// Why the system refused something, in Polish, for the brackets behind what the program says of it.
QString systemReason(int code = errno);
/// The same of what Qt, SQLite or another library made of it; a text that nobody knows stays as it is.
QString systemReason(const QString &told);
