/*
 * Finds the contractor of each imported document among those of the program, adds him when he is
 * new, and updates his data when the file brings something newer. `take` leads: it asks `find`,
 * which remembers earlier answers and leaves the real search to `findAnew`, then compares the
 * fields, posts what differs and returns the contractor with the address for the document. The
 * searches and `take` share one table and its current row, so the order of locating and reading
 * matters. Settings of the table and of `m_kdm` are changed for the lifetime of the object and put
 * back by the destructor.
 */
#include "incoming/importcontractors.h"

#include "base/accounts.h"
#include "base/files.h"
#include "base/polish.h"
#include "base/text.h"
#include "core/exceptions.h"
#include "core/messages.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include "data/prefilled.h"

using Contractor = ImportDocument::Contractor;

// Lets the constructor open the table within its initializer list, before `m_all` is built on it.
static QzTable &opened(QzTable &table)
{
    table.EnsureOpen();
    return table;
}

// Each `std::exchange` sets the value for the import and hands back the old one for the
// destructor.
ImportContractors::ImportContractors()
    : m_all(opened(m_table), {}), m_onSameNip(std::exchange(m_kdm.onSameNip, TKDM::SameNip::WarnInImport)),
      m_confirms(std::exchange(m_table.BeforePostConfirmation, false)),
      m_identify(DM().CurrentFirmValue("ImportIdent").toInt())
{
}

ImportContractors::~ImportContractors()
{
    // Being in the destructor, this also happens when an exception ends the import.
    m_table.BeforePostConfirmation = m_confirms;
    m_kdm.onSameNip = m_onSameNip;
}

void ImportContractors::expect(const Contractor &contractor)
{
    if (m_knowsPostalCodes || TKDM::ExtractPostalCode(contractor.name.join(u' ')).isEmpty())
        return;
    // Set before the filling, so that one which fails isn't tried again for each further
    // contractor.
    m_knowsPostalCodes = true;
    showErrors([] { fillLongDictionary("KOD"); });
}

static QString keyOf(const Contractor &contractor)
{
    // Contractors that differ in the account, the short name or a line of the address are sought
    // separately, even with one NIP.
    return (QStringList{NormalizeNip(contractor.nip), contractor.account, contractor.shortName} + contractor.name)
        .join(u'\n');
}

bool ImportContractors::locate(const QString &skrot, int identify, const QString &nip)
{
    // On success `m_table` stands on the row found, which `findAnew` then reads.
    return m_kdm.FindKontrahent(m_table, skrot, identify, {}, nip);
}

int ImportContractors::find(const Contractor &contractor)
{
    const QString key = keyOf(contractor);
    // An answer from here doesn't move `m_table`; `take` locates the row itself.
    if (const auto known = m_found.constFind(key); known != m_found.cend())
        return *known;
    // Cut to the width of the column, or a longer name would never equal the stored one.
    const QString skrot = contractor.shortName.left(m_table["Skrot"].size()).trimmed();
    const int id = findAnew(contractor, skrot);
    // That nobody was found isn't remembered, because `take` may add him right afterwards.
    if (id > 0)
        m_found.insert(key, id);
    return id;
}

