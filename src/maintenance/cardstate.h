#pragma once

#include "engine/database.h"

// Beside its books a firm has a card among the general data, and whoever has the books may change that, too: its VAT
// periods, its owners' shares and the numbers of its accounts. They are noted with each archive as tables are, see
// sharedstate.h.

/// A line for each period: "- od 01-04-2014: deklaracje kwartalne".
QString vatPeriodsOf(Database &general, int firm);

/// "@VATTYPE 172938…", "@UDZIAL …", "@BANKACC …": the same on each computer that has the same.
QStringList stateOfCard(Database &general, int firm);

/// Where a part of the card was changed since both had the same. Nobody knows of older archives.
struct CardChange {
    bool isKnown = false;
    bool here = false, there = false;
};
/// `part`: "VATTYPE". `books`: the tables from the archive, which take the place of those of `firm`.
CardChange changeOfCard(const QString &part, int firm, const QString &books, Database &card, int archivedFirm);
