#include "templates/datatags.h"

#include "base/polish.h"
#include "base/text.h"
#include "core/program.h"
#include "core/progress.h"
#include "core/qztable.h"
#include "core/session.h"
#include "engine/patterns.h"
#include "engine/readtogether.h"
#include "templates/datagroups.h"
#include <QRegularExpression>
#include <QSet>
#include <list>

namespace {

/// What every printout tells of the current firm, also to those who may not open its card.
const QStringList letterhead{"Nazwa",        "NazwaPelna",  "Nazwa 1", "Nazwa 2",   "NIP",
                             "Regon",        "Miejscowosc", "Ulica",   "Nr domu_7", "Nr lokalu_7",
                             "Kod pocztowy", "Poczta",      "Telefon", "Fax",       "Email"};

const Html blank = Html::markup(QChar(QChar::Nbsp));

/// A tag of the layout, and the field that it prints.
struct UsedTag {
    QString tag;
    const Field *field;
    QString key; ///< "Adresat" of "#KON_NIP@Adresat#"
};

QList<UsedTag> tagsUsed(const DataGroup &group, const Dataset &rows, const LayoutText &layout)
{
    QHash<QString, const Field *> fields;
    for (const auto &[tag, field] : taggedFields(group, rows))
        fields.insert(tag, field);

    QList<UsedTag> used;
    QSet<QString> taken;
    for (const LayoutText::Use &use : layout.tags()) {
        const QString plain = use.name.section(u'@', 0, 0) + (use.name.contains(u'@') ? "#" : "");
        if (const Field *field = fields.value(plain); field && !taken.contains(use.name))
            used.append({use.name, field, use.name.section(u'@', 1).chopped(use.name.contains(u'@'))});
        taken << use.name;
    }
    return used;
}

/// Which rows of a table the user's group may see. The table itself can't tell: only its window puts the rights in
/// force.
class VisibleRows {
public:
    explicit VisibleRows(const QzTable &table) : m_table(table)
    {
        if (const auto *master = dynamic_cast<const QzTable *>(table.master());
            master && !VisibleRows(*master).hasCurrent()) {
            m_keys.emplace();
            return;
        }
        QzTable own(table.tableName());
        own.SetRightsName(table.RightsName());
        if (program().applyTableRights)
            program().applyTableRights(own);
        if (own.RightsFilter.isEmpty())
            return;
        own.SetBin(table.Bin());
        own.open();
        own.applyFilterParts(QzTable::RightsPart);
        m_keys.emplace();
        for (int row = 0; row < own.recordCount(); ++row) {
            const RowPeek peek(own, row);
            m_keys->insert(own["@I"].asInteger());
        }
    }
    bool hasCurrent() const { return !m_table.isEmpty() && (!m_keys || m_keys->contains(m_table["@I"].asInteger())); }

private:
    const QzTable &m_table;
    std::optional<QSet<int>> m_keys; ///< nothing: all
};

/// Sums up a field of a loop's rows.
struct Sum {
    const Field *field;
    Currency amount;
    double number = 0;

    void add()
    {
        field->type() == FieldType::Currency ? void(amount += field->asCurrency()) : void(number += field->asFloat());
    }
};

/// What a layout reads of one group.
class GroupReader {
public:
    GroupReader(const DataGroup &group, const QzTable &table, const LayoutText &layout)
        : group(group), table(table), m_tags(tagsUsed(group, table, layout)), m_visible(table)
    {
    }

    const DataGroup &group;
    const QzTable &table;

    /// Of the row that the fields read now.
    bool isVisible() const { return m_visible.hasCurrent(); }
    TagValues values() const
    {
        TagValues values;
        for (const UsedTag &used : m_tags)
            values.insert(used.tag, used.key.isEmpty() && isVisible() ? tagValue(*used.field) : blank);
        return values;
    }
    /// Of the rows that these keys name: blanks where it is open which one is meant, or where the table doesn't show
    /// it. An entry that names two contractors, "@IKontrah" and "@IKontrahVat", means its own.
    TagValues valuesOf(const QList<RowKey> &keys)
    {
        const auto isOwn = [this](const RowKey &key) {
            return samePolishText(key.column->name(), ("@I" + table.tableName()).left(key.column->name().size()));
        };
        QList<std::pair<const Field *, int>> named;
        for (const RowKey &key : keys)
            named.append({key.column, key.column->asInteger()});
        if (named == m_named) // as all items of a report do
            return m_valuesOfNamed;
        const auto own = keys.size() == 1 ? keys.begin() : std::ranges::find_if(keys, isOwn);
        TagValues values;
        for (const UsedTag &used : m_tags) {
            const Field *column = own != keys.end() && used.key.isEmpty() ? own->column : nullptr;
            for (const RowKey &key : keys)
                if (key.name == used.key)
                    column = key.column;
            const int row = column ? place(column->asInteger()) : -1;
            if (row < 0) {
                values.insert(used.tag, blank);
                continue;
            }
            const RowPeek peek(table, row);
            values.insert(used.tag, isVisible() ? tagValue(*used.field) : blank);
        }
        m_named = named;
        return m_valuesOfNamed = values;
    }

private:
    int place(int key)
    {
        if (m_places.isEmpty())
            for (int row = 0; row < table.shownRows(); ++row) {
                const RowPeek peek(table, row);
                m_places.insert(table["@I"].asInteger(), row);
            }
        return m_places.value(key, -1);
    }

