#pragma once

#include "engine/field.h"
#include "engine/listeners.h"
#include <QFlags>
#include <QScopedValueRollback>
#include <QVariant>
#include <functional>
#include <memory>
#include <vector>

class DataSource;
enum class DataEvent;

enum class DatasetState { Inactive, Browse, Edit, Insert, SetKey };
enum class LocateOption { None = 0, CaseInsensitive = 1, Partial = 2 };
Q_DECLARE_FLAGS(LocateOptions, LocateOption)
Q_DECLARE_OPERATORS_FOR_FLAGS(LocateOptions)

/// A row to come back to; survives refreshes and reopening.
struct Bookmark {
    QVariantList key;
    bool isNull() const { return key.isEmpty(); }
};

/// Rows with a current one: moves, edits, fields, events. `Table` reads and writes one table, `Query` reads a SELECT.
///
/// Every move, insert, edit, locate, filter or index change first finishes a row being typed: posted when modified,
/// else cancelled. A failed write keeps the edit and the typed values.
///
/// The steps of every call are virtual (`doBeforePost` …): the base runs the owner's handler of that name in `on`. All
/// questions belong into the `doBefore…` steps: the write itself is one transaction.
class Dataset {
public:
    Dataset();
    virtual ~Dataset();
    Dataset(const Dataset &) = delete;
    Dataset &operator=(const Dataset &) = delete;

    QString name; ///< component name: "tblKsiega"

    /// The rules of the owner and of others who must know, run at fixed points of each call.
    struct Events {
        Listeners<> beforeOpen, afterOpen, beforeClose, afterClose;
        Listeners<> beforeInsert, newRecord, afterInsert;
        Listeners<> beforeEdit, afterEdit;
        Listeners<> beforePost, afterPost;
        Listeners<> beforeCancel, afterCancel;
        Listeners<> beforeDelete, afterDelete;
        Listeners<> beforeScroll, afterScroll;
        Listeners<> calcFields;
    } on;

    void open();
    void close(); ///< discards a row being typed: callers finish it first
    bool active() const { return m_state != DatasetState::Inactive; }
    DatasetState state() const { return m_state; }
    bool isEditing() const { return m_state == DatasetState::Edit || m_state == DatasetState::Insert; }

    void first();
    void last();
    void next();
    void prior();
    int moveBy(int rows); ///< answers how far it went
    bool bof() const { return m_bof; }
    bool eof() const { return m_eof; } ///< only after a move past the end, after `last`, or when empty
    bool isEmpty() const { return recordCount() == 0 && m_state != DatasetState::Insert; }
    virtual int recordCount() const = 0; ///< with filter
    /// Rows that a grid shows: the record count, and one more while a new row is typed, which stands at `recNo`.
    int shownRows() const { return recordCount() + (m_state == DatasetState::Insert ? 1 : 0); }
    int recNo() const { return m_row + 1; } ///< 1 for the first row shown, 0 when empty
    void setRecNo(int recNo);
    Bookmark bookmark() const;
    bool gotoBookmark(const Bookmark &mark); ///< false, and no move, when the row is gone

    void insert(); ///< before the current row
    void append(); ///< behind the last one
    void edit(); ///< an empty dataset gets a new row
    void post();
    void cancel();
    void remove(); ///< deletes the current row
    bool modified() const { return m_modified; }
    void finishEdit(); ///< posts a modified row, cancels an unchanged one
    virtual bool canModify() const = 0;
    /// While the answer lives, the program itself writes into the row being typed. Rules that complete or check what a
    /// user types ask for it, and then do nothing; all others run as ever.
    [[nodiscard]] QScopedValueRollback<bool> completing() { return QScopedValueRollback(m_completing, true); }
    bool isCompleting() const { return m_completing; }

    void refresh(); ///< sees what others changed; stays on the row, or near it when it is gone
    void lookUpAgain(); ///< after a row that lookups show was edited: also while one that names it is being typed
    /// Goes to the first row with these values, among the rows as they were last read; false, and no move, without one.
    bool locateKnown(const QString &fields, const QVariantList &values, LocateOptions options = {});
    /// The values of `resultFields` (names joined by ";") in the first matching row, without moving; empty when none.
    QVariantList lookupKnown(const QString &fields, const QVariantList &values, const QString &resultFields);

    Field &operator[](const QString &name) const; ///< in any case; an unknown name throws
    Field *findField(const QString &name) const;
    const std::vector<std::unique_ptr<Field>> &fields() const { return m_fields; }
    /// Adds a calculated or lookup field to a closed dataset.
    Field &addField(const ColumnDef &column, Field::Kind kind);
    void removeField(const QString &name); ///< such a field, of a closed dataset

    void addSource(DataSource *source);
    void removeSource(DataSource *source);

protected:
    // The order of steps is the contract with the windows; `QzTable` fills it.
    virtual void doBeforeOpen();
    virtual void doAfterOpen();
    virtual void doBeforeClose();
    virtual void doAfterClose();
    virtual void doBeforeInsert();
    virtual void doNewRecord();
    virtual void doAfterInsert();
    virtual void doBeforeEdit();
    virtual void doAfterEdit();
    virtual void doBeforePost();
    virtual void doAfterPost();
    virtual void doBeforeCancel();
    virtual void doAfterCancel();
    virtual void doBeforeDelete();
    virtual void doAfterDelete();
    virtual void doBeforeScroll();
    virtual void doAfterScroll();
    virtual void doRowGone() { } ///< others took the current row from the list: the next one becomes current
    virtual void doCalcFields(); ///< may assign calculated fields, whatever the state

    // Inside the transaction that writes the row; no question may be asked here.
    virtual void insidePostBeforeWrite() { } ///< numbering: may still set fields
    virtual void insidePostAfterWrite() { } ///< use counters, cascades, totals
    virtual void insideDelete() { } ///< before the row goes

