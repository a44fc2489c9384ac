#pragma once

#include "ui/files/importdbfdialog.h"

class QComboBox;

/// The dBase import of the firms' window. No firm is deleted for it. Each record goes through the rules of a new firm,
/// so that it gets its number, settings and folder; one more field of the file can give its main bank account.
class TFImportDbfF : public TImportDbfF {
    Q_OBJECT

public:
    explicit TFImportDbfF(QWidget *parent = nullptr);

protected:
    void writeSettings(IniFile &ini) const override;
    std::optional<Existing> askExisting(int count) override;
    void readRecord(int record) override;
    void rowStored() override;

private:
    void fillAccountFields();

    QComboBox *m_accountField;
    QString m_account; ///< of the record being imported
    int m_firmsBefore = 0;
};
