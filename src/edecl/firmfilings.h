#pragma once

#include "edecl/filing.h"
#include <QDateTime>
#include <optional>
#include <vector>

// What lists over all firms of an office ask of each. Opening the books of hundreds of firms takes long: so what was
// read is kept until somebody writes there.

/// A closed VAT-7, as far as the steps of a series choose by it.
struct ClosedVat7 {
    int year = 0, month = 0; ///< from 0, as they are stored
    EdekStatus status = EdekStatus::None;
    bool hasSigner = false;
    bool reopened = false;
    bool fullReady = false;
};
struct FirmsVat7 {
    bool isThere = false; ///< any declaration, closed or not
    std::vector<ClosedVat7> closed; ///< the newest rows first
};
const FirmsVat7 &vat7Of(const QString &folder);

/// A row of EDEKHIST.
struct SentRow {
    QString refId;
    int type = 0;
    int year = 0;
    std::optional<int> month;
    QDateTime sent, arrived;
    int owner = 0; ///< of income tax; of a registration form the firm
    EdekStatus status = EdekStatus::None;
};
const std::vector<SentRow> &sentFrom(const QString &folder); ///< of a firm, or of the installation with its owners

/// Reads both of many firms at once, in a fraction of the time, as far as that can be: what is left is read when it is
/// asked for. For what will ask for all of them.
void readFilings(const QStringList &folders);
