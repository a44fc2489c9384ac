#pragma once

#include <QByteArray>
#include <QStringList>
#include <functional>

class Dataset;

/// The fields named, of every row, as a dBase III file with texts in Windows-1250. Its field names are made of the ten
/// first letters and digits. Texts and memos are cut at 254 characters: the format has no more. `onRow` hears of each
/// row and may throw.
QByteArray dbfFile(const Dataset &rows, const QStringList &fields, const std::function<void(int row)> &onRow = {});
