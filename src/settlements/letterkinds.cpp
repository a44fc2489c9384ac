#include "settlements/letterkinds.h"

static const LetterKindFacts kinds[]{
    {LetterKind::Reminder, "Przypomnienie o płatnościach", 'P', 749, 40, "#/RR/Pp", "Data wyst.przypomn.", 7},
    {LetterKind::Demand, "Wezwanie do zapłaty", 'W', 748, 41, "#/RR/Wz", "Data wyst.wezwania", 7},
    {LetterKind::InterestNote, "Nota odsetkowa", 'N', 747, 42, "#/RR/No", "Data wyst.noty ods.", 14},
    {LetterKind::Balance, "Potwierdzenie salda", 's', 741, 43, "#/RR/Ps", "", 0},
    {LetterKind::Compensation, "Zawiadomienie o kompensacie", 'k', 742, 44, "#/RR/Ko", "", 0},
    {LetterKind::Uncollectable, "Protokół nieściągalności", 'r', 743, 45, "#/RR/Pn", "Data prot.nieściąg.koszty", 0},
};

std::span<const LetterKindFacts> letterKinds()
{
    return kinds;
}

const LetterKindFacts &factsOf(LetterKind kind)
{
    return kinds[int(kind)];
}
