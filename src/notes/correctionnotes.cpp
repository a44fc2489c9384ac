/*
 * Keeps the table of correction notes: its event handlers fill in a new note, number it and check
 * it before it is stored. An insert first runs offerEntry(), which may remember a ledger entry in
 * m_entry, and then newNote(), which uses it up. Changes of fields go on from there: a
 * contractor's key brings its data, the date of a new note brings a number, and the number or its
 * layout rewrites the printed form. NoteSettings reads and writes the firm's rules, which are read
 * afresh whenever they are needed.
 */
#include "notes/correctionnotes.h"

#include "base/formats.h"
#include "contractors/kdm.h"
#include "core/messages.h"
#include "core/requiredvalues.h"
#include "core/session.h"
#include "core/settings.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include "ledger/dtmksiega.h"

// --- Settings

NoteSettings NoteSettings::byDefault()
{
    NoteSettings settings;
    // Without a working year (0 or less) the year of the working date is taken.
    settings.numbering.year = WorkingYear() > 0 ? WorkingYear() : WorkingDate().year();
    return settings;
}

NoteSettings NoteSettings::ofFirm()
{
    const QString section = session().firm().section();
    const NoteSettings first = byDefault();
    // A key that is missing falls back to its default, so a firm that never stored settings gets
    // the pattern "#/RR/Nk" from number 1. The keys must stay the same as in store().
    return {{.pattern = ProgIniReadString(section, u"NotyKoSectionUklad", first.numbering.pattern),
             .first = ProgIniReadInteger(section, u"NotyKoSectionPierwszy", first.numbering.first),
             .year = ProgIniReadInteger(section, u"NotyKoSectionRok", first.numbering.year),
             .month = ProgIniReadInteger(section, u"NotyKoSectionMiesiac", first.numbering.month),
             .allowGaps = ProgIniReadBool(section, u"NotyKoSectionPozwolNaLuki", first.numbering.allowGaps)},
            ProgIniReadBool(section, u"NotyKoSectionChronologia", first.chronological),
            ProgIniReadString(section, u"NotyKoSectionMakieta", first.layout)};
}

void NoteSettings::store() const
{
    const QString section = session().firm().section();
    ProgIniWriteString(section, u"NotyKoSectionUklad", numbering.pattern);
    ProgIniWriteInteger(section, u"NotyKoSectionRok", numbering.year);
    ProgIniWriteInteger(section, u"NotyKoSectionMiesiac", numbering.month);
    ProgIniWriteInteger(section, u"NotyKoSectionPierwszy", numbering.first);
    ProgIniWriteBool(section, u"NotyKoSectionPozwolNaLuki", numbering.allowGaps);
    ProgIniWriteBool(section, u"NotyKoSectionChronologia", chronological);
    ProgIniWriteString(section, u"NotyKoSectionMakieta", layout);
}

// --- What a note begins with

/// The firm as the buyer: its full name, which has the address, or name and address on three lines.
static QString buyersData()
{
    const auto value = [](const char *column) { return DM().CurrentFirmValue(column).toString(); };
    const QString full = value("NazwaPelna").trimmed(), name = value("Nazwa");
    // A full name equal to the short one adds no address, so it is treated like an empty one and
    // the lines are put together below.
    if (!full.isEmpty() && full != name)
        return full;
    return name + "\r\n" + (value("Kod pocztowy") + ' ' + value("Miejscowosc")).trimmed() + "\r\n"
        + (value("Ulica") + ' ' + value("Nr domu_7")).trimmed();
}

static QString buyersNip()
{
    return DM().CurrentFirmValue("NIP").toString();
}

