/*
 * Maps a member state's name or code to its place in one fixed list, whose order has to be that of
 * the numbers from euCountryOf().
 */
#include "import/memberstates.h"

#include "base/countries.h"

const QStringList &memberStateNames()
{
    static const QStringList names{"Polska",          "Austria",    "Belgia",     "Cypr",     "Czechy",    "Dania",
                                   "Estonia",         "Finlandia",  "Francja",    "Grecja",   "Hiszpania", "Holandia",
                                   "Irlandia",        "Litwa",      "Luksemburg", "Łotwa",    "Malta",     "Niemcy",
                                   "Wlochy",          "Portugalia", "Słowacja",   "Słowenia", "Szwecja",   "Węgry",
                                   "Wielka Brytania", "Bułgaria",   "Rumunia",    "Chorwacja"};
    return names;
}

int memberState(const QString &text)
{
    // The number counts only if its code is exactly the text. Anything else is looked up by name,
    // and indexOf() gives the -1.
    const int state = euCountryOf(text);
    return state >= 0 && euCountryCode(state) == text ? state : int(memberStateNames().indexOf(text));
}
