#pragma once

#include "ui/windows/tlprform.h"
#include <QPointer>

class QCheckBox;

/// A window over rows of the firm on which `DM().FirmT` stands. Its caption and its rights follow that firm.
class FirmRowsForm : public TLPRForm {
public:
    /// The command of the firm's card: shows the window, brings it to the front, or closes it when it was the one in
    /// use. `hold` keeps the command's button down while the window shows; Ctrl+G leads back to the card.
    void toggle(QWidget &card, const std::function<void(bool down)> &hold);

protected:
    FirmRowsForm(const QString &title, QWidget *parent);

    void FormShow() override;
    void FormClose() override;
    bool FormKeyDown(QKeyEvent &key) override;
    virtual void followFirm(); ///< it is another one, or it changed

private:
    QString m_title;
    DataSource m_firm;
    QPointer<QWidget> m_card;
    std::function<void(bool)> m_hold; ///< while there is the card
};

/// One whose rows are "Aktywny" or not. Its properties say which of them it shows, and Shift+F4 switches between
/// all and the active ones.
class ActiveRowsForm : public FirmRowsForm {
protected:
    ActiveRowsForm(const QString &title, const QString &activeHint, QWidget *parent);

    bool KeepPostedEntryVisible() override;
    bool LGridKeyDown(QKeyEvent &key) override;
    void ReadFormStatus() override;
    void AfterCallStatus() override;
    void SetStatusBar() override;

private:
    QCheckBox *m_active; ///< which rows are shown
    QCheckBox *m_inactive;
};
