#include "edecl/firmfilings.h"

#include "core/typedrows.h"
#include "engine/folderstate.h"

namespace {

/// What was read of each folder.
template <class Value> class KeptOf {
public:
    explicit KeptOf(Value (*read)(const QString &schema)) : m_read(read) { }

    bool knows(const QString &folder) const { return isKept(folder, folderState(folder)); }
    const Value &of(const QString &folder)
    {
        // The state is that of before the reading: what comes meanwhile is read next time.
        if (const QByteArray state = folderState(folder); !isKept(folder, state))
            m_kept[folder] = {state, m_read(database().schema(folder))};
        return m_kept[folder].value;
    }

private:
    struct Kept {
        QByteArray state;
        Value value;
    };
    bool isKept(const QString &folder, const QByteArray &state) const
    {
        const auto kept = m_kept.constFind(folder);
        return !state.isEmpty() && kept != m_kept.constEnd() && kept->state == state;
    }

    Value (*m_read)(const QString &schema);
    QHash<QString, Kept> m_kept;
};

FirmsVat7 readVat7(const QString &schema)
{
    FirmsVat7 firm;
    for (const auto &[year, month, isClosed, status, signedBy, reopened, ready] :
         rowsOf<int, int, bool, EdekStatus, QString, bool, bool>(
             R"(SELECT "Rok","Miesiac","Closed","STATUS","SIGNED_BY","OtwieranaPoZamknieciu","FullReady" FROM )"
             + schema + R"(."VAT7" ORDER BY "@I" DESC)")) {
        firm.isThere = true;
        if (isClosed)
            firm.closed.push_back({year, month, status, !signedBy.isEmpty(), reopened, ready});
    }
    return firm;
}

std::vector<SentRow> readSent(const QString &schema)
{
    std::vector<SentRow> sent;
    for (const auto &[refId, type, year, month, day, arrived, owner, status] :
         rowsOf<QString, int, int, std::optional<int>, QDateTime, QDateTime, int, EdekStatus>(
             R"(SELECT "REF_ID","TYP","Rok","Miesiac","Data_wyslania","Data_wplyniecia","@IOwner","STATUS" FROM )"
             + schema + R"(."EDEKHIST" ORDER BY "@I")"))
        sent.push_back({refId, type, year, month, day, arrived, owner, status});
    return sent;
}

KeptOf<FirmsVat7> keptVat7(readVat7);
KeptOf<std::vector<SentRow>> keptSent(readSent);

} // namespace

const FirmsVat7 &vat7Of(const QString &folder)
{
    return keptVat7.of(folder);
}

const std::vector<SentRow> &sentFrom(const QString &folder)
{
    return keptSent.of(folder);
}

bool readFilings(const QString &folder)
{
    if (keptVat7.knows(folder) && keptSent.knows(folder))
        return false;
    vat7Of(folder);
    sentFrom(folder);
    return true;
}
