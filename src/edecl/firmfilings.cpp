#include "edecl/firmfilings.h"

#include "core/typedrows.h"
#include "engine/folderstate.h"

namespace {

/// What was read of a folder, for as long as it stays in that state.
struct Filings {
    QByteArray state;
    std::optional<FirmsVat7> vat7;
    std::optional<std::vector<SentRow>> sent;
};

/// The state is that of before the reading: what comes meanwhile is read next time.
Filings &filingsOf(const QString &folder)
{
    static QHash<QString, Filings> kept;
    const QByteArray state = folderState(folder);
    Filings &filings = kept[folder];
    if (state.isEmpty() || filings.state != state)
        filings = {state, {}, {}};
    return filings;
}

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

} // namespace

const FirmsVat7 &vat7Of(const QString &folder)
{
    Filings &filings = filingsOf(folder);
    if (!filings.vat7)
        filings.vat7 = readVat7(database().schema(folder));
    return *filings.vat7;
}

const std::vector<SentRow> &sentFrom(const QString &folder)
{
    Filings &filings = filingsOf(folder);
    if (!filings.sent)
        filings.sent = readSent(database().schema(folder));
    return *filings.sent;
}

bool readFilings(const QString &folder)
{
    if (const Filings &filings = filingsOf(folder); filings.vat7 && filings.sent)
        return false;
    vat7Of(folder);
    sentFrom(folder);
    return true;
}
