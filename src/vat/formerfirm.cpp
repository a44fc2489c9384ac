#include "vat/formerfirm.h"

#include "base/formats.h"
#include "core/firstlines.h"
#include "core/opendatabase.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "vat/baddebts.h"
#include <QRegularExpression>
#include <map>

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

/// "- FS 99 z 25-02-2014: 800,00 zł"
QString lineOf(const QString &number, QDate date, Currency vat)
{
    return "- " + number + " z " + formatDate(date) + ": " + formatMoney(vat);
}

/// Purchases whose deducted VAT changes in a period, as a part of them is overdue or was paid after that.
struct Overdue {
    QStringList unpaid, paid;
};

Overdue overdueOf(const FormerFirm &former, PeriodDays period)
{
    const QString deducted = "(SELECT sum(v.\"Vat\") FROM " + former.schema
        + R"(."KSIEGVAT" AS v WHERE v."@IKsiega"=k."@I" AND v."Cel"<>0 AND coalesce(v."Debt",0)=0 AND v."Data Vat"<?3))";
    struct Purchase {
        QString number;
        QDate entered;
        DebtDocument document;
    };
    std::map<int, Purchase> purchases;
    for (const auto &[entry, kind, mode, number, entered, vat, side, toPay, due, paid] :
         rowsOf<int, EntryKind, int, QString, QDate, Currency, int, Currency, QDate, QDate>(
             R"(SELECT k."@I",k."Rodzaj",k."Sposob rozlicz. vat",k."Nr dowodu",k."Data wpisu",)" + deducted
                 + R"(,p."Rodzaj",p."ToPay",p."Termin",CASE WHEN coalesce(p."Paid",0)<>0 THEN p."Data" END
                      FROM )"
                 + former.schema + R"(."KSIEGA" AS k JOIN )" + former.schema + R"(."PLATNOSC" AS p ON p."@IDoc"=k."@I"
                      WHERE k."Data wpisu"<?3 AND k."@I" IN (SELECT "@IDoc" FROM )"
                 + former.schema + R"(."PLATNOSC" WHERE "Rodzaj"=1 AND (coalesce("Paid",0)=0 OR "Data">="Termin")
                        AND ("Termin" BETWEEN ?1 AND ?2 OR "Data" BETWEEN ?3 AND ?4))
                      ORDER BY k."@I",p."@I")",
             {period.from.addDays(-mostDaysOfGrace), period.to.addDays(-leastDaysOfGrace), period.from, period.to})) {
        if (vat.isZero() || !isCorrectedWhenUnpaid(kind, mode))
            continue;
        Purchase &purchase = purchases.try_emplace(entry, number, entered).first->second;
        purchase.document.instalments.push_back({toPay, due, paid, side});
        purchase.document.rows = {{{.purpose = Purpose::So}, {0, vat, vat}, entered}};
    }
    Overdue found;
    for (const auto &[entry, purchase] : purchases) {
        const auto takenBack = [&document = purchase.document](QDate day) {
            const std::vector<VatRow> rows = badDebtRows(std::array{document}, day);
            return rows.empty() ? Currency() : -rows.front().amounts.vat;
        };
        const Currency more = takenBack(period.to) - takenBack(period.from.addDays(-1));
        if (!more.isZero())
            (more > 0 ? found.unpaid : found.paid) << lineOf(purchase.number, purchase.entered, more.abs());
    }
    return found;
}

} // namespace

QStringList doubtsAboutFormerFirm(const Vat7Row &closing)
{
    const QDate from = closing.period.from(), to = closing.period.to();
    const auto former = formerFirm(closing.period);
    if (!former)
        return {};
    QStringList doubts;
    const QString of = " firmy " + former->name + ", która ma ten sam NIP";
    const bool isFirst = former->last.to().addDays(1) == from
        && !hasRows(R"(firm."VAT7" WHERE "Rok"*12+"Miesiac"<?1)", {from.year() * 12 + from.month() - 1});
    if (isFirst && former->surplus > 0 && former->surplus != closing.figures.Vz_poprz)
        doubts << "Ostatnia deklaracja" + of + " (" + former->last.text() + "), przenosi na następny okres "
                + formatMoney(former->surplus) + ", a w tej deklaracji nadwyżka z poprzedniej wynosi "
                + formatMoney(closing.figures.Vz_poprz)
                + ".\r\rJeżeli to ta sama działalność, wpisz ją na zakładce \"Podatek naliczony\" (F6).";
    QStringList typed;
    for (const auto &[number, entered, vat] : rowsOf<QString, QDate, Currency>(
             R"(SELECT k."Nr dowodu",k."Data wpisu",sum(v."Vat") FROM )" + former->schema + R"(."KSIEGA" AS k JOIN )"
                 + former->schema + R"(."KSIEGVAT" AS v ON v."@IKsiega"=k."@I"
                      WHERE k."Data wpisu" BETWEEN ?1 AND ?2 AND v."Data Vat" BETWEEN ?1 AND ?2
                      GROUP BY k."@I",k."Nr dowodu",k."Data wpisu" ORDER BY k."Data wpisu",k."@I")",
             {from, to}))
        typed << lineOf(number, entered, vat);
    if (!typed.isEmpty())
        doubts << "Te dokumenty z tego okresu są w księdze" + of + ", a nie ma ich w tej deklaracji:\r"
                + firstLines(typed) + "\r\rJeżeli wpisano je tam przez pomyłkę, wpisz je tutaj i usuń tam.";
    constexpr int firstYear = 2013;
    const Overdue overdue = from.year() < firstYear ? Overdue{} : overdueOf(*former, {from, to});
    if (!overdue.unpaid.isEmpty())
        doubts << "Od tych zakupów" + of + ", odliczono VAT, a w tym okresie minął czas na ich zapłatę:\r"
                + firstLines(overdue.unpaid)
                + "\r\rJeżeli nadal nie są zapłacone, oddaj ich VAT: wpisz go ze znakiem minus jako \"Korektę podatku "
                  "od pozostałych zakupów\".";
    if (!overdue.paid.isEmpty())
        doubts << "Za te zakupy" + of + ", zapłacono w tym okresie, już po terminie korekty VAT od złych długów:\r"
                + firstLines(overdue.paid)
                + "\r\rJeżeli ten VAT był oddany, odlicz go znów: wpisz go jako \"Korektę podatku od pozostałych "
                  "zakupów\".";
    return doubts;
}
