/*
 * Keeps the kinds of documents that have been announced and attaches the rules for their
 * definitions to tables. bindDefinitions adds a kind and limits a table to it, while TdtmDocType
 * works on all kinds or a chosen one. Both share the same rules: a new row gets its kind, a change
 * of kind proposes name and numbering, and storing checks them.
 */
#include "data/documentkinds.h"

#include "core/fieldhelpers.h"
#include "core/requiredvalues.h"
#include "core/session.h"
#include "data/dm.h"

static QList<DocumentKind> kinds;

const QList<DocumentKind> &documentKinds()
{
    return kinds;
}

// The pointer leads into the shared list, and adding a kind may move its elements, so don't keep
// it across bindDefinitions.
const DocumentKind *findDocumentKind(int kind)
{
    const auto found = std::ranges::find(kinds, kind, &DocumentKind::kind);
    return found == kinds.end() ? nullptr : &*found;
}

// 0 when the kind has no definition, as min() is then null.
int firstDefinition(int kind)
{
    return database().value(R"(SELECT min("@I") FROM firm."DOCTYPE" WHERE "Rodzaj"=?1)", {kind}).toInt();
}

/// The name and the numbers that a definition of its kind usually has. A name that its user typed stays.
static void proposeDefinition(QzTable &definition)
{
    const DocumentKind *kind = findDocumentKind(definition["Rodzaj"].asInteger());
    if (!kind)
        return;
    const QString name = definition["Nazwa"].asString();
    // Any kind's standard name counts as not typed, so a change of kind replaces it along with the
    // numbering.
    if (name.isEmpty() || std::ranges::any_of(kinds, [&](const DocumentKind &one) { return one.name == name; }))
        definition["Nazwa"] = kind->name;
    // A kind may number several series; the suffix selects the columns of each. Numbering starts
    // from 1 in the working year.
    for (const DocumentSeries &series : kind->series) {
        definition["Uklad" + series.suffix] = series.pattern;
        definition["Pierwszy" + series.suffix] = 1;
        definition["Wroku" + series.suffix] = WorkingDate().year();
        definition["Wmiesiacu" + series.suffix] = 1;
    }
    if (!kind->takesMoney)
        return;
    definition["@IWaluta"] = DM().zlotyId();
    // Without it no payment would belong to the desk.
    setFieldOrNull(definition["@IForma"],
                   database()
                       .value(R"(SELECT min("@I") FROM bin."FORMA"
                                 WHERE upper("Forma") IN (upper('Gotówka'),upper('Gotowka')))")
                       .toInt());
}

static void checkDefinition(const QzTable &definition)
{
    refuseWithout(definition, {{"Nazwa", !definition["Nazwa"].isNull()}});
    // For an unknown kind only the name is required, since its series can't be told.
    const DocumentKind *kind = findDocumentKind(definition["Rodzaj"].asInteger());
    for (const DocumentSeries &series : kind ? kind->series : QList<DocumentSeries>())
        refuseWithout(
            definition,
            {{"Układ numeru", definition["Uklad" + series.suffix].asString().contains(u'#'), "Uklad" + series.suffix},
             {"Pierwszy numer", definition["Pierwszy" + series.suffix].asInteger() > 0, "Pierwszy" + series.suffix},
             {"w roku", definition["Wroku" + series.suffix].asInteger() > 0, "Wroku" + series.suffix}});
}

/// What new definitions begin with, and what they can't be without.
static void bindRules(QzTable &definitions, const std::function<int()> &kindOfNew)
{
    // The function is called for each new row, not at binding, so a kind chosen later by showKind
    // counts.
    definitions.on.newRecord += [&definitions, kindOfNew] { definitions["Rodzaj"] = kindOfNew(); };
    definitions["Rodzaj"].onChange += [&definitions](Field &) { proposeDefinition(definitions); };
    definitions.on.beforePost += [&definitions] { checkDefinition(definitions); };
}

// The list outlives a database but its tables don't, so filter and rules are bound each time while
// the kind is added once. Call it once for a table: the handlers add up.
void bindDefinitions(QzTable &definitions, const DocumentKind &kind)
{
    if (!findDocumentKind(kind.kind)) // else of the database that was open before
        kinds << kind;
    definitions.setFilterLayer("kind", QString("[Rodzaj]=%1").arg(kind.kind));
    // The number is copied into the function, as `kind` is a reference that may be gone when a row
    // is added.
    bindRules(definitions, [kind = kind.kind] { return kind; });
}

TdtmDocType::TdtmDocType() : DataModule("dtmDocType")
{
    bindRules(tblDocType, [this] { return m_kind != 0 ? m_kind : kinds.isEmpty() ? 0 : kinds.first().kind; });
}

// 0 removes the filter and shows all kinds; new rows then get the first announced kind, or 0 if
// there is none.
void TdtmDocType::showKind(int kind)
{
    m_kind = kind;
    tblDocType.setFilterLayer("kind", kind == 0 ? QString() : QString("[Rodzaj]=%1").arg(kind));
}
