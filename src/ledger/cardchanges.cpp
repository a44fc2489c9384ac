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
        const auto of = [&](const char *column) { return (card[column].*value)(); };
        const QVariant paysVat = of("PlatnikVat"), mode = of("Kiedy vat");
        return Card{card["@I"].asInteger(), paysVat.isNull() || paysVat.toBool(),
                    mode.isNull() ? std::nullopt : std::optional(mode.toInt()),
                    of("Kraj").toInt() > 0 && !of("Nip").toString().isEmpty()};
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

/// Such a day belongs to one document.
static bool isDayTyped(int mode)
{
    return vatMode(mode).date == VatMode::DateOf::Settlement;
}

/// None for what was chosen otherwise in the entry.
ColumnValues CardChanges::changesOf(const Entry &entry, const Card &now, const Books &books) const
{
    ColumnValues changes;
    const int year = entry.entered.year();
    const auto proposed = [&](const Card &card, Books::Method method) {
        return card.vatMode && isOffered(offeredVatModes(books, method, entry.kind, year), *card.vatMode)
            ? *card.vatMode
            : defaultVatMode(method, entry.kind, year, card.paysVat);
    };
    for (const Books::Method method : {books.methodOn(entry.day()), Books::Cash}) // earlier versions kept no such day
        if (const int wanted = proposed(now, method); changes.isEmpty() && entry.vatMode == proposed(*m_before, method)
            && entry.vatMode != wanted && !isDayTyped(entry.vatMode) && !isDayTyped(wanted))
            changes.emplaceBack("Sposob rozlicz. vat", wanted);
    if (const char *mark = euServiceMark(entry);
        mark && entry.isEuService == m_before->hasEuNumber && entry.isEuService != now.hasEuNumber)
        changes.emplaceBack(mark, now.hasEuNumber);
    return changes;
}

/// "data zapłaty, pole W.św.usł. zaznaczone"
static QString inWords(const ColumnValues &changes)
{
    QStringList words;
    for (const auto &[column, value] : changes)
        words << (column == u"Sposob rozlicz. vat" ? QString(vatMode(value.toInt()).name)
                                                   : QString("pole %1 %2")
                                                         .arg(column == u"WewExpUsl" ? "W.św.usł." : "art.28b",
                                                              value.toBool() ? "zaznaczone" : "puste"));
    return words.join(", ");
}

/// The entry being typed follows unasked, as when its contractor is chosen.
void CardChanges::changeTyped(const Card &now, const Books &books)
{
    QzTable &entries = m_entry.tblKsiega;
    if (!entries.isEditing() || entries["@IKontrah"].asInteger() != now.contractor)
        return;
    const Entry typed{{.kind = m_entry.Kind(),
                       .entered = entries["Data wpisu"].asDate(),
                       .issued = entries["Data wystawienia"].asDate(),
                       .vatMode = entries["Sposob rozlicz. vat"].asInteger()},
                      entries["WewExpUsl"].asBoolean() || entries["ImpUsl28b"].asBoolean()};
    for (const auto &[column, value] : changesOf(typed, now, books))
        entries[column].setValue(value);
}

/// Those of the working year, and older ones that nobody has paid yet.
std::pair<CardChanges::Changes, CardChanges::Changes> CardChanges::changesOfStored(const Card &now,
                                                                                   const Books &books) const
{
    Changes open, closed;
    for (const auto &[id, kind, entered, issued, mode, isEuService, number] :
         rowsOf<int, EntryKind, QDate, QDate, int, bool, QString>(
             R"(SELECT "@I","Rodzaj","Data wpisu","Data wystawienia","Sposob rozlicz. vat",
                       CASE WHEN "WewExpUsl"=1 OR "ImpUsl28b"=1 THEN 1 ELSE 0 END,"Nr dowodu"
                FROM firm."KSIEGA" WHERE "@IKontrah"=?1 AND "@I"<>?2 AND coalesce("KorektaVat",0)=0
                  AND ("Data wpisu">=?3 OR coalesce("Do zaplaty",0)<>0) ORDER BY "Data wystawienia","@I")",
             {now.contractor, m_entry.tblKsiega.isEditing() ? m_entry.id() : 0,
              QDate(WorkingPeriodBegin().year(), 1, 1)})) {
        const Entry entry{{.kind = kind, .entered = entered, .issued = issued, .vatMode = mode}, isEuService};
        const ColumnValues changes = changesOf(entry, now, books);
        if (changes.isEmpty())
            continue;
        std::set<QDate> days = m_details.VatDaysChangedBy(id, changes);
        if (changes.back().first == u"ImpUsl28b") // its register rows are the same, but not the declaration
            for (const VatRow &row : VatRowsOf(id))
                days.insert(row.date);
        if (days.empty() && now.vatMode != m_before->vatMode) // another usual way may be meant for new documents only
            continue;
        Changes &all = std::ranges::any_of(days, IsVatClosed) ? closed : open;
        all.entries.emplace_back(id, changes);
        if (!days.empty()) // else nothing depends on it yet
            all.lines << "- " + number + " z " + formatDate(issued) + ": " + inWords(changes);
    }
    return {open, closed};
}

void CardChanges::follow(const Card &now, const QString &name)
{
    const Books books = BooksOfFirm();
    changeTyped(now, books);
    const auto [open, closed] = changesOfStored(now, books);
    if (!closed.entries.isEmpty())
        WarningMsg(
            "Według zmienionej karty kontrahenta " + name
            + " VAT z tych dokumentów rozlicza się inaczej, ale należy do zamkniętego okresu, więc pozostaje bez "
              "zmian:\r"
            + firstLines(closed.lines)
            + "\r\rSprawdź, czy jest we właściwej deklaracji. Jeżeli nie, zaznacz w dokumencie na zakładce "
              "Rozliczenie VAT pole Korekta VAT i wpisz datę rozliczenia.");
    const bool isOnlyUsual = now.paysVat == m_before->paysVat && now.hasEuNumber == m_before->hasEuNumber;
    if (open.entries.isEmpty()
        || (!open.lines.isEmpty()
            && ConfirmMsg("Według zmienionej karty kontrahenta " + name
                              + " VAT z tych dokumentów rozlicza się inaczej:\r" + firstLines(open.lines)
                              + "\r\rZmienić to w nich?",
                          Buttons::YesNo, isOnlyUsual ? Answer::No : Answer::Yes)
                != Answer::Yes))
        return;
    QList<int> changed;
    for (const auto &[entry, changes] : open.entries)
        changed << entry;
    Transaction together(database(), database().firmFolder());
    refuseTypedRows(database(), database().firmFolder(), "KSIEGA", changed);
    for (const auto &[entry, changes] : open.entries) {
        UpdateRow("KSIEGA", entry, changes);
        m_details.RebuildVatRows(entry);
    }
    together.commit();
    m_entry.tblKsiega.ShowWritten();
}
