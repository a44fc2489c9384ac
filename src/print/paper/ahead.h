#pragma once

#include <QThreadPool>
#include <deque>
#include <functional>
#include <future>
#include <memory>

/// Works on many things with all processors, a few ahead of the one that is asked for: memory holds only those few.
template <class Result> class Ahead {
public:
    /// `make` gives the result of the thing at a place, from 0. It runs on other threads, and `prepare` before it on
    /// the caller's own.
    Ahead(
        size_t count, std::function<Result(size_t)> make, std::function<void(size_t)> prepare = [](size_t) {})
        : m_count(count), m_make(std::move(make)), m_prepare(std::move(prepare))
    {
    }
    ~Ahead()
    {
        for (const auto &result : m_running)
            result.wait();
    }
    Ahead(const Ahead &) = delete;
    Ahead &operator=(const Ahead &) = delete;

    /// The results in their order. Throws what went wrong with that one.
    Result next()
    {
        while (m_begun < m_count && m_running.size() < size_t(QThreadPool::globalInstance()->maxThreadCount()) + 2)
            begin();
        std::future<Result> result = std::move(m_running.front());
        m_running.pop_front();
        return result.get();
    }

private:
    void begin()
    {
        m_prepare(m_begun);
        // The pool keeps its threads, and with them the fonts that each has loaded.
        auto task = std::make_shared<std::packaged_task<Result()>>([this, place = m_begun++] { return m_make(place); });
        m_running.push_back(task->get_future());
        QThreadPool::globalInstance()->start([task] { (*task)(); });
    }

    size_t m_count;
    std::function<Result(size_t)> m_make;
    std::function<void(size_t)> m_prepare;
    size_t m_begun = 0;
    std::deque<std::future<Result>> m_running;
};
