#pragma once

#include "support/process.h"
#include <atomic>
#include <memory>

/// A cable to a server on this computer. Who pulls it tells nobody: nothing comes through any more, and what was on its
/// way arrives when it is plugged in again.
class Cable {
public:
    explicit Cable(int serverPort);
    ~Cable();
    Cable(const Cable &) = delete;
    Cable &operator=(const Cable &) = delete;

    int port() const { return m_port; } ///< on 127.0.0.1, in place of the server's
    void pull() { *m_isPulled = true; }
    void plugIn() { *m_isPulled = false; }

private:
    int m_port = 0;
    int m_listener = -1;
    std::atomic<bool> *m_isPulled; ///< in memory that both processes see
    std::unique_ptr<OtherProcess> m_relay;
};
