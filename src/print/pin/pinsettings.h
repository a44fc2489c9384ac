#pragma once

#include "base/codepages.h"
#include "print/pin/pintext.h"
#include <array>

/// How a printout becomes characters, as each user sets it.
struct PinSettings {
    int width = 150; ///< characters in a line, without the margin
    int height = 56; ///< lines on a page, without its header and footer
    int leftMargin = 0;
    CodePage codePage = CodePage::Cp852;
    bool fillPage = true; ///< the last page as well goes on to its end
    bool fewerLines = true; ///< tables have no lines between their rows but under the first and the last ones
    int linesAtEnd = 0; ///< more paper after the last page
};

/// What a printer is told to change its print.
struct PinPrintCodes {
    QByteArray start; ///< before everything else
    std::array<QByteArray, pinMarks> marks; ///< of each `PinMark`
    int lineHeight = 36; ///< of usual lines, in 1/216 inch
};

/// "27,87,1" are three bytes. What is no byte clears those before it.
QByteArray bytesOf(const QString &codes);
