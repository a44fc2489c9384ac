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

const QString vat7Columns = R"("Rok","Miesiac","Closed","STATUS","SIGNED_BY","OtwieranaPoZamknieciu","FullReady")",
              sentColumns = R"("REF_ID","TYP","Rok","Miesiac","Data_wyslania","Data_wplyniecia","@IOwner","STATUS")";

const QString vat7Table = R"("VAT7" ORDER BY "@I" DESC)", sentTable = R"("EDEKHIST" ORDER BY "@I")";

/// `from`: the table, or another source of its columns.
FirmsVat7 readVat7(const QString &from, const QVariantList &values = {})
{
    FirmsVat7 firm;
    for (const auto &[year, month, isClosed, status, signedBy, reopened, ready] :
         rowsOf<int, int, bool, EdekStatus, QString, bool, bool>("SELECT " + vat7Columns + " FROM " + from, values)) {
        firm.isThere = true;
        if (isClosed)
            firm.closed.push_back({year, month, status, !signedBy.isEmpty(), reopened, ready});
    }
    return firm;
}

std::vector<SentRow> readSent(const QString &from, const QVariantList &values = {})
{
    std::vector<SentRow> sent;
    for (const auto &[refId, type, year, month, day, arrived, owner, status] :
         rowsOf<QString, int, int, std::optional<int>, QDateTime, QDateTime, int, EdekStatus>(
             "SELECT " + sentColumns + " FROM " + from, values))
        sent.push_back({refId, type, year, month, day, arrived, owner, status});
    return sent;
}

/// The rows of a table as one text, which `rowsInText` takes apart.
QString asText(const QString &columns, const QString &table)
{
    return "SELECT json_group_array(json_array(" + columns + ")) FROM (SELECT * FROM " + table + ')';
}

QString rowsInText(const QString &columns)
{
    QStringList places;
    for (const QString &column : columns.split(','))
        places << QString("json_extract(value,'$[%1]') AS %2").arg(places.size()).arg(column);
    return "(SELECT " + places.join(',') + " FROM json_each(?1))";
}

} // namespace

const FirmsVat7 &vat7Of(const QString &folder)
{
    Filings &filings = filingsOf(folder);
    if (!filings.vat7)
        filings.vat7 = readVat7(database().schema(folder) + '.' + vat7Table);
    return *filings.vat7;
}

const std::vector<SentRow> &sentFrom(const QString &folder)
{
    Filings &filings = filingsOf(folder);
    if (!filings.sent)
        filings.sent = readSent(database().schema(folder) + '.' + sentTable);
    return *filings.sent;
}

void readFilings(const QStringList &folders)
{
    QStringList unread;
    std::vector<QByteArray> states;
    for (const QString &folder : folders)
        if (const Filings &filings = filingsOf(folder); !filings.state.isEmpty() && !(filings.vat7 && filings.sent)) {
            unread << folder;
            states.push_back(filings.state);
        }
    const auto found = textsInFolders(unread, {asText(vat7Columns, vat7Table), asText(sentColumns, sentTable)});
    for (std::size_t i = 0; i < found.size(); ++i)
        if (Filings &filings = filingsOf(unread[qsizetype(i)]); !found[i].isEmpty() && filings.state == states[i]) {
            filings.vat7 = readVat7(rowsInText(vat7Columns), {found[i][0]});
            filings.sent = readSent(rowsInText(sentColumns), {found[i][1]});
        }
}
