#include "edecl/windows/podpis.h"

void SignAndSend(QzTable &, EdekTyp)
{
    throw Error("Podpisywanie i wysyłanie e-deklaracji nie jest jeszcze dostępne.");
}
