#pragma once

#include <QDialog>
#include <QPrinter>

class QComboBox;

/// The printer that writes files.
inline const QString pdfPrinter = "PDF";
QStringList printerNames(); ///< of the system, and PDF

/// A printer as it is set for the printouts that follow.
struct PrinterSettings {
    explicit PrinterSettings(const QString &printer); ///< as the system has it set, with A4

    QString name;
    QSizeF paper = {210, 297}; ///< millimetres, upright
    QPrinter::DuplexMode duplex;
    const char *sides() const; ///< the same as print queues call it
};

/// "Ustawienia drukarki": the printer, its paper, one side or both.
class PrinterSetup : public QDialog {
    Q_OBJECT

public:
    explicit PrinterSetup(const PrinterSettings &before, QWidget *parent = nullptr);

    PrinterSettings settings() const;

private:
    void showPrinter(const PrinterSettings &settings);

    QComboBox *m_printers;
    QComboBox *m_papers;
    QComboBox *m_sides;
};
