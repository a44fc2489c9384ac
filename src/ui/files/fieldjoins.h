#pragma once

#include "engine/dataset.h"
#include <QGroupBox>

class QBoxLayout;
class QLineEdit;
class QListWidget;
class QPushButton;

/// "Przyporządkowanie pól": joins the fields of a file to the fields of a table. A source can go to several fields; a
/// field takes one.
class FieldJoins : public QGroupBox {
    Q_OBJECT

public:
    FieldJoins(const Dataset &target, int sources); ///< the sources are numbers, from 1
    explicit FieldJoins(const Dataset &target); ///< the sources have names; both lists are sorted

    void setSources(const Dataset &file);
    QStringList sources() const { return m_names; }
    /// The sources as they show, each with the number of its joins: "NAZWA <2>". Numbers stay as they are.
    QStringList sourceLines() const;
    void setSourceLines(const QStringList &lines);
    std::function<QString(const QString &source)> sourceType; ///< shown under the list

    QStringList joins() const; ///< "3 -> Nazwa"
    void setJoins(const QStringList &joins); ///< without those of fields that the table lost
    void addOwnJoin(QWidget *source, const QString &target); ///< under the others: one to no field of the table

Q_SIGNALS:
    void sourcesChanged();
    void allParted(); ///< "Rozłącz wszystkie"

private:
    void setNames(QStringList names);
    void fill();
    void showChoice();
    void join();

    const Dataset &m_target;
    bool m_numbered = false;
    QStringList m_names;
    QListWidget *m_sources;
    QListWidget *m_fields;
    QListWidget *m_joined;
    QBoxLayout *m_joinedColumn;
    QLineEdit *m_sourceType;
    QLineEdit *m_fieldType;
    QPushButton *m_join;
    QPushButton *m_part;
    QPushButton *m_partAll;
};

// The two ends of a join.
QString sourceOf(const QString &join);
QString targetOf(const QString &join);
