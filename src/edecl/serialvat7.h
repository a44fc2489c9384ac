#pragma once

#include "base/yearmonth.h"
#include "core/session.h"
#include "print/printout.h"
#include "tax/declaration.h"

class SignatureCard;

// The VAT-7 declarations that an accounting office files for all its firms at once. Each step goes over the firms and
// works on the closed declaration of one month in each firm's own folder; the firm that is open stays as it is. The
// progress dialog shows the firm, and ends the step when the user breaks it.

/// A firm that takes part.
struct OfficeFirm : Firm {
    bool filesVat7 = false;
    bool highlighted = false; ///< by the user
};
using OfficeFirms = QList<OfficeFirm>;
QStringList foldersOf(const OfficeFirms &firms);

/// What a step did.
struct SerialReport {
    int done = 0; ///< declarations
    QStringList problems; ///< a line for each firm where it failed
    QList<int> loaded; ///< the firms whose e-declaration it took up, done or not
};

/// What stands in the way, a line for each firm that has to declare the month and lacks something.
QStringList missingForSigning(const OfficeFirms &firms, TRokMiesiac month);
QStringList missingForSending(const OfficeFirms &firms, TRokMiesiac month);

/// Writes and signs those that aren't signed yet, with the certificate that the card is logged in to. Where the tax
/// office has one already and the books have changed since, it is a correction with the reason typed for it.
SerialReport signVat7(const OfficeFirms &firms, TRokMiesiac month, SignatureCard &card);
SerialReport sendVat7(const OfficeFirms &firms, TRokMiesiac month); ///< those that are signed and not sent
SerialReport fetchVat7Receipts(const OfficeFirms &firms, TRokMiesiac month);
SerialReport printVat7Receipts(const OfficeFirms &firms, TRokMiesiac month); ///< shows them as one printout

/// What `printClosedVat7` found.
struct Vat7Prints {
    int printed = 0;
    int quarterlyWithAdvances = 0; ///< firms with VAT-7D, which is not printed so
    QStringList missing; ///< firms that have to declare the month and have no closed declaration
};
/// Shows the closed VAT-7 and VAT-7K of the month as one printout. An error is told, and ends it with what there is.
Vat7Prints printClosedVat7(const OfficeFirms &firms, TRokMiesiac month);

/// The closed declaration of the month, with all that its form and its e-declaration tell. Nothing when there is none.
std::optional<Declaration> closedVat7(const OfficeFirm &firm, TRokMiesiac month);
