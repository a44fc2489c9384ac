#pragma once

#include <QString>

/// Use counters ("@UC") are kept by `QzTable`; SQL passes them. Answers the reference that a statement would change
/// uncounted, as "KSIEGA.@IKontrah", or "". `action`, `table` and `column` are those that SQLite's authorizer is told.
QString uncountedUse(int action, const QString &table, const QString &column, const QString &sql);
