#pragma once

#include "core/qztable.h"

/// A row that its table refused goes: it would be stored when the table is closed.
class RefusedRowDropped {
public:
    explicit RefusedRowDropped(QzTable &table) : m_table(table) { }
    ~RefusedRowDropped()
    {
        if (m_table.isEditing())
            m_table.cancel();
    }
    RefusedRowDropped(const RefusedRowDropped &) = delete;
    RefusedRowDropped &operator=(const RefusedRowDropped &) = delete;

private:
    QzTable &m_table;
};
