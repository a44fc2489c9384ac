#pragma once

#include <QDate>
#include <QString>

/// The internal documents that take unpaid costs of an entry back.
struct PitDebtDocuments {
    QString list; ///< a line for each; "" when there are none
    QDate last;
    QString number; ///< of the entry
    QDate entered;
};
PitDebtDocuments PitDebtDocumentsOfEntry(int entry);
void askAboutPitDebts(int entry); ///< before it is changed or deleted
/// Before a payment of the entry, which the message begins with: the next such document gives the costs back. Asks when
/// it was made before those that there are, and throws `AbortError` after a "Nie".
void tellOfPaidPitDebt(int entry, const QString &payment, QDate paidOn);
