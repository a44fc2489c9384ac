#pragma once

// What an accounting office does with the VAT declarations of all firms that the firms' window shows.

void signAndSendOfFirms(); ///< "Seryjne e-deklaracje Vat-7"
void printVat7OfFirms(); ///< "Seryjny wydruk VAT-7(K)"
void printEdekHistoryOfFirms(); ///< "Historia e-deklaracji"
