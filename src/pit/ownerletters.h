#pragma once

// What an owner writes to his tax office. Each print gives "#Treść#": the forms of taxation, or what for.
inline constexpr int formOfTaxation = 236, noArrears = 237;
void registerOwnerLetters(); ///< among the documents that are printed from layouts
