#pragma once

#include "transfers/banks/record.h"

// The line of one transfer in the format of each banking system. `systems.cpp` says what else belongs to the format.

// Separated by commas (commas.cpp)
QString WriteMulticashLine(const TransferExportRecord &t);
QString WriteMinibank24Line(const TransferExportRecord &t);
QString WriteNetbankLine(const TransferExportRecord &t);

// By semicolons or tabs (semicolons.cpp)
QString WriteDbDirectLine(const TransferExportRecord &t);
QString WriteBgzLine(const TransferExportRecord &t);
QString WriteHeuthesLine(const TransferExportRecord &t);
QString heuthesHeader(const TransferExportRecord &first);
QString WriteEIntegrumLine(const TransferExportRecord &t);
QString WriteZorbaLine(const TransferExportRecord &t);
QString WriteKb24Line(const TransferExportRecord &t);

// By vertical bars (bars.cpp)
QString WriteBzwbk24Line(const TransferExportRecord &t);
QString bzwbk24Header(const TransferExportRecord &first);
QString WriteSezamLine(const TransferExportRecord &t);
QString WriteDefcomLine(const TransferExportRecord &t);
QString defcomHeader(const TransferExportRecord &first);
QString defcomContractor(const TransferExportRecord &t); ///< of its second file

// Quoted or tagged (quoted.cpp)
QString WriteVideotelLine(const TransferExportRecord &t);
QString WritePrzelewKbLine(const TransferExportRecord &t);
QString WriteCitibankLine(const TransferExportRecord &t);

// Of fixed width (fixedwidth.cpp)
QString WriteGoniecLine(const TransferExportRecord &t);
QString WriteGetinLine(const TransferExportRecord &t);
QString WriteBankSpoldzielczyLine(const TransferExportRecord &t);
QString WriteGbpzLine(const TransferExportRecord &t);
QString WriteParibasLine(const TransferExportRecord &t);

// --- What they are put together from

inline QString quoted(const QString &text)
{
    return '"' + text + '"';
}

inline QString quoted(const QStringList &lines, const QString &separator)
{
    return quoted(lines.join(separator));
}

/// Each field with its separator behind it, the last one too.
inline QString ended(const QStringList &fields, const QString &separator)
{
    return fields.join(separator) + separator;
}
