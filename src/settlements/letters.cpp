#include "settlements/letters.h"

#include <map>
#include <set>

using enum LetterKind;

QString ratesText(const InterestRules &rules, QDate due, QDate paid)
{
    QStringList texts;
    Currency last;
    for (QDate day = paid.addDays(1 - DaysLate(due, paid, rules.freeDays)); day <= paid; day = day.addDays(1))
        if (const InterestRate *rate = rateOn(rules.rates, day); rate && rate->percent != last) {
            last = rate->percent;
            texts << last.toString(0).replace('.', ',');
        }
    return texts.join("; ");
}

bool mayHaveNote(const SettlementItem &item)
{
    return item.side == 0 && !item.isFree() && !item.paid.isZero() && item.setOff == 0 && !item.hasNote;
}

bool isAbout(QDate letter, QDate due, QDate paid)
{
    return letter.isValid() && due.isValid() && due < letter && (!paid.isValid() || paid > letter);
}

QString isAboutSql(const QString &letter, const QString &payment)
{
    return QString(R"((%2."Termin"<%1 AND (coalesce(%2."Paid",0)=0 OR %2."Data" IS NULL OR %2."Data">%1)))")
        .arg(letter, payment);
}

QString interestNoteMark(Currency interest, Currency paid)
{
    return paid <= 0 ? "O" : paid < interest ? "U" : "Z";
}

QString interestNoteMarkSql(const QString &interest, const QString &paid)
{
    return QString("CASE WHEN coalesce(%2,0)<=0 THEN 'O' WHEN %2<%1 THEN 'U' ELSE 'Z' END").arg(interest, paid);
}

namespace {

using Partners = std::map<int, const SettlementItem *>;

std::optional<LetterLine> lineFor(const SettlementItem &item, const LetterTerms &terms, const InterestRules &rules,
                                  const Partners &partners)
{
    LetterLine line{.document = item.document,
                    .payment = item.id,
                    .side = item.side,
                    .number = item.number,
                    .issued = item.isFree() ? item.paidOn : item.issued,
                    .due = item.due,
                    .amount = item.toPay.foreign};
    const auto addInterest = [&](QDate until) {
        line.daysLate = DaysLate(item.due, until, rules.freeDays);
        line.interest = CalcLateInterest(rules, line.amount, item.due, until);
        line.rates = ratesText(rules, item.due, until);
    };
    switch (terms.kind) {
    case Reminder:
    case Demand:
    case Uncollectable:
        if (item.side != 0 || !item.isOverdue(terms.day))
            return {};
        addInterest(terms.day);
        if (terms.kind != Demand)
            line.interest = 0;
        return line;
    case InterestNote:
        if (!mayHaveNote(item))
            return {};
        line.paidOn = item.paidOn;
        addInterest(item.paidOn);
        return line.interest > 0 ? std::optional(line) : std::nullopt;
    case Balance: {
        const Currency balance = item.balance(terms.day).foreign;
        if (balance.isZero())
            return {};
        line.side = balance > 0 ? 0 : 1;
        line.amount = balance.abs();
        return line;
    }
    case Compensation: {
        const auto partner = partners.find(item.setOff);
        if (item.side != 0 || item.paidOn != terms.day || partner == partners.end()
            || partner->second->setOff != item.id)
            return {};
        line.amount = item.paid.foreign;
        line.paidOn = item.paidOn;
        line.otherNumber = partner->second->number;
        line.otherIssued = partner->second->issued;
        return line;
    }
    }
    return {};
}

} // namespace

std::vector<Letter> composeLetters(const SettlementItems &items, const LetterTerms &terms, const InterestRules &rules)
{
    Partners partners;
    for (const SettlementItem &item : items)
        if (item.setOff != 0)
            partners[item.id] = &item;

    std::vector<Letter> letters;
    std::map<std::pair<int, int>, size_t> places; ///< by contractor and currency
    std::set<int> setOffDocuments;
    for (const SettlementItem &item : items) {
        const auto line = lineFor(item, terms, rules, partners);
        if (!line)
            continue;
        const auto [place, isNew] = places.try_emplace({item.contractor, item.currency}, letters.size());
        if (isNew)
            letters.push_back({.contractor = item.contractor, .currency = item.currency});
        Letter &letter = letters[place->second];
        letter.lines.push_back(*line);
        letter.amount += line->side == 0 ? line->amount : -line->amount;
        letter.interest += line->interest;
        if (terms.kind == InterestNote)
            letter.interestPln += CalcLateInterest(rules, item.toPay.pln, item.due, item.paidOn);
        if (terms.kind == Compensation)
            setOffDocuments.insert({item.document, partners.at(item.setOff)->document});
    }
    for (const SettlementItem &item : items)
        if (setOffDocuments.contains(item.document))
            if (const auto place = places.find({item.contractor, item.currency}); place != places.end())
                letters[place->second].remains += item.balance(terms.day).foreign;
    return letters;
}
