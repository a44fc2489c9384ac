#pragma once

#include <QList>
#include <QStringList>

// What a firm's books need of the general data: its card with VAT periods, places and accounts, its owners with their
// shares, and the rows of dictionaries that its books name. It lies in the firm's part of an archive, so that the firm
// can be added to another database, and is all that an archive for one client holds of what firms share.

extern const QString firmCardFile; ///< in the firm's part: its tables
extern const QString firmSettingsFile; ///< beside it: program.ini with its section
extern const QString sentForFirm; ///< SQL: "@IOwner" in EDEKHIST is a firm, and no owner

/// A table of the installation whose rows go along.
struct CardTable {
    enum Goes {
        WithFirm, ///< the firm's own rows
        WithOwner, ///< those of its owners, who can be known where the firm arrives
        WhenNamed, ///< those that the books or other rows of the card name
        WasSent, ///< e-declarations of the owners and registration forms of the firm: each is kept once
    };
    QString table;
    Goes goes;
    QString rows{}; ///< SQL of those that aren't told by being named; "%1": the firm's number, "%2": where all rows are
    QStringList identity{}; ///< the columns that tell in another database which row is the same
};

/// What is the firm's stands behind what it names, and before all dictionaries; each of these before those it names.
const QList<CardTable> &cardTables();

/// The tables of a folder of the open database, as a file for these functions. A server has none: there `copy` is made,
/// unless it is there already.
QString tablesAsFile(const QString &folder, const QString &copy);

/// Makes a database folder whose general data are the firm's card. `books`: a copy of the firm's tables; `general`: the
/// file of the installation's, or a copy. `forClient`: it doesn't say who entered what.
void writeFirmCard(const QString &folder, const QString &books, const QString &general, int firm, bool forClient);
/// The same as the file `firmCardFile` beside the books.
void addFirmCard(const QString &books, const QString &general, int firm, bool forClient);

/// Deletes from a copy of the general data what belongs to other firms, and those who keep their books: of the users
/// only ADMIN stays, without his password. Dictionaries that name nobody stay whole.
void keepOnlyFirm(const QString &file, const QString &books, int firm);
