#pragma once

#include "data/codes.h"
#include <QVariant>

class Dataset;
class QzTable;

/// What the entry stored last leaves to the next one, so that a series of similar documents is typed quickly. It lives
/// as long as the window, and holds for the firm it was typed in.
class LastEntry {
public:
    void store(const Dataset &entry);
    bool isAvailable() const;
    EntryKind kind() const { return m_kind; }
    void fill(QzTable &entry) const; ///< a new one of the same kind

private:
    EntryKind m_kind = EntryKind::None;
    int m_firm = 0; ///< 0: nothing was stored yet
    QList<std::pair<QString, QVariant>> m_values;
    QString m_number;
};
