#include "maintenance/cardstate.h"

#include "base/formats.h"
#include "base/text.h"
#include "core/typedrows.h"
#include "firms/firmfiles.h"
#include "maintenance/sharedstate.h"

QString vatPeriodsOf(Database &general, int firm)
{
    QStringList lines;
    for (const auto &[from, to, vatPayer, quarterly, withAdvances, taxedShare] :
         rowsOf<QDate, QDate, bool, bool, bool, std::optional<Currency>>(
             general, R"(SELECT "Od","Do","EnableVat","Vat7K","Vat7D","ProcSO" FROM bin."VATTYPE" WHERE "@IFirma"=?1
                         ORDER BY "Od")",
             {firm})) {
        lines << "- od " + formatDate(from) + (to.isValid() ? " do " + formatDate(to) : QString())
                + (!vatPayer          ? ": nie jest płatnikiem VAT"
                       : quarterly    ? ": deklaracje kwartalne"
                       : withAdvances ? ": deklaracje kwartalne VAT-7D"
                                      : ": deklaracje miesięczne")
                + (taxedShare ? ", udział SO " + formatAmount(*taxedShare) + '%' : QString());
    }
    return lines.join("\r\n");
}

/// By names: each computer gives owners and accounts keys of its own.
static QString sharesOf(Database &general, int firm)
{
    QStringList lines;
    for (const auto &[owner, from, to, percent] : rowsOf<QString, QDate, QDate, double>(
             general, R"(SELECT o."Nazwisko"||' '||o."Imię",u."Od",u."Do",u."Udzial" FROM bin."UDZIAL" u
                         JOIN bin."PRZYCH" p ON p."@I"=u."@IPrzych" JOIN bin."OWNERS" o ON o."@I"=p."@IOwner"
                         WHERE p."@IFirma"=?1)",
             {firm}))
        lines << owner + ' ' + formatDate(from) + ' ' + formatDate(to) + ' ' + QString::number(percent);
    lines.sort();
    return lines.join(u'\n');
}

static QString accountsOf(Database &general, int firm)
{
    QStringList lines;
    for (const auto &[name, number] :
         rowsOf<QString, QString>(general, R"(SELECT "Nazwa","Konto" FROM bin."BANKACC" WHERE "@IFirma"=?1)", {firm}))
        lines << name + ' ' + StripSeparators(number);
    lines.sort();
    return lines.join(u'\n');
}

QStringList stateOfCard(Database &general, int firm)
{
    QStringList lines;
    for (const auto &[part, text] : {std::pair{"VATTYPE", vatPeriodsOf(general, firm)},
                                     {"UDZIAL", sharesOf(general, firm)},
                                     {"BANKACC", accountsOf(general, firm)}})
        lines << QString("@%1 %2").arg(part).arg(digestOf(text));
    return lines;
}

CardChange changeOfCard(const QString &part, int firm, const QString &books, Database &card, int archivedFirm)
{
    const auto lineOf = [&](const QStringList &state) { return state.filter('@' + part + ' ').value(0); };
    const auto [here, there] = lastNotedStates(books, folderOfFirm(firm));
    const QString notedHere = lineOf(here.split(u'\n')), notedThere = lineOf(there.split(u'\n'));
    if (notedHere.isEmpty())
        return {};
    return {true, lineOf(stateOfCard(database(), firm)) != notedHere,
            !notedThere.isEmpty() && lineOf(stateOfCard(card, archivedFirm)) != notedThere};
}