    QList<UsedTag> m_tags;
    VisibleRows m_visible;
    QHash<int, int> m_places; ///< by key
    QList<std::pair<const Field *, int>> m_named; ///< keys that were asked for last
    TagValues m_valuesOfNamed;
};

/// The table of a group where a window shows it, or shows its details; else null.
const QzTable *tableShown(const DataGroup &group, const Dataset *shown)
{
    const auto *table = dynamic_cast<const QzTable *>(shown);
    return !table || table->tableName() == group.table ? table : tableShown(group, table->master());
}

/// The table of a group, open and with what others changed meanwhile.
const QzTable *freshTable(const DataGroup &group)
{
    QzTable *table = group.rows();
    if (table && !table->EnsureOpen() && !table->isEditing())
        table->refresh();
    return table;
}

/// Which rows of a table belong to the document: those that name its row, or a row above it; else those that it names.
/// All where there is no such bond.
class DocumentRows {
public:
    DocumentRows(const QzTable &table, const Dataset *shown) : m_table(table)
    {
        for (const auto *row = dynamic_cast<const QzTable *>(shown); row && row->tableName() != table.tableName();
             row = dynamic_cast<const QzTable *>(row->master()))
            if (m_columns = keysInto(*row, table); !m_columns.isEmpty()) {
                m_keys << (*row)["@I"].asInteger();
                return;
            }
        if (const auto *document = dynamic_cast<const QzTable *>(shown);
            document && document->tableName() != table.tableName())
            for (const RowKey &key : keysInto(table, *document)) {
                m_named = true;
                m_keys << key.column->asInteger();
            }
    }
    bool hasCurrent() const
    {
        if (m_named)
            return m_keys.contains(m_table["@I"].asInteger());
        return m_columns.isEmpty() || std::ranges::any_of(m_columns, [&](const RowKey &key) {
                   return m_keys.contains(key.column->asInteger());
               });
    }

private:
    const QzTable &m_table;
    QList<RowKey> m_columns; ///< by which the rows name the document's
    bool m_named = false; ///< by the document
    QSet<int> m_keys;
};

bool standsOnCurrentFirm(const Dataset &firms)
{
    return firms["@I"].asInteger() == session().firm().number;
}

TagValues currentFirmValues(const DataGroup &group, const QzTable &firms, const LayoutText &layout)
{
    const bool visible = hasRight(group.right);
    const auto read = [&](const QzTable &table) {
        const bool card = visible && VisibleRows(table).hasCurrent();
        TagValues values;
        for (const UsedTag &used : tagsUsed(group, table, layout))
            values.insert(used.tag, card || letterhead.contains(used.field->name()) ? tagValue(*used.field) : blank);
        return values;
    };
    if (standsOnCurrentFirm(firms) && !firms.isEditing())
        return read(firms);
    QzTable own(firms.tableName()); // the window of firms has moved the other one
    own.SetRightsName(firms.RightsName());
    own.SetBin(firms.Bin());
    own.open();
    if (!own.Locate("@I", {session().firm().number}))
        throw Error("Nieokreślona firma");
    return read(own);
}

/// The details of a firm follow its window, and must not stand under the head of another one.
void checkOfPrintedFirm(const DataGroup &group, const QzTable &table, const Dataset *shown)
{
    const DataGroup &firms = *std::ranges::find(MKLTagGroups(), QString("F"), &DataGroup::prefix);
    if (const QzTable *master = tableShown(firms, table.master());
        master && !tableShown(firms, shown) && !standsOnCurrentFirm(*master))
        throw Error("Dane " + PolishUpperCase(QString(group.name))
                    + " dotyczą firmy wybranej w oknie FIRMY, a nie jest to aktualna firma.");
}

QString numberText(const Field &field, Currency amount, double number)
{
    static const QRegularExpression decimals(R"(^[^;.]*(\.[0#]+))");
    const QString pattern =
        ",0" + (field.displayFormat.isEmpty() ? QString(".00") : decimals.match(field.displayFormat).captured(1));
    QString text =
        field.type() == FieldType::Currency ? formatByPattern(pattern, amount) : formatByPattern(pattern, number);
    return text.replace(u' ', QChar::Nbsp);
}

/// The rows of a group for its loop, each with the rows of the `others` that it names; and their sums.
void readRows(GroupReader &group, std::list<GroupReader> &others, const Dataset *shown, const LayoutText &layout,
              LayoutValues &values)
{
    constexpr int quickRows = 2000;
    const QzTable &table = group.table;
    std::vector<std::pair<GroupReader *, QList<RowKey>>> named;
    for (GroupReader &other : others)
        if (const auto keys = keysInto(other.table, table); !keys.isEmpty() && &other.table != &table)
            named.emplace_back(&other, keys);
    std::map<QString, Sum> sums;
    for (const LayoutText::Use &use : layout.sums())
        for (const auto &field : table.fields())
            if (field->isNumeric() && !field->isConcealed() && tagOf(group.group, *field) == use.name)
                sums.try_emplace(LayoutText::sumTag(use.name), Sum{field.get(), {}});

    const DocumentRows ofDocument(table, shown);
    const int unstored = table.state() == DatasetState::Insert ? table.recNo() - 1 : -1;
    const QString title = table.outTableName();
    Progress progress(quickRows, table.shownRows(), title.isEmpty() ? "Przygotowanie wydruku" : title, "Przygotowanie");
    QList<TagValues> &rows = values.loops[group.group.name];
    const ReadTogether together(table.database());
    for (int row = 0; row < table.shownRows(); ++row) {
        if (!progress.step()) // windows repaint here, so no other row may be peeked at meanwhile
            throw Error("Przygotowywanie wydruku przerwane przez użytkownika");
        const RowPeek peek(table, row);
        if (row == unstored || !ofDocument.hasCurrent() || !group.isVisible())
            continue;
        rows << group.values();
        for (const auto &[other, keys] : named)
            rows.last().insert(other->valuesOf(keys));
        for (auto &[tag, sum] : sums)
            sum.add();
    }
    for (const auto &[tag, sum] : sums)
        values.tags.insert(tag, numberText(*sum.field, sum.amount, sum.number));
}

QString valueText(const Field &field)
{
    if (field.isConcealed() || field.type() == FieldType::Smallint)
        return field.displayText();
    if (field.type() == FieldType::Boolean)
        return BoolToTakNie(field.asBoolean());
    if (field.onGetText && (!field.isNumeric() || field.name() == "Lp")) // it shows more than it keeps
        return field.displayText();
    if (field.type() == FieldType::Currency || field.type() == FieldType::Float)
        return field.isNull() ? QString() : numberText(field, field.asCurrency(), field.asFloat());
    return field.asString();
}

bool namesGroup(const QList<LayoutText::Use> &uses, const DataGroup &group)
{
    return std::ranges::any_of(uses, [start = QString("#%1_").arg(group.prefix)](const LayoutText::Use &use) {
        return use.name.startsWith(start);
    });
}

} // namespace