    // What a kind of dataset gives: rows by position, and writing.
    virtual void openRows() = 0; ///< creates the data fields when there are none yet
    virtual void closeRows() = 0;
    virtual bool refreshRows() = 0; ///< whether anything changed
    virtual QVariant rowValue(int row, const Field &field) const = 0;
    virtual Bookmark rowBookmark(int row) const = 0;
    virtual int rowOf(const Bookmark &mark) const = 0; ///< -1: gone
    virtual int find(const QString &fields, const QVariantList &values, LocateOptions options) = 0; ///< -1: none
    virtual void startRow() { } ///< fills a new row with its key and what its master gives
    virtual void lockRow(int) { } ///< and re-reads it; throws RecordLocked with the holder
    virtual void unlockRow() { }
    virtual void writeRow() { } ///< inserts or updates the changed columns
    virtual void deleteRow(int) { }
    /// Runs what belongs together, all or nothing.
    virtual void writeTogether(const std::function<void()> &work) { work(); }
    virtual int placeWritten()
    {
        return -1;
    } ///< after the write: takes the row into its place and answers it, -1 when hidden
    virtual void dropDeleted(int) { } ///< after the delete
    virtual Field *missingField(const QString &name) const; ///< by another name; null when there is none
    virtual QVariant lookUpField(const Field &) const { return {}; } ///< of a field without a lookup dataset

    // For the kinds of datasets.
    void checkClosed() const; ///< throws while it is open
    int findByValues(const QString &fields, const QVariantList &values, LocateOptions options) const; ///< row by row
    Field &addDataField(const ColumnDef &column, int place);
    void clearDataFields();
    std::vector<const Field *> changedFields() const; ///< those that were typed and have another value than before
    void setTyped(const Field &field, const QVariant &value); ///< without events, also for read-only fields
    void markModified() { m_modified = isEditing(); } ///< as if something had been typed
    void goToRow(int row); ///< for changes of filter or index: a move with its events
    void rowsReplaced(const Bookmark &stayOn); ///< after the rows were read anew without a move
    void notify(DataEvent event, Field *field = nullptr);

    // A detail follows its master's moves, also while the master's controls are disabled.
    void linkTo(Dataset &master);
    void unlinkFrom(Dataset &master);
    const std::vector<Dataset *> &details() const;
    virtual void followMaster() { }
    virtual void loseMaster() { }

    DatasetState m_state = DatasetState::Inactive;

private:
    friend class Field;
    friend class DataSource;
    friend class RowPeek;
    friend class ControlsDisabled;

    struct Private;
    std::unique_ptr<Private> m_d;
    std::vector<std::unique_ptr<Field>> m_fields;
    void setState(DatasetState state);
    void beginInsert(bool atEnd);
    void endEdit();
    void moveTo(int row, bool bof, bool eof);
    void moveAfterEdit(int row);
    void checkActive() const;
    void checkModifiable() const;
    void checkRequired() const;
    int storedRow() const; ///< place of the current row in the rows, -1 for one being typed in
    bool isTypedRow() const;
    QVariant fieldValue(const Field &field) const;
    QVariant storedValue(const Field &field) const; ///< without what is typed
    QVariant computedValue(const Field &field) const;
    QVariant lookedUp(const Field &field) const;
    void setFieldValue(Field &field, const QVariant &value);

    mutable int m_row = -1; ///< position of the current row; `RowPeek` changes it for a while
    bool m_bof = true;
    bool m_eof = true;
    bool m_modified = false;
    bool m_completing = false;
    int m_controlsDisabled = 0;
};

/// While it lives, the fields read another row: for painting and sums, without a move or an event. A row being typed
/// reads as typed.
class RowPeek {
public:
    RowPeek(const Dataset &dataset, int row); ///< from 0
    ~RowPeek();
    RowPeek(const RowPeek &) = delete;

private:
    const Dataset &m_dataset;
    int m_before;
};

/// While it lives, windows and controls don't follow the dataset; events still run. Nests.
class ControlsDisabled {
public:
    explicit ControlsDisabled(Dataset &dataset);
    ~ControlsDisabled();
    ControlsDisabled(const ControlsDisabled &) = delete;

private:
    Dataset &m_dataset;
};

enum class DataEvent {
    StateChanged, ///< browse, edit, insert, closed
    RowChanged, ///< another current row, or all its values
    FieldChanged, ///< one value, `field` says which
    RowsChanged, ///< rows came, went or changed their order; the filter or the index changed
    LayoutChanged, ///< another dataset or other fields
    UpdateRecord, ///< controls hand over what was typed, before a post or a move
};

/// Joins controls and grids to a dataset; it can be given another dataset, or none, at run time.
class DataSource {
public:
    explicit DataSource(Dataset *dataset = nullptr);
    ~DataSource();
    DataSource(const DataSource &) = delete;

    Dataset *dataset() const { return m_dataset; }
    /// The same for controls that read its fields: what follows a row by itself ends silently where there is none.
    Dataset &rows() const;
    void setDataset(Dataset *dataset);
    bool autoEdit = true; ///< typing starts an edit
    /// Puts the row into edit for a control that is typed into; false when it may not be edited.
    bool edit();

    using Listener = std::function<void(DataEvent event, Field *field)>;
    /// The listener stays until the answered id is given to `ignore`.
    int listen(Listener listener);
    void ignore(int id);

private:
    friend class Dataset;
    friend class ControlsDisabled;
    void notify(DataEvent event, Field *field = nullptr);

    Dataset *m_dataset = nullptr;
    std::vector<std::pair<int, Listener>> m_listeners;
    int m_nextId = 1;
};
