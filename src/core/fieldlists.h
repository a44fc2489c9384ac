#pragma once

#include <QStringList>
#include <functional>

class Dataset;

/// The fields of `source` that `target` has too, but for `exclusions` and those that `accept` refuses. For an INSERT
/// ... SELECT between tables of different structure, `NullsForMissing` keeps the place of every field left out.
enum class CommonFields { OnlyCommon, NullsForMissing };
QStringList CommonFieldList(const Dataset &source, const Dataset &target, const QStringList &exclusions = {},
                            CommonFields form = CommonFields::OnlyCommon,
                            const std::function<bool(const QString &field)> &accept = {});
enum class Nulls { AsNull, AsZero };
QString JoinFieldList(const QStringList &names, const QString &alias, Nulls nulls = Nulls::AsNull); ///< for SQL

/// What differs between the current rows of two datasets, as a text with each line after `prefix`; "" when nothing
/// does, or only the first key field.
QString DescribeRecordDifferences(const Dataset &query, const Dataset &table, const QStringList &keyFields,
                                  const QString &prefix = {}, const QStringList &exclusions = {});
