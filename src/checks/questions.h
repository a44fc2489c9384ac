#pragma once

#include "data/codes.h"
#include <QStringList>

class CurrentEntry;

/// A question before a document is stored.
struct Question {
    EntryKinds kinds; ///< of the documents that it is about
    QStringList fields; ///< a stored one is asked about when one of these has changed; none: each time
    QString (*text)(const CurrentEntry &); ///< "" when all is well
};
extern const QList<Question> dateQuestions, vatQuestions, amountQuestions;

void askBeforeStoring(const CurrentEntry &entry); ///< all of them that are due
