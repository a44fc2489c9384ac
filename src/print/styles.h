#pragma once

#include <QString>
#include <span>

class PageText;

/// One rule of a style sheet, in a short notation: "margins 7px 1px 0px 0px; font-size 65%".
/// `margins` are left, right, top, bottom; "a|b" is a on compact pages and b on others; C is the border colour.
struct StyleRule {
    const char *selector;
    const char *properties;
};

/// One class for each set of sides that can have a line: stylLT is left and top, stylLTG the same with 2 pixels.
extern const std::span<const StyleRule> borderRules;

/// Writes `rules`, then `borders`, as one STYLE block.
void writeStyles(PageText &page, std::span<const StyleRule> rules, std::span<const StyleRule> borders,
                 const QString &borderColour, bool compact);

// The sheets of the official forms. `compact` packs dense pages closer, where the sheet has room for it.
void WriteVat7PageStyles(PageText &page, const QString &borderColour = "black",
                         bool compact = false); ///< VAT-7, VAT-12
void WriteFormPageStyles(PageText &page, const QString &borderColour = "black",
                         bool compact = false); ///< PIT-5, PIT-36L
void WriteFormPageStylesNagGlow(PageText &page, const QString &borderColour = "black",
                                bool compact = false); ///< PIT-28, VAT-UE
void WriteNipFormCss(PageText &page, const QString &borderColour = "black",
                     bool compact = false); ///< VAT-R, VAT-Z, NIP-1 and the other registration forms
