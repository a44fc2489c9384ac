#pragma once

#include "print/paper/sheets.h"

/// Changes a written PDF file in its place: signs or protects it. Throws when it can't.
using PdfFinish = std::function<void(const QString &file)>;
/// Such a file can be read and printed, not changed, copied from or signed.
void protectPdf(const QString &file);

/// Prints to a PDF file. It is written and finished beside the target and then takes its place: a run that fails, whose
/// file can't be signed, or that `onSide` stops, leaves an older file as it was. False when it was stopped.
bool writePdf(Sheets &sheets, const PrintRun &run, const QString &file, const QString &title, const PdfFinish &finish,
              const std::function<bool(const Side &)> &onSide = {});
