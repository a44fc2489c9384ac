#include "core/condmessages.h"

#include "core/opendatabase.h"
#include "core/settings.h"

static const QString section = "Komunikaty";

static IniStore &storeOf(CondScope scope)
{
    return scope == CondScope::User ? userIni(1) : computerIni();
}

bool CondWarningEnabled(int number, CondScope scope)
{
    return storeOf(scope).read().readBool(section, QString::number(number), true);
}

Answer ShowCondWarning(int number, const QString &text, CondKind kind, CondScope scope)
{
    const QString key = QString::number(number);
    if (!CondWarningEnabled(number, scope))
        return Answer(storeOf(scope).read().readInteger(section, '_' + key, int(Answer::Yes)));
    if (kind == CondKind::Warning && isDatabaseOpen() && database().inTransaction()) { // no answer is needed
        Transaction::afterCommit(database(), [=] { ShowCondWarning(number, text, kind, scope); });
        return Answer::Ok;
    }
    const CondReply reply = showConditional(text, kind);
    if (reply.dontShowAgain)
        storeOf(scope).update([&](IniFile &ini) {
            ini.write(section, key, false);
            ini.write(section, '_' + key, int(reply.answer));
        });
    return reply.answer;
}

void ReenableCondWarning(int number, CondScope scope)
{
    storeOf(scope).write(section, QString::number(number), true);
}

void ReenableAllCondWarnings()
{
    for (const CondScope scope : {CondScope::User, CondScope::Computer})
        storeOf(scope).update([](IniFile &ini) { ini.eraseSection(section); });
}
