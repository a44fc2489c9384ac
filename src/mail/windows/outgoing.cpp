#include "mail/windows/outgoing.h"

#include "base/codepages.h"
#include "base/files.h"
#include "base/polish.h"
#include "core/messages.h"
#include "core/settings.h"
#include <QComboBox>
#include <QCoreApplication>
#include <QLabel>
#include <QProgressBar>
#include <QRegularExpression>
#include <QTextDocumentFragment>

/// Layouts of users may tell it in a comment, and then mean it. `otherwise` when this one doesn't.
static QString toldByLayout(const PrintoutDocument &document, const QString &what, const QString &otherwise)
{
    if (document.pages.empty())
        return otherwise;
    const QRegularExpression mark("<!-- " + what + " KONTRAHENTA: (.*?) -->",
                                  QRegularExpression::CaseInsensitiveOption);
    const QString told = mark.match(decodeWin1250(readFile(document.pages.front().written()))).captured(1);
    const QString plain = QTextDocumentFragment::fromHtml(told).toPlainText().trimmed();
    return plain.isEmpty() ? otherwise : plain;
}

QString recipientOf(const PrintoutDocument &document)
{
    return toldByLayout(document, "EMAIL", document.mailAddress);
}

QString contractorOf(const PrintoutDocument &document)
{
    return toldByLayout(document, "KOD", document.contractorCode);
}

QComboBox *formatBox(bool withBody)
{
    auto *box = new QComboBox;
    box->setToolTip("Format w jakim zostanie załączony wydruk");
    const QStringList formats = fileFormats();
    for (int format = 0; format < formats.size(); ++format)
        box->addItem(withBody && format == int(FileFormat::SignedPdf) ? "PDF (e-Podpis)" : formats[format], format);
    if (withBody)
        box->addItem("treść (bez załącznika)", asBody);
    box->setCurrentIndex(std::max(0, box->findData(IniReadInteger(u"SMTP", u"Format", 1, 0))));
    return box;
}

PdfSigner signerFor(int format, QWidget &window)
{
    if (format != int(FileFormat::SignedPdf))
        return {};
    const PdfSigner sign = askForPdfSigner()(&window);
    if (!sign)
        throw AbortError();
    return [sign](const QByteArray &document) {
        try {
            return sign(document);
        } catch (const AbortError &) {
            throw;
        } catch (const Error &error) {
            throw SigningError("Nie udało się podpisać dokumentu (" + error.message + ")");
        }
    };
}

bool goesOnUnsigned(const Printout &printout, int document)
{
    return confirmed("Nie udało się podpisać dokumentu nr "
                     + QString::number(printout.documents()[size_t(document)].number) + " - kontynuować?");
}

static QString programLine()
{
    return "E-mail wysłany z programu " + PolishUpperCase(QCoreApplication::applicationName()) + " w."
        + QCoreApplication::applicationVersion();
}

QString mailEnding(const MailServer &server)
{
    const QString line(67, u'-');
    QStringList lines{line, programLine()};
    if (server.relay)
        lines << line << "PROSZĘ NA NIEGO NIE ODPOWIADAĆ" << line;
    return lines.join('\n') + '\n';
}

/// Pictures that lie on this computer can't be seen elsewhere, and their paths are nobody's business.
static QByteArray withoutOwnPictures(const QByteArray &page)
{
    static const QRegularExpression own(R"~(<img\b(?![^>]*\bsrc\s*=\s*["']?(data|https?|cid):)[^>]*>)~",
                                        QRegularExpression::CaseInsensitiveOption);
    return encodeWin1250(decodeWin1250(page).remove(own));
}

MailPart pageAsBody(const PrintoutPage &page, const MailServer &server)
{
    QByteArray html = withoutOwnPictures(readFile(page.written()));
    const QString ending = "<hr><span style=\"font-size: xx-small\">" + programLine()
        + (server.relay ? "<br>PROSZĘ NA NIEGO NIE ODPOWIADAĆ" : "") + "</span>\r\n";
    const qsizetype end = html.toLower().lastIndexOf("</body>");
    html.insert(end < 0 ? html.size() : end, encodeWin1250(ending));
    return {"text/html; charset=windows-1250", html};
}

QList<MailPart> attachmentsOf(const QStringList &files)
{
    QList<MailPart> parts;
    for (const QString &file : files) {
        MailPart part = filePart(file);
        if (part.type.startsWith("text/html"))
            part.content = withoutOwnPictures(part.content);
        parts << part;
    }
    return parts;
}

MailStatus::MailStatus() : text(new QLabel("Rozłączony")), bar(new QProgressBar)
{
}

void MailStatus::show(MailConnection::State state, qint64 sent, qint64 size) const
{
    text->setText(state == MailConnection::State::Sending         ? "Wysyłanie"
                      : state == MailConnection::State::Connected ? "Połączony"
                                                                  : "Łączenie");
    bar->setValue(size > 0 ? int(sent * 100 / size) : 0);
}

void MailStatus::end(const QString &what) const
{
    text->setText(what);
    bar->setValue(0);
}
