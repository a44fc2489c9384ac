#pragma once

#include "core/datamodule.h"
#include "users/rights.h"
#include <map>

/// The user groups with their rights. The group "Administratorzy" always exists and has every right.
///
/// A group's rights on the tables of a module follow the module's switch and the group's level of access. They are
/// written together with the group; after that they can be changed one by one.
class TRDM : public DataModule {
public:
    TRDM();

    QzTable RightsT{*this, "RightsT", "RIGHTS"};
    QzTable TbRightsT{*this, "TbRightsT", "TBRIGHTS"}; ///< of the group that `RightsT` stands on

    /// Sets the switches of the group being edited by its level of access and "Nadzór".
    void SetAccessRights();

private:
    struct ModuleSwitch;
    static const std::vector<ModuleSwitch> &moduleSwitches();
    void bindGroups();
    void bindTableRights();
    void newGroup();
    void checkGroup();
    void switchChanged(const ModuleSwitch &module);
    void setTableRights(const QString &table, bool moduleOpen);
    void writeTableRights();
    void forgetTableRights();

    std::map<QString, TableRights> m_tableRights; ///< by rights name: what the edit in progress changes
    int m_copiedGroup = 0; ///< whose rights on tables the new group starts with
};
