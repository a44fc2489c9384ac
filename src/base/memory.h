#pragma once

// Large books need some hundred megabytes at once. Asked for in the system's small pages, getting them takes longer
// than reading the books.

void useLargePages(); ///< for what the program takes from now on; only what is used takes memory
void giveMemoryBack(); ///< what nobody uses any more goes back to the system
