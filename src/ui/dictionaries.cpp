#include "ui/dictionaries.h"

#include "ui/lookupcombo.h"
#include "ui/registry.h"
#include "ui/tlform.h"

int pickInDictionary(const QString &command, int key, int current)
{
    const ModuleWindow *dictionary = WindowRegistry::instance().find(command);
    auto *list = dictionary ? dynamic_cast<TLForm *>(dictionary->window()) : nullptr;
    return list ? list->Choose(key, current) : current;
}

void offerDictionary(QzDBLookupComboBox &combo, const QString &command)
{
    combo.Kartoteka = WindowRegistry::instance().find(command);
    combo.OnKartotekaClick = [command](int key, int current) { return pickInDictionary(command, key, current); };
}
