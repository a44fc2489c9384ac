#pragma once

#include "ui/windows/tlprform.h"

class DetailsBox;

/// "Waluty": the currencies in use, each with its average rates day by day.
class TfrmWaluty : public TLPRForm {
    Q_OBJECT

public:
    explicit TfrmWaluty(QWidget *parent = nullptr);

protected:
    void FormShow() override;
    void followRow() override;
    void GridPopupMenuPopup() override;

private:
    void readCurrentTable();
    void readArchiveTables();
    void readTableFile();

    QWidget *m_code;
    DetailsBox *m_rates;
    QAction *m_current;
    QAction *m_archive;
    int m_shown = 0; ///< whose rates show
};
