#pragma once

#include "engine/server/serverwait.h"
#include <QPointer>
#include <QWidget>

/// Says that the server keeps the program waiting, and why. The box goes by itself; who doesn't like to wait gives up.
/// Other windows answer the system but stand still: they could ask the server nothing.
class ServerWaitBox : public ServerWaitView {
public:
    ServerWaitBox();
    ~ServerWaitBox() override;

    bool waits(const ServerWait &wait) override;
    void isOver() override;

    static bool holdsBack(const QObject &receiver, const QEvent &event); ///< for the application's `notify`

private:
    void show(const ServerWait &wait);

    QList<QPointer<QWidget>> m_still;
    std::unique_ptr<QWidget> m_box;
    bool m_isGivenUp = false;
};
