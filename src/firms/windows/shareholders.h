#pragma once

#include "firms/windows/firmrows.h"

class DetailsBox;

/// The owners who have a share in the firm that the firm card shows, each with the periods of his share.
class TfrmUdzialowcy : public FirmRowsForm {
    Q_OBJECT

public:
    explicit TfrmUdzialowcy(QWidget *parent = nullptr);

protected:
    void FormShow() override;
    bool FormKeyDown(QKeyEvent &key) override;

private:
    DetailsBox *m_shares;
};
