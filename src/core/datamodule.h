#pragma once

#include "core/opendatabase.h"
#include "core/qztable.h"
#include <typeinfo>
#include <vector>

/// Owns the tables of one subject and keeps its business rules in their handlers. Its tables are members:
///
///     class TdtmKasa : public DataModule {
///     public:
///         TdtmKasa() : DataModule("dtmKasa") { tblKasa.on.beforePost += [this] { … }; }
///         QzTable tblKasa{*this, "tblKasa", "KASA"};
///     };
///     dataModule<TdtmKasa>().tblKasa.EnsureOpen();
class DataModule {
public:
    explicit DataModule(const QString &name);
    virtual ~DataModule();
    DataModule(const DataModule &) = delete;
    DataModule &operator=(const DataModule &) = delete;

    const QString name;
    const std::vector<QzTable *> &tables() const { return m_tables; }
    QzTable *findTable(const QString &component) const; ///< "tblKasa"; null when there is none

    /// Another firm is current now; the tables are closed and follow it when they are opened.
    virtual void firmChanged() { }
    /// Does at once what it has put off until the user is idle.
    virtual void finishPutOff() { }

private:
    friend class QzTable;
    std::vector<QzTable *> m_tables;
};

/// All data modules of the program, in the order of their making. They belong to the open database and end with it.
class DataModules {
public:
    static const std::vector<std::unique_ptr<DataModule>> &all();
    static DataModule *find(const QString &name); ///< "dtmKasa"; null when there is none

    /// The first table on a file, for rules that name tables of a module they don't know. Null when there is none.
    static QzTable *findTable(const QString &tableName);
    /// Every table of every module, for rights, formats and the like.
    static void forEachTable(const std::function<void(QzTable &)> &action);
    /// How users call the table of that path, <database>/DANE.1/KSIEGA; "" when no module has it.
    static QString displayName(const QString &path);

    /// Finishes rows being typed and closes every open table.
    static void closeAllTables();
    static void firmChanged();
    static void finishPutOff(); ///< before whole tables are read, to print or hand them on
    static void clear(); ///< ends all modules, the last one first

    static DataModule &add(std::unique_ptr<DataModule> module);
    static void makeKept(); ///< those that `keepDataModule` named, for a database that was just opened
    static void keep(DataModule &(*make)());
};

/// The program's one module of this class; made when it is asked for the first time.
template <class Module> Module &dataModule()
{
    for (const auto &module : DataModules::all())
        if (typeid(*module) == typeid(Module))
            return static_cast<Module &>(*module);
    return static_cast<Module &>(DataModules::add(std::make_unique<Module>()));
}

/// Says once, when the program starts, that every open database has this module: nobody else makes it first.
template <class Module> void keepDataModule()
{
    DataModules::keep([]() -> DataModule & { return dataModule<Module>(); });
}
