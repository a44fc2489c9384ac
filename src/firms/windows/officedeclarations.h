#pragma once

// What an accounting office does with the VAT declarations of all firms that the firms' window shows.

void SignAndSendOfFirms(); ///< "Seryjne e-deklaracje Vat-7"
void PrintVat7OfFirms(); ///< "Seryjny wydruk VAT-7(K)"
void PrintEdekHistoryOfFirms(); ///< "Historia e-deklaracji"
