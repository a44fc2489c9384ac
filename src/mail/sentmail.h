#pragma once

#include <QString>

/// What the user's series sent, so that one which was broken off goes on where it stopped: also after the program ended
/// in the middle, and when its printout was made anew. A document is known by its name and its recipients.
namespace SentMail {

enum class State { NotSent, Uncertain, Sent };

QString key(const QString &document, const QString &recipients);
State stateOf(const QString &key);
/// Tell `Uncertain` before a message leaves, and what became of it afterwards.
void remember(const QString &key, State state);
void forgetOld(); ///< what is older than three months

} // namespace SentMail
