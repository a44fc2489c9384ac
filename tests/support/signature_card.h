#pragma once

#include <QProcess>
#include <QTemporaryDir>
#include <gtest/gtest.h>

/// Runs a line of the shell in `folder`; fails the test with what it said when it fails.
inline bool runShell(const QString &folder, const QString &line)
{
    QProcess shell;
    shell.setWorkingDirectory(folder);
    shell.setProcessChannelMode(QProcess::MergedChannels);
    shell.start("bash", {"-ec", line});
    const bool done = shell.waitForFinished(120'000) && shell.exitCode() == 0;
    EXPECT_TRUE(done) << line.left(200).toStdString() << "\n" << shell.readAll().toStdString();
    return done;
}

/// A signature card made of files, in its reader for as long as this lives. Its PIN is 1234; its key wants the PIN for
/// every signature, as those of qualified certificates do. "ca.pem" in `folder` is the issuer, "urzad.pem" with
/// "urzad.key" somebody else's certificate.
class TestCard {
public:
    TestCard()
    {
        qputenv("SOFTHSM2_CONF", folder().toUtf8() + "/softhsm2.conf");
        runShell(folder(), R"(
mkdir tokens
printf 'directories.tokendir = %s/tokens\nobjectstore.backend = file\nlog.level = ERROR\n' "$PWD" >softhsm2.conf
softhsm2-util --init-token --free --label Karta --pin 1234 --so-pin 5678
card() { pkcs11-tool --module /usr/lib/softhsm/libsofthsm2.so --token-label Karta "$@"; }
card --login --pin 1234 --keypairgen --key-type rsa:2048 --id 01 --label podpis --usage-sign --always-auth
card --read-object --type pubkey --id 01 -o pub.der
openssl pkey -pubin -inform DER -in pub.der -out pub.pem

printf '[req]\ndistinguished_name = dn\nx509_extensions = ca\nprompt = no\nstring_mask = utf8only\n[dn]\nC = PL\nO = Centrum Zaufania\nCN = Testowe CCK ąę\norganizationIdentifier = VATPL-0000000000\n[ca]\nbasicConstraints = critical,CA:true\n' >ca.cnf
openssl req -x509 -newkey rsa:2048 -nodes -utf8 -config ca.cnf -days 3650 -keyout ca.key -out ca.pem
issue() { # NAME SUBJECT SERIAL [OPTIONS]
  openssl req -new -newkey rsa:2048 -nodes -utf8 -keyout "$1.key" -out "$1.csr" -subj "$2"
  openssl x509 -req -in "$1.csr" -CA ca.pem -CAkey ca.key -set_serial "$3" -days 730 -out "$1.pem" "${@:4}"
}
issue user '/C=PL/CN=Żaneta Kowalska/serialNumber=PNOPL-80010111111' 218418444051234567890 -force_pubkey pub.pem
issue urzad '/C=PL/O=Ministerstwo/CN=e-Deklaracje' 7
for name in user ca; do
  openssl x509 -in $name.pem -outform DER -out $name.der
  card --login --pin 1234 --write-object $name.der --type cert --id $([ $name = user ] && echo 01 || echo 02)
done)");
    }
    TestCard(const TestCard &) = delete;

    QString folder() const { return m_folder.path(); }
    static constexpr const char *library = "/usr/lib/softhsm/libsofthsm2.so";

private:
    QTemporaryDir m_folder;
};
