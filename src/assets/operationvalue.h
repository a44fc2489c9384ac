#pragma once

#include "assets/assetbook.h"
#include "assets/ledgeramounts.h"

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
void markAssigned(int asset); ///< each document names the operation that has it
void markAssignedTo(int operation); ///< the same for those that it has, or had

/// A document was written, which was so before: parts of the asset took its date and amount, unless their user typed
/// others.
void followInParts(const Row &before);

Row storedOperation(int operation);
/// Whether its value becomes that of its documents. `name` is the asset's.
QString valueQuestion(const Row &operation, Currency documents, Currency value, const QString &name);
QVariant sumOfDocuments(int operation); ///< none for 0
/// What an operation is worth when its documents change by that much. What its user typed there, he is asked about; the
/// value of an acceptance was typed on the card, and its invoices may still be incomplete. Without any document only a
/// correction loses its value.
ColumnValues followingValue(const Row &operation, Currency change);
/// Throws when more is written off than the operation leaves with these values.
void checkAgainstWrittenOff(const Row &operation, const ColumnValues &values);
/// Writes it; nothing when there is nothing to write.
void storeValue(int operation, const ColumnValues &values);
void followDocuments(int operation); ///< it becomes worth their sum
