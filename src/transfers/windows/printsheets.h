#pragma once

#include "transfers/forms/transfersheets.h"
#include <QDialog>

class QWidget;

/// Shows the sheets as they will come out of the printer, and prints them or writes them to a PDF file. Tells which
/// transfers have none; with no sheet at all that is everything it does.
void printSheets(const TransferSheets &sheets, const QString &title, QWidget *parent);

/// The window behind it.
class SheetsPreview : public QDialog {
    Q_OBJECT

public:
    SheetsPreview(const TransferSheets &sheets, const QString &title, QWidget *parent = nullptr);

private:
    void print();
    void savePdf();

    const TransferSheets &m_sheets;
};