int ImportContractors::findAnew(const Contractor &contractor, const QString &skrot)
{
    const QString nip = contractor.nip;
    // Reads the current row, so it holds just after a successful `locate`.
    const auto id = [this] { return m_table["@I"].asInteger(); };
    if (m_identify == TKDM::ByAccount) { // until contractors have accounts, their names and numbers tell
        if (!DM().IsFullAccounting())
            throw Error("Błędna wartość parametru \"Identyfikacja\" w oknie Firmy-Ustawienia-Inne");
        if (contractor.account.isEmpty())
            throw Error("Brak konta rozrachunkowego kontrahenta " + skrot);
        return locate(skrot, TKDM::BySkrot) || (!DigitsOnly(nip).isEmpty() && locate(skrot, TKDM::ByNipOrSkrot, nip))
            ? id()
            : 0;
    }
    // Without a short name and digits of a NIP there is nothing to search by.
    if (skrot.isEmpty() && DigitsOnly(nip).isEmpty())
        return 0;
    // The same short name counts where nothing speaks against it.
    const bool isFound = locate(skrot, m_identify, nip)
        || (!skrot.isEmpty() && locate(skrot, TKDM::BySkrot) && m_table["Nip1"].asString().isEmpty());
    // A row that was found still has to agree with the NIP and name in the file, unless the firm
    // identifies by short name alone.
    if (isFound && (m_identify == TKDM::BySkrot || TKDM::mayBeSame(m_table, nip, contractor.name.join(u'\n'))))
        return id();
    // Nobody was found and the short name is free: 0 lets `take` add him.
    if (!isFound && (skrot.isEmpty() || !locate(skrot, TKDM::BySkrot)))
        return 0;
    // Somebody else has his short name, so he may stand here under another one.
    const int namesake = DigitsOnly(nip).isEmpty() ? withoutNipAt(contractor.name) : withNip(nip);
    // The error below is left for a row that was found but contradicts the file, with no namesake
    // to take instead.
    if (namesake > 0 || !isFound)
        return namesake;
    throw Error(
        "Skrót " + skrot + " ma w kartotece inny kontrahent: " + m_table["Dane"].asString().simplified()
        + ". Dopisz tego pod innym skrótem, z taką samą nazwą i adresem jak w pliku, albo popraw skrót w pliku.");
}

// Among several with this NIP the lowest id wins. With none, `min` yields NULL, which `toInt`
// turns into 0.
int ImportContractors::withNip(const QString &nip) const
{
    return database()
        .value("SELECT min(\"@I\") FROM " + m_kdm.KontrT.sqlName() + R"( WHERE "Nip1"=?1)", {NormalizeNip(nip)})
        .toInt();
}

/// Who was entered by hand with this name and address, whatever he is called for short.
int ImportContractors::withoutNipAt(const QStringList &name) const
{
    // Line breaks and repeated spaces become single spaces on both sides, so the layout of the
    // address doesn't matter. An empty name matches nobody, not even a row without data.
    const QString wanted = name.join(u' ').simplified();
    for (const auto &[id, data] : rowsOf<int, QString>(R"(SELECT "@I","Dane" FROM )" + m_kdm.KontrT.sqlName()
                                                       + R"( WHERE coalesce("Nip1",'')='' ORDER BY "@I")"))
        if (!wanted.isEmpty() && samePolishText(data.simplified(), wanted))
            return id;
    return 0;
}

void ImportContractors::noteOtherName(const Contractor &contractor, const QString &known)
{
    if (m_identify != TKDM::ByAccount || known == contractor.shortName)
        return;
    // The presence of this file in the database folder decides between a message at once and a
    // list in `otherNames`.
    if (pathExists(session().databaseFolder + "/SkrotImp.Wrn"))
        WarningMsg("Kontrahent o koncie rozrachunkowym " + contractor.account + " ma w programie Lidvar skrót " + known
                   + " natomiast w importowanym pliku jego skrót to " + contractor.shortName);
    else
        otherNames.push_back({contractor.account, contractor.shortName, known});
}

int ImportContractors::addressOf(int contractor, const QString &name)
{
    // The reference writes the result into the cache. A stored 0 means "not found yet" and is
    // sought again, so an address added later is noticed.
    int &address = m_addresses[{contractor, name}];
    if (address == 0 && !name.isEmpty())
        address = database()
                      .value("SELECT min(\"@I\") FROM " + m_kdm.AdresKontrT.sqlName()
                                 + R"( WHERE "@IKontr"=?1 AND "Dane"=?2)",
                             {contractor, name})
                      .toInt();
    return address;
}

