#pragma once

#include <QString>

// The office that the storm comes over: eight users, each at a computer of his own, keep the books of three firms.

constexpr int stations = 8, firms = 3;
extern const QString everybodysPassword;
QString userOf(int station); ///< from 0
inline int firmOf(int station)
{
    return 1 + station % firms;
}

// Each of these is the whole work of a process, on a computer without a display whose user's files lie in `home`.

/// What the administrator does on the first day.
void prepareOffice(const QString &root, const QString &home);
/// Runs the program and types until he is killed. His journal is `folder`/S1.
[[noreturn]] void keepBooks(const QString &root, const QString &folder, int station, unsigned seed);
/// Everybody comes once more, because what he left half done waits for him. Then the administrator compares the books
/// with the journals in `folder`; answers whether they agree, and prints where they don't.
bool judgeBooks(const QString &root, const QString &home, const QString &folder);
