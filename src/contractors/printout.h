#pragma once

inline constexpr int contractorCard = 800; ///< "Pełne dane kontrahenta"
void registerContractorCard(); ///< among the documents that are printed from layouts
