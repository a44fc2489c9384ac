#include "app/firmchoice.h"

#include "core/session.h"
#include "firms/windows/firmcard.h"
#include "ui/windows/registry.h"

int pickFirm()
{
    auto &firms = static_cast<TFirmF &>(*kept<TFirmF>());
    if (firms.isVisible() && !firms.close()) // it shows as a chooser now
        return 0;
    return firms.Choose(0, session().firm().number);
}
