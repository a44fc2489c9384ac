#include "core/qztable.h"

#include "base/polish.h"
#include "core/beingtyped.h"
#include "core/datamodule.h"
#include "core/messages.h"
#include "core/qztable_p.h"
#include "core/session.h"
#include "core/startupstatus.h"
#include "engine/lookups.h"
#include "engine/rowrules.h"
#include <QScopedValueRollback>

namespace {

/// The "@I" of each table's row when it was closed last, by folder and table.
QHash<QString, int> lastIds;

ColumnDef column(const QString &name, FieldType type, int size = 0)
{
    ColumnDef definition;
    definition.name = name;
    definition.type = type;
    definition.size = size;
    return definition;
}

} // namespace

QzTable::QzTable(const QString &tableName) : Table(::database()), m_q(std::make_unique<Private>(*this))
{
    m_q->addCalcFields(Catalogue::instance().find(tableName)); // first, as lists show them
    setTableName(tableName);
    m_rightsName = rowRulesOf(tableName).guarded;
    if (const TableDef *table = definition())
        setOutTableName(table->label);
}

QzTable::QzTable(DataModule &owner, const QString &componentName, const QString &tableName) : QzTable(tableName)
{
    name = componentName;
    m_q->module = &owner;
    owner.m_tables.push_back(this);
}

QzTable::~QzTable()
{
    if (m_q->owner)
        std::erase(m_q->owner->m_q->details, this);
    for (QzTable *detail : m_q->details)
        detail->m_q->owner = nullptr;
    if (m_q->module)
        std::erase(m_q->module->m_tables, this);
}

void QzTable::setOutTableName(const QString &title)
{
    m_outTableName = PolishUpperCase(title);
}

void QzTable::SetRightsName(const QString &title)
{
    m_rightsName = PolishUpperCase(title);
}

// --- Where it lies, opening and closing

bool QzTable::Bin() const
{
    return m_bin ? *m_bin : folderOf(tableName()) == database().installationFolder();
}

void QzTable::SetBin(bool bin)
{
    if (active())
        return;
    m_bin = bin;
    if (!KeepDatabaseName)
        setDatabaseName(placement());
}

QString QzTable::placement() const
{
    return Bin() ? database().installationFolder() : database().firmFolder();
}

QString QzTable::sqlName() const
{
    const QString folder = active() || KeepDatabaseName ? databaseName() : placement();
    return database().schema(folder) + '.' + quotedName(tableName());
}

bool QzTable::EnsureOpen()
{
    try {
        if (active()) {
            if (KeepDatabaseName || samePolishText(databaseName(), placement()))
                return false;
            finishEdit();
            close();
        }
        ShowStartupStatus("Otwieranie: " + m_outTableName);
        open();
        return true;
    } catch (const AbortError &) {
        throw;
    } catch (Error &error) {
        Error told(error.kind, "Błąd otwarcia pliku: " + databaseName() + "/" + tableName() + "\r\r" + error.message);
        told.table = tableName();
        told.user = error.user;
        told.isSystemText = error.isSystemText;
        throw told;
    }
}

/// The row's number and the notes of the owner, unless the table has columns of these names.
void QzTable::Private::addCalcFields(const TableDef *table)
{
    const auto isNamed = [table](const QString &name) {
        return table->column(name) || findNamed(table->lookups, name);
    };
    for (const ColumnDef &extra : {column("Lp", FieldType::Integer), column("Dopiski", FieldType::Text, 10)})
        if (table && !isNamed(extra.name) && !t.findField(extra.name))
            t.addField(extra, Field::Kind::Calculated).lookup.result = extra.name == "Dopiski" ? "''" : ""; // none yet
}

void QzTable::OpenWithoutCalcFields()
{
    for (const char *name : {"Lp", "Dopiski"})
        if (const Field *field = findField(name); field && field->kind() == Field::Kind::Calculated)
            removeField(name);
    m_q->withoutCalcFields = true;
    const auto restore = qScopeGuard([this] { m_q->withoutCalcFields = false; });
    open();
}

void QzTable::doBeforeOpen()
{
    if (!KeepDatabaseName)
        setDatabaseName(placement()); // silent tables follow the firm too
    if (m_silent)
        return;
    if (m_outTableName.isEmpty())
        m_outTableName = tableName();
    if (!m_q->withoutCalcFields)
        m_q->addCalcFields(definition());
    Table::doBeforeOpen();
}

void QzTable::doAfterOpen()
{
    m_q->prepareOwnOrder();
    if (m_silent)
        return;
    restoreCurrentId();
    Table::doAfterOpen();
    NotifyWindow(TableMessage::AfterOpen);
    if (!WindowFilter.isEmpty())
        applyFilterParts(WindowPart);
}

