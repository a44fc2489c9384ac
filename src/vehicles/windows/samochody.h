#pragma once

#include "vehicles/windows/recordwindow.h"
#include <array>

/// The firm's vehicles. Three windows beside it show the trips, invoices and costs of the one on which it stands; they
/// go with it.
class TfrmSamochody : public TLPRForm {
public:
    explicit TfrmSamochody(QWidget *parent = nullptr);

protected:
    bool FormCloseQuery() override;
    void FormDeactivate() override;
    bool FormKeyDown(QKeyEvent &key) override;
    void FollowRow() override;
    void GridPopupMenuPopup() override;
    void tableMessage(QzTable &table, TableMessage message) override;

private:
    struct Records {
        const char *caption, *hint, *icon;
        Qt::Key key; ///< with Ctrl and Shift
        bool ofCosts; ///< only vehicles whose costs are settled have them
        std::unique_ptr<VehicleRecordWindow> (*make)();
        std::unique_ptr<VehicleRecordWindow> window{};
        QAction *button = nullptr;

        bool isOpen() const { return window && window->isVisible(); }
    };
    std::array<Records, 3> m_records;
    Records *m_lastLeft = nullptr; ///< its window was the active one until now
    std::vector<Records *> m_closed; ///< while a vehicle is typed in

    void toggle(Records &records);
    void open(Records &records);
    bool closeRecords();
    bool recordKey(const QKeyEvent &key);
};
