#pragma once

#include "base/row.h"
#include <QByteArray>
#include <QString>
#include <vector>

// Reports of cash desks and bank accounts as the invoicing program hands them on: a report, its items, the payments
// that each of them settles, and what their documents ask for after that. The rows name their values as the tables here
// do; transferfile_p.h lists them.

struct TransferPayment {
    Row settled;
    std::vector<Row> open; ///< of the same document
    int line = 0;
};

struct TransferItem {
    Row row;
    std::vector<TransferPayment> payments;
    int line = 0;
};

struct TransferReport {
    Row row;
    std::vector<TransferItem> items;
    int line = 0;
};

struct TransferFile {
    std::vector<TransferReport> reports; ///< whole ones: those before the damage
    int announced = 0; ///< reports that begin in the file
    QString damage; ///< what is wrong, with the number of the line; "" for a sound file
};

TransferFile readTransferFile(const QByteArray &bytes);
