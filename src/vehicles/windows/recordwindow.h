#pragma once

#include "ui/windows/tlprform.h"
#include "vehicles/records.h"

/// A window beside that of the vehicles: rows of the vehicle on which that one stands.
class VehicleRecordWindow : public TLPRForm {
public:
    // What the window of the vehicles does with them.
    std::function<bool(QKeyEvent &key)> vehicleKeys; ///< true: done with it
    std::function<void()> onLeft; ///< another window is active now
    std::function<void()> onClosed;
    void FollowVehicle() { FollowRow(); } ///< another one is current, and neither may have any rows

protected:
    VehicleRecordWindow(QzTable &table, const QString &title, QWidget *parent);

    void FormShow() override;
    void FormClose() override;
    void FormDeactivate() override;
    void FollowRow() override;
    bool FormKeyDown(QKeyEvent &key) override;

    VehicleRecords &m_records;

private:
    void nameVehicle();

    const QString m_title;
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
    void FollowRow() override;
    void PrintMenuPopup() override;
    QString SumText(const Field &field, Currency sum) const override;

private:
    void chooseRoute();
};

class TfrmFaktSam : public TfrmPF {
public:
    explicit TfrmFaktSam(QWidget *parent = nullptr);

protected:
    void PrintMenuPopup() override;
};