Html tagValue(const Field &field)
{
    QString text = Html::lines(valueText(field)).text();
    return text.isEmpty() ? blank : Html::markup(text.replace(u'\'', "&#39;")); // users quote attributes either way
}

LayoutValues FillDataTags(const LayoutText &layout, const Dataset *shown)
{
    LayoutValues values;
    std::list<GroupReader> readers;
    QList<GroupReader *> looped;
    for (const DataGroup &group : MKLTagGroups()) {
        const bool loop = std::ranges::count(layout.loops(), QString(group.name), &LayoutText::Use::name) > 0
            || namesGroup(layout.sums(), group);
        if (!loop && !namesGroup(layout.tags(), group))
            continue;
        const QzTable *inWindow = tableShown(group, shown);
        const QzTable *table = inWindow ? inWindow : freshTable(group);
        if (!table)
            continue;
        const bool ownFirm = table->tableName() == "FIRM" && !inWindow;
        if (ownFirm)
            values.tags.insert(currentFirmValues(group, *table, layout));
        if (ownFirm && !loop)
            continue;
        if (*group.right && !hasRight(group.right))
            throw Error("Brak praw dostępu do danych: " + PolishUpperCase(QString(group.name)));
        checkOfPrintedFirm(group, *table, shown);

        GroupReader &reader = readers.emplace_back(group, *table, layout);
        if (loop)
            looped << &reader;
        const QList<RowKey> keys = shown && !inWindow ? keysInto(*table, *shown) : QList<RowKey>();
        if (!ownFirm)
            values.tags.insert(keys.isEmpty() ? reader.values() : reader.valuesOf(keys));
    }
    for (GroupReader *reader : looped)
        readRows(*reader, readers, shown, layout, values);
    return values;
}
