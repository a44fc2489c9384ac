#pragma once

#include <QString>

// Numbers of documents as texts, which everybody writes in his own way.

bool isNumberOfTakings(const QString &number); ///< which those of each day share

/// What a number has in whatever writing: "FV332014" for "FV 3/03/2014" and "fv3/3/2014".
QString numberInAnyWriting(const QString &number);

/// Of bills that are the same otherwise: whether one number is the other with something left out, as "123/2014",
/// "0123/14" and "123" are "FV 123/2014".
bool mayBeOneNumber(const QString &one, const QString &other);
