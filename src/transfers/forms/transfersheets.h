#pragma once

#include "transfers/forms/formfields.h"
#include "transfers/printconfig.h"

class QPainter;

/// Transfers on the forms of banks, in true size: each on a sheet of its own.
struct TransferSheets {
    struct Sheet {
        Row transfer;
        TPrintPrzelCfg config;
    };
    QList<Sheet> sheets;
    QSizeF paper; ///< of all, in millimetres
    QStringList leftOut; ///< which transfers have no sheet, and why, a line each
    bool frames = false; ///< only the outlines of the fields, to be held against a pre-printed form

    /// With the corner of the paper at the painter's origin; `millimetre` in its units.
    void paint(QPainter &painter, int sheet, double millimetre) const;
    void writePdf(const QString &file, const QString &title) const; ///< replaces it whole
};

/// One run of the printer takes one sort of paper: that of the first transfer. On pre-printed forms all must be of its
/// kind, too.
TransferSheets sheetsOf(const QList<TransferSheets::Sheet> &transfers);
/// To see where the fields come out.
TransferSheets testSheet(const TPrintPrzelCfg &config);
