#include "mail/address.h"

#include "base/errors.h"
#include <QRegularExpression>
#include <QUrl>

static Error invalid(const QString &address)
{
    return Error("nieprawidłowy adres e-mail: " + address.simplified());
}

static MailAddress readAddress(const QString &typed)
{
    static const QRegularExpression named("^(.*)<([^<>]*)>$");
    static const QRegularExpression valid(R"(^[\w.!#$%&'*+/=?^`{|}~-]{1,64}@[a-z\d-]+(\.[a-z\d-]+)*\z)",
                                          QRegularExpression::CaseInsensitiveOption);
    const auto both = named.match(typed);
    const QString address = both.hasMatch() ? both.captured(2).trimmed() : typed;
    const auto at = address.lastIndexOf(u'@');
    // Domains with Polish letters have a plain name as well; before the "@" no server has to know such letters.
    const QString plain = address.left(at + 1) + QString::fromLatin1(QUrl::toAce(address.mid(at + 1)));
    if (!valid.match(plain).hasMatch())
        throw invalid(typed);
    return {plain, both.captured(1).remove(u'"').simplified()};
}

QList<MailAddress> mailAddresses(const QString &typed)
{
    static const QRegularExpression separator("[,;]");
    QList<MailAddress> addresses;
    for (const QString &piece : typed.split(separator))
        if (piece.contains(u'@') && piece.trimmed() != "@") // an empty setting reads "@"
            addresses << readAddress(piece.trimmed());
    return addresses;
}

QList<MailAddress> recipientsOf(const QString &typed)
{
    const QList<MailAddress> addresses = mailAddresses(typed);
    if (addresses.isEmpty())
        throw invalid(typed);
    return addresses;
}
