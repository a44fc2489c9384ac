#pragma once

#include "engine/store.h"
#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

/// Threads that read the database's files beside the one that works with them, each by a connection of its own. They
/// begin when a long reading needs them first, and hold no lock between two of them that others would notice.
class SideReaders {
public:
    /// A file as the working connection sees it.
    struct View {
        QString schema;
        QString file; ///< a URI
        qint64 commits; ///< that it has seen, see `commitsSql`
    };

    explicit SideReaders(int count);
    ~SideReaders();
    SideReaders(const SideReaders &) = delete;
    SideReaders &operator=(const SideReaders &) = delete;

    int count() const { return m_count; }
    /// What each part answers. `readHere` reads one in the calling thread, which does its share, and all that nobody
    /// else can read: who sees a newer or older state of a file than we do stays away.
    std::vector<QByteArray> read(std::vector<ReadingPart> parts, std::vector<View> views,
                                 const std::function<QByteArray(const ReadingPart &part)> &readHere);
    void closeFiles(); ///< before one is let go

    static QString commitsSql(const QString &schema);

private:
    struct Reading;
    struct Reader;
    void start();
    void work(Reader &reader);
    void help(Reader &reader, Reading &reading);

    const int m_count;
    std::vector<std::unique_ptr<Reader>> m_readers;
    std::mutex m_mutex; ///< for all below
    std::condition_variable m_called, m_answered;
    std::shared_ptr<Reading> m_reading; ///< the latest
    int m_calls = 0;
    int m_busy = 0;
    bool m_isEnding = false;
};