CorrectionNotes::CorrectionNotes() : DataModule("dtmNotyKo")
{
    NotyKoT.BeforePostConfirmation = true;
    NotyKoT.on.calcFields += [this] { NotyKoT["Nip"] = buyersNip(); };
    NotyKoT.on.beforeInsert += [this] { offerEntry(); };
    NotyKoT.on.newRecord += [this] { newNote(); };
    // Only a new note is numbered as soon as its date changes. For an existing one checkNote()
    // decides when it is posted.
    NotyKoT["Data"].onChange += [this](const Field &) {
        if (NotyKoT.state() == DatasetState::Insert)
            number();
    };
    NotyKoT["@Nr"].onChange += [this](const Field &) { writeNumber(); };
    NotyKoT["@Uklad"].onChange += [this](const Field &) { writeNumber(); };
    // The empty last argument means that no tax number is copied for the seller; the addressee has
    // a field for it.
    NotyKoT["@IKontrahent"].onChange += [this](const Field &seller) { takeContractor(seller, "Sprzedawca", {}); };
    NotyKoT["@IAdresat"].onChange +=
        [this](const Field &addressee) { takeContractor(addressee, "AdresatDane", "AdresatNIP"); };
    for (const char *text : {"Dane", "Sprzedawca", "AdresatDane", "Bledna", "Poprawna"})
        NotyKoT[text].onValidate += [](const Field &typed) {
            // Exactly 2000 characters still pass; 2001 are refused.
            if (typed.asString().size() > 2000) // more doesn't go on its page
                throw Error("Tekst może mieć najwyżej 2000 znaków.");
        };
    NotyKoT.on.beforePost += [this] { checkNote(); };
    NotyKoT.inside.beforeWrite += [this] { checkChronology(); };
    NotyKoT.on.afterPost += [this] { m_numbers.ShowWarning(); };
}

void CorrectionNotes::offerEntry()
{
    // Cleared first, so that a refusal or an early return leaves nothing over from an earlier
    // insert.
    m_entry = 0;
    const QzTable &entry = dataModule<TdtmKsiega>().tblKsiega;
    // The order matters: the table must be active and have a row before its current kind is asked
    // for, and the user is asked last, only about a purchase.
    if (!ForLedgerEntry || !entry.active() || entry.isEmpty() || !isPurchase(dataModule<TdtmKsiega>().current.kind())
        || !userAgrees("Podstawić dane bieżącego dokumentu?"))
        return;
    m_entry = entry["@I"].asInteger();
    // Notes already issued for this document bring a warning but don't stop the new one.
    const QStringList numbers =
        listOf<QString>(R"(SELECT "Numer" FROM firm."NOTYKO" WHERE "@IDoc"=?1 ORDER BY "@I")", {m_entry});
    if (!numbers.isEmpty())
        WarningMsg("Do tego dokumentu wystawiono już notę korygującą \r\nnr: " + numbers.join(", "));
}

void CorrectionNotes::copyNote()
{
    // The firm is remembered along with the row, since the row's texts describe that firm as the
    // buyer.
    NotyKoT.storeBuffer();
    m_copiedIn = session().firm().number;
}

/// A copy is another note of the same wording, but for what it says of the firm itself.
void CorrectionNotes::newNote()
{
    // Taken and cleared in one step, so an entry serves one new note at most.
    const int entry = std::exchange(m_entry, 0);
    const bool isCopy = NotyKoT.FillFromBuffer;
    // A copy within the same firm keeps its texts. One copied in firm 3 and inserted in firm 5
    // gets the buyer's data and both wordings from firm 5.
    if (!isCopy || m_copiedIn != session().firm().number) {
        const QString data = buyersData();
        const QString withNip = buyersNip().isEmpty() ? data : data + "\r\nNIP: " + buyersNip();
        NotyKoT["Dane"] = data;
        // Both wordings start out equal, ready for the user to change what differs; checkNote()
        // asks if they are still equal at the end.
        NotyKoT["Bledna"] = withNip;
        NotyKoT["Poprawna"] = withNip;
    }
    if (isCopy) {
        NotyKoT["Data"] = WorkingDate();
        return;
    }
    const User &user = session().user();
    const QString name = (user.firstName + ' ' + user.lastName).trimmed();
    NotyKoT["Wystawil"] = name.isEmpty() ? user.name : name;
    NotyKoT["@AutoUklad"] = true;
    // Setting the date sets off number() through the handler in the constructor, so @AutoUklad is
    // filled before it.
    NotyKoT["Data"] = WorkingDate();
    if (entry > 0)
        takeEntry();
}

/// The ledger stands on the document that is corrected.
void CorrectionNotes::takeEntry()
{
    const QzTable &entry = dataModule<TdtmKsiega>().tblKsiega;
    NotyKoT["@IDoc"] = entry["@I"];
    // These assignments do more than store keys: their change handlers run takeContractor(), which
    // fills the seller's text and the addressee's text and tax number. The ledger's contractor
    // thus becomes both seller and addressee.
    NotyKoT["@IKontrahent"] = entry["@IKontrah"];
    NotyKoT["@IAdresat"] = entry["@IKontrah"];
    NotyKoT["NumerDoc"] = entry["Nr dowodu"];
    NotyKoT["DataDoc"] = entry["Data wystawienia"];
    NotyKoT["DataSp"] = entry["Data sprzedazy"];
}

