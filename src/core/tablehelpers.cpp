#include "core/tablehelpers.h"

#include "base/errors.h"
#include "base/polish.h"
#include "core/opendatabase.h"
#include "core/qztable.h"
#include "core/session.h"

void DeleteAllRecordsSilently(QzTable &table)
{
    const LinkSuspended link(table);
    const SilentMeanwhile silence(table);
    table.DeleteAll();
}

void OpenTableClone(Table &source, Table &second, ClonePosition position)
{
    second.close();
    second.setDatabaseName(source.databaseName());
    second.setTableName(source.tableName());
    second.setIndexFieldNames(source.indexFieldNames());
    second.open();
    if (position == ClonePosition::Anywhere || source.isEmpty() || second.locate("@I", {source["@I"].value()})
        || position == ClonePosition::SameRowIfThere)
        return;
    if (source.state() == DatasetState::Insert)
        throw Error("W zbiorze danych " + source.tableName()
                    + " jest wstawiony rekord, który musi być zatwierdzony lub anulowany.");
    throw Error("Błąd w trakcie ustawiania pozycji w zbiorze danych: " + source.tableName());
}

static QString quoted(QString name)
{
    return '"' + name.replace(u'"', "\"\"") + '"';
}

int NextMaxPlusOne(const QString &folder, const QString &table, const QString &field)
{
    const QString from = quoted(database().schema(folder)) + '.' + quoted(table);
    return database().value("SELECT max(" + quoted(field) + ") FROM " + from).toInt() + 1;
}

bool GetFirmBoolean(const QString &field)
{
    return database()
        .value("SELECT " + quoted(field) + " FROM bin.\"FIRM\" WHERE \"@I\"=?1", {session().firm().number})
        .toBool();
}

static bool isListed(const QStringList &names, const QString &name)
{
    return std::any_of(names.begin(), names.end(), [&](const QString &other) { return samePolishText(name, other); });
}

QStringList CommonFieldList(const Dataset &source, const Dataset &target, const QStringList &exclusions,
                            CommonFields form, const std::function<bool(const QString &)> &accept)
{
    QStringList names;
    for (const auto &field : source.fields()) {
        const QString name = field->name();
        if (target.findField(name) && !isListed(exclusions, name) && (!accept || accept(name)))
            names += name;
        else if (form == CommonFields::NullsForMissing)
            names += "NULL";
    }
    return names;
}

QString JoinFieldList(const QStringList &names, const QString &alias, Nulls nulls)
{
    QStringList columns;
    for (const QString &name : names)
        columns += name != "NULL" ? alias + '.' + quoted(name) : nulls == Nulls::AsZero ? "0" : "NULL";
    return columns.join(", ");
}

QString DescribeRecordDifferences(const Dataset &query, const Dataset &table, const QStringList &keyFields,
                                  const QString &prefix, const QStringList &exclusions)
{
    const auto lines = [&](const Field &ours, bool differs) {
        const QString indent = QString(8, u' ') + prefix;
        QString text = prefix + "[\"" + ours.name() + "\"]\r\n" + indent + ours.asString() + "\r\n";
        if (differs)
            text += indent + QString(72, u'-') + "\r\n" + indent + table[ours.name()].asString() + "\r\n";
        return text;
    };
    const auto differs = [&](const Field &ours) { return ours.value() != table[ours.name()].value(); };

    bool different = false;
    QString keys;
    for (const QString &key : keyFields) {
        keys += lines(query[key], differs(query[key]));
        different = different || (differs(query[key]) && key != keyFields.first());
    }
    QString others;
    for (const auto &field : query.fields())
        if (!isListed(keyFields + exclusions + QStringList("@UC"), field->name()) && differs(*field))
            others += lines(*field, true);
    if (!different && others.isEmpty())
        return {};
    return prefix + QString(80, u'=') + "\r\n" + keys + "\r\n" + others;
}
