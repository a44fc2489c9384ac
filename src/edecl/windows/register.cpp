#include "edecl/windows/register.h"

#include "edecl/history.h"

void registerDeclarationWindows(WindowRegistry &) // the others' windows lead to its own
{
    keepDataModule<TdtmEdek>();
}