void CorrectionNotes::takeContractor(const Field &contractor, const QString &data, const QString &nip)
{
    // When no card matches, the loop body doesn't run and what is already in the note stays.
    for (const auto &[itsData, itsNip] : rowsOf<QString, QString>(
             R"(SELECT "Dane","Nip" FROM )" + dataModule<TKDM>().KontrT.sqlName() + R"( WHERE "@I"=?1)",
             {contractor.value()})) {
        NotyKoT[data] = itsData;
        if (!nip.isEmpty())
            NotyKoT[nip] = itsNip;
    }
}

// --- Numbers

void CorrectionNotes::number()
{
    // Read each time, so a change in the properties holds for the next number.
    m_numbers.Rule = NoteSettings::ofFirm().numbering;
    m_numbers.NumberByDefinition(NotyKoT, {.date = "Data", .definition = {}});
}

void CorrectionNotes::writeNumber()
{
    // The number and its layout arrive one at a time, and the text can be written only once both
    // are there.
    if (!NotyKoT["@Nr"].isNull() && !NotyKoT["@Uklad"].isNull())
        NotyKoT["Numer"] = documentNumber(NotyKoT["@Uklad"].asString(), NotyKoT["@Nr"].asInteger());
}

/// A number that was issued stays: it stands on paper.
static bool keepsNumber(const QzTable &note)
{
    // Compares with the value before editing. A note moved from 5 to 20 March keeps its number;
    // moved to 2 April, or given another layout, it is numbered again.
    const auto isAsBefore = [&](const char *column) { return note[column].value() == note[column].oldValue(); };
    const QDate now = note["Data"].asDate(), before = note["Data"].oldValue().toDate();
    return note.state() == DatasetState::Edit && !note["@Nr"].isNull() && isAsBefore("@Nr") && isAsBefore("@Uklad")
        && isAsBefore("@AutoUklad") && StartOfMonthDate(now) == StartOfMonthDate(before);
}

// --- Checks

void CorrectionNotes::checkNote()
{
    const auto given = [this](const char *field) { return !NotyKoT[field].isNull(); };
    askWithout(NotyKoT,
               {{"Nabywca", given("Dane"), "Dane"},
                {"Adresat", given("AdresatDane"), "AdresatDane"},
                {"Sprzedawca", given("Sprzedawca")},
                {"Numer korygowanego dokumentu", given("NumerDoc"), "NumerDoc"},
                {"Data wystawienia korygowanego dokumentu", given("DataDoc"), "DataDoc"},
                {"Data sprzedaży", given("DataSp"), "DataSp"}});
    if (NotyKoT["Bledna"].value() == NotyKoT["Poprawna"].value())
        goOnOnlyIfConfirmed("Treść korygowana i prawidłowa są jednakowe. Kontynuować?");
    // In a new note this is always true, so it is numbered once more on posting, and the number
    // seen while typing may change.
    if (!keepsNumber(NotyKoT))
        number();
}

/// Where the firm wants it so, each note is dated on the day of the one before, or later.
void CorrectionNotes::checkChronology() const
{
    // A note that keeps its number is exempt; otherwise later notes would block a correction of
    // the wording in an older one.
    if (keepsNumber(NotyKoT) || !NoteSettings::ofFirm().chronological)
        return;
    const QDate date = NotyKoT["Data"].asDate();
    // The query gives one row at most, the latest of the later notes, and the loop throws on it.
    // If that one is dated 12 May, a note of 10 May is refused, while one of 12 May passes because
    // the comparison is strict.
    for (const auto &[number, later] :
         rowsOf<QString, QDate>(R"(SELECT "Numer","Data" FROM firm."NOTYKO" WHERE "Data">?1 AND "@I"<>?2
                                   ORDER BY "Data" DESC,"@I" DESC LIMIT 1)",
                                {date, NotyKoT["@I"].value()}))
        throw Error("Nie można wystawić noty z datą " + formatDate(date) + ", bo została już wystawiona nota nr "
                    + number + " z późniejszą datą (" + formatDate(later) + ").");
}
