#pragma once

#include "edecl/windows/correctionmodel.h"
#include <QDialog>

class QPushButton;
class QSpinBox;
class QTabWidget;

/// Where the user enters what was wrong in a VAT-UE of a year: deliveries, acquisitions and, since 2010, services.
class TfrmVATUEK : public QDialog {
    Q_OBJECT

public:
    TfrmVATUEK(int year, const QList<EuContractorName> &contractors, const QList<EuCorrection> &rows,
               QWidget *parent = nullptr);

    QList<EuCorrection> corrections() const;
    QString NumerFormularzaText() const; ///< "1/2013"
    /// What the button "Drukuj VAT-UEK" does; without it there is no button.
    void setPrint(std::function<void()> print);

private:
    void addPage(const QString &caption, CorrectionModel *model);
    void removeCurrentRow();
    void yearEntered();

    int m_year;
    QList<CorrectionModel *> m_models;
    QTabWidget *m_pages;
    QSpinBox *m_number, *m_numberYear;
    QPushButton *m_print;
};
