#pragma once

#include "vehicles/windows/recordwindow.h"

/// The costs of a vehicle by months: of the year in which the period of work ends, up to the month of work.
class TfrmKosztyPrzeb : public VehicleRecordWindow {
public:
    explicit TfrmKosztyPrzeb(QWidget *parent = nullptr);

protected:
    void FormShow() override;
    void SetDate() override;
    void AfterCallStatus() override;
    void followRow() override;
    void PrintMenuPopup() override;
    void GridPopupMenuPopup() override;

private:
    bool hasDocument() const { return (*Table)["@IDowodu"].asInteger() > 0; }
    bool mayShowDocument() const; ///< it is there or can be made
    bool confirmsNewDocument(const QString &month) const;
    void showDocument();

    QAction *m_document;
};
