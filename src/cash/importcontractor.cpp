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
        .value("SELECT \"@I\" FROM " + dataModule<TKDM>().KontrT.sqlName() + R"( WHERE "@I"=?1)", {contractor})
        .toInt();
}

int importContractor()
{
    return existing(ProgIniReadInteger(session().firm().section(), key));
}

void SetImportContractor(int contractor)
{
    ProgIniWriteInteger(session().firm().section(), key, existing(contractor));
}

/// Two people may need him at the same moment.
static int addedOnce()
{
    const QString name = "Nieznany (import płatności)";
    QzTable contractors("KONTRAH");
    contractors.SetSilentFlags(true);
    contractors.open();
    Transaction together(database(), database().folderOf("KONTRAH"));
    const QString known = "SELECT min(\"@I\") FROM " + contractors.sqlName() + R"( WHERE "Skrot"=?1)";
    if (const int there = database().value(known, {name}).toInt(); there > 0) // also another firm's
        return there;
    contractors.append();
    contractors["Skrot"] = name;
    contractors["Dane"] =
        "Tymczasowy kontrahent służący tylko do zapisania tych pozycji z raportu bankowego, których nie "
        "skojarzono z odpowiednim kontrahentem z kartoteki";
    for (const char *role : {"Staly", "Odbiorca", "Dostawca", "Inny"})
        contractors[role] = true;
    contractors["@IWaluta"] = DM().zlotyId();
    contractors["@F7"] = 253;
    contractors["@F7DataCzas"] = Clock::now();
    contractors.post();
    together.commit();
    return contractors["@I"].asInteger();
}

int newImportContractor()
{
    const int contractor = addedOnce();
    SetImportContractor(contractor);
    return contractor;
}

QString accountDigits(const QString &otherSide)
{
    static const QRegularExpression account(QStringLiteral("^([A-Z]{2})?\\d\\d[A-Z]{0,4}\\d+$"));
    const QString digits = DigitsOnly(otherSide);
    return digits.size() >= 12 && account.match(StripSeparators(otherSide)).hasMatch() ? digits : QString();
}
