#include "edecl/vatoptions.h"

#include "base/text.h"
#include "core/secrets.h"
#include "core/settings.h"

static QString incomeName(int year)
{
    return "firm " + QString::number(session().firm().number) + " income " + QString::number(year);
}

DeclarationOptions storedVatOptions(const QString &key, int incomeYear)
{
    const QString section = session().firm().section();
    DeclarationOptions options;
    options.reason = storedCorrectionReason(key);
    options.authorizationData = ProgIniReadInteger(section, u"BezPodpisuVat") == 1;
    options.previousIncome = Currency::fromText(readSecret(incomeName(incomeYear))).value_or(0);
    return options;
}

QString storedCorrectionReason(const QString &key, const Firm &firm)
{
    return DecodeLineBreaks(ProgIniReadString(firm.section(), key, noReasonYet));
}

void storeCorrectionReason(const QString &key, const QString &reason)
{
    ProgIniWriteString(session().firm().section(), key, EncodeLineBreaks(reason));
}

void storeAuthorization(const DeclarationOptions &options, int incomeYear)
{
    ProgIniWriteInteger(session().firm().section(), u"BezPodpisuVat", options.authorizationData ? 1 : 0);
    if (!options.previousIncome.isZero())
        writeSecret(incomeName(incomeYear), options.previousIncome.toString());
}