void QzTable::doBeforeClose()
{
    if (m_silent)
        return;
    storeCurrentId();
    Table::doBeforeClose();
    NotifyWindow(TableMessage::BeforeClose);
}

void QzTable::doAfterClose()
{
    m_q->newDetails.reset();
    if (m_silent)
        return;
    Table::doAfterClose();
    NotifyWindow(TableMessage::AfterClose);
}

void QzTable::storeCurrentId()
{
    if (const Bookmark row = bookmark(); !row.isNull() && keyName() == "@I") // unread: a damaged one can be left, too
        lastIds[databaseName() + "/" + tableName()] = row.key.first().toInt();
}

void QzTable::restoreCurrentId()
{
    const int id = lastIds.value(databaseName() + "/" + tableName());
    if (id == 0 || !findField("@I") || (*this)["@I"].asInteger() == id)
        return;
    m_q->restoring = true;
    const auto restore = qScopeGuard([this] { m_q->restoring = false; });
    locateKnown("@I", {id});
}

// --- Finding and refreshing

bool QzTable::Locate(const QString &fields, const QVariantList &values, LocateOptions options)
{
    RefreshKeepPosition();
    return locateKnown(fields, values, options);
}

QVariantList QzTable::Lookup(const QString &fields, const QVariantList &values, const QString &resultFields)
{
    RefreshKeepPosition();
    return lookupKnown(fields, values, resultFields);
}

void QzTable::RefreshKeepPosition()
{
    refresh();
    if (AfterScrollWithRefresh)
        doAfterScroll();
}

void QzTable::showWritten()
{
    if (active() && !isBeingTyped(*this))
        refresh();
}

bool QzTable::FindFieldInText(const QString &field, const QString &text)
{
    const Field &wanted = (*this)[field];
    const bool isText = wanted.type() == FieldType::Text || wanted.type() == FieldType::Memo;
    if (!isText || text.isEmpty())
        return false;
    const QString folded = PolishUpperCase(text);
    for (int row = 0; row < recordCount(); ++row) {
        QString value;
        {
            const RowPeek peek(*this, row);
            value = wanted.asString();
        }
        value.replace(u'\r', u' ').remove(u'\n');
        if (!value.isEmpty() && folded.contains(PolishUpperCase(value))) {
            const LinkSuspended suspended(*this);
            setRecNo(row + 1);
            return true;
        }
    }
    return false;
}

int QzTable::GetLp() const
{
    return recNo();
}

void QzTable::DeleteAll()
{
    const bool wasClosed = !active();
    if (wasClosed) {
        if (!KeepDatabaseName)
            setDatabaseName(placement());
        if (!exists())
            return;
    }
    const LinkSuspended suspended(*this);
    const bool confirmation = std::exchange(BeforeDeleteConfirmation, false);
    const bool scrollEventsOff = std::exchange(m_scrollEventsOff, true);
    const auto restore = qScopeGuard([&] {
        BeforeDeleteConfirmation = confirmation;
        m_scrollEventsOff = scrollEventsOff;
    });
    if (wasClosed)
        open();
    // One row that has to stay keeps all of them: everybody is heard about each before the first one goes.
    const QDate closedThen = GeneralCloseDate();
    if (!m_silent)
        for (first(); !eof(); next()) {
            doBeforeDelete();
            lockRow(recNo() - 1);
            unlockRow();
        }
    m_q->closedThen = closedThen;
    const QScopedValueRollback heard(m_q->deletionHeard, true);
    last();
    std::optional<Transaction> together; // thousands of rows in one commit, where nobody is asked about each
    if (m_silent && !isEmpty()) {
        m_q->guardPayments();
        together.emplace(database(), databaseName());
    }
    while (!isEmpty())
        remove();
    if (together)
        together->commit();
    if (wasClosed)
        close();
}

// --- Silence

void QzTable::SetSilentFlags(bool silent)
{
    m_silent = m_postEventsOff = m_editEventsOff = m_scrollEventsOff = silent;
}

void QzTable::SetSilent(bool silent)
{
    SetSilentFlags(silent);
    if (silent || state() != DatasetState::Browse)
        return;
    refresh();
    doAfterScroll();
}

SilentMeanwhile::SilentMeanwhile(QzTable &table)
    : m_table(table), m_silent(table.m_silent), m_postEventsOff(table.m_postEventsOff),
      m_editEventsOff(table.m_editEventsOff), m_scrollEventsOff(table.m_scrollEventsOff)
{
    table.SetSilentFlags(true);
}

SilentMeanwhile::~SilentMeanwhile()
{
    m_table.m_silent = m_silent;
    m_table.m_postEventsOff = m_postEventsOff;
    m_table.m_editEventsOff = m_editEventsOff;
    m_table.m_scrollEventsOff = m_scrollEventsOff;
}

QString QzTable::Private::shortName() const
{
    return t.name + "(" + t.tableName() + ")";
}
