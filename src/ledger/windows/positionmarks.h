#pragma once

#include "engine/table.h"
#include <QWidget>

/// Branch and contract that a dialog gives to new positions. Each is asked for where the firm has any.
class PositionMarks : public QWidget {
public:
    PositionMarks();
    ~PositionMarks() override;

    void choose(int branch, int contract);
    int branch() const { return m_row["@IRejestr"].asInteger(); } ///< 0 for none
    int contract() const { return m_row["@IKontrakt"].asInteger(); }
    std::function<void()> onBranch; ///< the user chose another one
    QWidget *contracts = nullptr; ///< where the contract is chosen; null where the firm has none

private:
    MemoryTable m_row; ///< one row
    DataSource m_source;
};
