/*
 * Describes each banking system as one entry of a table and keeps the user's choices for it. An
 * entry names the function that writes a transfer's line and holds the widths, signs and code page
 * by which TransferExportRecord prepares its texts. Its list of options drives the rest:
 * defaultOptions() fills in the defaults, readOptions() lays the stored settings over them, and
 * storeOptions() writes them back under the same keys. The type of an option's default decides in
 * both directions how the value is kept. codePageOf() joins the two sides, since a chosen option
 * can outweigh the entry's own code page.
 */
#include "transfers/banks/systems.h"

#include "base/errors.h"
#include "core/settings.h"
#include "transfers/banks/writers.h"
#include <algorithm>

// The table is built at the first call and stays unchanged until the program ends, so references
// to its entries remain valid. Records depend on that, because they hold a reference to their
// system.
const std::vector<BankSystem> &bankSystems()
{
    using enum Option;
    // What an entry leaves out comes from the defaults in BankSystem: widths of 35, Windows-1250,
    // all kinds of transfers, no header and no second file. The designated initialisers must
    // follow the order in which the members are declared. An option without a third value is a
    // yes/no option that starts as false; a number makes it a choice from a list, and a quoted
    // value makes it a text, even for "20". Changing the type of a default therefore changes how
    // the stored setting is read. The replacements have to cover the separators that the entry's
    // line function writes, or a typed text could split a field.
    static const std::vector<BankSystem> systems{
        {.name = "BGŻ",
         .fileKey = "BGZFN",
         .fileName = "Przelewy.txt",
         .line = WriteBgzLine,
         .replacements = {{";", ","}}},
        {.name = "Bank Spółdzielczy",
         .fileKey = "BSFN",
         .fileName = "Przelewy.txt",
         .line = WriteBankSpoldzielczyLine,
         .options = {{PayeeBankRepeated, "BSO"},
                     {PayerBankRepeated, "BSZ"},
                     {TransferDate, "BSDP"},
                     {DateFormat, "BSFD", "MM/DD/YY"},
                     {DateSeparator, "BSSD", "/"}}},
        {.name = "BNP Paribas Bank",
         .fileKey = "ParibasFileName",
         .fileName = "Import.txt",
         .line = WriteParibasLine,
         .titleWidth = 32,
         .nameWidth = 32,
         .titleInThreeLines = true},
        {.name = "BZWBK24",
         .fileKey = "BZWBK24FN",
         .fileName = "Przelewy.txt",
         .line = WriteBzwbk24Line,
         .replacements = {{"|", ""}},
         .options = {{Elixir, "BZWBK24Elixir", true},
                     {RowsPerFile, "BZWBK24LPoz", "20"},
                     {TemplateVersion, "BZWBK24NrW1", "4120414"}},
         .header = bzwbk24Header},
        {.name = "Citibank",
         .fileKey = "CitiFN",
         .fileName = "Import.txt",
         .line = WriteCitibankLine,
         .kinds = Kinds::OnlyOrdinary,
         .options = {{CitiSystem, "CitiS", 0}}},
        {.name = "DB-Direct",
         .fileKey = "DBFN",
         .fileName = "Przelewy.txt",
         .line = WriteDbDirectLine,
         .codePage = CodePage::Ascii,
         .replacements = {{"\"", "'"}, {";", " "}},
         .options = {{Internet, "DBDI"}, {SingleTransfers, "DBIND"}}},
        {.name = "defCOM",
         .fileKey = "dfCFN",
         .fileName = "Przelewy.txt",
         .line = WriteDefcomLine,
         .kinds = Kinds::OnlyOrdinary,
         .codePage = CodePage::Mazovia,
         .replacements = {{"|", "/"}},
         .options = {{PayeeBankRepeated, "dfCO"}, {PayerBankRepeated, "dfCZ"}},
         .header = defcomHeader,
         .contractor = defcomContractor},
        {.name = "e-Integrum",
         .fileKey = "EIFN",
         .fileName = "import.csv",
         .line = WriteEIntegrumLine,
         .replacements = {{";", " "}}},
        {.name = "GBPZ",
         .fileKey = "GBPZFileName",
         .fileName = "Przelewy.txt",
         .line = WriteGbpzLine,
         .titleWidth = 34,
         .nameWidth = 34,
         .kinds = Kinds::OrdinaryAndTax,
         .codePage = CodePage::Cp852},
        {.name = "Getin Bank",
         .fileKey = "GetinFN",
         .fileName = "Zlecimp.txt",
         .line = WriteGetinLine,
         .options = {{GetinKind, "", 0}}},
        {.name = "Goniec",
         .fileKey = "GFN",
         .fileName = "Przelewy.txt",
         .line = WriteGoniecLine,
         .options = {{DateFormat, "GFD", "DD.MM.YY"}, {DateSeparator, "GSD", "."}, {GoniecPayer, "GRZ", 1}}},
        {.name = "Heuthes-Baset",
         .fileKey = "HeFN",
         .fileName = "Przelewy.txt",
         .line = WriteHeuthesLine,
         .replacements = {{"\"", "'"}, {";", " "}},
         .header = heuthesHeader},
        {.name = "KB24",
         .fileKey = "KB24FN",
         .fileName = "Przelewy.txt",
         .line = WriteKb24Line,
         .replacements = {{";", ","}},
         .options = {{Kb24Format, "KB24F", 0}, {Kb24Payer, "KB24Nr"}}},
        {.name = "Minibank24",
         .fileKey = "Minibank24FileName",
         .fileName = "Przelewy.uni",
         .line = WriteMinibank24Line,
         .replacements = {{"|", ""}},
         .options = {{OrdinaryCode, "MBKZ", "2"}, {TaxCode, "MMBKP", "16"}, {ZusCode, "MMBKZU", "3"}}},
        {.name = "Multicash/Eliksir",
         .fileKey = "MulticashFileName",
         .fileName = "Eliksir.pli",
         .line = WriteMulticashLine,
         .foreignLettersAreX = true,
         .replacements = {{",/\"|=><?\\", " "}},
         .options = {{CommonFile, "MulticashCommonFile", true},
                     {BankSlaski, "MulticashOnlyFirstPart"},
                     {Bre, "MBRE"},
                     {IBre, "MIBRE"},
                     {InvestBank, "MINV"},
                     {Bise, "MBISE"},
                     {PayeeBankRepeated, "MultiCashNrBankuWNrRachunku"},
                     {PayerBankRepeated, "MultiCashNrBankuWNrRachunkuZ"},
                     {PayerWithoutCheckDigits, "MCRZNL"},
                     {ZusPeriodYearFirst, "MONDZ"},
                     {PolishLetters, "MCPL", 1}}},
        {.name = "Netbank",
         .fileKey = "NetbankFileName",
         .fileName = "Przelewy.txt",
         .line = WriteNetbankLine,
         .replacements = {{"\"", "'"}, {",", " "}},
         .options = {{PayeeData, "NDDRB"}}},
        {.name = "Przelew KB",
         .fileKey = "PrzelewKBFileName",
         .fileName = "Import.txt",
         .line = WritePrzelewKbLine,
         .replacements = {{"\"", "'"}},
         .options = {{CommonFile, "PrzelewKBCommonFile", true}}},
        {.name = "Sezam BPH",
         .fileKey = "SFN",
         .fileName = "import.txt",
         .line = WriteSezamLine,
         .namesCurrency = true,
         .replacements = {{"|'\"<>&{}#%", " "}},
         .options = {{Sorbnet, "SSRB"}}},
        {.name = "VideoTEL",
         .fileKey = "VideotelFileName",
         .fileName = "Przelewy.imp",
         .line = WriteVideotelLine,
         .nameWidth = 34,
         .replacements = {{"\"", "'"}},
         .options = {{CommonFile, "VideotelCommonFile", true}}},
        {.name = "Zorba PKO BP",
         .fileKey = "ZorbaPKOBPFileName",
         .fileName = "Import.txt",
         .line = WriteZorbaLine,
         .codePage = CodePage::Latin2,
         .replacements = {{";", ","}}},
    };
    return systems;
}

