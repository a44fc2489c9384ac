#pragma once

#include <QString>
#include <QStringList>

class Dataset;
class QComboBox;
class StatusPanels;

/// Which rows a register shows: those of one group and with one status. Its boxes lie in the properties dialog of the
/// window, which passes on what happens to them; what was chosen is kept for the next time.
class RegisterFilter {
public:
    /// `groupColumn` names the group of a row.
    RegisterFilter(const char *groupColumn, const QStringList &states);

    QComboBox *const groupBox;
    QComboBox *const statusBox;

    void read(const QString &section);
    void write(const QString &section) const;
    void offer(); ///< the dialog opens
    void giveUp(); ///< it was left without OK
    bool wasOffered() const; ///< and not given up
    void take(); ///< what was chosen there holds
    void show(StatusPanels &panels) const; ///< in panels 5 and 6

    QString condition() const; ///< for `PropertiesFilter`
    int group() const { return m_group; } ///< 0: all
    QString groupName() const;

    // A stored row never disappears behind the filter. These answer whether they took a part of it away.
    bool dropStatus();
    bool dropGroupUnlessOf(const Dataset &row);
    bool hides(const Dataset &row) const;

private:
    QString m_groupColumn;
    QStringList m_states;
    int m_group = 0;
    int m_status = -1; ///< -1: all
};
