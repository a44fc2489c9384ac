#pragma once

#include <QString>
#include <span>

struct DeclarationState {
    int month; ///< a quarter's last one
    bool quarterly, closed;
};

/// What has to be done before a declaration of the year is closed, or opened when it is closed: "Najpierw zamknij
/// poprzedni miesiąc."; empty when nothing has. It is closed after the one before it and opened after the one behind
/// it, so that what one carries to the next stays true.
QString whatComesFirst(std::span<const DeclarationState> year, int month);
