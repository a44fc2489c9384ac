#pragma once

#include "mail/sending.h"
#include "print/paper/documentfiles.h"

class QComboBox;
class QLabel;
class QProgressBar;

/// The printout that the preview shows.
struct ShownPrintout {
    const Printout &printout;
    Sheets &sheets;
    int document = 0;
};

// Whom a document is written for; "" when it doesn't tell.
QString recipientOf(const PrintoutDocument &document); ///< the address
QString contractorOf(const PrintoutDocument &document); ///< the contractor's code

constexpr int asBody = 3; ///< after the `FileFormat`s: no attachment, the page is the message
/// "Format"; `withBody` offers that one too. Its data are the numbers that settings keep.
QComboBox *formatBox(bool withBody);

/// A file that couldn't be signed, and is the same as before.
struct SigningError : Error {
    using Error::Error;
};
/// Asks for the certificate when the format needs one; throws an `AbortError` when the user gives up.
PdfSigner signerFor(int format, QWidget &window);
/// Whether a series goes on after one of its documents couldn't be signed.
bool goesOnUnsigned(const Printout &printout, int document);

/// What stands below every text that is mailed.
QString mailEnding(const MailServer &server);
MailPart pageAsBody(const PrintoutPage &page, const MailServer &server);
QList<MailPart> attachmentsOf(const QStringList &files);

/// Shows how a message goes on its way.
struct MailStatus {
    QLabel *text;
    QProgressBar *bar;
    MailStatus();
    void show(MailConnection::State state, qint64 sent, qint64 size) const;
    void end(const QString &what) const;
};
