#pragma once

#include "ui/windows/tlprform.h"

#include "assets/srdm.h"

class QComboBox;

/// "Grupy środków": of assets and equipment.
class TfrmGrupa : public TLPRForm {
public:
    explicit TfrmGrupa(QWidget *parent = nullptr);
};

/// Where assets are.
class TfrmLokalizacja : public TLPRForm {
public:
    explicit TfrmLokalizacja(QWidget *parent = nullptr);
};

/// Who answers for them.
class TfrmOsoby : public TLPRForm {
public:
    explicit TfrmOsoby(QWidget *parent = nullptr);
};

/// Cost centres.
class TfrmMPK : public TLPRForm {
public:
    explicit TfrmMPK(QWidget *parent = nullptr);
};

/// "KŚT": the kinds of the classification with their rates. Group and subgroup narrow the list.
class TfrmKST : public TLPRForm {
public:
    explicit TfrmKST(QWidget *parent = nullptr);

protected:
    void FormShow() override;
    void GridPopupMenuPopup() override;

private:
    void fillSubgroups();
    void narrow();

    QComboBox *m_group, *m_subgroup;
    QAction *m_update;
};

/// Lets a lookup combo choose the ledger entry from which a row is taken.
void offerLedgerEntries(QWidget &combo, const std::function<AssetDocument()> &kind, bool forAssets);

/// Reasons of a disposal come from the library of texts, too.
void offerReasons(TLPRForm &window, const char *field);
