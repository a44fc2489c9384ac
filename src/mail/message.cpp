#include "mail/message.h"

#include "base/codepages.h"
#include "base/files.h"
#include <QFileInfo>
#include <QRegularExpression>
#include <QUrl>
#include <QUuid>

MailPart textPart(const QString &text)
{
    return {.content = QString(text).remove(u'\r').replace(u'\n', "\r\n").toUtf8()};
}

MailPart filePart(const QString &path)
{
    const QString name = QFileInfo(path).fileName();
    const QByteArray type = name.endsWith(".pdf", Qt::CaseInsensitive) ? "application/pdf"
        : name.endsWith(".htm", Qt::CaseInsensitive)                   ? "text/html; charset=windows-1250"
                                                                       : "application/octet-stream";
    return {type, readFile(path), name};
}

/// A header's text: as it is while it is short and plain, else in words of Base64, each on a line of its own.
static QByteArray words(const QString &value)
{
    static const QRegularExpression plain(R"(^[\w ().,:/+-]{0,60}\z)");
    const QString text = value.simplified();
    if (plain.match(text).hasMatch())
        return text.toLatin1();
    constexpr int longest = 42; // bytes of a word; coded they fit its 75
    QByteArrayList coded;
    QByteArray word;
    const auto end = [&] { coded << "=?UTF-8?B?" + word.toBase64() + "?="; };
    for (const uint c : text.toUcs4()) {
        const QByteArray character = QString::fromUcs4(reinterpret_cast<const char32_t *>(&c), 1).toUtf8();
        if (word.size() + character.size() > longest) {
            end();
            word.clear();
        }
        word += character;
    }
    end();
    return coded.join("\r\n ");
}

static QByteArray list(const QList<MailAddress> &addresses)
{
    QByteArrayList written;
    for (const MailAddress &one : addresses) {
        const QByteArray address = '<' + one.address.toLatin1() + '>';
        const QByteArray name = words(one.name);
        const bool coded = name.startsWith("=?");
        written << (name.isEmpty() ? address : (coded ? name : '"' + name + '"') + ' ' + address);
    }
    return written.join(",\r\n ");
}

static QByteArray inLines(const QByteArray &content)
{
    constexpr int width = 76;
    const QByteArray coded = content.toBase64();
    QByteArray lines;
    lines.reserve(coded.size() + coded.size() / width * 2 + 4);
    for (qsizetype at = 0; at < coded.size(); at += width)
        lines += coded.mid(at, width) + "\r\n";
    return lines;
}

static QByteArray partBytes(const MailPart &part)
{
    QByteArray head = "Content-Type: " + part.type + "\r\nContent-Transfer-Encoding: base64\r\n";
    if (!part.fileName.isEmpty()) {
        // The second name is for programs that don't know the first one's spelling.
        static const QRegularExpression special(R"([^\w ().,+-])");
        head += "Content-Disposition: attachment;\r\n filename*=UTF-8''" + QUrl::toPercentEncoding(part.fileName)
            + ";\r\n filename=\"" + withoutPolishLetters(part.fileName).replace(special, "_").toLatin1() + "\"\r\n";
    }
    return head + "\r\n" + inLines(part.content);
}

QByteArray mailBytes(const MailMessage &message, const QDateTime &date)
{
    QByteArray bytes = "From: " + list({message.from}) + "\r\nTo: " + list(message.to) + "\r\n";
    if (!message.copies.isEmpty())
        bytes += "Cc: " + list(message.copies) + "\r\n";
    bytes += "Subject: " + words(message.subject) + "\r\n";
    if (message.wantsReceipt)
        bytes += "Disposition-Notification-To: " + list({message.from}) + "\r\n";

    QByteArray parts = partBytes(message.body);
    if (!message.attachments.isEmpty()) {
        QByteArrayList all{parts};
        for (const MailPart &attachment : message.attachments)
            all << partBytes(attachment);
        const QByteArray boundary = "=_lidvar"; // never a line of Base64
        parts = "Content-Type: multipart/mixed; boundary=\"" + boundary + "\"\r\n\r\n--" + boundary + "\r\n"
            + all.join("--" + boundary + "\r\n") + "--" + boundary + "--\r\n";
    }
    const QByteArray id =
        QUuid::createUuid().toByteArray(QUuid::Id128) + '@' + message.from.address.section(u'@', -1).toLatin1();
    return bytes + "Date: " + date.toString(Qt::RFC2822Date).toLatin1() + "\r\nMessage-ID: <" + id
        + ">\r\nMIME-Version: 1.0\r\n" + parts;
}
