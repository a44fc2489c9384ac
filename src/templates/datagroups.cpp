/*
 * Fixed catalogue of the data that layouts can name, and the rules that turn its fields into tags.
 * A group finds its rows through a function that a module gave or else through its table, and its
 * fields then become tags, which is why a group without rows yields none. Columns that refer to
 * another table become row keys, whose names set apart several rows of one table within the tags.
 * Functions given by modules sit in one shared map, so a group that relies on one has rows only
 * after the module has given it.
 */
#include "templates/datagroups.h"

#include "base/polish.h"
#include "core/datamodule.h"
#include "engine/catalogue.h"
#include <QSet>
#include <map>

namespace {

using enum DataGroup::Use;

const DataGroup groups[] = {
    {"MEN", "Menu główne - Raporty", Windows},
    {"F", "Firmy", Both, "FIRM", "GO_FI"},
    {"OWN", "Właściciele", Both, "OWNERS", "GO_OWN"},
    {"PRZ", "Przelew", Both, "NPRZELEW", "GO_PZ"},
    {"KON", "Kontrahenci", Both, "KONTRAH", "GO_KO"},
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
    // Not tables but payments that debt collection and the cash desk pick; these modules give their rows.
    {"WDK", "Windykacja", Source, "", "GO_WINDYK"},
    {"PLAT", "Płatność (potw.sald)", Source, "", "GO_WINDYK"},
    {"KBPD", "KB - pozycje/dokumenty", Source, "", "GO_KAS"},
};

// A static inside the function is built on first use, so a module may give rows even while other
// statics are still being initialised.
std::map<QString, std::function<QzTable *()>> &givenRows()
{
    static std::map<QString, std::function<QzTable *()>> rows;
    return rows;
}

/// What users know the key by: the field that shows what it names.
QString nameOf(const Field &key, const Dataset &rows)
{
    // Spaces become underscores as in tags, so the name can stand inside one.
    for (const auto &field : rows.fields())
        if (field->lookup.key == key.name())
            return QString(field->name()).replace(u' ', u'_');
    // With no field that looks up through this key, its own name serves: "@IKontrah" gives
    // "Kontrah".
    return key.name().mid(key.name().startsWith("@I") ? 2 : 0);
}

} // namespace

std::span<const DataGroup> MKLTagGroups()
{
    return groups;
}

// Giving rows again for the same prefix replaces the earlier function.
void giveLayoutRows(const QString &prefix, std::function<QzTable *()> rows)
{
    givenRows()[prefix] = std::move(rows);
}

QzTable *DataGroup::rows() const
{
    // A given function has the last word: when it answers null, the table is not tried.
    if (const auto given = givenRows().find(prefix); given != givenRows().end())
        return given->second();
    return *table ? DataModules::findTable(table) : nullptr;
}

QString tagOf(const DataGroup &group, const Field &field)
{
    QString label = field.label();
    if (label.startsWith(u'@') && !field.isInternal()) // it only hides the column from lists
        label.remove(0, 1);
    const bool binary = QList{FieldType::Graphic, FieldType::Blob, FieldType::Bytes}.contains(field.type());
    // An "@" that is still in the label excludes the field, because in a tag that sign starts the
    // name of a row key.
    if (binary || label.contains(u'@') || samePolishText(label, u"dopiski")
        || (field.kind() == Field::Kind::Calculated && samePolishText(label, u"lp")))
        return {};
    return QString("#%1_%2#").arg(group.prefix, label.replace(u' ', u'_'));
}

QList<TaggedField> taggedFields(const DataGroup &group, const Dataset &rows)
{
    QList<TaggedField> tagged;
    // Starting with the empty tag skips fields that have none.
    QSet<QString> taken{QString()};
    // Two passes: a field labelled "@NIP" gets "#KON_NIP#" only if no field labelled "NIP" took it
    // in the first.
    for (const bool hidden : {false, true})
        for (const auto &field : rows.fields())
            if (const QString tag = tagOf(group, *field);
                field->label().startsWith(u'@') == hidden && !taken.contains(tag)) {
                taken << tag;
                tagged.append({tag, field.get()});
            }
    return tagged;
}

QList<Tag> DataGroup::tags() const
{
    QList<Tag> tags;
    if (const QzTable *source = rows())
        for (const auto &[tag, field] : taggedFields(*this, *source))
            tags.append({tag, field->label().mid(field->label().startsWith(u'@') ? 1 : 0)});
    return tags;
}

QList<const DataGroup *> offeredGroups(DataGroup::Use use)
{
    QList<const DataGroup *> offered;
    // A group for windows alone needs no rows; one marked Both must have them, even when only
    // windows are asked for.
    for (const DataGroup &group : groups)
        if (group.use & use && (group.use == Windows || group.rows()))
            offered << &group;
    return offered;
}

// Works from the references that the catalogue knows, and gives an empty list for rows that are
// not a Table. The columns belong to `rows` and must not outlive it.
QList<RowKey> keysInto(const QzTable &table, const Dataset &rows)
{
    QList<RowKey> keys;
    if (const auto *source = dynamic_cast<const Table *>(&rows))
        for (const Reference &reference : Catalogue::instance().referencesTo(table.tableName()))
            if (const Field *column =
                    reference.table == source->tableName() ? rows.findField(reference.column) : nullptr;
                column && std::ranges::find(keys, column, &RowKey::column) == keys.end())
                keys.append({column, nameOf(*column, rows)});
    return keys;
}

QList<Tag> NamedRows::tags() const
{
    QList<Tag> tags = group->tags();
    // The name goes in before the closing "#": "#KON_NIP#" becomes "#KON_NIP@Adresat#".
    for (Tag &tag : tags)
        tag.name.insert(tag.name.size() - 1, '@' + name);
    return tags;
}

QList<NamedRows> namedRows(int least)
{
    QList<NamedRows> named;
    // Only groups with rows are offered as sources, which the dereferences below rely on.
    const QList<const DataGroup *> sources = offeredGroups(DataGroup::Source);
    for (const DataGroup *document : sources)
        for (const DataGroup *group : sources)
            if (const QList<RowKey> keys = keysInto(*group->rows(), *document->rows()); keys.size() >= least)
                for (const RowKey &key : keys)
                    named.append({QString("%1: %2").arg(document->name, key.name), key.name, group});
    return named;
}
