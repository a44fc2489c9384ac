#pragma once

#include <QList>
#include <QString>

struct MailAddress {
    QString address; ///< "biuro@firma.pl", ASCII only
    QString name = {}; ///< shown beside it
};

/// The addresses that a user typed, separated by "," or ";": "jan@x.pl; Anna Lis <anna@x.pl>". What has no "@" is left
/// out. Throws for one that no server would take, and for anything that would reach beyond its place in a message.
QList<MailAddress> mailAddresses(const QString &typed);

/// The same, and throws where there is none.
QList<MailAddress> recipientsOf(const QString &typed);
