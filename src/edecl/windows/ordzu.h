#pragma once

#include "tax/declaration.h"
#include <QDialog>

class QPlainTextEdit;

/// Asks why a declaration is corrected.
class TfrmOrdZu : public QDialog {
public:
    explicit TfrmOrdZu(const QString &reason, QWidget *parent = nullptr);
    QString reason() const;

private:
    QPlainTextEdit *memUzasadnienie;
};

/// Asks for the reason, starting with the one given last for this kind of declaration ("VAT7", "VAT12"), and shows
/// ORD-ZU with it. Nothing happens when the user declines.
void printOrdZu(const QString &key, Declaration declaration, QWidget *parent = nullptr);
