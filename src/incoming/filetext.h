#pragma once

#include "base/codepages.h"

/// What stands before a text in UTF-8: editors save corrected files so.
inline constexpr QByteArrayView utf8Mark = "\xEF\xBB\xBF";

/// The text of a file in that code page, or in UTF-8 when it is. For 852 that may be Windows-1250 as well, which
/// shows in its letters.
QString textOfFile(QByteArrayView file, CodePage page);
