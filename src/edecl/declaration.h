#pragma once

#include "edecl/subject.h"
#include <functional>

/// What an owner states of his advances of the year, where it differs from what the books say.
struct Advances {
    Currency due; ///< the advance due for the year
    Currency last; ///< of it for December or the fourth quarter
    Currency paid;
    bool operator==(const Advances &) const = default;
};

/// What the user chose before an e-declaration is written.
struct DeclarationOptions {
    bool correction = false;
    QString reason; ///< why it is corrected, free text
    bool authorizationData = false; ///< sent unsigned, with the taxpayer's income of an earlier year as proof
    Currency previousIncome;
    Advances advances; ///< only income tax

    int purpose() const { return correction ? 2 : 1; }
};

/// Who files which row of its declaration table, and how.
struct Declaration {
    Row row;
    Taxpayer taxpayer;
    DeclarationOptions options;

    int year() const { return row["Rok"].asInteger(); }
    int month() const { return row["Miesiac"].asInteger(); } ///< 0 is January; a quarter has its last month
    int quarter() const { return (month() + 3) / 3; }
};

/// The statement that closes every form.
extern const char *const truthStatement;

/// The instruction that the schemas have letter by letter, slips included: "{opening} niewpłacenia … kwoty z poz.{box}
/// … w {amount} niniejsza deklaracja … z {ending}".
struct Instruction {
    const char *opening, *amount, *ending;
    QString text(int box) const;
};

/// One line of a text that a user typed. "&amp;" stands for "&": names used to be stored that way for these files.
QString oneLine(QString text);

/// Adds an attachment with its header to "Zalaczniki" and answers its positions.
XmlNode addAttachment(const XmlNode &attachment, const char *form, int variant, const char *schemaVersion = nullptr);
/// ORD-ZU, the reason of a correction.
void addCorrectionReason(const XmlNode &declaration, const QString &reason, const char *schemaVersion = nullptr);

/// What stands in for the signature of a declaration that a natural person sends unsigned; goes last into the root.
XmlElement authorizationData(const Taxpayer &person, Currency previousIncome);

/// Removes an earlier file, so that after an error there is none that could be taken for this declaration; builds the
/// document and writes it.
void writeDeclaration(const QString &path, const std::function<XmlElement()> &build, bool versionLine = true);
