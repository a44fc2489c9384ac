#pragma once

#include <QHash>
#include <QString>
#include <QStringList>
#include <QVariant>

/// What the user chooses about the files of a banking system. Which system asks for which of them, and where the
/// choice is kept, says the table of systems.
enum class Option {
    CommonFile,
    BankSlaski,
    Bre,
    IBre,
    InvestBank,
    Bise,
    PayeeBankRepeated,
    PayerBankRepeated,
    PayerWithoutCheckDigits,
    ZusPeriodYearFirst,
    PolishLetters,
    TransferDate,
    DateFormat,
    DateSeparator,
    GoniecPayer,
    OrdinaryCode,
    TaxCode,
    ZusCode,
    Elixir,
    RowsPerFile,
    TemplateVersion,
    Kb24Format,
    Kb24Payer,
    CitiSystem,
    Internet,
    SingleTransfers,
    PayeeData,
    Sorbnet,
    GetinKind,
};

/// How the dialog shows an option.
struct OptionLook {
    enum Kind { Check, Line, List };
    Kind kind = Check;
    const char *caption = "";
    const char *hint = "";
    QStringList items{}; ///< of a list
    int length = 0; ///< characters of a line
};
const OptionLook &lookOf(Option option);

/// The choices for one export: true or false, the place in a list, or a text.
class ExportOptions {
public:
    void set(Option option, const QVariant &value) { m_values[int(option)] = value; }
    QVariant value(Option option) const { return m_values.value(int(option)); }
    bool on(Option option) const { return value(option).toBool(); }
    int choice(Option option) const { return value(option).toInt(); }
    QString text(Option option) const { return value(option).toString(); }

private:
    QHash<int, QVariant> m_values;
};
