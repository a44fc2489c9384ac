#pragma once

#include "core/messages.h"

/// Where the user's choice "don't show again" is kept: for everybody on this computer, or for him alone.
enum class CondScope { Computer = 0, User = 1 };

/// The messages that users can switch off. Their files know the numbers, so none is used again for another message: a
/// new one takes the next free one between 34 and 500.
enum class CondMessage {
    TransferredBefore = 11,
    UnknownDiskSpace = 14,
    MissingTableFile = 15,
    DuplicateInConversion = 16,
    MissingParameters = 21,
    TaxedShare = 22,
    EarlierWriteOffs = 24,
    UnknownIncome = 27,
    OldFormPattern = 28,
    ChangedSinceClosing = 29,
    TakingsOfNobody = 30,
    EmptyCashDesk = 34,
    DecemberAdvance = 38,
    DecemberAdvanceOfTwo = 138,
    EmptyAccount = 449,
    SameBankNumber = 507,
    SameOfficeName = 508,
    MissingRateTable = 509,
    MissingRate = 551,
    Vat7WithAdvances = 556,
    MissingTaxNote = 561,
    SavedTaxedShare = 562,
    OtherEraRate = 567,
    Pit28Attachment = 569,
    FarmersRate = 571,
    PaidDocumentMissing = 572,
    SameTaxNumber = 577,
    OtherAccount = 581,
    ZusStartsLater = 583,
    ZusIsDeclared = 584,
    VatOfDebts = 589,
    PaidPitDebt = 590,
    OldExport = 591
};

/// Shows one that isn't switched off; else the answer that the user gave at that time is returned at once.
Answer ShowCondWarning(CondMessage message, const QString &text, CondKind kind = CondKind::Warning,
                       CondScope scope = CondScope::User);
/// A question that can be switched off, too.
inline bool userAgrees(CondMessage message, const QString &question)
{
    return ShowCondWarning(message, question, CondKind::Question) == Answer::Yes;
}
/// A warning of amounts or periods: the user can switch off what it tells now, and it comes again as soon as it has
/// something else to tell. `about` is what makes a difference and doesn't stand in the text.
void showAmountsWarning(CondMessage message, const QString &text, const QString &about);
bool CondWarningEnabled(CondMessage message, CondScope scope = CondScope::User);
/// Shows it again from now on. Work that may raise one message many times calls this at its start.
void ReenableCondWarning(CondMessage message, CondScope scope = CondScope::User);
void reenableAllCondWarnings(); ///< the user's and this computer's