/// Else a file that comes late would bring back the address from which he has moved.
bool ImportContractors::hasLaterDocument(int contractor, QDate issued) const
{
    // `m_latest` covers the documents taken by this object, the query those in the books. A
    // document of the same day isn't later.
    return m_latest.value(contractor) > issued
        || hasRows(R"(firm."KSIEGA" WHERE "@IKontrah"=?1 AND coalesce("Data wystawienia","Data wpisu")>?2)",
                   {contractor, issued});
}

// Gives nothing when `mayChange` declines, and an empty `Found` when nobody matches and there is
// no short name to add him under.
std::optional<ImportContractors::Found> ImportContractors::take(const Contractor &contractor, int currency,
                                                                QDate issued)
{
    const QString skrot = contractor.shortName.left(m_table["Skrot"].size()).trimmed();
    QStringList lines = contractor.name;
    lines.removeAll({});
    const QString name = lines.join("\r\n");
    const QString remarks = contractor.remarks ? contractor.remarks->join("\r\n") : QString();

    int id = find(contractor);
    if (id == 0 && skrot.isEmpty())
        return Found();
    const bool isNew = id == 0;
    // The comparisons below read the current row, and `find` may have answered without moving to
    // it.
    if (!isNew)
        m_table.Locate("@I", {id});
    const bool otherCountry = contractor.country && (isNew || m_table["Kraj"].asInteger() != *contractor.country);
    const bool isUnknown = !name.isEmpty() && (isNew || addressOf(id, name) == 0);
    // An unknown address replaces the current one unless a later document exists; then it is
    // stored as a former address further down.
    const bool otherName = isUnknown && (isNew || !hasLaterDocument(id, issued));
    const bool otherRemarks = !remarks.trimmed().isEmpty() && (isNew || m_table["Uwagi"].asString() != remarks);
    // A NIP is filled in where there is none; an existing one isn't overwritten.
    const bool newNumber = isNew || (m_table["Nip1"].asString().isEmpty() && !DigitsOnly(contractor.nip).isEmpty());
    if (newNumber || otherCountry || otherName || otherRemarks) {
        if (!isNew && mayChange && !mayChange(id))
            return {};
        isNew ? m_table.append() : m_table.edit(); // nobody is asked while others wait for the table
        try {
            if (isNew) {
                m_table["Skrot"] = skrot;
                m_table["@IWaluta"] = currency;
            }
            if (newNumber) // registers name it
                m_table["Nip"] = contractor.nip.left(m_table["Nip"].size());
            if (otherCountry)
                m_table["Kraj"] = *contractor.country;
            if (otherName) { // perhaps in the place of one that nothing names
                m_table["Dane"] = name;
                // Posting may reuse the row of an old address, so the remembered ids could stand
                // for other texts now.
                m_addresses.removeIf([id](const auto &address) { return address.key().first == id; });
            }
            if (otherRemarks)
                m_table["Uwagi"] = remarks;
            PostWithFieldCheck(m_table);
        } catch (const Error &) {
            // Otherwise the table would stay in the middle of the change when the next contractor
            // comes.
            m_table.cancel();
            throw;
        }
        id = m_table.lastPosted();
        // The next document of the same contractor finds him here and doesn't add him twice.
        m_found.insert(keyOf(contractor), id);
    }
    noteOtherName(contractor, m_table["Skrot"].asString());
    // Must follow `hasLaterDocument` above. After documents of 10 May and 3 May it stays at 10
    // May, so files needn't be sorted by date.
    m_latest[id] = std::max(m_latest.value(id), issued);
    if (isUnknown && !otherName)
        m_addresses[{id, name}] = m_kdm.addFormerAddress(id, name);
    const int address = addressOf(id, name);
    // Without a name in the file, or when its address isn't found, the document gets the
    // contractor's current address.
    return Found{id, address > 0 ? address : m_kdm.CurrentAddressId(id)};
}
