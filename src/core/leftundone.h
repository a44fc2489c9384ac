#pragma once

#include <QString>

/// What programs that ended at work have left half done in a folder of the open database goes away or is mended, unless
/// they may come back to it. Of a server's firm its user is asked about those who were cut off: a computer that was
/// switched off would keep others waiting for a day. It disturbs nobody: what fails is tried again with the next call.
void finishLeftUndone(const QString &folder);

/// Takes back what the user gave up while the line was out, or others wrote. To be tried again when it throws.
void finishGivenUp();
