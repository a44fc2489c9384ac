#pragma once

#include "print/printout.h"

/// Reads what a large printout needs piece by piece: its first page is shown meanwhile. Whatever changes until the end,
/// it comes out as things are then.
class GradualReading {
public:
    /// Puts the pages into the printout; of a large one the first alone, where `extent` allows it. The others come with
    /// `Printout::readOn`.
    static void begin(std::shared_ptr<GradualReading> reading, Printout &printout, ReadOn extent);

    virtual ~GradualReading() = default;

protected:
    /// `caption` and `message` stand over the progress of a long reading; without a caption the printout's name does.
    explicit GradualReading(QString message, QString caption = {});

    virtual QList<qint64> changes() const = 0; ///< others, as soon as what was read may be out of date
    virtual void renew() { } ///< after a change: what it reads from shows the present state
    virtual int count() const = 0; ///< of the rows to read
    /// Forgets what was read; so many rows are there. Answers how many of them have to be read.
    virtual int start(int count) = 0;
    virtual int readSome() = 0; ///< the next ones; answers about how many have been read so far
    virtual bool isRead() const = 0;
    /// Whether it is printed as far as it was read when the user breaks it off.
    virtual bool endsWhereBroken() const { return false; }
    virtual void addPages(Printout &printout) = 0; ///< in place of the first one, when all is read
    /// From as few rows as fill it. Without a page the printout is read to its end.
    virtual void addFirstPage(Printout &printout) = 0;

    /// Reads on, and answers whether that was all. Throws an `AbortError` where the user breaks off what only counts as
    /// a whole.
    bool read(ReadOn extent, const QString &name);

private:
    bool readOn(Printout &printout, ReadOn extent);

    const QString m_message, m_caption;
    const QString m_folder; ///< the firm's
    QList<qint64> m_changes; ///< when the reading began
    int m_rows = 0;
    int m_begun = 0; ///< how often
    QString m_firstFile, m_firstText; ///< what is shown meanwhile
};
