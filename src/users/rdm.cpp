#include "users/rdm.h"

#include "core/messages.h"
#include "core/session.h"
#include "core/sharedfiles.h"
#include "users/serverusers.h"

static const QString administrators = "Administratorzy";

/// The switch of a module, and what goes with it.
struct TRDM::ModuleSwitch {
    QString right;
    QStringList tables; ///< are open when it is on
    QStringList openTables; ///< are open in any case
    QStringList alsoOn; ///< other switches that it needs
    QStringList sameRights; ///< rights that take its value
};

const std::vector<TRDM::ModuleSwitch> &TRDM::moduleSwitches()
{
    static const std::vector<ModuleSwitch> switches{
        {"GO_KS", {"KSIEGA", "KSIEGPOZ", "REJKS", "KNTRKTKS", "ZDARZEN"}, {}, {"GO_KO"}, {}},
        {"GO_ST", {"ST", "DOKST", "OPERACST", "CZESCIST", "AMORTST"}, {}, {}, {}},
        {"GO_WYP", {"WYP"}, {}, {}, {}},
        {"GO_SAM", {"SAM", "PRZEJ", "FAKTSAM", "KOSPRZEB"}, {"CELE", "RODZZAK", "TRASY"}, {}, {}},
        {"GO_DW", {"DOWWEW"}, {}, {}, {}},
        {"GO_PZ", {"NPRZELEW"}, {}, {}, {}},
        {"GO_KO", {"KONTRAH"}, {}, {}, {}},
        {"GO_FI", {"FIRM"}, {}, {}, {}},
        {"GO_OWN", {"OWNERS"}, {}, {}, {}},
        {"GO_KAS", {}, {}, {}, {"KO_ROZRACH"}},
        {"GO_WINDYK", {}, {}, {}, {"KO_WINDYK", "KS_WINDYK"}},
    };
    return switches;
}

static const QStringList tools{"NA_PS", "NA_AR", "NA_EI", "NA_NA", "NA_GU", "Zamykanie", "Otwieranie"};

/// The rows that groups lack, with every right: for a new group, and for all groups when a table became guarded.
static void createMissingTableRights()
{
    QStringList missing;
    for (const QString &table : guardedTables()) {
        const QVariantList name{rightsNameOf(table)};
        const QString without =
            R"( FROM bin."RIGHTS" WHERE "@I" NOT IN (SELECT "@I_WZOR" FROM bin."TBRIGHTS" WHERE "TABLENAME"=?1))";
        if (database().value("SELECT 1" + without, name).isNull())
            continue; // nothing to write, and no lock to wait for
        database().exec(R"(INSERT INTO bin."TBRIGHTS"("@I","@I_WZOR","TABLENAME","F6","F7","F8","F6A","F8A")
                           SELECT next_key('bin','TBRIGHTS'),"@I",?1,1,1,1,1,1)"
                            + without,
                        name);
    }
}

static void ensureAdministrators()
{
    if (database().value(R"(SELECT 1 FROM bin."RIGHTS")").isNull())
        database().exec(R"(INSERT INTO bin."RIGHTS"("@I","NAZWA","PRZELEWY","CloseDateAutoInc")
                           VALUES(next_key('bin','RIGHTS'),?1,0,0))",
                        {administrators});
    const QStringList all = everyRight();
    const QString which = R"("NAZWA"=?1 AND NOT coalesce()" + all.join(" AND ") + ",FALSE)"; // or still empty
    if (!database().value(R"(SELECT 1 FROM bin."RIGHTS" WHERE )" + which, {administrators}).isNull())
        database().exec(R"(UPDATE bin."RIGHTS" SET )" + all.join(',') + " WHERE " + which, {administrators});
}

TRDM::TRDM() : DataModule("RDM")
{
    TbRightsT.BeforeDeleteConfirmation = false;
    TbRightsT.setMaster(&RightsT, "@I", "@I_WZOR");
    bindGroups();
    bindTableRights();
}

[[noreturn]] static void refuse(const QString &text)
{
    ErrorMsg(text);
    throw AbortError();
}

// --- Groups

void TRDM::bindGroups()
{
    RightsT.on.beforeOpen += [] {
        if (isDatabaseOnServer() && !IsAdministrator())
            return; // until an administrator comes, what is missing is closed
        ensureAdministrators();
        createMissingTableRights();
    };
    RightsT.on.afterOpen += [this] {
        for (const ModuleSwitch &module : moduleSwitches())
            RightsT[module.right].onChange += [this, &module](Field &) { switchChanged(module); };
        RightsT["GO_PR"].onGetText = [](const Field &field, bool) { return field.asBoolean() ? "X" : QString(); };
    };
    RightsT.on.beforeInsert += [this] { forgetTableRights(); };
    RightsT.on.newRecord += [this] { newGroup(); };
    RightsT.on.beforeEdit += [this] {
        forgetTableRights();
        if (RightsT["NAZWA"].asString() == administrators)
            refuse("Nie wolno zmieniać właściwości grupy \"Administratorzy\"");
    };
    RightsT.on.beforePost += [this] { checkGroup(); };
    RightsT.on.beforeDelete += [this] {
        if (RightsT["NAZWA"].asString() == administrators)
            refuse("Nie wolno usuwać grupy \"Administratorzy\"");
    };
    RightsT.inside.afterWrite += [this] { writeTableRights(); };
    RightsT.inside.beforeDelete +=
        [this] { database().exec(R"(DELETE FROM bin."TBRIGHTS" WHERE "@I_WZOR"=?1)", {RightsT["@I"].value()}); };
    RightsT.on.afterPost += [this] {
        if (TbRightsT.active())
            TbRightsT.refresh();
    };
    RightsT.on.afterPost += TbRightsT.on.afterPost += settleServerRights;
}

