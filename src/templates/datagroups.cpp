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

QList<TagValues> loopRows(const QzTable &table, const TagFields &fields)
{
    constexpr int quickRows = 2000;
    const VisibleRows visible(table);
    const int unstored = table.state() == DatasetState::Insert ? table.recNo() - 1 : -1;
    const QString title = table.OutTableName();
    Progress progress(quickRows, table.shownRows(), title.isEmpty() ? "Przygotowanie wydruku" : title, "Przygotowanie");
    QList<TagValues> rows;
    for (int row = 0; row < table.shownRows(); ++row) {
        progress.step(); // windows repaint here, so no other row may be peeked at meanwhile
        if (progress.broken())
            throw Error("Przygotowywanie wydruku przerwane przez użytkownika");
        const RowPeek peek(table, row);
        if (row != unstored && visible.hasCurrent())
            rows << rowValues(fields, [](const Field &) { return true; });
    }
    return rows;
}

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

/// The firms stand on the current one, unless their window has moved them.
const QzTable &currentFirm(const QzTable &firms)
{
    if (firms["@I"].asInteger() == session().firm().number && !firms.isEditing())
        return firms;
    QzTable &free = DM().tblFirmTMP;
    free.EnsureOpen();
    if (!free.Locate("@I", {session().firm().number}))
        throw Error("Nieokreślona firma");
    return free;
}

void fillGroup(const DataGroup &group, const QSet<QString> &tags, bool looped, const Dataset *shown,
               LayoutValues &values)
{
    const QzTable *inWindow = tableShown(group, shown);
    const QzTable *table = inWindow ? inWindow : freshTable(group);
    if (!table)
        return;
    const bool allowed = !*group.right || hasRight(group.right);
    const bool ownFirm = table->tableName() == "FIRM" && !inWindow;
    if (!allowed && (looped || !ownFirm))
        throw Error("Brak praw dostępu do danych: " + PolishUpperCase(QString(group.name)));
    if (looped)
        values.loops.insert(group.name, loopRows(*table, fieldsOfTags(group, *table, tags)));

    const QzTable &current = ownFirm ? currentFirm(*table) : *table;
    const bool visible = allowed && VisibleRows(current).hasCurrent();
    values.tags.insert(rowValues(fieldsOfTags(group, current, tags), [&](const Field &field) {
        return visible || (ownFirm && letterhead.contains(field.name()));
    }));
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
    if (field.displayFormat == "?" || field.type() == FieldType::Smallint) // "?" hides it from this user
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
    for (const DataGroup &group : groups) {
        QSet<QString> tags;
        for (const LayoutText::Use &tag : layout.tags())
            if (tag.name.startsWith(QString("#%1_").arg(group.prefix)))
                tags << tag.name;
        const bool looped =
            std::ranges::any_of(layout.loops(), [&](const LayoutText::Use &loop) { return loop.name == group.name; });
        if (looped || !tags.isEmpty())
            fillGroup(group, tags, looped, shown, values);
    }
    return values;
}
