/*
 * Lays out pages on the global thread pool, a few ahead of the one that next() hands out, in the
 * order of the list.
 */
#include "print/paper/ahead.h"
#include <QThreadPool>

PagesAhead::PagesAhead(std::vector<const PrintoutPage *> pages, LayOut layOut) :
    m_pages(std::move(pages)), m_layOut(std::move(layOut))
{
}

PagesAhead::~PagesAhead()
{
    // The tasks use m_layOut through this object, so it must outlive them.
    for (const auto &page : m_running)
        page.wait();
}

void PagesAhead::begin()
{
    // The pool keeps its threads, and with them the fonts that each has loaded.
    auto task = std::make_shared<std::packaged_task<HtmlPage()>>(
        [this, page = m_pages[m_begun++]] { return m_layOut(*page); });
    m_running.push_back(task->get_future());
    QThreadPool::globalInstance()->start([task] { (*task)(); });
}

HtmlPage PagesAhead::next()
{
    // With 8 threads up to 10 pages are running or waiting to be taken.
    const size_t ahead = size_t(QThreadPool::globalInstance()->maxThreadCount()) + 2;
    while (m_running.size() < ahead && m_begun < m_pages.size())
        begin();
    std::future<HtmlPage> page = std::move(m_running.front());
    m_running.pop_front();
    return page.get();
}
