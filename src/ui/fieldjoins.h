#pragma once

#include "engine/dataset.h"
#include <QWidget>

class QLabel;
class QListWidget;
class QPushButton;

/// Joins the numbered fields of a file to the fields of a table: "Pola źródłowe", "Pola docelowe", "Połączone pola". A
/// source can go to several fields; a field takes one.
class FieldJoins : public QWidget {
    Q_OBJECT

public:
    FieldJoins(const Dataset &target, int sources);

    QStringList joins() const; ///< "3 -> Nazwa"
    void setJoins(const QStringList &joins); ///< without those of fields that the table lost

private:
    void fill();
    void showChoice();
    void join();

    const Dataset &m_target;
    QListWidget *m_sources;
    QListWidget *m_fields;
    QListWidget *m_joined;
    QLabel *m_type;
    QPushButton *m_join;
    QPushButton *m_part;
    QPushButton *m_partAll;
};

/// Between the number and the field's name of a join.
inline const QString joinArrow = QStringLiteral(" -> ");
