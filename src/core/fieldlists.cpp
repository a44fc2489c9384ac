#include "core/fieldlists.h"

#include "base/polish.h"
#include "engine/dataset.h"
#include <algorithm>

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
        columns += name != "NULL" ? alias + '.' + quotedName(name) : nulls == Nulls::AsZero ? "0" : "NULL";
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
