#pragma once

#include <QStringList>

/// A line of a table in text of fixed width, as generated documents hold them:
///
///     textLine("|^25|<30|>15|", {number, name, formatAmount(amount)})
///
/// "<", "^" and ">" with a width take the next value and put it to the left, the centre or the right; all else stands
/// as it is. Texts are cut to their width. An amount, at the right, never is: a part of it would be another amount.
QString textLine(const QString &layout, const QStringList &values);
