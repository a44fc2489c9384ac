#pragma once

#include "core/session.h"
#include <QList>

class Field;
class Table;

/// The firms that the logged-on user's group may see, by name. A group that may not open their window works on all.
QList<Firm> firmsToChoose();
/// A server keeps them all closed after a copy was put back there, until an administrator has started the program.
bool areFirmsStillClosed();
/// The one that the user starts with: where he worked last, or the only one. 0: he has to choose.
int firmOfUser();

/// Makes the firm the current one: its tables are opened in its folder from now on. Module tables must be closed
/// before. Throws when there is no such firm.
void SetCurrentFirm(int number);
void StampLastArchive(); ///< the current firm was archived now

/// The first start has a firm to begin with, whose card the user fills in. Answers its number.
int CreateFirstFirm();
/// Whether it is still that firm, and nobody has typed anything into its books.
bool isUnusedFirstFirm(int number, const QString &name);
bool isSampleText(const Field &field); ///< still as in that card
/// Gives the row of FIRM that is being typed the settings that a firm starts with.
void setFirmDefaults(Table &firm);
