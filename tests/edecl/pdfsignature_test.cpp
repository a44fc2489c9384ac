/*
 * Signs PDF files with a software card and lets independent tools judge the result. Each test
 * first prepares the folder of a TestCard through the shell, then opens the card, logs in with one
 * certificate and passes whole files as bytes through signedPdf. The signed bytes go back to the
 * folder as signed.pdf, where pdfsig, qpdf and pdfinfo read them.
 */
#include "edecl/pdfsignature.h"

#include "base/errors.h"
#include "base/files.h"
#include "support/signature_card.h"
#include <QPainter>
#include <QPdfWriter>
#include <gmock/gmock.h>

namespace {

/// What pdfsig says of a file. The issuer of the test card is one that it trusts.
std::string verdict(const TestCard &card, const QByteArray &pdf)
{
    // Overwrites the last signed.pdf, so a shell check that follows a call sees the file just
    // judged.
    replaceFile(card.folder() + "/signed.pdf", pdf);
    QProcess check;
    check.setWorkingDirectory(card.folder());
    check.start("pdfsig", {"-nssdir", card.folder() + "/nss", "signed.pdf"});
    check.waitForFinished();
    return check.readAllStandardOutput().toStdString();
}

QByteArray twoPages(const QString &folder)
{
    {
        // The painter and then the writer are destroyed at the end of this block. The PDF is
        // complete only then, so it must be read outside.
        QPdfWriter writer(folder + "/plain.pdf");
        QPainter painter(&writer);
        painter.drawRect(500, 500, 100, 100);
        writer.newPage();
    }
    return readFile(folder + "/plain.pdf");
}

} // namespace

TEST(PdfSignature, HoldsForOtherReadersAlsoUnderAnother)
{
    const TestCard files;
    // Without the issuer in this NSS database pdfsig could call the signature valid but not the
    // certificate trusted.
    ASSERT_TRUE(runShell(files.folder(),
                         "mkdir nss; certutil -d nss -N --empty-password; "
                         "certutil -d nss -A -n ca -t CT,C,C -i ca.pem"));
    SignatureCard card(TestCard::library);
    card.login(card.certificates().front(), "1234");
    const QByteArray plain = twoPages(files.folder());
    // Object streams pack the objects and their cross-references in another form than the plain
    // file has, so signedPdf has to read both.
    ASSERT_TRUE(runShell(files.folder(), "qpdf --object-streams=generate plain.pdf packed.pdf"));
    for (const QByteArray &document : {plain, readFile(files.folder() + "/packed.pdf")}) {
        const QByteArray once = signedPdf(document, card);
        std::string said = verdict(files, once);
        for (const char *part : {"Signature #1", "Żaneta Kowalska", "Signature is Valid", "Certificate is Trusted",
                                 "Total document signed"})
            EXPECT_THAT(said, testing::HasSubstr(part));
        EXPECT_TRUE(runShell(files.folder(), "qpdf --check signed.pdf; pdfinfo signed.pdf | grep 'Pages: *2'"));

        // The second signature must leave the signed bytes of the first untouched, or only one of
        // the two would be valid.
        said = verdict(files, signedPdf(once, card));
        EXPECT_EQ(QString::fromStdString(said).count("Signature is Valid"), 2) << said;
        EXPECT_TRUE(runShell(files.folder(), "qpdf --check signed.pdf"));

        // Flips one bit in the middle of the original content; the xor makes sure that the byte
        // really changes.
        QByteArray changed = once;
        changed[document.size() / 2] = char(changed[document.size() / 2] ^ 1);
        EXPECT_THAT(verdict(files, changed), testing::Not(testing::HasSubstr("Signature is Valid")));
    }
    ASSERT_TRUE(runShell(files.folder(),
                         "qpdf --encrypt '' x 128 --use-aes=y -- plain.pdf locked.pdf; "
                         "qpdf --encrypt y x 128 --use-aes=y -- plain.pdf secret.pdf"));
    for (const char *refused : {"locked.pdf", "secret.pdf", "ca.pem"})
        EXPECT_THROW(signedPdf(readFile(files.folder() + '/' + refused), card), Error) << refused;
}

/// Newer cards have keys on elliptic curves. Only the gateway of the declarations doesn't take them.
TEST(PdfSignature, HoldsWithAnyKey)
{
    const TestCard files;
    // The new certificate takes its subject from urzad.csr but its key from the card. It gets the
    // key's id, 05, which pairs the two on the card. SignatureCard is opened only afterwards, so
    // that it finds them.
    ASSERT_TRUE(runShell(files.folder(), R"(
card() { pkcs11-tool --module /usr/lib/softhsm/libsofthsm2.so --token-label Karta --login --pin 1234 "$@"; }
card --keypairgen --key-type EC:prime256v1 --id 05 --label krzywa --usage-sign
card --read-object --type pubkey --id 05 -o ec.der
openssl pkey -pubin -inform DER -in ec.der -out ec.pub
openssl x509 -req -in urzad.csr -CA ca.pem -CAkey ca.key -set_serial 9 -days 30 -force_pubkey ec.pub -outform DER -out ec.crt
card --write-object ec.crt --type cert --id 05)"));
    SignatureCard card(TestCard::library);
    const auto curve = std::ranges::find(card.certificates(), "e-Deklaracje (Ministerstwo)", &Certificate::subject);
    // Both calls of certificates() must refer to the same container, or the iterators couldn't be
    // compared.
    ASSERT_NE(curve, card.certificates().end());
    card.login(*curve, "1234");
    replaceFile(files.folder() + "/signed.pdf", signedPdf(twoPages(files.folder()), card));
    EXPECT_TRUE(runShell(files.folder(), "pdfsig -nocert signed.pdf | grep 'Signature is Valid'"));
    // The same login has just signed a PDF; the plain sign() still refuses this key.
    EXPECT_THROW(card.sign("x"), Error);
}
