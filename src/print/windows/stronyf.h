#pragma once

#include "print/paper/sheets.h"
#include <QDialog>

class QCheckBox;
class QComboBox;
class QGroupBox;
class QLabel;
class QPushButton;
class QRadioButton;
class QSpinBox;

/// "Drukuj": the printer, which pages, how many copies. Remembers the options of each user.
class TStronyF : public QDialog {
    Q_OBJECT

public:
    /// `document` is the place of the one to print, -1 for the whole series.
    TStronyF(const Printout &printout, Sheets &sheets, int document, const QString &printer, QWidget *parent = nullptr);

    PrintChoice choice() const;
    QString printer() const;
    bool asText() const; ///< on a dot-matrix printer: whole documents

    void accept() override;

private:
    /// Two numbers that count only when "Od - do" is chosen.
    struct Range {
        QRadioButton *all;
        QRadioButton *some;
        QSpinBox *from;
        QSpinBox *to;
    };
    QGroupBox *rangeGroup(const QString &caption, Range &range);
    void countPages();
    void showSheets();

    Sheets &m_sheets;
    int m_document;
    int m_total = 1;

    QComboBox *cmbPrinter;
    Range m_files; ///< page files of the document
    Range m_pages; ///< printed pages
    QRadioButton *m_parity[3];
    QSpinBox *m_copies;
    QLabel *m_sheetCount;
    QCheckBox *chkAsOneDoc;
    QCheckBox *m_fillDuplex;
    QCheckBox *chkPinPrinter;
    QPushButton *m_ok;
};
