#pragma once

#include "print/paper/sheets.h"

/// A protected file can be read and printed, not changed or copied from. One that will be signed can't be protected.
enum class PdfProtection { None, PrintOnly };

/// Prints to a PDF file. It is written beside the target and takes its place when it is whole: a run that fails or is
/// stopped by `onSide` leaves an older file as it was. False when it was stopped.
bool writePdf(Sheets &sheets, const PrintRun &run, const QString &file, const QString &title, PdfProtection protection,
              const std::function<bool(const Side &)> &onSide = {});
