#pragma once

#include <QHash>
#include <QList>
#include <QString>

class DataSource;
class QWidget;
struct TableDef;

/// A line of an entry: the label, and the field whose control follows it.
struct EntryField {
    const char *label; ///< "" beside a field that says enough
    const char *field;
    const char *hint = "";
    int lines = 0; ///< height of a memo; 0 takes the room there is
};

/// Makes the controls of a table's fields, each by the type of its field: text, date, list of coded texts, memo, check
/// box, list of another table's rows. So an entry is written as lists of fields.
class FieldControls {
public:
    FieldControls(DataSource &source, const TableDef &table) : m_source(source), m_table(table) { }

    QWidget *make(const EntryField &entry);
    /// Labels and controls in as many columns, top down; check boxes carry their label themselves.
    QWidget *block(const QList<EntryField> &entries, int columns = 1, const QString &title = {});
    QWidget *control(const QString &field) const { return m_controls.value(field); } ///< one made here

private:
    DataSource &m_source;
    const TableDef &m_table;
    QHash<QString, QWidget *> m_controls;
};
