#pragma once

#include "print/paper/sheets.h"

/// Makes another document of a whole one: a signed or protected one. Throws when it can't.
using PdfFinish = std::function<QByteArray(const QByteArray &document)>;
/// Such a document can be read and printed, not changed, copied from or signed.
QByteArray protectedPdf(const QByteArray &document);

/// Prints to a PDF file. Only the finished document goes to its place, where others may write: nobody can exchange what
/// is signed. A run that fails, whose document can't be signed, or that `onSide` stops, leaves an older file as it was.
/// False when it was stopped.
bool writePdf(Sheets &sheets, const PrintRun &run, const QString &file, const QString &title, const PdfFinish &finish,
              const std::function<bool(const Side &)> &onSide = {});
