#pragma once

#include "engine/dataset.h"
#include <QStringList>

class Row;
class Table;

Row currentRow(const Dataset &dataset); ///< the values of all its fields, lookups and calculated ones too

/// Sets the field only when it is null or holds another value: no change event and no write otherwise.
void setFieldIfChanged(Field &field, int value);
void setFieldIfChanged(Field &field, bool value);
void setFieldIfChanged(Field &field, Currency value);
void setFieldIfChanged(Field &field, const QString &value);
/// The same, but 0 clears the field.
void setFieldOrNull(Field &field, int value);
void setFieldOrNull(Field &field, Currency value);
Currency sumOf(const Dataset &row, std::initializer_list<const char *> fields);
void ClearZeroCurrencyFields(Dataset &dataset);
void ClearFields(Dataset &dataset, const QStringList &fields);

// Memos. A field of another type has no text and no lines here.
QString MemoFieldText(const Field &field); ///< with its line breaks
QString MemoFieldText(const Field &field, const QString &lineBreak); ///< with `lineBreak` in their place
QString MemoFieldLine(const Field &field, int line); ///< from 1; "" when there are fewer
/// Writes the lines that are not blank; nothing at all when none is left. The blank ones leave the list too.
void StringsToMemoField(QStringList &lines, Field &field);

/// A number shown as one of some texts, by its place from 0; "" for null.
QString IndexFieldToText(const Field &field, const QStringList &texts);
void TextToIndexField(Field &field, const QString &text, const QStringList &texts); ///< unchanged for an unknown text

/// The field that users see under this label, in any case. Throws when none or two have it; "" has "".
QString FieldNameByDisplayLabel(const Dataset &dataset, const QString &label);
/// Some fields have a twin, "Metoda" and "Metoda P": the end of the name for 0 and for 1.
QString PVariantSuffix(int variant);
/// Whether a field equals its twin.
bool FieldEqualsPVariant(const Dataset &dataset, const QString &field);
int MaxCurrencyTextWidth(const Dataset &dataset, const QStringList &fields); ///< characters of the longest amount

/// Before details are deleted together with their master: throws unless the detail really follows this master and its
/// row belongs to the master's row. `name` says where, for the message.
void CheckDeleteLinkage(const QString &name, const Table &master, const Table &detail, const QString &linkField);
