/*
 * Carries a changed card of a contractor or of the firm over to the entries that took their way of
 * settling VAT from it. Handlers on both tables keep the state before a post; after it,
 * `followContractor` or `followMethod` makes a function that tells which columns of one entry
 * change. `changeTyped` applies it to the entry being edited, `changeStored` to stored ones, after
 * asking and in one transaction. An entry follows only where it still holds what the old state
 * would have given it, and entries that touch a closed VAT period are only reported.
 */
#include "ledger/cardchanges.h"

#include "base/formats.h"
#include "base/polish.h"
#include "contractors/kdm.h"
#include "core/exceptions.h"
#include "core/firstlines.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include "engine/othercomputers.h"
#include "ledger/closeddeclarations.h"

// The handlers keep `this` and nothing here detaches them, so the object has to live as long as
// these cards can be posted.
CardChanges::CardChanges(CurrentEntry &entry, EntryDetails &details) : m_entry(entry), m_details(details)
{
    QzTable &card = dataModule<TKDM>().KontrT;
    // Reads the same columns either as stored or as typed, so that both cards come about by the
    // same rules and can be compared.
    const auto read = [&card](QVariant (Field::*value)() const) {
        return cardOf([&](const char *column) { return (card[column].*value)(); });
    };
    card.on.beforePost += [this, &card, read] {
        // A post that fails doesn't get to `afterPost`, so what it left behind has to go before
        // the next one.
        m_before.reset();
        // New cards have no entries to follow, and changes that don't touch these fields, such as
        // an address, leave `m_before` empty, which keeps `afterPost` idle.
        if (const Card before = read(&Field::oldValue);
            card.state() == DatasetState::Edit && before != read(&Field::value))
            m_before = before;
    };
    card.on.afterPost += [this, &card, read] {
        if (m_before) // the card is stored, whatever becomes of this
            showErrors([&] { followContractor(read(&Field::value), PolishUpperCase(card["Skrot"].asString())); });
        // Not earlier: `followContractor` and `changesByCard` read `m_before` while they go
        // through the entries.
        m_before.reset();
    };
    QzTable &firm = DM().FirmT;
    firm.on.beforePost += [this, &firm] {
        m_booksBefore.reset();
        // Has to be read before the post, as long as the old method is still the stored one. Cards
        // of other firms don't concern the open ledger.
        if (firm.state() == DatasetState::Edit && firm["@I"].asInteger() == session().firm().number)
            m_booksBefore = BooksOfFirm();
    };
    firm.on.afterPost += [this] {
        if (const auto before = std::exchange(m_booksBefore, {}))
            showErrors([&] { followMethod(*before, BooksOfFirm()); });
    };
}

// A card on which "PlatnikVat" was never set counts as that of a VAT payer. An EU number needs
// both a country above 0 and a tax number. `changesOfStored` applies the same rules to its own
// query, so the two have to be changed together.
CardChanges::Card CardChanges::cardOf(const std::function<QVariant(const char *column)> &column)
{
    const QVariant stored = column("PlatnikVat"), mode = column("Kiedy vat");
    const bool paysVat = stored.isNull() || stored.toBool(), hasNumber = !column("Nip").toString().isEmpty();
    return {column("@I").toInt(), paysVat, mode.isNull() ? std::nullopt : std::optional(mode.toInt()),
            column("Kraj").toInt() > 0 && hasNumber, !paysVat && !hasNumber};
}

// Asks the rule for new entries what it would choose with this card and these books. Comparing two
// such answers shows what a card change means for an entry.
int CardChanges::proposedVatMode(const Entry &entry, const Card &card, const Books &books)
{
    return vatModeFor(entry,
                      {.books = books,
                       .contractor = {.vatMode = card.vatMode},
                       .contractorPaysVat = card.paysVat,
                       .event = {.vatMode = entry.vatModeOfEvent}});
}

/// None for what was chosen otherwise in the entry, or belongs to it alone, as a typed day does.
static ColumnValues changedVatMode(const EntryFields &entry, int proposedBefore, int proposed)
{
    // If the old card gave 1 and the new one gives 2, an entry with 1 gets 2, while one with 3 was
    // chosen by hand and stays.
    const auto isDayTyped = [](int mode) { return vatMode(mode).date == VatMode::DateOf::Settlement; };
    if (entry.vatMode != proposedBefore || entry.vatMode == proposed || isDayTyped(entry.vatMode)
        || isDayTyped(proposed))
        return {};
    return {{"Sposob rozlicz. vat", proposed}};
}

