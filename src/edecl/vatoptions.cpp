#include "edecl/vatoptions.h"

#include "base/text.h"
#include "core/detailrows.h"
#include "core/secrets.h"
#include "core/settings.h"

static QString incomeName(int year)
{
    return "firm " + QString::number(session().firm().number) + " income " + QString::number(year);
}

DeclarationOptions storedVatOptions(const QString &table, int incomeYear)
{
    const QString section = session().firm().section();
    DeclarationOptions options;
    options.reason = DecodeLineBreaks(ProgIniReadString(section, table, noReasonYet));
    options.authorizationData = ProgIniReadInteger(section, u"BezPodpisuVat") == 1;
    options.previousIncome = Currency::fromText(readSecret(incomeName(incomeYear))).value_or(0);
    return options;
}

void storeCorrectionReason(const QString &table, const Declaration &declaration)
{
    const QString &reason = declaration.options.reason;
    ProgIniWriteString(session().firm().section(), table, EncodeLineBreaks(reason));
    if (declaration.options.correction)
        updateRow(table, declaration.row["@I"].asInteger(), {{"ORDZU-Uzasadnienie", reason}});
}

void storeAuthorization(const DeclarationOptions &options, int incomeYear)
{
    ProgIniWriteInteger(session().firm().section(), u"BezPodpisuVat", options.authorizationData ? 1 : 0);
    if (!options.previousIncome.isZero())
        writeSecret(incomeName(incomeYear), options.previousIncome.toString());
}
