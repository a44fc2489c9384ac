#pragma once

#include <QDateTime>
#include <QString>

/// What a folder of the open database has, and what the database file `archived` that is to take its place lacks, or
/// has as it was before it was corrected here: "dokumenty: 4 (m.in. Z 1/08 z 05-08-2014), środki trwałe: 1 (…)". Two
/// people can have the same books, and what only one of them typed may be older than the archive of the other. `told`:
/// documents, money and VAT declarations that are younger were told already.
QString rowsLostBy(const QString &archived, const QString &folder, const QDateTime &told = {});
