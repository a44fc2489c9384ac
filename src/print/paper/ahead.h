#pragma once

#include <QThreadPool>
#include <chrono>
#include <deque>
#include <functional>
#include <future>
#include <memory>

/// Works on many things with all processors, a few ahead of the one that is asked for: memory holds only those few.
/// Whoever loses interest needn't wait for what is being made.
template <class Result> class Ahead {
public:
    /// `taskOf` answers for the thing at a place, from 0, what other threads shall do. They may do so when all else has
    /// ended: the task owns what it needs.
    Ahead(size_t count, std::function<std::function<Result()>(size_t place)> taskOf)
        : m_count(count), m_taskOf(std::move(taskOf))
    {
        [[maybe_unused]] static const bool beforeTheEnd = [] { // of the program, and with it of its fonts
            qAddPostRoutine([] { QThreadPool::globalInstance()->waitForDone(); });
            return true;
        }();
    }

    /// The results in their order. Throws what went wrong with that one.
    Result next()
    {
        while (mayBegin())
            begin();
        return take();
    }
    /// For who doesn't wait: whether `take` answers at once. Each call begins one more at most.
    bool isNextMade()
    {
        if (mayBegin())
            begin();
        return m_running.front().wait_for(std::chrono::seconds(0)) == std::future_status::ready;
    }
    Result take()
    {
        std::future<Result> result = std::move(m_running.front());
        m_running.pop_front();
        return result.get();
    }

private:
    bool mayBegin() const
    {
        return m_begun < m_count && m_running.size() < size_t(QThreadPool::globalInstance()->maxThreadCount()) + 2;
    }
    void begin()
    {
        // The pool keeps its threads, and with them the fonts that each has loaded.
        auto task = std::make_shared<std::packaged_task<Result()>>(m_taskOf(m_begun++));
        m_running.push_back(task->get_future());
        QThreadPool::globalInstance()->start([task] { (*task)(); });
    }

    size_t m_count;
    std::function<std::function<Result()>(size_t)> m_taskOf;
    size_t m_begun = 0;
    std::deque<std::future<Result>> m_running;
};