ColumnValues CardChanges::changesByCard(const Entry &entry, const Books &books) const
{
    // Matters for the entry being typed, which may belong to somebody else; the query for stored
    // ones already asks for the contractor.
    if (entry.card.contractor != m_before->contractor)
        return {};
    Books onCash = books; // earlier versions didn't keep until when
    onCash.method = Books::Cash;
    onCash.methodsBefore.clear();
    ColumnValues changes;
    // The books as they are come first. Only if they yield no change is the entry tried as if the
    // cash method had held all the time, which recognises entries whose way dates from it.
    for (const Books &then : {books, onCash})
        if (changes.isEmpty())
            changes = changedVatMode(entry, proposedVatMode(entry, *m_before, then),
                                     proposedVatMode(entry, entry.card, then));
    // The mark follows only if it agreed with the old card and disagrees with the new one. It has
    // to be appended last, since `changesOfStored` looks for it at the end.
    if (const char *mark = euServiceMark(entry);
        mark && entry.isEuService == m_before->hasEuNumber && entry.isEuService != entry.card.hasEuNumber)
        changes.emplaceBack(mark, entry.card.hasEuNumber);
    return changes;
}

ColumnValues CardChanges::changesByMethod(const Entry &entry, const Changes &open, const Books &before,
                                          const Books &now)
{
    Entry then = entry, following = entry;
    if (entry.kind == EntryKind::Purchase && entry.corrected > 0) {
        // A correction of a purchase goes by the method of the document it corrects, so both
        // copies start from that one's method.
        then.methodOfCorrected = following.methodOfCorrected = MethodOfCorrected(entry.corrected);
        const bool isFollowed = std::ranges::any_of(
            open.entries, [&entry](const auto &changed) { return changed.first == entry.corrected; });
        // The corrected document is on the list to be changed but not written yet, so what was
        // read is still its old method; it is turned into the other of the two. This needs
        // corrected documents to be gone through before their corrections, which the order by date
        // of issue and key provides.
        if (then.methodOfCorrected && isFollowed)
            following.methodOfCorrected = then.methodOfCorrected == Books::Cash ? Books::Accrual : Books::Cash;
    }
    return changedVatMode(entry, proposedVatMode(then, entry.card, before),
                          proposedVatMode(following, entry.card, now));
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
void CardChanges::changeTyped(const ChangesOf &changesOf)
{
    QzTable &entries = m_entry.tblKsiega;
    if (!entries.isEditing())
        return;
    const QVariant modeOfEvent = m_entry.ofEvent("Kiedy vat");
    const Entry typed{{.kind = m_entry.Kind(),
                       .entered = entries["Data wpisu"].asDate(),
                       .issued = entries["Data wystawienia"].asDate(),
                       .sold = entries["Data sprzedazy"].asDate(),
                       .vatMode = entries["Sposob rozlicz. vat"].asInteger()},
                      entries["WewExpUsl"].asBoolean() || entries["ImpUsl28b"].asBoolean(),
                      cardOf([this](const char *column) { return m_entry.ofContractor(column); }),
                      modeOfEvent.isNull() ? std::nullopt : std::optional(modeOfEvent.toInt()),
                      entries["@KorektaDoI"].asInteger()};
    // No stored entry has been gone through at this point, hence the empty list. The values go
    // into the row being edited and are stored with it.
    for (const auto &[column, value] : changesOf(typed, {}))
        entries[column].setValue(value);
}

std::pair<CardChanges::Changes, CardChanges::Changes> CardChanges::changesOfStored(const AskedEntries &entries,
                                                                                   const ChangesOf &changesOf) const
{
    // The condition is put into the query as text, and its ?1 and ?2 are the only parameters
    // there, numbered by `entries.values`. Entries marked as VAT corrections are left out.
    Changes open, closed;
    for (const auto &[id, kind, entered, issued, sold, mode, isEuService, number, corrected, modeOfEvent, contractor,
                      paysVat, modeOfCard, country, nip] :
         rowsOf<int, EntryKind, QDate, QDate, QDate, int, bool, QString, int, std::optional<int>, int, bool,
                std::optional<int>, int, QString>(
             R"(SELECT k."@I",k."Rodzaj",k."Data wpisu",k."Data wystawienia",k."Data sprzedazy",k."Sposob rozlicz. vat",
                       CASE WHEN k."WewExpUsl"=1 OR k."ImpUsl28b"=1 THEN 1 ELSE 0 END,k."Nr dowodu",k."@KorektaDoI",
                       z."Kiedy vat",k."@IKontrah",coalesce(c."PlatnikVat",1),c."Kiedy vat",c."Kraj",c."Nip"
                FROM firm."KSIEGA" k LEFT JOIN )"
                 + sqlNameOf("KONTRAH") + R"( c ON c."@I"=k."@IKontrah" LEFT JOIN )" + sqlNameOf("ZDARZEN")
                 + R"( z ON z."@I"=k."@IZdarzenie1" WHERE coalesce(k."KorektaVat",0)=0 AND )" + entries.condition
                 + R"( ORDER BY k."Data wystawienia",k."@I")",
             entries.values)) {
        // This one was already dealt with by `changeTyped`.
        if (m_entry.isTyped(id))
            continue;
        const Entry entry{{.kind = kind, .entered = entered, .issued = issued, .sold = sold, .vatMode = mode},
                          isEuService,
                          {contractor, paysVat, modeOfCard, country > 0 && !nip.isEmpty(), !paysVat && nip.isEmpty()},
                          modeOfEvent,
                          corrected};
        const ColumnValues changes = changesOf(entry, open);
        if (changes.isEmpty())
            continue;
        // The days whose VAT would differ after the change, worked out before anything is written.
        std::set<QDate> days = m_details.VatDaysChangedBy(id, changes);
        if (changes.back().first == u"ImpUsl28b") // its register rows are the same, but not the declaration
            for (const VatRow &row : VatRowsOf(id))
                days.insert(row.date);
        if (days.empty() && entries.onlyWithVat)
            continue;
        // One closed day is enough to keep the whole entry: VAT that would move from a closed
        // January to an open March stays in January.
        Changes &all = std::ranges::any_of(days, IsVatClosed) ? closed : open;
        all.entries.emplace_back(id, changes);
        // Entries without such a day are changed along with the others but not named in the
        // question.
        if (!days.empty()) // else nothing depends on it yet
            all.lines << "- " + number + " z " + formatDate(issued) + ": " + inWords(changes);
    }
    return {open, closed};
}

