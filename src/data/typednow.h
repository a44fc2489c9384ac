#pragma once

#include <QDate>
#include <QString>
#include <optional>

// Documents on which somebody works just now. Positions are stored while their entry is still being corrected, so that
// until "OK" the books may lack some. Payments are stored while their cash item is being typed, so that VAT may be due
// already. Whoever takes amounts of a period from them asks here before: the user is told who types what, and his "Nie"
// ends with `AbortError`. What a program that ended has left so goes back first.

/// Before amounts are reckoned or printed: corrections that others would see.
void AskAboutCorrections(QDate from, QDate to, const QString &folder = {}); ///< of the current firm, or another one
/// Before the period is closed, or a document made that holds its amounts: everything that somebody types in it.
void AskAboutTyping(QDate from, QDate to, const QString &folder = {});
/// Before a document is made that depends on what was paid until the last day, whenever.
void AskAboutTypingAndPayments(QDate from, QDate to);

/// For lists of payments, which ask nothing and say it beside their rows: "FZ 2/05 z 05-05-2014: ANNA" for each
/// document of the current firm whose payments may still change.
QStringList PaymentsTypedNow(std::optional<int> contractor = {}); ///< all, or those of that contractor
