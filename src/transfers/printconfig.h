#pragma once

#include "transfers/transferrules.h"
#include <QHash>
#include <QPoint>

/// How transfers of one kind are printed: on what paper, with the amount in which words, and how far the data are moved
/// to meet the boxes of pre-printed forms. Kept for all transfers, or for those of one account of the firm.
class TPrintPrzelCfg {
public:
    static constexpr int printedLayouts = 3;

    /// Data of one layout of pre-printed forms, as the printer at hand needs them.
    struct Fit {
        QPoint shift; ///< right and down, in 0.1 mm
        int size = 1000; ///< ‰
        QHash<QString, QPoint> fields; ///< further shifts, by the name of the field
        bool operator==(const Fit &) const = default;
    };

    TransferKind kind = TransferKind::Ordinary;
    bool plainPaper = true; ///< the form is drawn; else only the data are printed
    int layout = 0; ///< plain: two or four sections; pre-printed: four, two, the second form of four
    bool amountInWords = true; ///< else in syllables of its digits
    QString amountPattern = "N"; ///< what stands around the amount: "*N*"
    Fit fits[printedLayouts];
    QString incomeTaxSymbols[3] = {"PIT-36", "PIT-36L", "PIT-28"}; ///< by the scale, linear, lump sum; taxes only

    const Fit &fit() const { return fits[qBound(0, layout, printedLayouts - 1)]; }

    /// Where the settings are kept: in `section`, "Przelew" or that of an account (`BankAccPrintSection`), with an
    /// ending for taxes and ZUS. What it lacks comes from those of all transfers.
    void Load(TransferKind kind, const QString &section, bool perUser);
    void Save(const QString &section, bool perUser) const;
    /// The settings of all transfers hold again.
    static void RestoreDefaults(const QString &section);

    bool operator==(const TPrintPrzelCfg &) const = default;
};

/// Whether users may keep settings of their own in place of the common ones.
bool usersChangeTransferPrint();

/// The settings for a transfer: those of the account that pays it, when it has its own, else the common ones.
TPrintPrzelCfg printConfigOf(const Row &transfer);
QString printSectionOf(const Row &transfer); ///< where they are kept

/// Takes from every user his own print settings of transfers, so that the common ones hold.
void forgetUsersTransferPrint();

/// The symbol of an income tax on transfers; "" when it isn't set.
enum class IncomeTax { Scale, Linear, LumpSum };
QString incomeTaxSymbol(IncomeTax tax);