/// His sales of which he was to settle the VAT keep what they have: their positions are without VAT.
static void tellWhoOwesVat(int contractor, const QString &name)
{
    QStringList sales;
    // Only sales entered since 1 January of the working year are named. Nothing is changed in
    // them; the user gets a warning.
    for (const auto &[number, issued] : rowsOf<QString, QDate>(
             R"(SELECT "Nr dowodu","Data wystawienia" FROM firm."KSIEGA" WHERE "@IKontrah"=?1 AND "Rodzaj"=?2
                AND "NabywcaPodatnikiem"<>0 AND "Data wpisu">=?3 ORDER BY "Data wystawienia","@I")",
             {contractor, int(EntryKind::Sale), QDate(WorkingPeriodBegin().year(), 1, 1)}))
        sales << "- " + number + " z " + formatDate(issued);
    if (!sales.isEmpty())
        WarningMsg(
            "Kontrahent " + name
            + " nie ma już NIP ani \"Płatnik VAT\", a w tych dokumentach to on rozlicza VAT (\"Nabywca podat.\"):\r"
            + firstLines(sales) + "\r\rJeśli to osoba prywatna, popraw je: VAT od nich płaci sprzedawca.");
}

void CardChanges::followContractor(const Card &now, const QString &name)
{
    if (now.isPrivate && !m_before->isPrivate)
        tellWhoOwesVat(now.contractor, name);
    // The books are read once and kept in the function, not anew for each entry.
    const ChangesOf changes = [this, books = BooksOfFirm()](const Entry &entry, const Changes &) {
        return changesByCard(entry, books);
    };
    changeTyped(changes);
    // If nothing but "Kiedy vat" differs, the question proposes No; a change of VAT payer or EU
    // number proposes Yes.
    const bool isOnlyUsual = now.paysVat == m_before->paysVat && now.hasEuNumber == m_before->hasEuNumber;
    // Those of the working year, and older ones that nobody has paid yet. Another usual way may be meant for new
    // documents only.
    changeStored({R"(k."@IKontrah"=?1 AND (k."Data wpisu">=?2 OR coalesce(k."Do zaplaty",0)<>0))",
                  {now.contractor, QDate(WorkingPeriodBegin().year(), 1, 1)},
                  now.vatMode != m_before->vatMode},
                 changes, "kontrahenta " + name, isOnlyUsual ? Answer::No : Answer::Yes);
}

