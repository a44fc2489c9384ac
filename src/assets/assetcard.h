#pragma once

#include "assets/assetdocuments.h"

/// The card of an asset: what is typed into it, and its acceptance.
class AssetCards {
public:
    AssetCards(const AssetTables &tables, AssetWriteOffs &writeOffs, AssetDocuments &documents)
        : m_modes(tables.modes), m_writeOffs(writeOffs), m_documents(documents), tblST(tables.tblST),
          tblOperacST(tables.tblOperacST), tblDokST(tables.tblDokST)
    {
    }
    void bind();

private:
    void typed(const Field &field);
    void takeRateOfKind();
    void mirrorTracks();
    void reckon(Track track);
    void nameInventoryNumber();
    void warnOfSameNumber(const Field &number) const;
    void checkSet(const Field &set) const;
    int mainOfSet() const;
    void takeGroupOfSet();
    void check();
    void number();
    void askAboutMethods() const;
    void refuseStatusChange() const;
    void refuseMethodChange() const;
    void stored();
    void accept();
    void moveSet() const;
    void checkDelete() const;

    const AssetModes &m_modes;
    AssetWriteOffs &m_writeOffs;
    AssetDocuments &m_documents;
    QzTable &tblST, &tblOperacST, &tblDokST;
    struct SetKey {
        int number = 0, group = 0;
        bool operator==(const SetKey &) const = default;
    };
    QVariant m_rateOfKind; ///< what the KŚT of the card being typed proposed
    ColumnValues m_taxTrack; ///< of the card being typed, until it was no longer kept separately
    SetKey m_setBefore; ///< of the main part of a set that is being changed
    bool m_accepted = false; ///< by its card, which is being stored
    bool m_planAnew = false; ///< method or periodicity of the card being stored are new
    TNr m_numbers;
};
