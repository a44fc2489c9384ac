#include "vat/formerfirm.h"

#include "base/formats.h"
#include "core/firstlines.h"
#include "core/opendatabase.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "vat/baddebts.h"
#include <QRegularExpression>

namespace {

struct FormerFirm {
    QString name, schema;
    DeclarationPeriod last; ///< that it declared
    Currency surplus; ///< which that one carries on
};

QString digitsOf(QString number)
{
    return number.remove(QRegularExpression("\\D"));
}

/// The one whose last closed declaration is before that period.
std::optional<FormerFirm> formerFirm(const DeclarationPeriod &period)
{
    const int firm = session().firm().number;
    const QString taxNumber =
        digitsOf(database().value(R"(SELECT "NIP" FROM bin."FIRM" WHERE "@I"=?1)", {firm}).toString());
    for (const auto &[other, name, number] : rowsOf<int, QString, QString>(
             R"(SELECT "@I","Nazwa","NIP" FROM bin."FIRM" WHERE "@I"<>?1 ORDER BY "@I" DESC)", {firm})) {
        const QString folder = database().root() + "/DANE." + QString::number(other);
        if (taxNumber.isEmpty() || digitsOf(number) != taxNumber || !database().tableExists(folder, "VAT7"))
            continue;
        const QString schema = database().schema(folder);
        const auto last = rowOf<int, int, bool, Currency>(
            R"(SELECT "Rok","Miesiac","@VAT7K","V_do_przen" FROM )" + schema
            + R"(."VAT7" WHERE "Closed"<>0 ORDER BY "Rok" DESC,"Miesiac" DESC LIMIT 1)");
        if (!last)
            continue;
        const auto &[year, month, quarterly, surplus] = *last;
        const DeclarationPeriod declared{year, month, quarterly ? VatDeclaration::Quarterly : VatDeclaration::Monthly};
        if (declared.to() < period.from())
            return FormerFirm{name, schema, declared, surplus};
    }
    return {};
}

/// "FS 99 z 25-02-2014: 800,00 zł"
QString documents(const QString &sql, const QVariantList &values, const std::function<bool(QDate)> &counts)
{
    QStringList lines;
    for (const auto &[number, date, day, vat] : rowsOf<QString, QDate, QDate, Currency>(sql, values))
        if (counts(day))
            lines << "- " + number + " z " + formatDate(date) + ": " + formatMoney(vat);
    return lines.isEmpty() ? QString() : firstLines(lines);
}

} // namespace

QStringList questionsAboutFormerFirm(const Vat7Row &closing)
{
    const QDate from = closing.period.from(), to = closing.period.to();
    const auto former = formerFirm(closing.period);
    if (!former)
        return {};
    QStringList questions;
    const QString goOn = " Zamknąć mimo to?", of = " firmy " + former->name + ", która ma ten sam NIP";
    const bool isFirst = former->last.to().addDays(1) == from
        && !hasRows(R"(firm."VAT7" WHERE "Rok"*12+"Miesiac"<?1)", {from.year() * 12 + from.month() - 1});
    if (isFirst && former->surplus > 0 && former->surplus != closing.figures.Vz_poprz)
        questions << "Ostatnia deklaracja" + of + " (" + former->last.text() + "), przenosi na następny okres "
                + formatMoney(former->surplus) + ", a w tej deklaracji nadwyżka z poprzedniej wynosi "
                + formatMoney(closing.figures.Vz_poprz)
                + ".\r\rJeżeli to ta sama działalność, wpisz ją na zakładce \"Podatek naliczony\" (F6)." + goOn;
    const QString entry = former->schema + R"(."KSIEGA" AS k)", vatRows = former->schema + R"(."KSIEGVAT" AS v)";
    if (const QString typed = documents(
            R"(SELECT k."Nr dowodu",k."Data wpisu",min(v."Data Vat"),sum(v."Vat") FROM )" + entry + " JOIN " + vatRows
                + R"( ON v."@IKsiega"=k."@I" WHERE k."Data wpisu" BETWEEN ?1 AND ?2 AND v."Data Vat" BETWEEN ?1 AND ?2
                      GROUP BY k."@I",k."Nr dowodu",k."Data wpisu" ORDER BY k."Data wpisu",k."@I")",
            {from, to}, [](QDate) { return true; });
        !typed.isEmpty())
        questions << "Te dokumenty z tego okresu są w księdze" + of + ", a nie ma ich w tej deklaracji:\r" + typed
                + "\r\rJeżeli wpisano je tam przez pomyłkę, wpisz je tutaj i usuń tam." + goOn;
    if (const QString unpaid = documents(
            R"(SELECT k."Nr dowodu",k."Data wpisu",p."Termin",(SELECT sum(v."Vat") FROM )" + vatRows
                + R"( WHERE v."@IKsiega"=k."@I" AND v."Cel"<>0) FROM )" + entry + " JOIN " + former->schema
                + R"(."PLATNOSC" AS p ON p."@IDoc"=k."@I" WHERE p."Rodzaj"=1 AND p."ToPay">0 AND coalesce(p."Paid",0)=0
                      AND p."Termin" BETWEEN ?1 AND ?2 AND k."Data wpisu"<?3
                      AND EXISTS(SELECT 1 FROM )"
                + vatRows
                + R"( WHERE v."@IKsiega"=k."@I" AND v."Cel"<>0 AND v."Data Vat"<?3) ORDER BY p."Termin",k."@I")",
            {from.addDays(-mostDaysOfGrace - 1), to.addDays(1 - leastDaysOfGrace), from},
            [&](QDate due) { return graceEnd(due) >= from && graceEnd(due) <= to; });
        !unpaid.isEmpty() && from.year() >= 2013)
        questions << "Od tych zakupów" + of + ", odliczono VAT, a w tym okresie minął czas na ich zapłatę:\r" + unpaid
                + "\r\rJeżeli nadal nie są zapłacone, oddaj ich VAT: wpisz go ze znakiem minus jako \"Korektę podatku "
                  "od pozostałych zakupów\"."
                + goOn;
    return questions;
}
