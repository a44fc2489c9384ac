#pragma once

#include <QDateTime>
#include <QStringList>

class FileConnection;

// Books can go on in two places: as an archive, and where it was made. Each archive leaves a sign in the books and
// takes it along, so that both know later which was the last one that they have in common. What their tables were like
// then stands beside it: whatever differs since was changed here, and is lost when the other ones take their place.

/// The columns of a table in a file that hold what users typed, and not marks, counters or what restoring keeps.
QStringList typedColumns(FileConnection &file, const QString &table);
QString textOfColumns(const QStringList &columns); ///< SQL for their values as one text
quint64 digestOf(const QString &text);

struct ArchiveSign {
    int key = 0;
    QString text;
};
ArchiveSign signArchive(const QString &folder); ///< before it is copied
bool knowsSign(const QString &folder, const QString &sign); ///< whether its books were ever those of that archive
QString stateOfTables(const QString &file); ///< of an archive's copy, or of one that is made like it
void noteState(const QString &folder, int sign, const QString &state);
/// The archive's own sign holds for its books as they arrived here. `card`: the state of the firm's card where they
/// come from, though another one may have stayed here.
void noteStateOfArrived(const QString &folder, const QString &copy, const QStringList &card);

/// When both had the same for the last time. Null when nobody knows: the archive is older than these signs, or of other
/// books.
struct SharedState {
    QDateTime until;
    QStringList changed; ///< the tables that are different here since
};
/// What was noted then on either side; "" where nobody knows, and there also when it is that archive itself.
struct NotedStates {
    QString here, there;
};
NotedStates lastNotedStates(const QString &archived, const QString &folder);
/// Of a folder here, with a copy of its tables, and the database file `archived`.
SharedState lastSharedState(const QString &archived, const QString &folder, const QString &copy);
