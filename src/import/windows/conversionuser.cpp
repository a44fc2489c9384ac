#include "import/windows/conversionuser.h"

#include "ui/dialogs/messagedialogs.h"
#include "users/windows/password.h"

ConversionUser conversionUser(QWidget *window)
{
    return {[=](const QString &question, const QString &faults) {
                return ListQuestion(question, faults, window).Execute();
            },
            [=] { return askFirstPassword("ADMIN", window); }};
}
