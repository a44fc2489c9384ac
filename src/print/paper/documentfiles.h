#pragma once

#include "print/paper/pdf.h"
#include "print/paper/signing.h"
#include <QSet>
#include <QStringList>

/// As what a printout leaves the program: pages for a browser, or a PDF file that can be read and printed only.
enum class FileFormat { Html, Pdf, SignedPdf };
QStringList fileFormats(); ///< for a list to choose from; the signed one is there when somebody can sign

/// Writes documents of a printout as files that are called as their document is. Two of one name get numbers, so that
/// none takes another one's place.
class DocumentFiles {
public:
    /// `sign` is for the signed format.
    DocumentFiles(const Printout &printout, Sheets &sheets, FileFormat format, PdfSigner sign = {})
        : m_printout(printout), m_sheets(sheets), m_format(format), m_sign(std::move(sign))
    {
    }

    /// The document at a place, or all in one for -1. Answers the files: one of PDF, one for each page of HTML. Throws
    /// an `AbortError` when `onSide` stopped it.
    QStringList write(int document, const QString &folder, const std::function<bool(const Side &)> &onSide = {});

private:
    QString place(const QString &folder, const QString &name, const char *extension);

    const Printout &m_printout;
    Sheets &m_sheets;
    FileFormat m_format;
    PdfSigner m_sign;
    QSet<QString> m_written;
};
