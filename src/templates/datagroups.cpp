#include "templates/datagroups.h"

#include "base/polish.h"
#include "base/text.h"
#include "contractors/kdm.h"
#include "core/program.h"
#include "core/progress.h"
#include "core/session.h"
#include "data/dm.h"
#include "engine/patterns.h"
#include <QRegularExpression>
#include <QSet>
#include <list>

namespace {

template <class Module> void make()
{
    dataModule<Module>();
}

using enum DataGroup::Use;

const DataGroup groups[] = {
    {"MEN", "Menu główne - Raporty", Windows},
    {"F", "Firmy", Both, "FIRM", "GO_FI", make<TDM>},
    {"OWN", "Właściciele", Both, "OWNERS", "GO_OWN"},
    {"PRZ", "Przelew", Both, "NPRZELEW", "GO_PZ"},
    {"KON", "Kontrahenci", Both, "KONTRAH", "GO_KO", make<TKDM>},
    {"KSG", "Księga", Both, "KSIEGA", "GO_KS"},
    {"KSGV", "Księga - stawki vat", Source, "KSIEGVAT", "GO_KS"},
    {"ST", "Środki trwałe", Both, "ST", "GO_ST"},
    {"STZ", "ŚT - dokumenty", Both, "DOKST", "GO_ST"},
    {"STO", "ŚT - operacje", Both, "OPERACST", "GO_ST"},
    {"STC", "ŚT - części", Both, "CZESCIST", "GO_ST"},
    {"STA", "ŚT - amortyzacja", Both, "AMORTST", "GO_ST"},
    {"WP", "Wyposażenie", Both, "WYP", "GO_WYP"},
    {"POJ", "Pojazdy", Both, "SAM", "GO_SAM"},
    {"POP", "Poj - przejazdy", Both, "PRZEJ", "GO_SAM"},
    {"POF", "Poj - faktury", Both, "FAKTSAM", "GO_SAM"},
    {"POK", "Poj - koszty", Both, "KOSPRZEB", "GO_SAM"},
    {"DW", "Dowód wewnętrzny", Both, "DOWWEW", "GO_DW"},
    {"DWP", "DW - pozycje", Source, "DWPOZ", "GO_DW"},
    {"PRZY", "Przychody", Both, "PRZYCH", "GO_OWN"},
    {"DKD", "Dokument - definicje", Source, "DOCTYPE"},
    {"KB", "Kasa/Bank", Both, "KASA", "GO_KAS"},
    {"KBP", "KB - pozycje", Both, "KP", "GO_KAS"},
    {"NK", "NK - Noty korygujące", Both, "NOTYKO", "GO_KS"},
    // Not tables but payments that debt collection and the cash desk pick; these modules have to say where they are.
    {"WDK", "Windykacja", Source, "", "GO_WINDYK"},
    {"PLAT", "Płatność (potw.sald)", Source, "", "GO_WINDYK"},
    {"KBPD", "KB - pozycje/dokumenty", Source, "", "GO_KAS"},
};

/// What every printout tells of the current firm, also to those who may not open its card.
const QStringList letterhead{"Nazwa",        "NazwaPelna",  "Nazwa 1", "Nazwa 2",   "NIP",
                             "Regon",        "Miejscowosc", "Ulica",   "Nr domu_7", "Nr lokalu_7",
                             "Kod pocztowy", "Poczta",      "Telefon", "Fax",       "Email"};

const Html blank = Html::markup(QChar(QChar::Nbsp));

/// "" for a field that has none.
QString tagOf(const DataGroup &group, const Field &field)
{
    const QString label = field.label();
    const bool binary = QList{FieldType::Graphic, FieldType::Blob, FieldType::Bytes}.contains(field.type());
    if (binary || label.contains(u'@') || samePolishText(label, u"dopiski")
        || (field.kind() == Field::Kind::Calculated && samePolishText(label, u"lp")))
        return {};
    return QString("#%1_%2#").arg(group.prefix, QString(label).replace(u' ', u'_'));
}

/// Of two fields with one label the first has the tag.
using TagFields = QHash<QString, const Field *>;

TagFields fieldsOfTags(const DataGroup &group, const Dataset &rows, const QSet<QString> &wanted)
{
    TagFields fields;
    for (const auto &field : rows.fields())
        if (const QString tag = tagOf(group, *field); wanted.contains(tag) && !fields.contains(tag))
            fields.insert(tag, field.get());
    return fields;
}

/// The values of the row that the fields read now; blanks for the fields that are not `open`.
TagValues rowValues(const TagFields &fields, const std::function<bool(const Field &)> &open)
{
    TagValues values;
    for (const auto &[tag, field] : fields.asKeyValueRange())
        values.insert(tag, open(*field) ? tagValue(*field) : blank);
    return values;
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
        own.ApplyFilterParts(QzTable::RightsPart);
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

bool standsOnCurrentFirm(const Dataset &firms)
{
    return firms["@I"].asInteger() == session().firm().number;
}

/// The firms stand on the current one, unless their window has moved them.
const QzTable &currentFirm(const QzTable &firms)
{
    if (standsOnCurrentFirm(firms) && !firms.isEditing())
        return firms;
    QzTable &free = DM().tblFirmTMP;
    free.EnsureOpen();
    if (!free.Locate("@I", {session().firm().number}))
        throw Error("Nieokreślona firma");
    return free;
}

/// The column by which the rows name one of a table's, as a shareholder names his owner. Null for none, or for several.
const Field *keyInto(const QzTable &table, const Dataset &rows)
{
    QSet<QString> keys;
    for (const auto &field : rows.fields())
        if (field->lookup.from == table.tableName() && field->lookup.fromKey == "@I")
            keys << field->lookup.key;
    return keys.size() == 1 ? rows.findField(*keys.begin()) : nullptr;
}

/// What a layout reads of one group.
class GroupReader {
public:
    GroupReader(const QzTable &table, const TagFields &fields) : m_table(table), m_fields(fields), m_visible(table) { }

    const QzTable &table() const { return m_table; }
    /// Of the row that the fields read now.
    bool isVisible() const { return m_visible.hasCurrent(); }
    TagValues values() const
    {
        return rowValues(m_fields, [visible = isVisible()](const Field &) { return visible; });
    }
    /// Blanks where the table doesn't show the row with this key.
    TagValues valuesOf(const Field &key)
    {
        if (m_places.isEmpty())
            for (int row = 0; row < m_table.shownRows(); ++row) {
                const RowPeek peek(m_table, row);
                m_places.insert(m_table["@I"].asInteger(), row);
            }
        if (!m_places.contains(key.asInteger()))
            return rowValues(m_fields, [](const Field &) { return false; });
        const RowPeek peek(m_table, m_places[key.asInteger()]);
        return values();
    }

private:
    const QzTable &m_table;
    TagFields m_fields;
    VisibleRows m_visible;
    QHash<int, int> m_places; ///< by key
};

/// Each row with the rows of the `others` that it names.
QList<TagValues> loopRows(const GroupReader &group, std::list<GroupReader> &others)
{
    constexpr int quickRows = 2000;
    const QzTable &table = group.table();
    std::vector<std::pair<GroupReader *, const Field *>> named;
    for (GroupReader &other : others)
        if (const Field *key = keyInto(other.table(), table); key && &other.table() != &table)
            named.emplace_back(&other, key);

    const int unstored = table.state() == DatasetState::Insert ? table.recNo() - 1 : -1;
    const QString title = table.OutTableName();
    Progress progress(quickRows, table.shownRows(), title.isEmpty() ? "Przygotowanie wydruku" : title, "Przygotowanie");
    QList<TagValues> rows;
    for (int row = 0; row < table.shownRows(); ++row) {
        progress.step(); // windows repaint here, so no other row may be peeked at meanwhile
        if (progress.broken())
            throw Error("Przygotowywanie wydruku przerwane przez użytkownika");
        const RowPeek peek(table, row);
        if (row == unstored || !group.isVisible())
            continue;
        rows << group.values();
        for (const auto &[other, key] : named)
            rows.last().insert(other->valuesOf(*key));
    }
    return rows;
}

TagValues currentFirmValues(const DataGroup &group, const QzTable &firms, const QSet<QString> &tags)
{
    const QzTable &firm = currentFirm(firms);
    const bool visible = hasRight(group.right) && VisibleRows(firm).hasCurrent();
    return rowValues(fieldsOfTags(group, firm, tags),
                     [&](const Field &field) { return visible || letterhead.contains(field.name()); });
}

/// The details of a firm follow its window, and must not stand under the head of another one.
void checkOfPrintedFirm(const DataGroup &group, const QzTable &table, const Dataset *shown)
{
    const DataGroup &firms = *std::ranges::find(groups, QString("F"), &DataGroup::prefix);
    if (const QzTable *master = tableShown(firms, table.master());
        master && !tableShown(firms, shown) && !standsOnCurrentFirm(*master))
        throw Error("Dane " + PolishUpperCase(QString(group.name))
                    + " dotyczą firmy wybranej w oknie FIRMY, a nie jest to aktualna firma.");
}

QSet<QString> tagsUsed(const DataGroup &group, const LayoutText &layout)
{
    QSet<QString> tags;
    for (const LayoutText::Use &tag : layout.tags())
        if (tag.name.startsWith(QString("#%1_").arg(group.prefix)))
            tags << tag.name;
    return tags;
}

} // namespace

std::span<const DataGroup> MKLTagGroups()
{
    return groups;
}

QzTable *DataGroup::rows() const
{
    if (makeModule)
        makeModule();
    return *table ? DataModules::findTable(table) : nullptr;
}

QList<Tag> DataGroup::tags() const
{
    QList<Tag> tags;
    QSet<QString> taken{QString()};
    if (const QzTable *source = rows())
        for (const auto &field : source->fields())
            if (const QString tag = tagOf(*this, *field); !taken.contains(tag)) {
                taken << tag;
                tags.append({tag, field->label()});
            }
    return tags;
}

QList<const DataGroup *> offeredGroups(DataGroup::Use use)
{
    QList<const DataGroup *> offered;
    for (const DataGroup &group : groups)
        if (group.use & use && (group.use == Windows || group.rows()))
            offered << &group;
    return offered;
}

static QString numberText(const Field &field)
{
    static const QRegularExpression decimals(R"(^[^;.]*(\.[0#]+))");
    const QString pattern =
        ",0" + (field.displayFormat.isEmpty() ? QString(".00") : decimals.match(field.displayFormat).captured(1));
    QString text = field.type() == FieldType::Currency ? formatByPattern(pattern, field.asCurrency())
                                                       : formatByPattern(pattern, field.asFloat());
    return text.replace(u' ', QChar::Nbsp);
}

static QString valueText(const Field &field)
{
    if (field.isConcealed() || field.type() == FieldType::Smallint)
        return field.displayText();
    if (field.type() == FieldType::Boolean)
        return BoolToTakNie(field.asBoolean());
    if (field.type() == FieldType::Currency || field.type() == FieldType::Float)
        return field.isNull() ? QString() : numberText(field);
    return field.asString();
}

Html tagValue(const Field &field)
{
    QString text = Html::lines(valueText(field)).text();
    return text.isEmpty() ? blank : Html::markup(text.replace(u'\'', "&#39;")); // users quote attributes either way
}

LayoutValues FillDataTags(const LayoutText &layout, const Dataset *shown)
{
    LayoutValues values;
    std::list<GroupReader> readers;
    QHash<QString, const GroupReader *> loops;
    for (const DataGroup &group : groups) {
        const QSet<QString> tags = tagsUsed(group, layout);
        const bool looped = std::ranges::count(layout.loops(), QString(group.name), &LayoutText::Use::name) > 0;
        if (!looped && tags.isEmpty())
            continue;
        const QzTable *inWindow = tableShown(group, shown);
        const QzTable *table = inWindow ? inWindow : freshTable(group);
        if (!table)
            continue;
        const bool ownFirm = table->tableName() == "FIRM" && !inWindow;
        if (ownFirm)
            values.tags.insert(currentFirmValues(group, *table, tags));
        if (ownFirm && !looped)
            continue;
        if (*group.right && !hasRight(group.right))
            throw Error("Brak praw dostępu do danych: " + PolishUpperCase(QString(group.name)));
        checkOfPrintedFirm(group, *table, shown);

        GroupReader &reader = readers.emplace_back(*table, fieldsOfTags(group, *table, tags));
        if (looped)
            loops.insert(group.name, &reader);
        const Field *key = shown && !inWindow ? keyInto(*table, *shown) : nullptr;
        if (!ownFirm)
            values.tags.insert(key ? reader.valuesOf(*key) : reader.values());
    }
    for (const auto &[name, reader] : loops.asKeyValueRange())
        values.loops.insert(name, loopRows(*reader, readers));
    return values;
}
