#pragma once

#include <QWidget>

class QLineEdit;

/// A password for a user who has none yet. Throws `AbortError` when he gets none.
QString askFirstPassword(const QString &user, QWidget *parent);

/// Changes the password of the logged-on user.
class TfrmPass : public QWidget {
    Q_OBJECT

public:
    TfrmPass();
    bool Execute(QWidget *parent = nullptr); ///< true when it was changed

private:
    QLineEdit *m_old;
    QLineEdit *m_new;
    QLineEdit *m_repeated;
};
