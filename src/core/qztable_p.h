#pragma once

#include "core/qztable.h"
#include "core/relations.h"
#include "engine/condition.h"
#include <QScopeGuard>

/// What the files of `QzTable` share: state that lives between the steps of a call, and their helpers.
struct QzTable::Private {
    explicit Private(QzTable &owner) : t(owner) { }

    QzTable &t;
    DataModule *module = nullptr;
    bool withoutCalcFields = false;
    bool restoring = false; ///< the row of the last close is being found again: no scroll is told

    // --- The row being inserted or edited
    int orderBefore = 0; ///< "@J" of the row where the insert started, or of the row being edited
    UseCountChanges useCounts; ///< of the write in progress
    bool orderShifted = false;
    struct Numbering {
        QString field;
        int asked; ///< the number typed by the user, 0: none
        int given;
        std::function<int(int asked)> run; ///< answers the number

        void set(QzTable &row)
        {
            given = run(asked);
            if (Field &number = row[field]; number.asInteger() != given)
                number = given;
        }
    };
    std::vector<Numbering> numberings;
    QHash<QString, QVariant> buffer; ///< the row remembered for a copy

    void forgetRow();
    void stampCreator();
    void stampChange();
    bool ask(const QString &question) const; ///< Yes, No and Cancel; true for Yes
    QString inWindow() const; ///< " w oknie KSIĘGA"
    bool isOthersRow() const;
    void refreshOrRefuse();
    void fillFromBuffer();

    // --- Telling the window
    void tell(TableMessage message); ///< without heeding a veto

    // --- Highlights
    enum class Mark { Set, Clear, Invert };
    void mark(const QList<int> &ids, Mark how);
    void markAll(Mark how); ///< every row shown
    int deleteMarked(); ///< answers how many

    // --- Deleting
    void guardPayments() const;
    int timesUsed() const;
    void refuseIfUsed() const;
    void collectUseCounts(bool deleting);

    // --- The user's own order
    void prepareOwnOrder(); ///< after an open
    void shiftOwnOrder(); ///< makes room for a row that is being written

    // --- Filters
    struct Filter {
        QString text;
        QString window, rights, properties; ///< the parts in force
        bool highlighted = false;
    };
    Filter filter;
    std::vector<Filter> savedFilters;
    int suspendedLinks = 0;

    Condition inForce; ///< what the table was told of the parts
    Condition condition(const Filter &parts) const;
    void putInForce(const Condition &parts);
    void applyFilter(const Filter &next);
    QString sqlTable() const; ///< firm."KSIEGA"
    QString shortName() const; ///< for errors of programming: tblKsiega(KSIEGA)
};

/// Runs what must not stop the caller: errors are shown, the silent abort is nothing.
void showErrors(const std::function<void()> &action);
