#include "print/rowreading.h"
#include "base/errors.h"
#include "core/datamodule.h"
#include <QDeadlineTimer>

/// With those that its lookups lead to.
static void addTable(const QString &name, QStringList &tables)
{
    const TableDef *table = Catalogue::instance().find(name);
    if (!table || tables.contains(name))
        return;
    tables << name;
    for (const LookupDef &lookup : table->lookups)
        addTable(lookup.from, tables);
}

/// Calculated fields read what belongs to the same module.
static QStringList tablesBehind(const Dataset &rows)
{
    QStringList tables;
    if (const auto *table = dynamic_cast<const Table *>(&rows))
        addTable(table->tableName(), tables);
    for (const auto &module : DataModules::all())
        if (std::ranges::find(module->tables(), &rows) != module->tables().end())
            for (const QzTable *other : module->tables())
                addTable(other->tableName(), tables);
    return tables;
}

RowReading::RowReading(Dataset &rows, QString message, QString caption)
    : GradualReading(std::move(message), std::move(caption)), m_source(&rows), m_tables(tablesBehind(rows))
{
    m_source.listen([this](DataEvent event, Field *) {
        m_rearranged += event == DataEvent::RowsChanged || event == DataEvent::LayoutChanged;
    });
}

Dataset &RowReading::rows() const
{
    Dataset *rows = m_source.dataset();
    if (!rows || !rows->active())
        throw AbortError();
    return *rows;
}

QList<qint64> RowReading::changes() const
{
    rows();
    QList<qint64> changes{m_rearranged};
    for (const QString &table : m_tables)
        changes << database().changeOf(database().folderOf(table), table);
    return changes;
}

void RowReading::renew()
{
    if (!rows().isEditing())
        rows().refresh();
}

int RowReading::start(int count)
{
    m_next = 0;
    m_chosen.reset();
    clear(count);
    return m_count = m_chosen ? int(m_chosen->size()) : count;
}

int RowReading::readSome()
{
    const QDeadlineTimer end(10); // a click waits no longer
    for (; m_next < m_count && !end.hasExpired(); ++m_next) {
        const RowPeek peek(rows(), m_chosen ? (*m_chosen)[size_t(m_next)] : m_next);
        read(m_next);
    }
    return m_next;
}
