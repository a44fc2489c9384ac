#include "html/stylerules.h"
#include <algorithm>

using namespace litehtml;

namespace {

/// Whether tag, class and id alone decide: then all elements that share them get the same answer.
bool isSimple(const css_selector &selector)
{
    return !selector.m_left
        && std::all_of(selector.m_right.m_attrs.begin(), selector.m_right.m_attrs.end(),
                       [](const auto &a) { return a.attribute == "class" || a.attribute == "id"; });
}

} // namespace

std::vector<StyleRules::Step> StyleRules::stepsFor(html_tag &element) const
{
    std::vector<Step> steps;
    for (const css_selector::ptr &selector : m_sheet.selectors()) {
        const std::string &tag = selector->m_right.m_tag;
        if (!tag.empty() && tag != "*" && tag != element.get_tagName())
            continue;
        const bool simple = isSimple(*selector);
        if (simple && element.select(*selector, false) == select_no_match)
            continue;
        style own;
        own.add(selector->m_style.c_str(), selector->m_baseurl.c_str(), &element);
        if (simple && !steps.empty() && !steps.back().condition)
            steps.back().style.combine(own);
        else
            steps.push_back({own, simple ? nullptr : selector.get()});
    }
    return steps;
}

size_t StyleRules::apply(html_tag &element, style &style)
{
    const std::string key =
        std::string(element.get_tagName()) + '.' + element.get_attr("class", "") + '#' + element.get_attr("id", "");
    const auto known = m_steps.find(key);
    const bool isNew = known == m_steps.end();
    for (const Step &step : isNew ? m_steps[key] = stepsFor(element) : known->second)
        if (!step.condition || element.select(*step.condition, true) != select_no_match)
            style.combine(step.style);
    return isNew ? m_sheet.selectors().size() : 0;
}
