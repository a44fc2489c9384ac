#include "firms/localities.h"

#include "base/codepages.h"
#include "base/files.h"
#include "base/polish.h"
#include "base/text.h"
#include "base/voivodeship.h"
#include "core/exceptions.h"
#include "core/fieldhelpers.h"
#include "core/settings.h"
#include <QFileInfo>
#include <QStringDecoder>

namespace {

constexpr int voivodeships = 16;

/// In the statistical register they have the even numbers, in the order of their names.
int codeOfVoivodeship(int place)
{
    return 2 * (place + 1);
}

/// Registers differ in capitals and hyphens. -1 for none.
int voivodeshipCalled(const QString &name)
{
    for (int place = 0; place < voivodeships; ++place)
        if (samePolishText(LettersAndDigitsOnly(voivodeshipName(place)), LettersAndDigitsOnly(name)))
            return place;
    return -1;
}

bool isEmpty(const QString &table)
{
    return database().value(QString(R"(SELECT 1 FROM bin."%1")").arg(table)).isNull();
}

void fillVoivodeships()
{
    if (!isEmpty("WOJ"))
        return;
    Transaction together(database(), database().installationFolder());
    for (int place = 0; place < voivodeships; ++place)
        database().exec(R"(INSERT OR IGNORE INTO bin."WOJ"("IWOJ","NWOJ") VALUES(?1,?2))",
                        {codeOfVoivodeship(place), voivodeshipName(place)});
    together.commit();
}

// --- Pre-filled files

QFileInfo fileOf(const QString &table)
{
    return QFileInfo(findPath(database().root() + "/PREFILES/Pre" + table + ".csv"));
}

QStringList linesOf(const QString &file)
{
    const QByteArray bytes = readFile(file);
    QStringDecoder utf8(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
    QString text = utf8(bytes);
    if (utf8.hasError())
        text = decodeWin1250(bytes);
    return text.remove(u'\r').split(u'\n');
}

QVariant valueOf(const QString &text, const ColumnDef &column)
{
    const QString value = DequoteText(text.trimmed());
    if (column.type == FieldType::Text || value.isEmpty())
        return value.left(column.size);
    bool isNumber = false;
    const int number = value.toInt(&isNumber);
    if (!isNumber)
        throw Error("w kolumnie " + column.name + " powinna być liczba");
    return number;
}

void replaceRows(const TableDef &table, const QString &file)
{
    const QStringList lines = linesOf(file);
    int at = 0;
    try {
        QList<const ColumnDef *> columns;
        QStringList names;
        for (const QString &name : lines.first().split(u';')) {
            columns << table.column(DequoteText(name.trimmed()));
            if (!columns.last())
                throw Error("nieznana kolumna " + name);
            names << quotedName(columns.last()->name);
        }
        database().exec("DELETE FROM bin." + quotedName(table.name));
        const QString insert = QString(R"(INSERT INTO bin."%1"(%2) VALUES(%3))")
                                   .arg(table.name, names.join(','), QStringList(names.size(), "?").join(','));
        for (at = 1; at < lines.size(); ++at) {
            if (lines[at].trimmed().isEmpty())
                continue;
            const QStringList texts = lines[at].split(u';');
            if (texts.size() != columns.size())
                throw Error("inna liczba kolumn niż w pierwszym wierszu");
            QVariantList values;
            for (int i = 0; i < texts.size(); ++i)
                values << valueOf(texts[i], *columns[i]);
            database().exec(insert, values);
        }
    } catch (const Error &error) {
        throw Error(
            QString("Błąd w pliku %1, wiersz %2: %3").arg(file, QString::number(at + 1), translateError(error).text));
    }
    if (isEmpty(table.name))
        throw Error("Błąd w pliku " + file + ", brak pozycji");
}

/// The first of the tables names the set. Those of the others that have no file stay.
void installIfNewer(const QStringList &tables)
{
    if (!fileOf(tables.first()).exists())
        return;
    double newest = 0;
    for (const QString &table : tables)
        if (const QFileInfo file = fileOf(table); file.exists())
            newest = std::max(newest, double(file.lastModified().toSecsSinceEpoch()));
    if (!isEmpty(tables.first()) && newest <= ProgIniReadFloat(u"PreFiles", tables.first()))
        return;
    Transaction together(database(), database().installationFolder());
    for (const QString &table : tables)
        if (const QFileInfo file = fileOf(table); file.exists())
            replaceRows(*Catalogue::instance().find(table), file.filePath());
    together.commit();
    ProgIniWriteFloat(u"PreFiles", tables.first(), newest);
}

} // namespace

TdtmLocalities::TdtmLocalities() : DataModule("dtmLocalities")
{
    DM().tblMSC.on.beforeOpen += [] {
        showErrors([] { // the books open without them too
            installIfNewer({"MSC", "GMN", "POW", "WOJ"});
            fillVoivodeships();
        });
    };

    QzTable &codes = DM().tblKOD;
    codes.setReadOnly(true);
    codes.setIndexName("Kod pocztowy");
    codes.on.beforeOpen += [] { showErrors([] { installIfNewer({"KOD"}); }); };
    codes["IWOJ"].alignment = Qt::AlignLeft | Qt::AlignVCenter;
    codes["IWOJ"].onGetText = [](const Field &code, bool) {
        return code.asInteger() % 2 == 0 ? voivodeshipName(code.asInteger() / 2 - 1) : QString();
    };
}

// --- An address

/// An owner has one code for his three addresses, which only imports write.
bool AddressGroup::ownsCode() const
{
    return m_table.tableName() != "OWNERS";
}

Field &AddressGroup::town() const
{
    Field *spelled = m_table.findField(m_prefix + "Miejscowość");
    return spelled ? *spelled : (*this)["Miejscowosc"];
}

int AddressGroup::locality() const
{
    const Field &code = ownsCode() ? (*this)["Kod GUS gminy"] : m_table["Kod GUS gminy"];
    QzTable &localities = DM().tblMSC;
    localities.EnsureOpen();
    return localities.Lookup("IGMN;NMSC", {DigitsOnly(code.asString()).toInt(), town().value()}, "@I").value(0).toInt();
}

void AddressGroup::setLocality(int id) const
{
    QzTable &chosen = DM().tblMSC;
    if (!chosen.Locate("@I", {id}))
        return;
    EditWithRetry(m_table);
    if (ownsCode())
        (*this)["Kod GUS gminy"] = chosen["IGMN"].asString();
    town() = chosen["NMSC"];
    (*this)["Gmina"] = chosen["Gmina"];
    (*this)["Powiat"] = chosen["Powiat"];
    if (const int place = voivodeshipCalled(chosen["Województwo"].asString()); place >= 0)
        (*this)["Województwo"] = place;
}
