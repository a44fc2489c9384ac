/*
 * Declares the numbering of operation documents and the class that ties checks on an asset's
 * operations to the tables, modes, write-offs and documents lent to it.
 */
#pragma once

#include "assets/assetdocuments.h"

/// "OT/1"; empty for the number 0.
QString operationDocumentNumber(OperationKind kind, int number);

/// What happens to an asset, from its acceptance to its disposal.
class AssetOperations {
public:
    // Nothing is copied: the modes, the tables and both helpers are kept by reference, so they
    // must outlive this object.
    AssetOperations(const AssetTables &tables, AssetWriteOffs &writeOffs, AssetDocuments &documents)
        : m_modes(tables.modes), m_writeOffs(writeOffs), m_documents(documents), tblST(tables.tblST),
          tblOperacST(tables.tblOperacST), tblDokST(tables.tblDokST), tblOperDok(tables.tblOperDok)
    {
    }
    void bind();

private:
    void begin();
    void kindChosen();
    void check();
    void checkOrder() const;
    bool changesBooks() const;
    void refuseBelowWrittenOff(RowOperation action) const;
    void checkDisposalMonth() const;
    void checkDelete() const;

    const AssetModes &m_modes;
    AssetWriteOffs &m_writeOffs;
    AssetDocuments &m_documents;
    QzTable &tblST, &tblOperacST, &tblDokST, &tblOperDok;
};
