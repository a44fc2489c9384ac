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
