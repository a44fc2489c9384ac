#pragma once

#include "base/codepages.h"

/// The text of a file in that code page, or in UTF-8 when it is. For 852 that may be Windows-1250 as well, which
/// shows in its letters.
QString textOfFile(QByteArrayView file, CodePage page);
/// The corrected text, as `file` had it.
QByteArray fileWithText(const QString &text, QByteArrayView file, CodePage page);
