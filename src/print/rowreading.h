#pragma once

#include "engine/dataset.h"
#include "print/gradualreading.h"
#include <optional>

/// Reads the rows that a window shows, in their order.
class RowReading : public GradualReading {
protected:
    RowReading(Dataset &rows, QString message, QString caption);

    virtual void clear(int count) = 0; ///< forgets what was read; so many rows will follow
    void readOnly(std::vector<int> rows) { m_chosen = std::move(rows); } ///< from 0, in this order; for `clear`
    virtual void read(int row) = 0; ///< from 0, among the chosen ones; the fields stand on it

    Dataset &rows() const; ///< throws an `AbortError` once it is closed
    int count() const override { return rows().recordCount(); }
    int readSome() override;
    bool isRead() const override { return m_next >= m_count; }

private:
    QList<qint64> changes() const final;
    void renew() final;
    int start(int count) final;

    DataSource m_source; ///< tells of other rows, and has none when they are gone
    const QStringList m_tables; ///< from which the fields read
    int m_rearranged = 0; ///< how often
    std::optional<std::vector<int>> m_chosen; ///< none: all
    int m_next = 0;
    int m_count = 0;
};
