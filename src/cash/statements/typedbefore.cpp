#include "cash/statements/typedbefore.h"

#include "base/formats.h"
#include "cash/bookable.h"
#include "cash/itempayments.h"
#include "core/detailrows.h"
#include "core/firstlines.h"
#include "core/messages.h"
#include "core/opendatabase.h"
#include "core/typedrows.h"
#include <map>

namespace {

struct TypedPayment {
    int item = 0; ///< of the report; 0: it stands in its document alone
    int payment = 0, document = 0;
    QString name; ///< of the document, or of who paid
    int contractor = 0;
    QDate day;
    Currency amount; ///< above 0 it was received
};

constexpr int month = 31; ///< it may have been typed with the day when it was due

std::vector<TypedPayment> typedItems(const StatementReport &report)
{
    std::vector<TypedPayment> typed;
    for (const auto &[item, day, amount, contractor, name] : rowsOf<int, QDate, Currency, int, QString>(
             QString(R"(SELECT k."@I",substr(k."Data",1,10),k."Obrot_WN"-k."Obrot_MA",k."@IKontrah",
                               (SELECT c."Skrot" FROM %1 c WHERE c."@I"=k."@IKontrah")
                        FROM firm."KP" k JOIN firm."KASA" r ON r."@I"=k."@IKB"
                        WHERE r."%2"=?2 AND k."Data">=?3 AND k."Data"<?4 AND coalesce(k."@F7",0)<>?1
                          AND k."@Wyciag" IS NULL ORDER BY k."@I")")
                 .arg(sqlNameOf("KONTRAH"), report.ofBank ? "@IBankAcc" : "@IKasa"),
             {ReadFromStatement, report.owner, report.from.date(), report.to.date().addDays(1)}))
        typed.push_back({.item = item, .name = name, .contractor = contractor, .day = day, .amount = amount});
    return typed;
}

std::vector<TypedPayment> paidDocuments(const StatementReport &report)
{
    std::vector<TypedPayment> typed;
    for (const int side : {0, 1})
        for (const auto &[payment, document, number, contractor, day, amount] :
             rowsOf<int, int, QString, int, QDate, Currency>(
                 R"(SELECT A."@I",A."@IDoc",B."Nr dowodu",A."@IKontrah",A."Data",A."Paid"
                    FROM firm."PLATNOSC" A JOIN firm."KSIEGA" B ON B."@I"=A."@IDoc"
                    WHERE A."Data" BETWEEN ?1 AND ?2 AND )"
                     + bookableCondition(cashReport(report.id), {.side = side, .ofReport = false})
                     + R"( ORDER BY A."@I")",
                 {report.from.date().addDays(-month), report.to.date().addDays(month)}))
            typed.push_back({.payment = payment,
                             .document = document,
                             .name = number,
                             .contractor = contractor,
                             .day = day,
                             .amount = side == 0 ? amount : -amount});
    return typed;
}

/// How many days apart they are the same; below 0: they aren't. Where one of them names nobody, only over a weekend.
int daysApart(const TypedPayment &typed, const PlannedPayment &payment)
{
    const bool isNamed = typed.payment > 0 && payment.document > 0; // a file that names documents tells which it pays
    if (payment.readBefore || isNamed || typed.amount != payment.entry.amount)
        return -1;
    if (typed.contractor <= 0 || payment.contractor <= 0)
        return 3;
    return typed.contractor == payment.contractor ? month : -1;
}

/// By the place of the payment in the plan. The nearest days come first, and each is only one.
std::map<size_t, TypedPayment> recognise(const StatementPlan &plan, std::vector<TypedPayment> typed)
{
    std::map<size_t, TypedPayment> same;
    for (int days = 0; days <= month; ++days)
        for (size_t i = 0; i < plan.size(); ++i) {
            const auto found = std::ranges::find_if(typed, [&](const TypedPayment &one) {
                return daysApart(one, plan[i]) >= days && std::abs(one.day.daysTo(plan[i].entry.date.date())) == days;
            });
            if (same.contains(i) || found == typed.end())
                continue;
            same.emplace(i, *found);
            typed.erase(found);
        }
    return same;
}

QString textOf(const TypedPayment &typed, const PlannedPayment &payment)
{
    const QDate day = payment.entry.date.date();
    return formatDate(typed.day) + ", " + formatAmount(typed.amount) + ' ' + typed.name
        + (typed.day == day ? QString() : " (w wyciągu " + formatDate(day) + ')');
}

} // namespace

void askAboutTyped(StatementPlan &plan, const StatementReport &report)
{
    std::vector<TypedPayment> typed = typedItems(report);
    std::ranges::copy(paidDocuments(report), std::back_inserter(typed));
    const std::map<size_t, TypedPayment> same = recognise(plan, std::move(typed));
    QStringList texts;
    for (const auto &[i, one] : same)
        texts << textOf(one, plan[i]);
    if (same.empty()
        || !userAgrees("Te płatności z wyciągu są już chyba wpisane w raporcie albo w swoich dokumentach:\r\n"
                       + firstLines(texts) + "\r\n\r\nCzy to te same? \"Nie\" wpisuje je jeszcze raz."))
        return;
    for (const auto &[i, one] : same) {
        PlannedPayment &payment = plan[i];
        if (one.item != 0) { // the next statement knows it, too
            updateRow("KP", one.item, {{"@Wyciag", toText(operationOf(payment.entry))}});
            payment.readBefore = true;
            continue;
        }
        payment.payment = one.payment;
        payment.document = one.document;
        payment.documentNumber = one.name;
        if (one.contractor > 0) {
            payment.contractor = one.contractor;
            payment.who = PlannedPayment::Who::Known;
        }
    }
}
