#include "vat/formerfirm.h"

#include "base/formats.h"
#include "core/opendatabase.h"
#include "core/session.h"
#include "core/typedrows.h"
#include <QRegularExpression>

static QString digitsOf(QString number)
{
    return number.remove(QRegularExpression("\\D"));
}

QString questionAboutFormerFirm(const Vat7Row &closing)
{
    const int first = closing.period.from().year() * 12 + closing.period.from().month() - 1;
    if (hasRows(R"(firm."VAT7" WHERE "Rok"*12+"Miesiac"<?1)", {first}))
        return {};
    const int firm = session().firm().number;
    const QString taxNumber =
        digitsOf(database().value(R"(SELECT "NIP" FROM bin."FIRM" WHERE "@I"=?1)", {firm}).toString());
    for (const auto &[other, name, number] : rowsOf<int, QString, QString>(
             R"(SELECT "@I","Nazwa","NIP" FROM bin."FIRM" WHERE "@I"<>?1 ORDER BY "@I" DESC)", {firm})) {
        const QString folder = database().root() + "/DANE." + QString::number(other);
        if (taxNumber.isEmpty() || digitsOf(number) != taxNumber || !database().tableExists(folder, "VAT7"))
            continue;
        const auto last = rowOf<int, int, bool, Currency>(R"(SELECT "Rok","Miesiac","@VAT7K","V_do_przen" FROM )"
                                                          + database().schema(folder)
                                                          + R"(."VAT7" ORDER BY "Rok" DESC,"Miesiac" DESC LIMIT 1)");
        if (!last)
            continue;
        const auto &[lastYear, lastMonth, quarterly, surplus] = *last;
        const bool isNext = lastYear * 12 + lastMonth == first - 1;
        if (!isNext || surplus <= 0 || surplus == closing.figures.Vz_poprz)
            return {};
        const DeclarationPeriod period{lastYear, lastMonth,
                                       quarterly ? VatDeclaration::Quarterly : VatDeclaration::Monthly};
        return "Ostatnia deklaracja firmy " + name + ", która ma ten sam NIP (" + period.text()
            + "), przenosi na następny okres " + formatMoney(surplus)
            + ", a w tej deklaracji nadwyżka z poprzedniej wynosi " + formatMoney(closing.figures.Vz_poprz)
            + ".\r\rJeżeli to ta sama działalność, wpisz ją na zakładce \"Podatek naliczony\" (F6). Zamknąć mimo to?";
    }
    return {};
}
