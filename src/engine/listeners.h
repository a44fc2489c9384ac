#pragma once

#include <deque>
#include <functional>

/// What runs at one point of a call: every rule that was added, in that order. One that throws holds back the later
/// ones.
///
///     table.on.beforePost += [this] { checkName(); };
///     table.on.beforeEdit += table.on.beforeDelete += refuseBooked; // one rule at both
template <class... Args> class Listeners {
public:
    using Listener = std::function<void(Args...)>;

    Listeners() = default;
    Listeners(const Listeners &) = delete;
    Listeners &operator=(const Listeners &) = delete; ///< it would drop the rules that are there

    Listener operator+=(Listener listener)
    {
        m_listeners.push_back(listener);
        return listener;
    }
    void clear() { m_listeners.clear(); }
    explicit operator bool() const { return !m_listeners.empty(); }

    void operator()(Args... args) const
    {
        for (size_t i = 0; i < m_listeners.size(); ++i) // a listener may add another one
            m_listeners[i](args...);
    }

private:
    std::deque<Listener> m_listeners; // stays in place while it grows
};