void TRDM::newGroup()
{
    if (RightsT.FillFromBuffer) {
        m_copiedGroup = RightsT.copiedId();
        for (const ModuleSwitch &module : moduleSwitches()) // should that group be gone
            if (database().value(R"(SELECT 1 FROM bin."TBRIGHTS" WHERE "@I_WZOR"=?1)", {m_copiedGroup}).isNull())
                switchChanged(module);
        return;
    }
    RightsT["NAD"] = true;
    RightsT["PRZELEWY"] = int(AccessLevel::Correct);
    for (const ModuleSwitch &module : moduleSwitches())
        RightsT[module.right] = true;
    for (const QString &right : tools)
        RightsT[right] = true;
    RightsT["KAS_ModyfZamk"] = false;
    RightsT["CloseDateAutoInc"] = 0;
}

void TRDM::checkGroup()
{
    if (RightsT["NAZWA"].asString() == administrators)
        refuse("Grupa praw \"Administratorzy\" już istnieje");
    if (RightsT["GO_WINDYK"].asBoolean())
        RightsT["KO_WINDYK"] = true, RightsT["KS_WINDYK"] = true;
    if (RightsT["Otwieranie"].asBoolean())
        RightsT["Zamykanie"] = true;
}

void TRDM::switchChanged(const ModuleSwitch &module)
{
    const bool on = RightsT[module.right].asBoolean();
    if (on)
        for (const QString &right : module.alsoOn)
            RightsT[right] = true;
    for (const QString &right : module.sameRights)
        RightsT[right] = on;
    for (const QString &table : module.tables)
        setTableRights(table, on);
    for (const QString &table : module.openTables)
        setTableRights(table, true);
}

void TRDM::SetAccessRights()
{
    if (!RightsT.isEditing())
        EditWithRetry(RightsT);
    const bool open = RightsT["PRZELEWY"].asInteger() < int(AccessLevel::None);
    for (const ModuleSwitch &module : moduleSwitches())
        RightsT[module.right] = open;
    for (const QString &right : tools)
        RightsT[right] = RightsT["NAD"].asBoolean();
    setTableRights("KASA", open);
    for (const char *table : {"GRUPY", "FIRM", "OWNERS", "DOCTYPE"}) // can be looked at whatever the level
        setTableRights(table, true);
}

void TRDM::setTableRights(const QString &table, bool moduleOpen)
{
    const auto level = AccessLevel(RightsT["PRZELEWY"].asInteger());
    m_tableRights[rightsNameOf(table)] = tableRightsAt(level, moduleOpen);
}

void TRDM::forgetTableRights()
{
    m_tableRights.clear();
    m_copiedGroup = 0;
}

void TRDM::writeTableRights()
{
    if (m_copiedGroup != 0)
        database().exec(
            R"(INSERT INTO bin."TBRIGHTS"("@I","@I_WZOR","TABLENAME","F6","F7","F8","F6A","F8A","F","FILTR")
               SELECT next_key('bin','TBRIGHTS'),?1,"TABLENAME","F6","F7","F8","F6A","F8A","F","FILTR"
               FROM bin."TBRIGHTS" WHERE "@I_WZOR"=?2)",
            {RightsT["@I"].value(), m_copiedGroup});
    createMissingTableRights();
    for (const auto &[name, rights] : m_tableRights) // a filter that was typed goes on hiding rows, such as other firms
        database().exec(
            R"(UPDATE bin."TBRIGHTS" SET "F6"=?3,"F7"=?4,"F8"=?5,"F6A"=?6,"F8A"=?7,
                 "FILTR"=CASE WHEN "F"=1 AND ?8=0 THEN "FILTR" ELSE ?9 END,"F"=CASE WHEN "F"=1 AND ?8=0 THEN 1 ELSE ?8 END
               WHERE "@I_WZOR"=?1 AND "TABLENAME"=?2)",
            {RightsT["@I"].value(), name, rights.edit, rights.create, rights.remove, rights.editOthers,
             rights.removeOthers, rights.filter.isEmpty() ? 0 : 2, rights.filter});
}

// --- Rights on tables

void TRDM::bindTableRights()
{
    TbRightsT.on.afterOpen += [this] {
        const auto clearWith = [this](const QString &right, const QString &ofOthers) {
            TbRightsT[right].onChange += [this, ofOthers](Field &field) {
                if (!field.asBoolean())
                    TbRightsT[ofOthers] = false;
            };
        };
        clearWith("F6", "F6A");
        clearWith("F8", "F8A");
        TbRightsT["F"].onChange += [this](Field &field) {
            if (field.asInteger() != 1) // 1: the user writes the filter
                TbRightsT["FILTR"] = field.asInteger() == 2 ? TableRights::none().filter : QString();
        };
    };
    TbRightsT.on.beforeInsert += [] { refuse("Pozycje w tym oknie tworzone są automatycznie"); };
    TbRightsT.on.beforeDelete += [] { throw AbortError(); };
    TbRightsT.on.beforeEdit += [this] {
        if (RightsT["NAZWA"].asString() == administrators)
            refuse("Nie wolno zmieniać właściwości grupy \"Administratorzy\"");
    };
    TbRightsT.on.beforePost += [this] {
        const QString table = TbRightsT["TABLENAME"].asString(), typed = TbRightsT["FILTR"].asString();
        if (const QString filter = withColumnNames(table, typed); filter != typed)
            TbRightsT["FILTR"] = filter;
        checkRightsFilter(table, TbRightsT["FILTR"].asString());
    };
}
