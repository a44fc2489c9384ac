#pragma once

#include "data/dm.h"

// What the table of statements tells its window beside the usual messages.
constexpr auto StatementChanged = TableMessage(1050); ///< a field that decides what is printed
constexpr auto StatementAfterEdit = TableMessage(1051);
constexpr auto StatementBeforePost = TableMessage(1052); ///< the window may veto
constexpr auto StatementAfterScroll = TableMessage(1068);

/// The rules of the statements in `DM().ZestawT`. They are shared by all firms. Each belongs to a table or a query
/// window, its owner; where a table has other columns for VAT payers, also to firms of one of the two kinds.
class TdtmZestaw : public DataModule {
public:
    TdtmZestaw();

    /// The owner's name for a table, "KSIEGA", or a query window.
    static QString ownerOfTable(const QString &table) { return ownerOfWindow(table + ".DB"); }
    static QString ownerOfWindow(const QString &window) { return window.left(8); }
    /// From now on the table shows this owner's statements for the current firm, and new ones become such. "": all.
    void showStatementsOf(const QString &owner);

private:
    void bindNotices();
    void markStatementsForVatPayers();
    void makeHeadingsPlain();
    void newStatement();
    void checkStatement();
    void checkNameUnique() const;

    QzTable &m_table;
    QString m_owner;
};
