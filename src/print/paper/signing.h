#pragma once

#include <QString>
#include <functional>

class QWidget;

/// Signs a PDF file in its place. Throws when it can't: then the file is as it was.
using PdfSigner = std::function<void(const QString &file)>;

/// Asks for the certificate and its PIN, once for all files of a run; the PIN goes with the answered function. An empty
/// one: the user gave up. The program fills this at its start; while it is empty, no window offers to sign.
std::function<PdfSigner(QWidget *window)> &askForPdfSigner();
