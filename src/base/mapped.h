#pragma once

#include <QList>
#include <functional>

/// What each element tells, in their order: a member of it, or a function's answer.
///
///     mapped(firms, &OfficeFirm::name).join(", ")
template <typename Range, typename Told> auto mapped(const Range &range, Told told)
{
    QList<std::remove_cvref_t<std::invoke_result_t<Told, decltype(*std::begin(range))>>> all;
    for (const auto &one : range)
        all << std::invoke(told, one);
    return all;
}
