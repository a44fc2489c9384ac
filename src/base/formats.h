#pragma once

#include "base/currency.h"
#include <QDateTime>
#include <QString>

/// How amounts and dates are written and read. One set is in force at a time; it never comes from the system's locale.
struct Formats {
    QChar decimalPoint = u',';
    QChar thousands = u' '; ///< null: none
    QString currencySuffix = QStringLiteral(" zł");
    QString date = QStringLiteral("dd-MM-yyyy");
    QString time = QStringLiteral("HH:mm:ss");
};

const Formats &formats();

/// Puts other formats in force for its lifetime.
class FormatsGuard {
public:
    explicit FormatsGuard(Formats other);
    ~FormatsGuard();
    FormatsGuard(const FormatsGuard &) = delete;
    FormatsGuard &operator=(const FormatsGuard &) = delete;

private:
    Formats m_before;
};

/// "1 234,50": rounded to `decimals` places, halves away from zero, with thousands separators.
QString formatAmount(Currency amount, int decimals = 2);
/// "1 234,50 zł"
QString formatMoney(Currency amount, int decimals = 2);
QString formatDate(QDate date); ///< "" for a null date
QString formatDateTime(const QDateTime &time);

/// Read what a user typed. Throw ErrorKind::InvalidDate, InvalidFloat with the words that the exception handler knows.
QDate parseDate(const QString &text);
Currency parseAmount(const QString &text);
/// Refuses "2.460", which stands for 2460 on invoices and would become 2.46: money has two decimals.
void refuseThirdDecimal(const QString &text);
