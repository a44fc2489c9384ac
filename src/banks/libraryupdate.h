#pragma once

#include <QByteArray>
#include <QString>
#include <functional>

class QzTable;

// The dictionaries of banks, of tax offices and of the kinds of fixed assets, brought up to date from the lists of the
// online service. What a list has is added or overwritten, what is in use only when the user agrees. What it lacks
// goes, unless some firm uses it. All questions come first and one transaction after them: an update that fails has
// changed nothing.

/// Gives the file of this name, "banki.csv", or throws.
using LibrarySource = std::function<QByteArray(const QString &file)>;

void updateBankLibrary(const LibrarySource &source);
void updateTaxOfficeLibrary(const LibrarySource &source);
/// `kinds` shows RKST. Here nothing goes, because assets of any firm may be of a kind that ended; they keep their
/// rates. Kinds that users typed or changed follow the list only when the user agrees.
void updateKindLibrary(QzTable &kinds, const LibrarySource &source);
