#include "firms/earliercard.h"

#include "base/dates.h"
#include "core/detailrows.h"
#include "core/fieldhelpers.h"
#include "core/messages.h"
#include "core/opendatabase.h"
#include "core/qztable.h"
#include "core/session.h"
#include <vector>

namespace {

/// New ones go to the end: the cards that were remembered before have none.
const QStringList settings{"Ubezp. E.",
                           "Ubezp. R.",
                           "Ubezp. C.",
                           "Ubezp. W.",
                           "Ubezp. Z.",
                           "Podstawa E-R",
                           "Podstawa C-W",
                           "Podstawa Zdr",
                           "PStInd",
                           "Obnizone_podstawy_ERCW",
                           "ZusDataZapl",
                           "Ilosc_skladek",
                           "Ilosc_skladek_zdrow",
                           "Skl_wypadk_proc",
                           "CzyZUS53",
                           "Kwota_wolna",
                           "Ograniczenie_podatku",
                           "EwidencjaSkladekZUS",
                           "DataStartZus"};

struct EarlierCard {
    QDate until;
    QStringList values; ///< of `settings`
};

/// "Until" of a card that was corrected because it had never been true: no month asks for it.
const QDate neverTrue(1900, 1, 1);

/// The register of payments tells by itself when it begins, but not when it was given up.
bool isOfRegister(const QString &setting)
{
    return setting == "EwidencjaSkladekZUS" || setting == "DataStartZus";
}

QStringList settingsOf(const Row &owner)
{
    QStringList values;
    for (const QString &name : settings) {
        const RowValue value = owner[name];
        const bool isOff = value.value().typeId() == QMetaType::Bool && !value.asBoolean(); // empty is off
        values << (isOff ? QString() : value.asString());
    }
    return values;
}

/// Whether the earlier card needn't be remembered beside the present one.
bool saysTheSame(const QStringList &earlier, const QStringList &now)
{
    for (qsizetype i = 0; i < settings.size(); ++i)
        if (earlier.value(i) != now[i] && !(isOfRegister(settings[i]) && earlier.value(i).isEmpty()))
            return false;
    return true;
}

/// "2014-06-30;true;…", a line each, in their order.
std::vector<EarlierCard> earlierCards(const Row &owner)
{
    std::vector<EarlierCard> cards;
    for (const QString &line : owner["@CardBefore"].asString().split('\n', Qt::SkipEmptyParts)) {
        QStringList values = line.split(';');
        const QDate until = QDate::fromString(values.takeFirst(), Qt::ISODate);
        cards.push_back({until, values});
    }
    return cards;
}

QString toText(const std::vector<EarlierCard> &cards)
{
    QStringList lines;
    for (const EarlierCard &card : cards)
        lines << card.until.toString(Qt::ISODate) + ';' + card.values.join(';');
    return lines.join('\n');
}

Row rowBeforeEdit(const QzTable &owner)
{
    Row before;
    for (const QString &name : settings + QStringList{"@CardBefore"})
        before.set(name, owner[name].oldValue());
    return before;
}

/// Whether months before this one were reckoned, and whether one of them is closed.
enum class Reckoned { None, Open, Closed };
Reckoned reckonedBefore(int owner, QDate month)
{
    Reckoned found = Reckoned::None;
    for (const char *table : {"PIT5", "PIT28"})
        for (const Row &row : StoredRows(table, R"("@IOwner"=?1 AND "@Data"<?2)", {owner, month}))
            found = std::max(found, row["Closed"].asBoolean() ? Reckoned::Closed : Reckoned::Open);
    return found;
}

/// Nothing where no earlier month was reckoned.
std::optional<bool> holdsOnlyFrom(QDate month, int owner)
{
    const Reckoned reckoned = reckonedBefore(owner, month);
    if (reckoned == Reckoned::None)
        return {};
    const Answer answer = ConfirmMsg(
        QString("Zmieniono składki ZUS albo podatek na karcie właściciela. Czy to, co wpisano, obowiązuje dopiero od "
                "%1 %2?\r\r\"Tak\" - wcześniejsze miesiące zostają przy tym, co było na karcie, także po "
                "otwarciu ich deklaracji.\r\"Nie\" - karta była błędna, więc wszystkie niezamknięte deklaracje będą "
                "obliczone na nowo.\r\"Anuluj\" - powrót do karty. Inny miesiąc wybiera data bieżąca (F12).")
            .arg(MonthName(month.month(), MonthCase::Genitive))
            .arg(month.year()),
        Buttons::YesNoCancel, reckoned == Reckoned::Closed ? Answer::Yes : Answer::No);
    if (answer != Answer::Yes && answer != Answer::No)
        throw AbortError();
    return answer == Answer::Yes;
}

/// Whoever types the card that he had corrected again may only take the correction back: then no month has that.
bool takesCorrectionBack(const std::vector<EarlierCard> &cards, const QStringList &now)
{
    return !cards.empty() && cards.front().until == neverTrue && saysTheSame(cards.front().values, now)
        && ConfirmMsg("Karta właściciela jest znowu taka jak przed ostatnią poprawką. Czy tamta poprawka była "
                      "pomyłką?\r\r\"Tak\" - wszystkie niezamknięte miesiące będą obliczone jak przed nią.\r\"Nie\" - "
                      "program zapyta, od kiedy obowiązuje to, co wpisano.",
                      Buttons::YesNo, Answer::Yes)
        == Answer::Yes;
}

} // namespace

Row cardOn(const Row &owner, QDate day)
{
    Row card = owner;
    for (const EarlierCard &earlier : earlierCards(owner))
        if (day <= earlier.until) {
            for (qsizetype i = 0; i < std::min(settings.size(), earlier.values.size()); ++i)
                if (const QString &value = earlier.values[i]; !value.isEmpty())
                    card.set(settings[i], value);
                else if (!isOfRegister(settings[i]))
                    card.set(settings[i], QVariant());
            break;
        }
    return card;
}

/// After the card was changed: what of it holds for earlier months.
static void noteChange(std::vector<EarlierCard> &cards, const Row &before, const QStringList &now, int owner)
{
    if (takesCorrectionBack(cards, now)) {
        cards.erase(cards.begin());
        return;
    }
    const QDate month = StartOfMonthDate(WorkingDate()), until = month.addDays(-1);
    const auto onlyFrom = holdsOnlyFrom(month, owner);
    if (!onlyFrom)
        return;
    if (*onlyFrom) {
        const QStringList values = settingsOf(cardOn(before, until));
        std::erase_if(cards, [until](const EarlierCard &card) { return card.until >= until; });
        cards.push_back({until, values});
    } else {
        std::erase_if(cards, [](const EarlierCard &card) { return card.until == neverTrue; });
        cards.insert(cards.begin(), {neverTrue, settingsOf(before)});
    }
}

void keepEarlierCard(QzTable &owner)
{
    if (owner.state() != DatasetState::Edit || owner.Silent())
        return;
    const QStringList now = settingsOf(CurrentRow(owner));
    const Row before = rowBeforeEdit(owner);
    std::vector<EarlierCard> cards = earlierCards(before);
    if (!saysTheSame(settingsOf(before), now))
        noteChange(cards, before, now, owner["@I"].asInteger());
    while (!cards.empty() && saysTheSame(cards.back().values, now)) // it was put back
        cards.pop_back();
    if (const QString text = toText(cards); text != before["@CardBefore"].asString())
        owner["@CardBefore"] = text;
}
