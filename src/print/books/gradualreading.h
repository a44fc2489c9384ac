#pragma once

#include "print/printout.h"
#include <QDate>

/// Reads what a large printout needs some days at a time: its first page is shown meanwhile. Whatever changes in the
/// books until the end, it comes out as they are then.
class GradualReading {
public:
    /// Puts the pages into the printout; of a large one the first alone, where `extent` allows it. The others come with
    /// `Printout::readOn`.
    static void begin(std::shared_ptr<GradualReading> reading, Printout &printout, ReadOn extent);

    virtual ~GradualReading() = default;

protected:
    GradualReading(QDate first, QDate last); ///< the days to read

    virtual int count() const = 0; ///< of the rows to read
    virtual void clear(int count) = 0; ///< forgets what was read; so many rows will follow
    virtual void read(QDate from, QDate to) = 0;
    virtual void addPages(Printout &printout) = 0; ///< in place of the first one, when all is read
    /// From as few days as fill it. Without a page the printout is read to its end.
    virtual void addFirstPage(Printout &printout) = 0;
    /// Where so many days end that are read together.
    virtual QDate lastOf(QDate first, int days) const { return std::min(first.addDays(days - 1), m_last); }

    const QDate m_first, m_last;

private:
    bool readOn(Printout &printout, ReadOn extent);

    const QString m_folder; ///< the firm's
    QDate m_next; ///< the first day that isn't read yet
    QList<qint64> m_changes; ///< of the tables, when the reading began
    int m_rows = 0;
    int m_begun = 0; ///< how often
    QString m_firstFile, m_firstText; ///< what is shown meanwhile
};
