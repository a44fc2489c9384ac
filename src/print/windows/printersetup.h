#pragma once

#include <QDialog>

class QComboBox;

/// "Ustawienia drukarki": the printer and its paper.
class PrinterSetup : public QDialog {
    Q_OBJECT

public:
    PrinterSetup(const QString &printer, QSizeF paper, QWidget *parent = nullptr);

    QString printer() const;
    QSizeF paper() const; ///< millimetres, upright

private:
    void showPapers(QSizeF chosen);

    QComboBox *m_printers;
    QComboBox *m_papers;
};
