#include "ledger/cardchanges.h"

#include "base/formats.h"
#include "base/polish.h"
#include "contractors/kdm.h"
#include "core/exceptions.h"
#include "core/firstlines.h"
#include "core/messages.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "engine/othercomputers.h"
#include "ledger/closeddeclarations.h"

CardChanges::CardChanges(CurrentEntry &entry, EntryDetails &details) : m_entry(entry), m_details(details)
{
    QzTable &card = dataModule<TKDM>().KontrT;
    const auto read = [&card](QVariant (Field::*value)() const) {
        const QVariant paysVat = (card["PlatnikVat"].*value)(), mode = (card["Kiedy vat"].*value)();
        return Card{card["@I"].asInteger(), paysVat.isNull() || paysVat.toBool(),
                    mode.isNull() ? std::nullopt : std::optional(mode.toInt())};
    };
    card.on.beforePost += [this, &card, read] {
        m_before.reset();
        if (const Card before = read(&Field::oldValue);
            card.state() == DatasetState::Edit && before != read(&Field::value))
            m_before = before;
    };
    card.on.afterPost += [this, &card, read] {
        if (m_before) // the card is stored, whatever becomes of this
            showErrors([&] { follow(read(&Field::value), PolishUpperCase(card["Skrot"].asString())); });
        m_before.reset();
    };
}

/// Nothing for an entry whose way was chosen, or stays the usual one.
std::optional<int> CardChanges::modeFollowing(const Card &now, const Books &books, const EntryFields &entry) const
{
    const int year = entry.entered.year();
    const auto proposed = [&](const Card &card, Books::Method method) {
        return card.vatMode && isOffered(offeredVatModes(books, method, entry.kind, year), *card.vatMode)
            ? *card.vatMode
            : defaultVatMode(method, entry.kind, year, card.paysVat);
    };
    for (const Books::Method method : {books.methodOn(entry.day()), Books::Cash}) // earlier versions kept no such day
        if (const int wanted = proposed(now, method);
            entry.vatMode == proposed(*m_before, method) && entry.vatMode != wanted)
            return wanted;
    return {};
}

void CardChanges::follow(const Card &now, const QString &name)
{
    const Books books = BooksOfFirm();
    QzTable &entries = m_entry.tblKsiega;
    const bool isTyping = entries.isEditing();
    if (isTyping && entries["@IKontrah"].asInteger() == now.contractor)
        if (const auto mode = modeFollowing(now, books,
                                            {.kind = m_entry.Kind(),
                                             .entered = entries["Data wpisu"].asDate(),
                                             .issued = entries["Data wystawienia"].asDate(),
                                             .vatMode = entries["Sposob rozlicz. vat"].asInteger()}))
            entries["Sposob rozlicz. vat"] = *mode;

    QList<std::pair<int, int>> open; // with their new mode
    QStringList openLines, closedLines;
    for (const auto &[entry, kind, entered, issued, mode, number] : rowsOf<int, EntryKind, QDate, QDate, int, QString>(
             R"(SELECT "@I","Rodzaj","Data wpisu","Data wystawienia","Sposob rozlicz. vat","Nr dowodu"
                FROM firm."KSIEGA" WHERE "@IKontrah"=?1 AND "@I"<>?2 AND coalesce("KorektaVat",0)=0
                  AND ("Data wpisu">=?3 OR coalesce("Do zaplaty",0)<>0) ORDER BY "Data wystawienia","@I")",
             {now.contractor, isTyping ? m_entry.id() : 0, QDate(WorkingPeriodBegin().year(), 1, 1)})) {
        const auto wanted =
            modeFollowing(now, books, {.kind = kind, .entered = entered, .issued = issued, .vatMode = mode});
        if (!wanted)
            continue;
        const std::set<QDate> days = m_details.VatDaysChangedBy(entry, *wanted);
        const QString line = "- " + number + " z " + formatDate(issued) + ": ";
        if (std::ranges::any_of(days, IsVatClosed)) {
            closedLines << line + vatMode(*wanted).name;
        } else if (!days.empty()) {
            openLines << line + vatMode(*wanted).name;
            open.emplace_back(entry, *wanted);
        }
    }
    if (!closedLines.isEmpty())
        WarningMsg(
            "Według zmienionej karty kontrahenta " + name
            + " VAT z tych dokumentów rozlicza się inaczej, ale należy do zamkniętego okresu, więc pozostaje bez "
              "zmian:\r"
            + firstLines(closedLines)
            + "\r\rSprawdź, czy jest we właściwej deklaracji. Jeżeli nie, zaznacz w dokumencie na zakładce "
              "Rozliczenie VAT pole Korekta VAT i wpisz datę rozliczenia.");
    // Who pays VAT was wrong before, but another usual way may be meant for new documents only.
    const Answer usual = now.paysVat != m_before->paysVat ? Answer::Yes : Answer::No;
    if (open.isEmpty()
        || ConfirmMsg("Według zmienionej karty kontrahenta " + name + " VAT z tych dokumentów rozlicza się inaczej:\r"
                          + firstLines(openLines) + "\r\rZmienić to w nich?",
                      Buttons::YesNo, usual)
            != Answer::Yes)
        return;
    QList<int> changed;
    for (const auto &[entry, mode] : std::as_const(open))
        changed << entry;
    Transaction together(database(), database().firmFolder());
    refuseTypedRows(database(), database().firmFolder(), "KSIEGA", changed);
    for (const auto &[entry, mode] : std::as_const(open))
        m_details.SettleVatBy(entry, mode);
    together.commit();
    entries.ShowWritten();
}
