#pragma once

#include <QObject>
#include <functional>

class QComboBox;
class QToolBar;

/// On which firm and as whom the user works: two lists on a toolbar that change it.
class SessionChoices : public QObject {
    Q_OBJECT

public:
    explicit SessionChoices(QToolBar &bar);

    std::function<void(int number)> changeFirm;
    std::function<void(const QString &name)> changeUser;

    void update(bool enabled); ///< the lists, and what is current in them
    void openUsers(); ///< drops the list

private:
    QComboBox *m_firms;
    QComboBox *m_users;
};
