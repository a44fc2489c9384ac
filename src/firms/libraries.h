#pragma once

#include <QStringList>

class Database;
class Dataset;

/// Which dictionaries a firm shares with the others, in the installation's library. The rest are its own.
struct Libraries {
    bool contractors = false; ///< with their addresses, accounts and groups
    bool events = false;
    bool contracts = false;

    static Libraries of(const Dataset &firm); ///< as its row of FIRM says now
    static Libraries of(Database &database, int firm); ///< as it is stored there
    static Libraries beforeEdit(const Dataset &firm);
    bool operator==(const Libraries &) const = default;
};

/// A table that lies in the firm's folder or in the library.
struct Dictionary {
    QString table;
    bool Libraries::*shared;
    QStringList identity; ///< SQL: rows of two libraries in which all of these agree are the same
    QStringList logged; ///< the columns that name a row in the report
    bool ofContractor = false; ///< its rows belong to the contractor in "@IKontr" and go where he goes
};

/// Each stands before those that it refers to.
const QList<Dictionary> &dictionaries();
const Dictionary *findDictionary(const QString &table); ///< null for other tables
