#pragma once

#include "assets/writeoffs.h"

/// Purchase and sale documents of an asset, and their assignment to the operations whose value they make.
class AssetDocuments {
public:
    AssetDocuments(const AssetTables &tables, AssetWriteOffs &writeOffs)
        : m_writeOffs(writeOffs), tblST(tables.tblST), tblOperacST(tables.tblOperacST), tblDokST(tables.tblDokST),
          tblCzesciST(tables.tblCzesciST), tblOperDok(tables.tblOperDok), tblDokLKP(tables.tblDokLKP)
    {
    }
    void bind();

    void assignToNew();
    void assignFree(int asset, int operation);

private:
    void changes(RowOperation action, Currency amount);
    void assignmentChanges(Currency change);

    AssetWriteOffs &m_writeOffs;
    QzTable &tblST, &tblOperacST, &tblDokST, &tblCzesciST, &tblOperDok, &tblDokLKP;
    ColumnValues m_followingValue; ///< of the operation that has the document being stored
    bool m_typedValueStays = false; ///< of the operation whose documents are being changed
};
