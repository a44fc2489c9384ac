#include "edecl/schema.h"

#include "base/errors.h"
#include "edecl/schematable.h"
#include <QMap>
#include <algorithm>
#include <map>

namespace {

using Lines = QMap<QString, QStringList>; ///< by first word: what that element holds

/// "P_66-71#" as P_66#, P_67# …
QStringList runOf(const QString &word)
{
    const QString marks = word.mid(word.indexOf(u'#'), word.contains(u'#') ? -1 : 0);
    const QString names = word.chopped(marks.size());
    const qsizetype dash = names.indexOf(u'-');
    if (!names.startsWith(u"P_") || dash < 0)
        return {word};
    QStringList run;
    for (int n = names.mid(2, dash - 2).toInt(); n <= names.mid(dash + 1).toInt(); ++n)
        run << "P_" + QString::number(n) + marks;
    return run;
}

QString withoutMarks(QString word)
{
    while (word.endsWith(u'#') || word.endsWith(u'*'))
        word.chop(1);
    return word;
}

/// Carries out "-x" and "x>y" on everything that was taken over.
void change(Lines &lines, const QString &what)
{
    const bool drop = what.startsWith(u'-');
    const QString name = drop ? what.mid(1) : what.section(u'>', 0, 0);
    for (QStringList &words : lines) {
        if (drop)
            words.removeIf([&](const QString &word) { return withoutMarks(word) == name; });
        else
            for (QString &word : words)
                if (withoutMarks(word) == name)
                    word.replace(0, name.size(), what.section(u'>', 1));
    }
}

/// What the lines say of the element at the end of the path: the line of its nearest ancestor, or the one of its own.
QStringList contentOf(const Lines &lines, const QStringList &path)
{
    const QString &name = path.last();
    for (qsizetype above = path.size() - 2; above >= 0; --above) {
        QStringList patterns{path[above] + "//" + name};
        if (above == path.size() - 2)
            patterns = QStringList{path[above] + '/' + name} + patterns + QStringList{path[above] + "/?"};
        for (const QString &pattern : patterns)
            if (lines.contains(pattern))
                return lines[pattern];
    }
    return lines.value(name);
}

ElementType typeOf(const Lines &lines, const QString &word, QStringList path)
{
    ElementType type;
    type.name = withoutMarks(word);
    type.repeats = word.endsWith(u'*');
    type.value = word.endsWith(u"##") ? ElementType::Value::UnsignedInteger
        : word.endsWith(u'#')         ? ElementType::Value::SmallInteger
                                      : ElementType::Value::Text;
    path << type.name;
    for (const QString &entry : contentOf(lines, path)) {
        if (entry.startsWith(u'@'))
            type.attributes << entry.mid(1);
        else
            for (const QString &child : runOf(entry))
                type.children.push_back(typeOf(lines, child, path));
    }
    return type;
}

std::map<QString, ElementType> readTable()
{
    std::map<QString, Lines> schemas;
    std::map<QString, ElementType> roots;
    Lines *current = nullptr;
    for (const QString &line : QString::fromUtf8(schemaTable).split(u'\n', Qt::SkipEmptyParts)) {
        QStringList words = line.split(u' ', Qt::SkipEmptyParts);
        const QString first = words.takeFirst();
        if (line.startsWith(u' ')) {
            current->insert(first, words);
            continue;
        }
        current = &schemas[first];
        if (!words.isEmpty()) {
            *current = schemas.at(words.value(1));
            for (const QString &what : words.mid(2))
                change(*current, what);
        }
    }
    for (const auto &[name, lines] : schemas)
        if (lines.contains("Deklaracja"))
            roots.emplace(name, typeOf(lines, "Deklaracja", {}));
    return roots;
}

const std::map<QString, ElementType> &roots()
{
    static const auto known = readTable();
    return known;
}

} // namespace

const ElementType *ElementType::child(const QString &childName) const
{
    const auto found = std::find_if(children.begin(), children.end(), [&](auto &c) { return c.name == childName; });
    return found == children.end() ? nullptr : &*found;
}

const ElementType &schemaRoot(const QString &schema)
{
    const auto found = roots().find(schema);
    if (found == roots().end())
        throw Error("There is no schema \"" + schema + "\"");
    return found->second;
}
