#pragma once

#include "import/bufferfile/bufferimport.h"
#include "import/windows/bufferdialog.h"

class QGroupBox;
class RadioBox;

/// Initialises the open database from a buffer file, or adds to it. Accepted when it did: the database is to be opened
/// anew then. After a failure it is as it was.
class TfrmHvDos : public BufferDialog {
    Q_OBJECT

public:
    explicit TfrmHvDos(QWidget *parent = nullptr);

    /// Puts away all windows and tables, so that the database can be replaced. Throws when that isn't possible.
    std::function<void()> prepare;
    int newFirm() const { return m_newFirm; } ///< the last one that came; 0 for none

private:
    void btnStartClick() override;
    QString chooseFile() override;
    void UpdateControls();
    bool confirmRun() const;
    void saveSettings() const;
    BufferImport::Added take();

    QCheckBox *chkDelete;
    QCheckBox *chkTylkoBiezacaFirma;
    QGroupBox *gbPomin;
    QCheckBox *ckOwners;
    QCheckBox *ckKontrahenci;
    RadioBox *PolishStandardBox;
    int m_newFirm = 0;
};
