#pragma once

#include <QWidget>

class QListWidget;

/// The lengths of fields that have no signs between them: a list of the fields, and the length of the chosen one.
class FieldLengths : public QWidget {
    Q_OBJECT

public:
    FieldLengths(const QStringList &fields, const QList<int> &lengths);
    const QList<int> &lengths() const { return m_lengths; }

private:
    QListWidget *m_fields;
    QList<int> m_lengths;
};
