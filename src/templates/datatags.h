#pragma once

#include "templates/layouttext.h"

class Dataset;
class Field;

/// The value of a field as documents print it; an empty one is a blank that doesn't break.
Html tagValue(const Field &field);

/// Reads what the layout names, and nothing else. No table moves. `shown` is what the window shows from which the
/// document is printed, or null: its row is the document.
///
/// - The tags of a group are those of the document's own row, or of the one that it names, as a shareholder names his
///   owner. Where it names several of a table, a tag says which (#KON_NIP@Adresat#), and is blank when it doesn't. Only
///   groups that the document has nothing to do with stand where their module left them.
/// - A loop takes the rows that belong to the document, all that the table shows when there is none.
/// - Outside the windows of firms and their details the firm is the current one.
///
/// Rows that the user's group may not see are not there. Throws for a module that is closed to it, and when the user
/// breaks a long loop.
LayoutValues FillDataTags(const LayoutText &layout, const Dataset *shown);
