#pragma once

// The inside of `Replacement`, for its files only.

void countAllUses(); ///< of the whole database, with its progress
/// What a replacement on a server left to be done after it took place.
void settleOnServer();