/// Since when another method holds; no day when all documents keep theirs.
static QDate firstDayOfAnother(const Books &before, const Books &now)
{
    // The method can only change on one of the stored days, so it is enough to compare there and
    // at the very beginning. If it was cash throughout and is now cash until 1 July 2014, 1900
    // agrees and 1 July is the answer. The set is sorted, so the first difference found is the
    // earliest.
    std::set<QDate> begins{QDate(1900, 1, 1)};
    for (const Books *books : {&before, &now})
        for (const Books::MethodBefore &earlier : books->methodsBefore)
            begins.insert(earlier.until);
    const auto first =
        std::ranges::find_if(begins, [&](QDate day) { return before.methodOn(day) != now.methodOn(day); });
    return first == begins.end() ? QDate() : *first;
}

void CardChanges::followMethod(const Books &before, const Books &now)
{
    const QDate since = firstDayOfAnother(before, now);
    if (!since.isValid())
        return;
    const ChangesOf changes = [&](const Entry &entry, const Changes &open) {
        return changesByMethod(entry, open, before, now);
    };
    changeTyped(changes);
    // Documents before that day have the same method in both states. The day is that of sale, or
    // else of issue, or else of entry.
    changeStored({R"(coalesce(k."Data sprzedazy",k."Data wystawienia",k."Data wpisu")>=?1)", {since}}, changes, "firmy",
                 Answer::Yes);
}

void CardChanges::changeStored(const AskedEntries &entries, const ChangesOf &changesOf, const QString &card,
                               Answer proposed)
{
    const auto [open, closed] = changesOfStored(entries, changesOf);
    if (!closed.entries.isEmpty())
        WarningMsg(
            "Według zmienionej karty " + card
            + " VAT z tych dokumentów rozlicza się inaczej, ale należy do zamkniętego okresu, więc pozostaje bez "
              "zmian:\r"
            + firstLines(closed.lines)
            + "\r\rSprawdź, czy jest we właściwej deklaracji. Jeżeli nie, zaznacz w dokumencie na zakładce "
              "Rozliczenie VAT pole Korekta VAT i wpisz datę rozliczenia.");
    // Without lines there is nothing to ask, and the entries are changed silently. A "no" leaves
    // the unnamed ones unchanged, too.
    if (open.entries.isEmpty()
        || (!open.lines.isEmpty()
            && ConfirmMsg("Według zmienionej karty " + card + " VAT z tych dokumentów rozlicza się inaczej:\r"
                              + firstLines(open.lines) + "\r\rZmienić to w nich?",
                          Buttons::YesNo, proposed)
                != Answer::Yes))
        return;
    QList<int> changed;
    for (const auto &[entry, changes] : open.entries)
        changed << entry;
    // Opened only after the question, so that no transaction waits for the user's answer.
    Transaction together(database(), database().firmFolder());
    // Comes before the first write, so that a refusal leaves no entry changed.
    refuseTypedRows(database(), database().firmFolder(), "KSIEGA", changed);
    // The VAT rows are derived from the entry's columns, so each entry is written before its rows
    // are rebuilt. The single commit makes all entries follow or none.
    for (const auto &[entry, changes] : open.entries) {
        UpdateRow("KSIEGA", entry, changes);
        m_details.RebuildVatRows(entry);
    }
    together.commit();
    m_entry.tblKsiega.ShowWritten();
}
