#pragma once

/// Lets the user pick a firm in the window of firms, which starts at the current one. 0: none.
int pickFirm();
