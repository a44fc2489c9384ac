#include "tax/closingorder.h"

QString whatComesFirst(std::span<const DeclarationState> year, int month)
{
    const DeclarationState *before = nullptr, *behind = nullptr;
    bool closing = true;
    for (const DeclarationState &one : year) {
        if (one.month < month && (!before || one.month > before->month))
            before = &one;
        else if (one.month > month && (!behind || one.month < behind->month))
            behind = &one;
        else if (one.month == month)
            closing = !one.closed;
    }
    const DeclarationState *neighbour = closing ? before : behind;
    if (!neighbour || neighbour->closed == closing)
        return {};
    return (closing ? "Najpierw zamknij poprzedni " : "Najpierw otwórz następny ")
        + QString(neighbour->quarterly ? "kwartał." : "miesiąc.");
}
