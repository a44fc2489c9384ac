#pragma once

#include "base/errors.h"

/// Throws what SQLite's result means: the kind of error, the words that code and users know, the file's name. `detail`
/// is SQLite's own text.
[[noreturn]] void throwSqlError(int code, const QString &detail, const QString &file, const QString &sql = {});

/// "Table does not exist" with the place where it was looked for.
Error tableMissing(const QString &place);
/// "KSIEGA: Field 'Kwtoa' not found".
Error fieldMissing(const QString &table, const QString &field);
/// "Corrupt table/index header", the same.
Error tablesDamaged(const QString &place);
/// "File is locked" with the place of the tables and who writes there; "" when nobody knows him.
[[noreturn]] void throwFileLocked(const QString &place, const QString &user);
