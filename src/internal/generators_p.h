#pragma once

#include "base/errors.h"
#include "core/opendatabase.h"
#include "core/progress.h"
#include "internal/generators.h"
#include "internal/summaries.h"

/// What the documents that the program makes of a period share.
namespace generators {

/// What `reckon` answers becomes the document. It refuses what can't be one: first before an economic event is added
/// for it, and again inside the transaction, where nobody else can change anything.
StoredInternalDocument make(const QString &event, const std::function<InternalDocument()> &reckon,
                            const std::function<void(const StoredInternalDocument &)> &link);
InternalDocument documentOf(InternalKind kind, const DocumentPeriod &period, const Summary &summary);

/// `earlier` are the documents that hold a part of the period, as lines of the message.
void refuseSecond(const QStringList &earlier, const QString &one, const QString &several);
/// Documents of a kind that cover some day of the period.
QStringList documentsOverlapping(InternalKind kind, const DocumentPeriod &period, const QString &dated = "z dnia ");

/// Documents that rows of the period name: "SELECT … WHERE … BETWEEN ?1 AND ?2".
QStringList documentsNamed(const QString &names, const DocumentPeriod &period);

QString contractors(); ///< their table, for SQL

/// Shows how far the reckoning is. Breaking it off ends it before anything is written. The second time, when others
/// wait for the transaction, nobody is asked.
class Reckoning {
public:
    Reckoning(size_t steps, const QString &caption, const QString &message)
        : m_progress(database().inTransaction() ? INT_MAX : 100, int(steps), caption, message)
    {
    }
    void step(const QString &message = {})
    {
        m_progress.step(message);
        if (m_progress.broken())
            throw AbortError();
    }

private:
    Progress m_progress;
};

} // namespace generators
