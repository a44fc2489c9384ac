#pragma once

#include "base/codepages.h"
#include "transfers/banks/record.h"

/// Signs that a format can't hold, and what takes the place of each.
struct SignReplacement {
    const char *signs;
    const char *by;
};

/// An option that a system asks for: under which key of the user's settings it is kept, "" for nowhere.
struct SystemOption {
    Option option;
    QString key;
    QVariant byDefault = false;
};

enum class Kinds { All, OrdinaryAndTax, OnlyOrdinary };

/// A banking system to whose program transfers are handed as a file, with all that tells it from the others.
struct BankSystem {
    const char *name; ///< the accounts keep the system's code: `BankSystemNames`
    const char *fileKey; ///< of the user's settings: where its file goes
    const char *fileName; ///< at first
    QString (*line)(const TransferExportRecord &transfer); ///< without its end; "" writes none

    int titleWidth = 35;
    int nameWidth = 35;
    bool titleInThreeLines = false;
    Kinds kinds = Kinds::All;
    bool namesCurrency = false; ///< others take złotys only
    bool foreignLettersAreX = false;
    CodePage codePage = CodePage::Win1250;
    std::vector<SignReplacement> replacements{};
    std::vector<SystemOption> options{};
    /// The lines before the first transfer, made of the first row, whatever it is.
    QString (*header)(const TransferExportRecord &first) = nullptr;
    QString (*contractor)(const TransferExportRecord &transfer) = nullptr; ///< a line of its second file
};

/// In the order of `BankSystemNames`.
const std::vector<BankSystem> &bankSystems();
const BankSystem &bankSystem(const QString &name); ///< throws for an unknown one

/// The signs of the file: of the system, or those that the user chose.
CodePage codePageOf(const BankSystem &system, const ExportOptions &options);

ExportOptions defaultOptions(const BankSystem &system);
ExportOptions readOptions(const BankSystem &system); ///< from the settings of the user
void storeOptions(const BankSystem &system, const ExportOptions &options);
