#pragma once

#include "entries/currententry.h"

bool isNumberOfTakings(const QString &number); ///< which those of each day share

/// What a number has in whatever writing: "FV332014" for "FV 3/03/2014" and "fv3/3/2014".
QString numberInAnyWriting(const QString &number);

/// Of bills that are the same otherwise: whether one number is the other with something left out, as "123/2014",
/// "0123/14" and "123" are "FV 123/2014".
bool mayBeOneNumber(const QString &one, const QString &other);

/// Entries that seem to hold the document of the current one already: the same number of the same contractor, or of
/// another own sale. A cost without a contractor is known by its day and amount, too.
struct SameDocument {
    QString text; ///< which these are, for the user; "" when there are none
    bool exactly = false; ///< the number is the same to the letter, or all but its writing is
};
SameDocument findSameDocument(const CurrentEntry &entry);
int entriesOfNumber(const CurrentEntry &entry); ///< others, of whomever
/// Tells of it as soon as it is typed, without keeping the user from typing on.
void noteSameDocument(const CurrentEntry &entry);
