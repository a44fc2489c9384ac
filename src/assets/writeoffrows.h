#pragma once

#include "assets/writeoffquestions.h"
#include "assets/writeoffs.h"

/// The months of the plan, where the user types another plan or the write-off itself.
class WriteOffRows {
public:
    WriteOffRows(const AssetTables &tables, AssetWriteOffs &writeOffs)
        : m_writeOffs(writeOffs), tblST(tables.tblST), tblAmortST(tables.tblAmortST)
    {
    }
    void bind();

private:
    void check();
    void stored();

    AssetWriteOffs &m_writeOffs;
    QzTable &tblST, &tblAmortST;
    struct Typed {
        TrackMask planned = NoTrack, done = NoTrack;
        std::optional<Removal> removed;
    } m_typed;
};
