#pragma once

#include "print/gradualreading.h"
#include "print/html.h"
#include <QDate>

/// Reads the books some days at a time.
class DayReading : public GradualReading {
protected:
    DayReading(QDate first, QDate last); ///< the days to read

    virtual void clear(int count) = 0; ///< forgets what was read; so many rows will follow
    virtual void read(QDate from, QDate to) = 0;
    /// Where so many days end that are read together.
    virtual QDate lastOf(QDate first, int days) const { return std::min(first.addDays(days - 1), m_last); }
    /// From that day on the first one that stands in this column; the last one to read where there is none.
    QDate nextUsedDay(QDate from, const QString &table = "KSIEGA", const QString &column = "Data wpisu") const;

    QDate lastRead() const { return m_next.addDays(-1); } ///< invalid before it begins

    const QDate m_first, m_last;

private:
    QList<qint64> changes() const final;
    int start(int count) final;
    int readSome() final;
    bool isRead() const final { return m_next > m_last; }

    QDate m_next; ///< the first day that isn't read yet
    int m_rows = 0;
};

/// Reads the entries of the period of work for a summary. Broken off, that tells of the days until then.
class SummaryReading : public DayReading {
protected:
    SummaryReading();

    Html period() const; ///< as titles name it

private:
    int count() const final;
    bool endsWhereBroken() const final { return true; }

    const Html m_period;
};
