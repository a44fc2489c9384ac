#pragma once

#include "templates/layouttext.h"
#include <span>

class Dataset;
class Field;
class QzTable;

/// Data that layouts can name, and the windows that show them. A group is there as soon as a data module has its table.
struct DataGroup {
    enum Use { Windows = 1, Source = 2, Both = 3 };

    const char *prefix; ///< of its tags, and the `DocumentWindowCode` of its windows: "KON"
    const char *name; ///< "Kontrahenci"
    Use use; ///< its windows offer the user's documents; layouts read its rows
    const char *table = "";
    const char *right = ""; ///< column of RIGHTS without which its rows are not read
    void (*makeModule)() = nullptr; ///< for a data module that may not have been made yet

    QzTable *rows() const; ///< null while no data module has the table
    QList<Tag> tags() const; ///< "#KON_Skrót_nazwy#" for each field that users see
};

std::span<const DataGroup> MKLTagGroups();
QList<const DataGroup *> offeredGroups(DataGroup::Use use);

/// The value of a field as documents print it; an empty one is a blank that doesn't break.
Html tagValue(const Field &field);

/// Reads what the layout names, and nothing else: the current row of each group, and for a loop all rows that its table
/// shows. No table moves. `shown` is what the window shows from which the document is printed, or null; outside the
/// windows of firms and their details the firm is the current one. Where the row shown, or that of a loop, names one
/// row of another group, as a shareholder names his owner, that group's tags are those of the row named.
///
/// Rows that the user's group may not see are not there. Throws for a module that is closed to it, and when the user
/// breaks a long loop.
LayoutValues FillDataTags(const LayoutText &layout, const Dataset *shown);
