#include "ledger/vatmethods.h"

std::vector<Books::MethodBefore> vatMethodsBefore(const std::function<QVariant(const char *column)> &column)
{
    std::vector<Books::MethodBefore> before;
    for (const QString &earlier : column("@MethodsBefore").toString().split(';', Qt::SkipEmptyParts))
        before.push_back({QDate::fromString(earlier.section(' ', 0, 0), Qt::ISODate),
                          Books::Method(earlier.section(' ', 1).toInt())});
    if (const QDate until = column("MetodaKasowaOd").toDate(); until.isValid())
        before.push_back({until, Books::Method(column("MetodaKasowaPrzed").toInt())});
    return before;
}

ColumnValues storedVatMethods(std::vector<Books::MethodBefore> before)
{
    QVariant from, last;
    if (!before.empty()) {
        from = before.back().until;
        last = int(before.back().method);
        before.pop_back();
    }
    QStringList earlier;
    for (const auto &[until, method] : before)
        earlier << until.toString(Qt::ISODate) + ' ' + QString::number(method);
    return {{"MetodaKasowaOd", from},
            {"MetodaKasowaPrzed", last},
            {"@MethodsBefore", earlier.isEmpty() ? QVariant() : earlier.join(';')}};
}
