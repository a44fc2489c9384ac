#pragma once

#include "entries/currententry.h"
#include "entries/storedrows.h"

/// A contractor, kind, date or currency that is typed by mistake brings other fields along, and the amounts of
/// positions in zł. Typed back before anything else is, it gives them back as they were, with all that their user had
/// typed.
class TypedBack {
public:
    explicit TypedBack(CurrentEntry &entry);

    void beginEdit();
    /// First in the rule of a typed field. True: it was typed back, and nothing else is to follow from it.
    bool takeBack(const QString &column);
    void followed(); ///< last in that rule

private:
    struct State {
        QVariantMap fields;
        std::vector<Position> positions;

        bool operator==(const State &) const = default;
    };
    State now() const;
    void addressChanged(const QVariant &address);

    CurrentEntry &m_entry;
    QVariantMap m_shown; ///< the fields, without what is being typed just now
    QString m_column; ///< the field typed last
    State m_before, m_after; ///< what followed from it
};
