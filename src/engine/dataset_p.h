#pragma once

#include "base/errors.h"
#include "engine/dataset.h"
#include <QHash>
#include <algorithm>
#include <unordered_map>

/// Calculated and lookup fields of one row, computed when they are first read.
struct ComputedRow {
    std::vector<QVariant> values; ///< by field index
    std::vector<char> known;
    bool calculated = false; ///< `doCalcFields` ran
};

/// What was typed into a row. Of a hundred fields most stay untouched; only the others are kept.
class TypedValues {
public:
    void start(size_t fieldCount)
    {
        m_values.clear();
        m_places.assign(fieldCount, -1);
    }
    const QVariant *find(int field) const ///< null for an untouched one
    {
        const int place = m_places[size_t(field)];
        return place < 0 ? nullptr : &m_values[size_t(place)];
    }
    void set(int field, const QVariant &value)
    {
        qint16 &place = m_places[size_t(field)];
        if (place >= 0) {
            m_values[size_t(place)] = value;
            return;
        }
        place = qint16(m_values.size());
        m_values.push_back(value);
    }
    size_t size() const { return m_values.size(); }

private:
    std::vector<QVariant> m_values;
    std::vector<qint16> m_places; ///< by field index, -1: untouched
};

/// How often any dataset forgot what was computed for its rows. What a table looked up for them is out of date then
/// too.
inline qint64 timesForgotten = 0;

struct Dataset::Private {
    std::vector<DataSource *> sources;
    std::vector<Dataset *> details;
    QHash<QString, int> places; ///< of fields, by every spelling asked for so far

    // The row being typed.
    int typedRow = -1; ///< where it stands
    TypedValues typed;
    bool isInterrupted = false; ///< before all had followed from what was typed: amounts may belong to another currency
    Bookmark before; ///< the row that an insert left

    std::unordered_map<int, ComputedRow> computed; ///< by row; forgotten on every change
    ComputedRow *computing = nullptr; ///< the row whose `doCalcFields` runs
    bool changedWhileDisabled = false;
    bool finishing = false;
    bool posting = false;

    /// Its row is being stored, or one of its details is, and a question about that may be open. The events that come
    /// meanwhile, as the keyboard goes elsewhere, must not store it a second time.
    bool isBeingPosted() const
    {
        return posting || std::ranges::any_of(details, [](const Dataset *detail) { return detail->m_d->posting; });
    }

    void forgetComputed()
    {
        if (computing)
            return;
        computed.clear();
        ++timesForgotten;
    }
};
