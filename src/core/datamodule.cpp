#include "core/datamodule.h"

#include "base/polish.h"
#include "core/exceptions.h"

namespace {

std::vector<std::unique_ptr<DataModule>> modules;
std::vector<DataModule &(*)()> kept;

} // namespace

DataModule::DataModule(const QString &moduleName) : name(moduleName)
{
}

DataModule::~DataModule() = default;

QzTable *DataModule::findTable(const QString &component) const
{
    for (QzTable *table : m_tables)
        if (samePolishText(table->name, component))
            return table;
    return nullptr;
}

const std::vector<std::unique_ptr<DataModule>> &DataModules::all()
{
    return modules;
}

DataModule &DataModules::add(std::unique_ptr<DataModule> module)
{
    return *modules.emplace_back(std::move(module));
}

void DataModules::keep(DataModule &(*make)())
{
    kept.push_back(make);
}

void DataModules::makeKept()
{
    for (const auto make : kept)
        make();
}

DataModule *DataModules::find(const QString &name)
{
    for (const auto &module : modules)
        if (samePolishText(module->name, name))
            return module.get();
    return nullptr;
}

void DataModules::forEachTable(const std::function<void(QzTable &)> &action)
{
    for (size_t i = 0; i < modules.size(); ++i) // an action may make another module
        for (QzTable *table : std::vector(modules[i]->tables()))
            action(*table);
}

QzTable *DataModules::findTable(const QString &tableName)
{
    for (const auto &module : modules)
        for (QzTable *table : module->tables())
            if (samePolishText(table->tableName(), tableName))
                return table;
    return nullptr;
}

QString DataModules::displayName(const QString &path)
{
    for (const auto &module : modules)
        for (const QzTable *table : module->tables())
            if (samePolishText(table->databaseName() + "/" + table->tableName(), path))
                return table->outTableName();
    return {};
}

void DataModules::closeAllTables()
{
    forEachTable([](QzTable &table) { // first, as a row that can't be stored keeps them all open
        if (table.isEditing())
            table.finishEdit();
    });
    forEachTable([](QzTable &table) { table.close(); });
}

void DataModules::firmChanged()
{
    for (size_t i = 0; i < modules.size(); ++i)
        modules[i]->firmChanged();
    showErrors(QzTable::takeBackHalfTyped);
}

void DataModules::finishPutOff()
{
    for (size_t i = 0; i < modules.size(); ++i)
        modules[i]->finishPutOff();
}

void DataModules::clear()
{
    while (!modules.empty())
        modules.pop_back();
}
