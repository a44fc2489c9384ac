#pragma once

#include "edecl/declaration.h"

/// A company whose name tries the writer: Zażółć & "Gęś" <Jaźń> Sp. z o.o.
Taxpayer sampleCompany();
/// A firm whose owner files, with the surname O'Żak-Łoś & Syn.
Taxpayer sampleOwner();

/// A row of VAT7 with every column set; the amounts are 1, 2, 3 … thousands, so that none is taken for another.
Row filledVat7(int year, int month);

/// Writes by `write` into a file of its own, reads it with another reader and holds it against the schema.
QStringList written(const char *schema, const std::function<void(const QString &path)> &write);
/// The message with which writing stops, "" when it doesn't. After it there must be no file.
QString complaintOf(const std::function<void(const QString &path)> &write);
QByteArray bytesOf(const std::function<void(const QString &path)> &write);
