#pragma once

#include "base/currency.h"
#include <QObject>
#include <functional>
#include <optional>

class DBControl;

/// Shows which amounts of an entry the user typed over: in red, with the reckoned amount as hint. A double-click takes
/// that one back.
class TypedOverMarks : public QObject {
public:
    /// What was reckoned for a field whose value is another one; nothing where they agree.
    using Reckoned = std::function<std::optional<Currency>(const QString &field)>;
    explicit TypedOverMarks(Reckoned reckoned) : m_reckoned(std::move(reckoned)) { }

    void watch(QWidget &control); ///< one that shows a field
    void show(); ///< after every change of the row

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    Reckoned m_reckoned;
    QList<DBControl *> m_controls;
};
