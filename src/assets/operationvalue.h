#pragma once

#include "assets/assetbook.h"
#include "assets/invoicechanges.h"

// The documents of an asset belong to the operations whose value they make.

/// Which documents an operation takes; none for kinds that have no value of their own.
std::optional<AssetDocument> documentsOf(OperationKind kind);
/// Where its value stands. What is sold has one price, in both tracks.
QStringList valueColumns(OperationKind kind, bool separate);
/// Documents that wait for an operation of that kind. What was bought before the acceptance is no improvement.
QList<int> freeDocuments(int asset, OperationKind kind);
void assign(const QList<int> &documents, int operation);
/// An asset is accepted as soon as its card is stored, and its documents are typed after that, as those of an
/// improvement may be. They belong to the operation whose value they make; else the next one would take them.
void assignWaiting(int asset);
bool makesAcceptance(int asset, Currency change); ///< they do when one of them changes by that much
Currency valueWithoutDocument(int asset); ///< what the acceptance is worth beyond them
Row acceptanceOf(int asset);
void markAssigned(int asset); ///< each document names the operation that has it

/// A document was written, which was so before: parts of the asset took its date and amount, unless their user typed
/// others.
void followInParts(const Row &before);

Row storedOperation(int operation);
/// Whether its value becomes that of its documents. `name` is the asset's.
QString valueQuestion(const Row &operation, Currency documents, Currency value, const QString &name);
/// None for 0: an operation without documents keeps its value.
QVariant sumOfDocuments(int operation);
/// What an operation is worth when its documents change by that much. What its user typed there, he is asked about; the
/// value of an acceptance was typed on the card, and its invoices may still be incomplete.
ColumnValues followingValue(const Row &operation, Currency change);
/// The value of an operation becomes `now`; whether that for taxes follows, its user is asked.
ColumnValues changedValue(const AssetBook &book, const Row &operation, Currency now);
/// That question; `value` is that of the books.
bool taxedValueFollows(const AssetBook &book, Currency taxed, Currency value, Currency change);
/// Throws when more is written off than the operation leaves with these values.
void checkAgainstWrittenOff(const Row &operation, const ColumnValues &values);
/// What a correction with these values has to take off the write-offs, too, as they have taken more than it leaves.
ColumnValues loweredWriteOffs(const Row &correction, const ColumnValues &values);
/// What a correction changes of the write-offs has no document.
void tellOfCorrectedCosts(Currency change, const QString &asset);
void tellOfFormerCorrection(Currency change, const QString &asset); ///< which is being deleted
/// Writes it; nothing when there is nothing to write.
void storeValue(int operation, const ColumnValues &values);
void followDocuments(int operation); ///< it becomes worth their sum
