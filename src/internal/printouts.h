#pragma once

/// Printouts of an internal document: 260 for exchange differences, whose table needs the width of a lying page, else
/// 201.
void registerInternalPrintouts();
inline constexpr int internalDocumentPrintout = 201, exchangeDifferencesPrintout = 260;