const BankSystem &bankSystem(const QString &name)
{
    // The name must match exactly, including the case of its letters. A linear search is enough
    // for a table this short.
    const auto found = std::ranges::find(bankSystems(), name, &BankSystem::name);
    if (found == bankSystems().end())
        throw Error("Błąd w definicji systemów bankowych");
    return *found;
}

CodePage codePageOf(const BankSystem &system, const ExportOptions &options)
{
    static constexpr CodePage chosen[]{CodePage::Ascii, CodePage::Cp852, CodePage::Win1250, CodePage::Latin2};
    // Only a system that lists PolishLetters among its options gets a value here; for the others
    // the code page of their entry holds.
    const QVariant letters = options.value(Option::PolishLetters);
    // The number is a place in `chosen`: 1 gives Cp852 and 3 gives Latin2. Clamping keeps a stray
    // setting inside the array, so 7 counts as 3 and -2 as 0.
    return letters.isValid() ? chosen[std::clamp(letters.toInt(), 0, 3)] : system.codePage;
}

// --- Settings

static const QString section = "Przelew";

ExportOptions defaultOptions(const BankSystem &system)
{
    ExportOptions options;
    // Each option of the system gets a value, even one that is never stored, so the writers find
    // the whole set.
    for (const SystemOption &option : system.options)
        options.set(option.option, option.byDefault);
    return options;
}

ExportOptions readOptions(const BankSystem &system)
{
    ExportOptions options = defaultOptions(system);
    for (const auto &[option, key, byDefault] : system.options) {
        // An option with an empty key skips all the branches below and keeps its default.
        QVariant value = byDefault;
        // The default serves twice: its type picks the reading function, and its value is handed
        // over for a setting that isn't there. A choice is also clamped to the items that lookOf()
        // lists for it, so with three items a stored 7 becomes 2. That list must have at least one
        // item, since std::clamp needs an upper bound not below the lower one.
        if (!key.isEmpty() && byDefault.typeId() == QMetaType::Bool)
            value = IniReadBool(section, key, 1, byDefault.toBool());
        else if (!key.isEmpty() && byDefault.typeId() == QMetaType::Int)
            value =
                std::clamp(IniReadInteger(section, key, 1, byDefault.toInt()), 0, int(lookOf(option).items.size()) - 1);
        else if (!key.isEmpty())
            value = IniReadString(section, key, 1, byDefault.toString());
        options.set(option, value);
    }
    return options;
}

void storeOptions(const BankSystem &system, const ExportOptions &options)
{
    // All the options are written inside one call, to the same settings file.
    rememberOfUser([&](IniFile &ini) {
        for (const auto &[option, key, byDefault] : system.options) {
            // An option without a key has no place in the settings, and readOptions() passes over
            // it in the same way.
            if (key.isEmpty())
                continue;
            // The branches mirror those of readOptions(): a yes/no value, the number of a choice,
            // or a text. A new type of option has to be added in both places, or it would be
            // written in one form and read in another.
            if (byDefault.typeId() == QMetaType::Bool)
                ini.write(section, key, options.on(option));
            else if (byDefault.typeId() == QMetaType::Int)
                ini.write(section, key, options.choice(option));
            else
                ini.write(section, key, options.text(option));
        }
    });
}
