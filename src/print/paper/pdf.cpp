#include "print/paper/pdf.h"
#include "base/errors.h"
#include "base/files.h"
#include "base/systemreason.h"
#include <QCoreApplication>
#include <QFileInfo>
#include <QPdfWriter>
#include <QRandomGenerator>
#include <QUuid>
#define POINTERHOLDER_TRANSITION 4 // standard pointers only
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFWriter.hh>

namespace {

/// An empty file in the target's folder. Others may read it as they may any new file there.
QString besideTarget(const QString &target)
{
    QFile file(QFileInfo(target).absolutePath() + "/.pdf-" + QUuid::createUuid().toString(QUuid::Id128));
    if (!file.open(QIODevice::WriteOnly | QIODevice::NewOnly))
        throw Error(ErrorKind::FileError,
                    "Nie można zapisać pliku " + target + ": " + systemReason(file.errorString()));
    return file.fileName();
}

struct Removed { // on the way out, whatever happens
    QString file;
    ~Removed() { QFile::remove(file); }
};

} // namespace

void protectPdf(const QString &file)
{
    const Removed locked{besideTarget(file)};
    // Nobody needs the owner's password: who may do more prints the document again.
    quint32 secret[8];
    QRandomGenerator::system()->fillRange(secret);
    const QByteArray owner = QByteArray(reinterpret_cast<const char *>(secret), sizeof secret).toHex();
    try {
        QPDF document;
        document.processFile(QFile::encodeName(file).constData());
        QPDFWriter writer(document, QFile::encodeName(locked.file).constData());
        constexpr bool accessible = false, extract = false, assemble = false, annotate = false, fill = false,
                       modify = false, encryptMetadata = true, aes = true;
        // 128 bits, as every reader opens them.
        writer.setR4EncryptionParametersInsecure("", owner.constData(), accessible, extract, assemble, annotate, fill,
                                                 modify, qpdf_r3p_full, encryptMetadata, aes);
        writer.write();
    } catch (const std::exception &failure) {
        throw Error(ErrorKind::FileError, "Nie można zabezpieczyć pliku PDF: " + QString::fromUtf8(failure.what()));
    }
    RenameFileReplacing(locked.file, file);
}

bool writePdf(Sheets &sheets, const PrintRun &run, const QString &file, const QString &title, const PdfFinish &finish,
              const std::function<bool(const Side &)> &onSide)
{
    const Removed written{besideTarget(file)};
    bool stopped = false;
    {
        QPdfWriter writer(written.file);
        writer.setResolution(96 * HtmlPage::unit);
        writer.setTitle(title);
        writer.setCreator(QCoreApplication::applicationName());
        sheets.print(writer, run, [&](const Side &side) {
            stopped = onSide && !onSide(side);
            return !stopped;
        });
    }
    if (stopped)
        return false;
    if (finish)
        finish(written.file);
    RenameFileReplacing(written.file, file);
    return true;
}
