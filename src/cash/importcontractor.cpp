#include "cash/importcontractor.h"

#include "base/clock.h"
#include "base/text.h"
#include "contractors/kdm.h"
#include "core/session.h"
#include "core/settings.h"
#include "data/dm.h"
#include <QRegularExpression>

static const QString key = QStringLiteral("IKontrahImpKasa");

static int existing(int contractor)
{
    return database()
        .value("SELECT \"@I\" FROM " + dataModule<TKDM>().KontrT.SqlName() + R"( WHERE "@I"=?1)", {contractor})
        .toInt();
}

int ImportContractor()
{
    return existing(ProgIniReadInteger(session().firm().section(), key));
}

void SetImportContractor(int contractor)
{
    ProgIniWriteInteger(session().firm().section(), key, existing(contractor));
}

int NewImportContractor()
{
    const QString name = "Nieznany (import płatności)";
    const QString known = "SELECT min(\"@I\") FROM " + dataModule<TKDM>().KontrT.SqlName() + R"( WHERE "Skrot"=?1)";
    if (const int shared = database().value(known, {name}).toInt(); shared > 0) { // another firm's
        SetImportContractor(shared);
        return shared;
    }
    QzTable contractors("KONTRAH");
    contractors.SetSilentFlags(true);
    contractors.open();
    contractors.append();
    contractors["Skrot"] = name;
    contractors["Dane"] =
        "Tymczasowy kontrahent służący tylko do zapisania tych pozycji z raportu bankowego, których nie "
        "skojarzono z odpowiednim kontrahentem z kartoteki";
    for (const char *role : {"Staly", "Odbiorca", "Dostawca", "Inny"})
        contractors[role] = true;
    contractors["@IWaluta"] = DM().ZlotyId();
    contractors["@F7"] = 253;
    contractors["@F7DataCzas"] = Clock::now();
    contractors.post();
    SetImportContractor(contractors["@I"].asInteger());
    return contractors["@I"].asInteger();
}

QString accountDigits(const QString &otherSide)
{
    static const QRegularExpression account(QStringLiteral("^([A-Z]{2})?\\d\\d[A-Z]{0,4}\\d+$"));
    const QString digits = DigitsOnly(otherSide);
    return digits.size() >= 12 && account.match(StripSeparators(otherSide)).hasMatch() ? digits : QString();
}
