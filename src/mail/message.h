#pragma once

#include "mail/address.h"
#include <QByteArray>
#include <QDateTime>

/// A text or a file in a message.
struct MailPart {
    QByteArray type = "text/plain; charset=UTF-8";
    QByteArray content;
    QString fileName = {}; ///< of an attachment
};

MailPart textPart(const QString &text);
MailPart filePart(const QString &path); ///< under its own name; pages and PDF files say what they are

struct MailMessage {
    MailAddress from;
    QList<MailAddress> to, copies;
    QString subject;
    bool wantsReceipt = false; ///< the recipient's program is asked to tell when it was read
    MailPart body;
    QList<MailPart> attachments;
};

/// The message as it travels, all of it ASCII in short lines. Names, subjects and file names may hold any characters:
/// none of them can end its line and begin another header.
QByteArray mailBytes(const MailMessage &message, const QDateTime &date);
