#include "import/windows/conversionuser.h"

#include "data/windows/password.h"
#include "ui/dialogs/messagedialogs.h"

ConversionUser conversionUser(QWidget *window)
{
    return {[=](const QString &question, const QString &faults) {
                return ListQuestion(question, faults, window).Execute();
            },
            [=] { return AskFirstPassword("ADMIN", window); }};
}
