#pragma once

#include "html/htmlpage.h"
#include "print/printout.h"
#include <deque>
#include <functional>
#include <future>

/// Lays out many pages on all processors, a few ahead of the one that is asked for. Memory holds only those few.
class PagesAhead {
public:
    using LayOut = std::function<HtmlPage(const PrintoutPage &)>;

    PagesAhead(std::vector<const PrintoutPage *> pages, LayOut layOut);
    ~PagesAhead(); ///< waits for what has begun
    PagesAhead(const PagesAhead &) = delete;

    /// The pages in their order. Throws what went wrong with the page.
    HtmlPage next();

private:
    void begin();

    std::vector<const PrintoutPage *> m_pages;
    LayOut m_layOut;
    size_t m_begun = 0;
    std::deque<std::future<HtmlPage>> m_running;
};
