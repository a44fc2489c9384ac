#pragma once

class QMenu;
class QWidget;

// The registration forms in the print menus of firms and owners, for the row that the window stands on.

void addFirmForms(QMenu &menu, QWidget &window); ///< NIP-1 or NIP-2, NIP-B, NIP-C, VAT-R, VAT-Z, UPL-1, OPL-1
void addOwnerForms(QMenu &menu, QWidget &window); ///< CEIDG-1, CEIDG-RB
