#pragma once

#include "engine/dataset.h"
#include <QPointer>
#include <QWidget>

class ControlNote;

/// What the data-aware controls share: a control shows one field of a data source and writes it. It can be bound, bound
/// anew and unbound at any time; unbound it is a plain control.
///
/// Typing puts the row into edit. The typed value reaches the field when the control is left or the row is posted; a
/// value that the field refuses stays in the control, with the focus. A control that can't be seen reads nothing.
class DBControl {
public:
    virtual ~DBControl();
    DBControl(const DBControl &) = delete;
    DBControl &operator=(const DBControl &) = delete;

    void bind(DataSource *source, const QString &field);
    DataSource *dataSource() const { return m_source; }
    void setDataSource(DataSource *source) { bind(source, m_fieldName); }
    const QString &fieldName() const { return m_fieldName; }
    Field *field() const; ///< null while unbound or closed; throws for a name that the table doesn't know

    void showNote(const QString &text); ///< a remark beside the control, until the row changes; "" takes it away

    void refresh(); ///< shows the field again, in place of what was typed
    void storeTyped(); ///< gives what was typed to the field; throws when it refuses

    /// What was typed is not in its field yet, though the control was left: it is being checked, or was refused.
    bool isStoring() const { return m_typed || m_storing; }

    QWidget &widget() const { return m_widget; }

protected:
    explicit DBControl(QWidget &widget);

    virtual void showField(const Field *field) = 0; ///< null: there is nothing to show
    virtual void storeField(Field &field) = 0;
    virtual void takeBack(); ///< the keyboard, when the text was refused
    virtual Field *targetField() const { return field(); } ///< the field that is written

    /// To be called by a control when its user changed it. False: the row may not be edited, the field shows again.
    bool typed();
    /// For controls that are done with one click: starts the edit and stores at once. A choice that the field refuses
    /// gives way to what the field has.
    void typedAndDone();

private:
    class Watcher;
    void onEvent(DataEvent event);
    bool startEdit();

    QWidget &m_widget;
    std::unique_ptr<Watcher> m_watcher;
    DataSource *m_source = nullptr;
    QString m_fieldName;
    int m_listener = 0;
    QPointer<ControlNote> m_note;
    bool m_typed = false;
    bool m_storing = false;
    bool m_stale = false; ///< hidden while the row changed
};

/// Whether the user may write this field at all.
bool mayWrite(const Field &field);
void typeAnew(QWidget &control); ///< gives it the keyboard, with its text selected
