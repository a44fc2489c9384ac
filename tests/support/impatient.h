#pragma once

#include "core/progress.h"
#include <QStringList>

/// Who breaks off whatever he may, once so many percent are done.
class ImpatientUser : public ProgressView {
public:
    explicit ImpatientUser(int percent = 0) : m_enough(percent), m_before(setProgressView(this)) { }
    ~ImpatientUser() override { setProgressView(m_before); }

    void begin(int, bool dialog, const QString &caption, const QString &message, bool mayBreak) override
    {
        m_percent = 0;
        if (dialog && mayBreak)
            seen << caption + ": " + message;
    }
    void message(int, const QString &) override { }
    void position(int, int percent, int, int) override { m_percent = percent; }
    void breathe() override { }
    bool breakRequested(int) const override { return m_percent >= m_enough; }
    void end(int) override { }

    QStringList seen;

private:
    const int m_enough;
    int m_percent = 0;
    ProgressView *m_before;
};
