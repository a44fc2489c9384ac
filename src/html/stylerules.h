#pragma once

#include <litehtml/litehtml.h>
#include <map>
#include <vector>

/// The rules of one style sheet, sorted out for each sort of element and parsed once. The library tries every rule on
/// every element and parses its text again each time, which takes most of the time that a page with many cells needs.
class StyleRules {
public:
    explicit StyleRules(const litehtml::css &sheet) : m_sheet(sheet) { }

    /// Adds what applies to the element to its style, weakest rule first. Answers how many rules were looked through
    /// for it: none for one of a known sort.
    size_t apply(litehtml::html_tag &element, litehtml::style &style);

private:
    struct Step {
        litehtml::style style;
        const litehtml::css_selector *condition; ///< to be tried on each element; null: always applies
    };
    std::vector<Step> stepsFor(litehtml::html_tag &element) const;

    const litehtml::css &m_sheet;
    std::map<std::string, std::vector<Step>> m_steps; ///< by tag, class and id
};
