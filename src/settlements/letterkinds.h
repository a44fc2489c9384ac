#pragma once

#include "settlements/letters.h"
#include <span>

/// How the letters of one kind are numbered, printed and remembered. Their words are in settlements/letterlayouts.cpp.
struct LetterKindFacts {
    LetterKind kind;
    const char *name; ///< "Wezwanie do zapłaty"
    char accessKey; ///< letter of the name that chooses it in menus
    int printout; ///< its document among the layouts
    int definition; ///< "Rodzaj" of DOCTYPE
    const char *pattern; ///< of its number, until the user defines another
    const char *entryColumn; ///< of KSIEGA, which takes the day of issue; "" for none
    int daysToPay; ///< proposed; 0 where nothing is to be paid
};
std::span<const LetterKindFacts> letterKinds();
const LetterKindFacts &factsOf(LetterKind kind);
