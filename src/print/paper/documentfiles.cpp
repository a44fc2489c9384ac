/*
 * Writes a document of a printout either as one HTML file for each page or as a single PDF, which
 * is protected or signed on its way to the disk. Every path comes from place(), which remembers
 * the names given out by this object.
 */
#include "print/paper/documentfiles.h"

#include "base/errors.h"
#include "base/files.h"
#include "base/folders.h"

QStringList fileFormats()
{
    QStringList names{"HTML", "PDF"};
    if (askForPdfSigner())
        names << "PDF (podpis elektroniczny)";
    return names;
}

QString DocumentFiles::place(const QString &folder, const QString &name, const char *extension)
{
    QString path;
    // The second file called "Bank" becomes "Bank (2)". Names are compared in lower case, because
    // some file systems take "Bank" and "bank" for the same file.
    for (int number = 1; path.isEmpty() || m_written.contains(path.toLower()); ++number)
        path = folder + '/' + name + (number > 1 ? QString(" (%1)").arg(number) : QString()) + extension;
    m_written << path.toLower();
    return path;
}

QStringList DocumentFiles::write(int document, const QString &folder, const std::function<bool(const Side &)> &onSide)
{
    const QString title = m_printout.documentName(document);
    const QString name = safeFileName(title);
    if (m_format == FileFormat::Html) {
        QStringList files;
        const auto pages = chosenPages(m_printout, {.document = document});
        for (size_t page = 0; page < pages.size(); ++page) {
            // Three pages get " (1 z 3)" to " (3 z 3)"; a single one keeps the bare name.
            const QString which = pages.size() > 1 ? QString(" (%1 z %2)").arg(page + 1).arg(pages.size()) : QString();
            files << place(folder, name + which, ".htm");
            replaceFile(files.last(), readFile(pages[page]->written()));
        }
        return files;
    }
    const bool isSigned = m_format == FileFormat::SignedPdf;
    // Asked before any page is laid out.
    if (isSigned && !m_sign)
        throw Error("Nieokreślony certyfikat do podpisu!");
    const QString file = place(folder, name, ".pdf");
    const PrintRun run = m_sheets.run({.document = document});
    if (!writePdf(m_sheets, run, file, title, isSigned ? m_sign : protectedPdf, onSide))
        throw AbortError();
    return {file};
}
