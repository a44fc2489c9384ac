/*
 * Prints a run into a PDF in memory, lets a finishing function protect or sign it, and only then
 * puts it in its place. Whatever stops or fails before that last step leaves the target file
 * untouched.
 */
#include "print/paper/pdf.h"
#include "base/errors.h"
#include "base/files.h"
#include "base/folders.h"
#include <QBuffer>
#include <QCoreApplication>
#include <QPdfWriter>
#include <QRandomGenerator>
#define POINTERHOLDER_TRANSITION 4 // standard pointers only
#include <qpdf/Buffer.hh>
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFWriter.hh>

QByteArray protectedPdf(const QByteArray &document)
{
    // Nobody needs the owner's password: who may do more prints the document again.
    quint32 secret[8];
    QRandomGenerator::system()->fillRange(secret);
    const QByteArray owner = QByteArray(reinterpret_cast<const char *>(secret), sizeof secret).toHex();
    try {
        QPDF given;
        // qpdf reads from this memory without copying it, so the document must stay alive until
        // the writer is done.
        given.processMemoryFile("PDF", document.constData(), size_t(document.size()));
        QPDFWriter writer(given);
        writer.setOutputMemory();
        constexpr bool accessible = false, extract = false, assemble = false, annotate = false, fill = false,
                       modify = false, encryptMetadata = true, aes = true;
        // 128 bits, as every reader opens them.
        writer.setR4EncryptionParametersInsecure("", owner.constData(), accessible, extract, assemble, annotate, fill,
                                                 modify, qpdf_r3p_full, encryptMetadata, aes);
        writer.write();
        const auto bytes = writer.getBufferSharedPointer();
        // Copies the bytes, since the buffer goes away with its shared pointer.
        return {reinterpret_cast<const char *>(bytes->getBuffer()), qsizetype(bytes->getSize())};
    } catch (const std::exception &failure) {
        throw Error(ErrorKind::FileError, "Nie można zabezpieczyć pliku PDF: " + QString::fromUtf8(failure.what()));
    }
}

bool writePdf(Sheets &sheets, const PrintRun &run, const QString &file, const QString &title, const PdfFinish &finish,
              const std::function<bool(const Side &)> &onSide)
{
    // First of all, so that a folder without write access is told before the long work of
    // printing.
    CheckFolderWritable(file);
    QBuffer document;
    document.open(QIODevice::WriteOnly);
    bool stopped = false;
    {
        // The inner block ends the writer before the buffer is read.
        QPdfWriter writer(&document);
        // Makes one page pixel HtmlPage::unit dots wide; Sheets::print scales by the same ratio of
        // the resolution to 96.
        writer.setResolution(96 * HtmlPage::unit);
        writer.setTitle(title);
        writer.setCreator(QCoreApplication::applicationName());
        sheets.print(writer, run, [&](const Side &side) {
            // Sheets::print only breaks off its loop, so the reason is kept here for the answer.
            stopped = onSide && !onSide(side);
            return !stopped;
        });
    }
    if (stopped)
        return false;
    // The finishing function runs before replaceFile is entered, so when it throws, the older file
    // remains.
    replaceFile(file, finish ? finish(document.data()) : document.data());
    return true;
}
