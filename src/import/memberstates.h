#pragma once

#include <QStringList>

// The countries of contractors, "Kraj", as other programs write them.

/// By their place. One name lacks its Polish letter: the files have it so.
const QStringList &memberStateNames();
/// The place of a country by its name or its code, exactly; -1 for another one.
int memberState(const QString &text);
