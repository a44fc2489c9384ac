#pragma once

#include <QByteArray>
#include <functional>

class QWidget;

/// Answers a PDF document with a signature. Throws when it can't be signed.
using PdfSigner = std::function<QByteArray(const QByteArray &document)>;

/// Asks for the certificate and its PIN, once for all files of a run; the PIN goes with the answered function. An empty
/// one: the user gave up. The program fills this at its start; while it is empty, no window offers to sign.
std::function<PdfSigner(QWidget *window)> &askForPdfSigner();
