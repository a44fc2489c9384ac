#pragma once

#include "mail/windows/outgoing.h"
#include <QWidget>

class FolderEdit;
class RunDialog;

/// "Zapisz na dysku wszystkie dokumenty": a file for each document of a series, in a folder for each contractor. What
/// an earlier run saved there under the same name is replaced.
class TfrmSaveAllFakt : public QWidget {
    Q_OBJECT

public:
    explicit TfrmSaveAllFakt(const ShownPrintout &shown);
    void Execute(QWidget *parent);

private:
    void saveAll(RunDialog &dialog);

    const ShownPrintout m_shown;
    FolderEdit *dirTarget;
    QComboBox *cmbFormat;
    QProgressBar *ProgressBarAll;
};
