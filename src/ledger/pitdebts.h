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
