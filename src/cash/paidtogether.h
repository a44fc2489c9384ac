#pragma once

#include <cstddef>
#include <vector>

/// Each of these payments by itself, and the sums of several, up to all of them: somebody may have paid them at once.
/// `+=` puts two together.
template <typename Payment> std::vector<Payment> paidTogether(const std::vector<Payment> &payments)
{
    constexpr size_t most = 1000; // of ten payments
    std::vector<Payment> sums;
    for (const Payment &one : payments) {
        const size_t before = sums.size();
        for (size_t i = 0; i < before && before < most; ++i) {
            Payment sum = sums[i];
            sum += one;
            sums.push_back(sum);
        }
        sums.push_back(one);
    }
    return sums;
}
