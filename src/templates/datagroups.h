#pragma once

#include "templates/layouttext.h"
#include <functional>
#include <span>

class Dataset;
class Field;
class QzTable;

/// Data that layouts can name, and the windows that show them. A group is there as soon as a data module has its table:
/// nothing is to be announced. Prefixes and names stand in the layouts that users have, and stay.
struct DataGroup {
    enum Use { Windows = 1, Source = 2, Both = 3 };

    const char *prefix; ///< of its tags, and the `DocumentWindowCode` of its windows: "KON"
    const char *name; ///< "Kontrahenci"
    Use use; ///< its windows offer the user's documents; layouts read its rows
    const char *table = "";
    const char *right = ""; ///< column of RIGHTS without which its rows are not read

    QzTable *rows() const; ///< null while no data module has them
    QList<Tag> tags() const; ///< "#KON_Skrót_nazwy#" for each field that users see
};

std::span<const DataGroup> MKLTagGroups();
QList<const DataGroup *> offeredGroups(DataGroup::Use use);

/// A module gives the rows of a group itself where no table has just them: what a demand for payment lists, what a
/// receipt settles. `rows` answers null when there are none.
void giveLayoutRows(const QString &prefix, std::function<QzTable *()> rows);

/// Some rows name several of one table, as a correction note names a seller and an addressee. Their tags say which:
/// "#KON_NIP@Adresat#".
struct NamedRows {
    QString title; ///< "NK - Noty korygujące: Adresat"
    QString name; ///< "Adresat"
    const DataGroup *group; ///< whose tags they have

    QList<Tag> tags() const; ///< with the name
};
QList<NamedRows> namedRows(int least); ///< where rows name at least so many of one table

/// How rows name one of a table's: by which of their columns, and what layouts call it.
struct RowKey {
    const Field *column;
    QString name; ///< "Adresat"
};
QList<RowKey> keysInto(const QzTable &table, const Dataset &rows);

QString tagOf(const DataGroup &group, const Field &field); ///< "" for a field that has none

struct TaggedField {
    QString tag;
    const Field *field;
};
/// The fields with a tag, those that lists show first. Of two with one label the first has it.
QList<TaggedField> taggedFields(const DataGroup &group, const Dataset &rows);
