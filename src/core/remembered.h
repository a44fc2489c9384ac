#pragma once

#include "core/opendatabase.h"
#include <QList>
#include <initializer_list>
#include <optional>

/// Numbers that are others after any change of these tables, whoever made it. They are those of the current firm, or of
/// the firm in that folder.
QList<qint64> changesOf(std::initializer_list<const char *> tables, const QString &folder = {});

/// What was reckoned last, for as long as the tables that it was read from stay as they are. `Key` is what else it
/// depends on:
///
///     static Remembered<int, YearRegisters> registers;
///     return registers.get(year, changesOf({"KSIEGA", "KSIEGVAT"}), [=] { return readRegisters(year); });
template <class Key, class Value> class Remembered {
public:
    template <class Reckon> const Value &get(const Key &key, const QList<qint64> &changes, Reckon reckon)
    {
        if (!knows(key, changes)) {
            m_value.reset(); // should this one fail
            m_value = reckon();
            m_key = key;
            m_changes = changes;
        }
        return *m_value;
    }

    /// It still holds after changes of our own, inside their transaction, but for what `mend` does to it.
    template <class Mend> void keepAfter(const QList<qint64> &before, const QList<qint64> &changes, Mend mend)
    {
        if (!m_value || m_changes != before)
            return;
        mend(*m_value);
        m_changes = changes;
    }

    bool knows(const Key &key, const QList<qint64> &changes) const
    {
        return m_value && m_key == key && m_changes == changes;
    }

private:
    std::optional<Value> m_value;
    Key m_key{};
    QList<qint64> m_changes;
};
