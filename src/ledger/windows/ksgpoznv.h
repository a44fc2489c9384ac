#pragma once

#include "ui/windows/tlform.h"

class TdtmKsiega;

/// The positions of all entries in one list, for statements, and to find entries by what their positions hold.
class TfrmKsgPozNV : public TLForm {
public:
    explicit TfrmKsgPozNV(QWidget *parent = nullptr) : TfrmKsgPozNV(false, parent) { }

protected:
    TfrmKsgPozNV(bool withVat, QWidget *parent);
    void FormShow() override;
    void FormClose() override;
    void GridPopupMenuPopup() override;

private:
    void highlightEntries();

    TdtmKsiega &m_ledger;
};

/// The same for a firm that pays VAT.
class TfrmKsgPoz : public TfrmKsgPozNV {
public:
    explicit TfrmKsgPoz(QWidget *parent = nullptr) : TfrmKsgPozNV(true, parent) { }
};
