#pragma once

#include "ui/windows/tlprform.h"
#include <QTimer>

/// The users of the installation: their names, passwords and groups, and who is at work. Administrators end the session
/// of another user here.
class TUserF : public TLPRForm {
    Q_OBJECT

public:
    explicit TUserF(QWidget *parent = nullptr);

protected:
    void FormShow() override;
    void FormClose() override;
    void followRow() override;
    void GridPopupMenuPopup() override;

private:
    void makeEntry();
    void refreshMarks();
    void disconnectUser();
    void checkUsers();

    QTimer m_marks; ///< shows every two seconds who came and went
    QPushButton *m_disconnect;
};
