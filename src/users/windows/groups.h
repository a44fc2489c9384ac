#pragma once

#include "ui/windows/tlprform.h"

/// The groups of users: which windows and tools each may open, and how it works with their data.
class TfrmGrpRights : public TLPRForm {
    Q_OBJECT

public:
    explicit TfrmGrpRights(QWidget *parent = nullptr);

protected:
    void followRow() override;
    void MainPageChange() override;
    void tableMessage(QzTable &table, TableMessage message) override;

private:
    QWidget *makeKind();
    void makeTabs();
    void openTableRights();

    QPushButton *m_set;
    QTabWidget *m_tabs;
};

/// What a group may do with the rows of each guarded table.
class TfrmRights : public TLPRForm {
    Q_OBJECT

public:
    explicit TfrmRights(QWidget *parent = nullptr);

protected:
    void followRow() override;

private:
    QWidget *m_filter, *m_ofProgram;
};
