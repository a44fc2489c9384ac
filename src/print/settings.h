#pragma once

#include "print/colours.h"

/// How the pages of a printout are set: what its caller proposes and the user may change for each kind.
struct PageSettings {
    // Millimetres.
    int leftMargin = 10;
    int rightMargin = 10;
    int topMargin = 10;
    int bottomMargin = 10;
    bool landscape = false;
    QString fontName = "Arial";
    int fontSize = 10; ///< points
    PageColours colours;

    bool operator==(const PageSettings &) const = default;
};

/// Kinds of printouts that have a name in the code; `kinds.cpp` lists all. Settings are stored by their numbers.
namespace PrintKind {
enum : int {
    Vat7 = 219,
    Vat7K = 220,
    Pit5 = 221,
    Pit5L = 222,
    Pit5A = 223,
    Pit5X = 224,
    Pit28 = 225,
    Pit28A = 226,
    Pit28B = 227,
    VatUE = 228,
    VatUEA = 229,
    VatUEB = 230,
    Nip1 = 238,
    Nip2 = 239,
    NipD = 240,
    LumpSumDue = 242,
    VatR = 243,
    VatRUE = 244,
    NipB = 247,
    NipC = 248,
    Pit36L = 253,
    TaxDue = 254,
    VatZ = 255,
    VatUEK = 256,
    PitB = 257,
    Vat12 = 258,
    OrdZu = 262,
    Vat7D = 265,
    TaxComparison = 267,
    VatUEC = 268,
    TaxInformation = 270,
    Upl1 = 271,
    VatZT = 272,
    VatZZ = 273,
    NadZP = 274,
    Opl1 = 276,
    Ceidg1 = 277,
    CeidgRB = 278,
    VatZD = 281,
};
} // namespace PrintKind

/// "VAT-7 deklaracja dla podatku od towarów i usług", or "Nieznany typ dokumentu (0266)".
QString PrintoutKindName(int kind);

// The user's settings of each kind, in Print.ini of the database. Without a database nothing is kept.
PageSettings LoadPrintSettings(int kind, const PageSettings &defaults);
void SavePrintSettings(int kind, const PageSettings &settings);
void ClearPrintSettings(int kind); ///< the next printout takes what its caller proposes
void setGreysOfAllKinds(bool greys); ///< of those that have settings

// Warn of settings in which a kind can't be read; they stay as they are.
void CheckOrientation(int kind, bool landscape);
void CheckFontSize(int kind, int size);
