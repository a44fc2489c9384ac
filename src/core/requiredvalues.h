#pragma once

#include "base/errors.h"
#include <QStringList>
#include <initializer_list>

class QzTable;

/// A value that a row should have, under the name that its window gives it, and whether it is there. What has no name
/// there is told in a sentence, the last one.
struct RequiredValue {
    QString name;
    bool given;
    QString field = {}; ///< of the table, where it isn't called so there
};
using RequiredValues = std::initializer_list<RequiredValue>;

/// Asks, and ends the post silently unless the user says yes: "… Kontynuować?". The row's window leads to `column`
/// then.
void goOnOnlyIfConfirmed(const QString &question, const QString &column = {});

/// The same about all that speaks against going on, in one message. An empty text tells nothing.
void goOnDespite(QStringList doubts);
/// One of them: what was found, a line for each, and what helps. "" when nothing was.
QString doubtAbout(const QString &what, const QStringList &found, const QString &how = {});

/// For rules that refuse what stands in one column: the row's window leads there.
Error wrongField(const QString &column, const QString &text);

// For the rules before a post. They tell all that is missing at once: "Nieokreślone pola w oknie KASA:\r- Data\r-
// Kwota\r". The place is the table's window, or what is given: "POZYCJI wpisu", or "" for none. Of a table's window the
// first one that is missing gets the keyboard.

void refuseWithout(const QzTable &row, RequiredValues values);
void refuseWithout(const QString &place, RequiredValues values);
/// Asks whether to go on without them; ends the post silently when the user says no.
void askWithout(const QzTable &row, RequiredValues values);
void askWithout(const QString &place, RequiredValues values);
