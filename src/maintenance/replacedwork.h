#pragma once

#include <QDateTime>
#include <QStringList>

/// What was typed, changed or sent in a folder since then, the newest first of each kind: "dokument Z 1/08 z
/// 05-08-2014: 123,00 zł". Nothing of damaged ones: restoring is also their cure. `folder`: of the open database.
QStringList workSince(const QDateTime &time, const QString &folder);

/// What the bank and the tax office got from here since `archived` was made is sent there, too: they must not get it
/// again. Where both were once the same books, or general data, that goes for e-declarations, and the history keeps all
/// of them: the next one of their period is a correction. `folder`: whose place it takes.
void keepWhatWasSent(const QString &archived, const QString &folder);
