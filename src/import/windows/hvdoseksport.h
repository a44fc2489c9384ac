#pragma once

#include "import/windows/bufferdialog.h"

/// Writes the database into a buffer file. It stays open afterwards.
class TfrmEksportHvDos : public BufferDialog {
    Q_OBJECT

public:
    explicit TfrmEksportHvDos(QWidget *parent = nullptr);

private:
    void btnStartClick() override;
    QString chooseFile() override;
    int expectedLines() const;

    QCheckBox *chkTylkoBiezacaFirma;
};
