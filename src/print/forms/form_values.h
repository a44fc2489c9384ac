#pragma once

#include <QHash>
#include <QVariant>
#include <functional>

/// What fills the boxes of a form, by the boxes' names: the columns of one row, and what was worked out or chosen
/// beside it. A form without values is printed blank; then nothing is read.
class FormValues {
public:
    using Row = std::function<QVariant(const QString &column)>;

    FormValues() = default;
    explicit FormValues(Row row) : m_row(std::move(row)) { }

    bool isBlank() const { return !m_row; }
    QVariant operator[](const QString &box) const;
    void set(const QString &box, const QVariant &value) { m_given.insert(box, value); } ///< stands before the row's
    void set(const QHash<QString, QVariant> &values) { m_given.insert(values); }

private:
    Row m_row;
    QHash<QString, QVariant> m_given;
};
