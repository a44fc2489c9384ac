#pragma once

#include "engine/server/serverwait.h"
#include <QPointer>
#include <QWidget>

/// Says that the server keeps the program waiting, and why. The box goes by itself; who doesn't like to wait gives up.
///
/// A statement may be asked from anywhere: while a list is painted, while it drops down or closes. So all other windows
/// stand still: nothing is typed into them, none closes, no timer calls them, and nothing of theirs is deleted.
class ServerWaitBox : public QObject, public ServerWaitView {
public:
    ServerWaitBox();
    ~ServerWaitBox() override;

    bool waits(const ServerWait &wait) override;
    QString newPassword(bool isWrong) override;
    void isOver() override;

private:
    bool eventFilter(QObject *receiver, QEvent *event) override;
    void stopOthers();
    void show(const ServerWait &wait);
    void takeFromList(QEvent &event);

    QList<QPointer<QWidget>> m_still;
    QList<QPointer<QObject>> m_toDelete; ///< when it is over
    std::unique_ptr<QWidget> m_box;
    bool m_isGivenUp = false;
};
