/*
 * Holds the group and status by which a register is narrowed and turns them into a condition,
 * status texts and checks of single rows. Throughout, group 0 and status -1 mean no limit. offer()
 * fills the boxes from the stored choice, then take() copies the boxes back or giveUp() discards
 * them. The group box doubles as the flag of this exchange: it has entries only between offer()
 * and giveUp().
 */
#include "assets/windows/registerfilter.h"

#include "base/polish.h"
#include "core/settings.h"
#include "core/typedrows.h"
#include "engine/dataset.h"
#include "ui/windows/statuspanels.h"
#include <QComboBox>

RegisterFilter::RegisterFilter(const char *groupColumn, const QStringList &states)
    : groupBox(new QComboBox), statusBox(new QComboBox), m_groupColumn(groupColumn), m_states(states)
{
    // The blank entry for "all" shifts the states by one: status 0 lies at index 1.
    statusBox->addItem(QString());
    statusBox->addItems(states);
}

void RegisterFilter::read(const QString &section)
{
    m_status = IniReadInteger(section, u"CurrentStatus", 1, -1);
    m_group = IniReadInteger(section, u"CurrentGrupa", 1, 0);
}

void RegisterFilter::write(const QString &section) const
{
    IniWriteInteger(section, u"CurrentStatus", 1, m_status);
    IniWriteInteger(section, u"CurrentGrupa", 1, m_group);
}

void RegisterFilter::offer()
{
    groupBox->clear();
    groupBox->addItem(QString(), 0);
    for (const auto &[id, name] :
         rowsOf<int, QString>(R"(SELECT "@I","Nazwa" FROM firm."GRUPY" ORDER BY "Nazwa","@I")"))
        groupBox->addItem(name, id);
    // A group that no longer exists gives -1 from findData and falls back to the blank entry.
    groupBox->setCurrentIndex(std::max(0, groupBox->findData(m_group)));
    statusBox->setCurrentIndex(m_status + 1);
}

void RegisterFilter::giveUp()
{
    groupBox->clear();
}

bool RegisterFilter::wasOffered() const
{
    return groupBox->count() > 0;
}

void RegisterFilter::take()
{
    m_group = groupBox->currentData().toInt();
    m_status = statusBox->currentIndex() - 1;
}

void RegisterFilter::show(StatusPanels &panels) const
{
    panels.setText(5, m_status < 0 ? QString() : " Status: " + PolishUpperCase(m_states.value(m_status)));
    panels.setText(6, m_group == 0 ? QString() : " Grupa: " + PolishUpperCase(groupName()));
}

QString RegisterFilter::condition() const
{
    // Status 2 and group 5 with the column "@I_Grupy" give "[Status]=2 AND [@I_Grupy]=5"; with no
    // limit the result is empty.
    QStringList parts;
    if (m_status >= 0)
        parts << QString("[Status]=%1").arg(m_status);
    if (m_group > 0)
        parts << QString("[%1]=%2").arg(m_groupColumn).arg(m_group);
    return parts.join(" AND ");
}

QString RegisterFilter::groupName() const
{
    return database().value(R"(SELECT "Nazwa" FROM firm."GRUPY" WHERE "@I"=?1)", {m_group}).toString();
}

bool RegisterFilter::dropStatus()
{
    // Empties the group box, so wasOffered() turns false and old choices in the dialog are not
    // taken again.
    giveUp();
    return std::exchange(m_status, -1) >= 0;
}

bool RegisterFilter::dropGroupUnlessOf(const Dataset &row)
{
    giveUp();
    // The group is cleared only when the row belongs to another; the answer is true only if a
    // group was set.
    return row[m_groupColumn].asInteger() != m_group && std::exchange(m_group, 0) > 0;
}

bool RegisterFilter::hides(const Dataset &row) const
{
    return (m_status >= 0 && row["Status"].asInteger() != m_status)
        || (m_group > 0 && row[m_groupColumn].asInteger() != m_group);
}
