#pragma once

#include "core/qztable.h"
#include "incoming/importdocument.h"
#include "ledger/booking.h"
#include <QHash>

// The rows of dictionaries that imported documents name. What is missing there is added, and stays when its document is
// refused.

/// Names of one dictionary, in any case.
class DictionaryKeys {
public:
    DictionaryKeys(QzTable &table, const QString &column) : m_table(table), m_column(column) { }
    int operator[](const QString &name); ///< 0 for ""

private:
    QzTable &m_table;
    QString m_column;
    QHash<QString, int> m_known;
};

/// "@I" of a currency by its code; "" is the zł.
int importedCurrency(const QString &code);
/// The entry gets the currency of its document, where it is known, and the rate.
void noteCurrency(EntryToBook &entry, const ImportDocument &document);
/// The same, but the dictionaries get what they lack, and the entry names its rates there.
void takeCurrency(EntryToBook &entry, const ImportDocument &document);
