#pragma once

/// Books from earlier versions lack columns and sums that later ones keep. They are filled once for each firm, when its
/// reports open for the first time.
void settleOldCashBooks();
