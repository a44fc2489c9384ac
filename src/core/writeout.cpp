#include "core/writeout.h"

#include "core/datamodule.h"

void writeOut()
{
    DataModules::finishPutOff();
    for (size_t i = 0; i < DataModules::all().size(); ++i)
        if (auto *module = dynamic_cast<WritesOut *>(DataModules::all()[i].get()))
            module->writeOut();
}
