#pragma once

#include "ui/tlprform.h"
#include <QPointer>

class DetailsBox;

/// The owners who have a share in the firm that the firm card shows, each with the periods of his share.
class TfrmUdzialowcy : public TLPRForm {
    Q_OBJECT

public:
    explicit TfrmUdzialowcy(QWidget *parent = nullptr);

    /// The command of the card: shows the window, brings it to the front, or closes it when it was the one in use. The
    /// command's button stays down while it shows.
    void Toggle(QWidget &card, QAction &button);

protected:
    void FormShow() override;
    void FormActivate() override;
    void FormClose() override;
    void FollowRow() override;
    bool FormKeyDown(QKeyEvent &key) override;

private:
    void UpdateCaption();
    bool enterInShares();

    DetailsBox *m_shares;
    DataSource m_firm;
    QPointer<QWidget> m_card;
    QPointer<QAction> m_button;
};
