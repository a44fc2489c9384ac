#include "import/bufferfile/buffercontractors.h"

#include "banks/banks.h"
#include "base/accounts.h"
#include "base/clock.h"
#include "base/countries.h"
#include "base/text.h"
#include "contractors/kdm.h"
#include "engine/table.h"
#include "import/bufferfile/bufferfields.h"
#include "import/freeskrot.h"
#include "import/memberstates.h"
#include <QSet>

namespace {

QString cut(const QString &text, const char *column)
{
    return TrimRightChar(text.left(Catalogue::instance().find("KONTRAH")->column(column)->size), u' ');
}

} // namespace

BufferContractors::BufferContractors(Database &database, const QString &folder, int identify, BufferNames &names)
    : m_database(database), m_folder(folder), m_identify(identify), m_names(names),
      m_bySkrot(database, folder, "KONTRAH", {"Skrot"}), m_byNip(database, folder, "KONTRAH", {"Nip1"}),
      m_byBoth(database, folder, "KONTRAH", {"Skrot", "Nip1"})
{
}

bool BufferContractors::isKnown(const Contractor &contractor) const
{
    const QString nip = NormalizeNip(contractor.nip);
    const bool bySkrot = m_bySkrot.find({contractor.skrot}) > 0;
    const bool byNip = !DigitsOnly(nip).isEmpty() && m_byNip.find({nip}) > 0;
    switch (m_identify) {
    case TKDM::ByNipAndSkrot:
    case TKDM::BySkrotAndNip:
        return m_byBoth.find({contractor.skrot, nip}) > 0;
    case TKDM::BySkrot:
        return bySkrot;
    case TKDM::ByAccount: // there are none to go by
        return bySkrot || byNip;
    default:
        return DigitsOnly(nip).isEmpty() ? bySkrot : byNip;
    }
}

/// Those that the firm hasn't got. Several of the file may share a tax number, as branches do; equal lines are one.
QList<BufferContractors::Contractor> BufferContractors::missing(const QList<BufferRecord> &records)
{
    KnownRows taken = m_bySkrot;
    QSet<QStringList> seen;
    QList<Contractor> found;
    for (const BufferRecord &record : records) {
        Contractor contractor{&record, cut(record.field(1), "Skrot"), cut(record.field(2), "Nip")};
        if (const int country = memberState(record.field(7)); country > 0)
            contractor.nip = euVatNumber(country, LettersAndDigitsOnly(contractor.nip));
        const QString nip = NormalizeNip(contractor.nip);
        bool isThere = contractor.skrot.isEmpty() || isKnown(contractor) || seen.contains({contractor.skrot, nip});
        seen << QStringList{contractor.skrot, nip};
        const QString free = freeSkrot(contractor.skrot, [&](const QString &skrot) {
            isThere |= m_byBoth.find({skrot, nip}) > 0; // he got another short name when he came
            return taken.find({skrot}) > 0;
        });
        if (isThere) {
            onRecord(record.line);
            continue;
        }
        if (free != contractor.skrot)
            m_renamed << std::exchange(contractor.skrot, free) + " - " + free;
        taken.add({free}, 1);
        found << contractor;
    }
    return found;
}

/// Their payment forms and currencies lie in another file than they do.
void BufferContractors::addForms(const QList<Contractor> &contractors)
{
    Transaction together(m_database, m_database.installationFolder());
    for (const Contractor &contractor : contractors) {
        m_names.find("FORMA")->keyOrNew(contractor.record->field(12));
        m_names.find("WALUTY")->keyOrNew(contractor.record->field(28));
    }
    together.commit();
}

void BufferContractors::add(const QList<BufferRecord> &records)
{
    const QList<Contractor> contractors = missing(records);
    addForms(contractors);
    Table rows(m_database, "KONTRAH");
    rows.setDatabaseName(m_folder);
    rows.open();
    Transaction together(m_database, m_folder);
    for (const Contractor &contractor : contractors) {
        onRecord(contractor.record->line);
        inLine(*contractor.record, [&] {
            rows.append();
            fill(rows, contractor);
            rows.post();
            storeDetails(rows);
        });
        ++m_added;
    }
    together.commit();
}

void BufferContractors::fill(Table &row, const Contractor &contractor)
{
    readBufferRecord(BufferKind::Contractor, contractor.record->fields, row, m_names);
    stampNewRow(row);
    row["Skrot"] = contractor.skrot;
    row["Nip"] = contractor.nip;
    row["Nip1"] = NormalizeNip(contractor.nip);
    row["BankKonto1"] = DigitsOnly(row["BankKonto"].asString());
    row["@IB"].setValue(bankOfAccount(row["BankKonto"].asString()));
    const QString code = TKDM::ExtractPostalCode(row["Dane"].asString());
    row["KodPocztowy"] = code;
    const QVariant official =
        code.isEmpty() ? QVariant() : m_database.value(R"(SELECT "IWOJ" FROM bin."KOD" WHERE "Kod"=?1)", {code});
    if (!official.isNull())
        row["Wojewodztwo"] = official.toInt() / 2 - 1; // official codes are even, 2 to 32
}

void BufferContractors::storeDetails(const Table &row)
{
    const QString schema = m_database.schema(m_folder);
    m_database.exec("INSERT INTO " + schema + R"(."KONTRADR" ("@I","@IKontr","DataOd","Dane") VALUES (?1,?2,?3,?4))",
                    {m_database.nextKey(m_folder, "KONTRADR"), row["@I"].value(), Clock::now(), row["Dane"].value()});
    if (!row["BankKonto1"].isNull())
        m_database.exec("INSERT INTO " + schema
                            + R"(."KONTAB" ("@I","@IKontr","BankKonto","BankKonto1","BankNazwa","Domyslny")
                                  VALUES (?1,?2,?3,?4,?5,1))",
                        {m_database.nextKey(m_folder, "KONTAB"), row["@I"].value(), row["BankKonto"].value(),
                         row["BankKonto1"].value(), bankName(row["@IB"].value())});
}
