#include "app/firmchoice.h"

#include "core/datamodule.h"
#include "core/session.h"
#include "ui/registry.h"
#include "ui/tlform.h"

int ChooseFirm()
{
    const ModuleWindow *command = WindowRegistry::instance().find("actFirmy");
    auto *firms = command ? dynamic_cast<TLForm *>(command->window()) : nullptr;
    if (firms)
        return firms->Choose(0, session().firm().number);
    return database().value(R"(SELECT "@I" FROM bin."FIRM" ORDER BY "Nazwa")").toInt();
}

void EditCurrentFirm()
{
    if (!WindowRegistry::instance().open("actFirmy"))
        return;
    if (auto *firms = dynamic_cast<TLForm *>(WindowRegistry::instance().window("actFirmy")))
        firms->EditOrInsert();
}
