#pragma once

#include "ui/windows/masterform.h"
#include "vehicles/records.h"

/// A window beside that of the vehicles: rows of the vehicle on which that one stands.
class VehicleRecordWindow : public RecordForm<TLPRForm> {
protected:
    VehicleRecordWindow(QzTable &table, const QString &title, QWidget *parent);

    VehicleRecords &m_records;
};

/// One whose rows have a date: each new one begins with that of the row stored last, within the period of work.
class TfrmPF : public VehicleRecordWindow {
protected:
    using VehicleRecordWindow::VehicleRecordWindow;
    void offerRemarks(int category); ///< of the library of texts

    void FormShow() override;
    void SetDate() override;
    void tableMessage(QzTable &table, TableMessage message) override;

private:
    void proposeWorkingDate();
    void correctDate();

    QDate m_next; ///< of the next new row
    bool m_fromStored = false; ///< that one was the date of the row stored last
};

class TfrmPrzejazdy : public TfrmPF {
public:
    explicit TfrmPrzejazdy(QWidget *parent = nullptr);

protected:
    void followRow() override;
    void PrintMenuPopup() override;
    QString shownSum(const Field &field, Currency sum) const override;

private:
    void chooseRoute();
};

class TfrmFaktSam : public TfrmPF {
public:
    explicit TfrmFaktSam(QWidget *parent = nullptr);

protected:
    void PrintMenuPopup() override;
};
