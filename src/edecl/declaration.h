#pragma once

#include "edecl/subject.h"
#include "tax/declaration.h"
#include <functional>

/// The statement that closes every form.
extern const char *const truthStatement;

/// The instruction that the schemas have letter by letter, slips included: "{opening} niewpłacenia … kwoty z poz.{box}
/// … w {amount} niniejsza deklaracja … z {ending}".
struct Instruction {
    const char *opening, *amount, *ending;
    const char *journal = "z 2005 r. Nr 229, poz.1954"; ///< where the act on execution stands
    QString text(int box) const;
};

/// How a form, or an attachment, is called in the header of its document.
struct FormCode {
    QString form; ///< "VAT-7K"
    int variant;
    const char *schemaVersion = nullptr; ///< "1-0E"; the older schemas have none
    const char *systemName = nullptr; ///< "PIT36L (10)", where it isn't the form with its variant
    const char *tax = "VAT";
};

/// Fills "Naglowek" as the schema has it, all but the tax office. `month`, 1 to 12, is for the forms that are filed for
/// a month or a quarter.
void writeHeader(const XmlNode &header, const FormCode &code, const Declaration &declaration,
                 std::optional<int> month = {});

/// Fills "PozycjeSzczegolowe" from the boxes of the form on paper, from `first` up to `end`, which is left to others
/// ("": to the last): box 45 is P_45. `valueOf` answers what stands in a box; an empty one is left out.
void writePositions(const XmlNode &positions, const FormBoxes &boxes, const QString &first, const QString &end,
                    const std::function<QString(const QString &box)> &valueOf);

/// Throws that the variant can't be sent because nobody told the codes of its schema, and what can be done instead.
[[noreturn]] void refuseVariant(const QString &form, int variant, bool authorizationData = false);

/// What the dialogs show until somebody types the reason of a correction.
extern const char *const noReasonYet;

/// One line of a text that a user typed. "&amp;" stands for "&": names used to be stored that way for these files.
QString oneLine(QString text);

/// Adds an attachment with its header to "Zalaczniki" and answers its positions.
XmlNode addAttachment(const XmlNode &attachment, const FormCode &code);
/// ORD-ZU, the reason of a correction.
void addCorrectionReason(const XmlNode &declaration, const QString &reason, const char *schemaVersion = nullptr);

/// What stands in for the signature of a declaration that a natural person sends unsigned; goes last into the root.
XmlElement authorizationData(const Taxpayer &person, Currency previousIncome);
/// With both, where its form has them: the schemas that it names (edecl/namespaces.h), and a person's data.
XmlElement finishedDocument(const XmlNode &root, const Declaration &declaration, const char *formNamespace,
                            bool takesPersonsData, bool ownPerson = false);

/// Removes an earlier file, so that after an error there is none that could be taken for this declaration; builds the
/// document and writes it. Texts that are too long for the gateway throw.
void writeDeclaration(const QString &path, const std::function<XmlElement()> &build, bool versionLine = true);
