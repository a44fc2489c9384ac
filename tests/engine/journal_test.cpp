#include "engine/files/journal.h"
#include "sleep.h"
#include <QTemporaryDir>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <map>
#include <numeric>
#include <optional>
#include <random>
#include <sqlite3.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace {

constexpr size_t sector = 512;

/// Null: the system's own again.
void replaceCall(const char *name, sqlite3_syscall_ptr by)
{
    sqlite3_vfs *unix = sqlite3_vfs_find("unix");
    if (unix->xGetSystemCall(unix, name))
        unix->xSetSystemCall(unix, name, by);
}

/// Notes what is written to the files of a database and when they are synced, and says what a disk may hold after the
/// power failed at any moment: all that was synced, and of the rest some sectors in an older or newer state.
class Disk {
public:
    explicit Disk(const std::string &database) : m_names{database, database + "-journal"}
    {
        for (const std::string &name : m_names)
            m_before[name] = contentsOf(name);
        now = this;
        for (const char *name : {"pwrite", "pwrite64"})
            replaceCall(name, reinterpret_cast<sqlite3_syscall_ptr>(writeAt));
        replaceCall("write", reinterpret_cast<sqlite3_syscall_ptr>(writeOn));
    }
    ~Disk()
    {
        now = nullptr;
        for (const char *name : {"pwrite", "pwrite64", "write"})
            replaceCall(name, nullptr);
    }

    size_t moment() const { return m_steps.size(); }
    void noteSync(int file) { note(file, 0, {}, true); }

    void afterPowerCut(size_t moment, std::mt19937 &random, const std::string &folder) const
    {
        for (const std::string &name : m_names) {
            size_t synced = 0;
            for (size_t i = 0; i < moment; ++i)
                if (m_steps[i].file == name && m_steps[i].isSync)
                    synced = i;
            std::string contents = m_before.at(name);
            const size_t endFirst = random() % 2 ? random() % 400 : 0; // sectors before it had to wait
            std::map<size_t, size_t> reached; // by sector: the last step that it saw
            for (size_t i = 0; i < moment; ++i) {
                const Step &step = m_steps[i];
                if (step.file != name || step.isSync)
                    continue;
                for (size_t from = 0; from < step.bytes.size();) {
                    const size_t place = step.place + from;
                    const size_t count = std::min(step.bytes.size() - from, sector - place % sector);
                    const auto [known, isNew] = reached.try_emplace(place / sector, 0);
                    if (isNew)
                        known->second = place / sector < endFirst ? synced : synced + random() % (moment - synced + 1);
                    if (i <= known->second) {
                        contents.resize(std::max(contents.size(), place + count));
                        contents.replace(place, count, step.bytes, from, count);
                    }
                    from += count;
                }
            }
            std::ofstream(folder + name.substr(name.rfind('/')), std::ios::binary) << contents;
        }
    }

    inline static Disk *now = nullptr;

private:
    struct Step {
        std::string file;
        size_t place;
        std::string bytes;
        bool isSync;
    };

    static std::string contentsOf(const std::string &name)
    {
        std::ifstream file(name, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    static ssize_t writeAt(int file, const void *bytes, size_t count, off_t place)
    {
        now->note(file, size_t(place), {static_cast<const char *>(bytes), count}, false);
        return ::pwrite(file, bytes, count, place);
    }
    static ssize_t writeOn(int file, const void *bytes, size_t count)
    {
        now->note(file, size_t(::lseek(file, 0, SEEK_CUR)), {static_cast<const char *>(bytes), count}, false);
        return ::write(file, bytes, count);
    }
    void note(int file, size_t place, std::string bytes, bool isSync)
    {
        const std::string name = std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(file));
        if (std::ranges::find(m_names, name) != m_names.end())
            m_steps.push_back({name, place, std::move(bytes), isSync});
    }

    std::vector<std::string> m_names;
    std::map<std::string, std::string> m_before;
    std::vector<Step> m_steps;
};

/// A database of 300 rows that always hold the same number.
class Rows {
public:
    explicit Rows(const std::string &file)
    {
        Journals::use();
        sqlite3_open(file.c_str(), &m_handle);
        run("PRAGMA journal_mode=PERSIST");
    }
    ~Rows() { sqlite3_close(m_handle); }
    Rows(const Rows &) = delete;

    int result(const std::string &sql) { return sqlite3_exec(m_handle, sql.c_str(), nullptr, nullptr, nullptr); }
    void run(const std::string &sql) { ASSERT_EQ(result(sql), SQLITE_OK) << sql << sqlite3_errmsg(m_handle); }
    std::string text(const std::string &sql)
    {
        std::string result;
        sqlite3_exec(
            m_handle, sql.c_str(),
            [](void *to, int, char **values, char **) {
                *static_cast<std::string *>(to) = values[0] ? values[0] : "";
                return 0;
            },
            &result, nullptr);
        return result;
    }
    bool mayReadHaveBroken() const { return Journals::mayReadHaveBroken(m_handle, "main"); }
    void fill()
    {
        run("CREATE TABLE t(id INTEGER PRIMARY KEY, n INTEGER, text TEXT);"
            "WITH RECURSIVE c(i) AS (SELECT 1 UNION ALL SELECT i+1 FROM c WHERE i<300)"
            " INSERT INTO t SELECT i, 0, hex(randomblob(300)) FROM c");
    }

private:
    sqlite3 *m_handle = nullptr;
};

/// Reading a journal fails once.
class FailingRead {
public:
    explicit FailingRead(int read)
    {
        left = read;
        for (const char *name : {"pread", "pread64"})
            replaceCall(name, reinterpret_cast<sqlite3_syscall_ptr>(readAt));
    }
    ~FailingRead()
    {
        for (const char *name : {"pread", "pread64"})
            replaceCall(name, nullptr);
    }
    FailingRead(const FailingRead &) = delete;
    static bool happened() { return left <= 0; }

private:
    static ssize_t readAt(int file, void *bytes, size_t count, off_t place)
    {
        const std::string name = std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(file));
        if (name.ends_with("-journal") && --left == 0) {
            errno = EIO;
            return -1;
        }
        return ::pread(file, bytes, count, place);
    }

    inline static int left = 0;
};

TEST(Journal, ThatCantBeReadIsNotTakenForAnEmptyOne)
{
    const QTemporaryDir folder;
    const std::string file = folder.path().toStdString() + "/rows.db";
    const std::string left = folder.path().toStdString() + "/left.db";
    Rows rows(file);
    rows.fill();
    rows.run("PRAGMA cache_size=20");
    rows.run("BEGIN");
    rows.run("UPDATE t SET n=1, text=hex(randomblob(300))"); // half of it is in the file already
    bool happened = true;
    for (int read = 1; happened; read += 1 + read / 4) {
        for (const char *part : {"", "-journal"})
            std::filesystem::copy_file(file + part, left + part, std::filesystem::copy_options::overwrite_existing);
        {
            const FailingRead failing(read);
            sqlite3 *reader = nullptr;
            sqlite3_open(left.c_str(), &reader);
            sqlite3_exec(reader, "SELECT count(*) FROM t", nullptr, nullptr, nullptr);
            sqlite3_close(reader);
            happened = FailingRead::happened();
        }
        Rows after(left);
        ASSERT_EQ(after.text("PRAGMA integrity_check"), "ok") << read;
        ASSERT_EQ(after.text("SELECT count(DISTINCT n)||' '||max(n) FROM t"), "1 0") << read;
    }
}

/// After taking a transaction back, SQLite deletes the common journal that the last record names.
TEST(Journal, ThatSomebodySentDeletesNothing)
{
    const QTemporaryDir folder;
    const std::string file = folder.path().toStdString() + "/rows.db";
    const std::string letter = folder.path().toStdString() + "/list.txt";
    std::ofstream(letter) << "Drogi Janie!";
    Rows(file).fill();
    const auto number = [](size_t value) {
        return std::string{char(value >> 24), char(value >> 16), char(value >> 8), char(value)};
    };
    const std::string mark = "\xd9\xd5\x05\xf9\x20\xa1\x63\xd7";
    constexpr size_t page = 4096;
    std::string journal =
        mark + number(0) + number(0) + number(std::filesystem::file_size(file) / page) + number(sector) + number(page);
    journal.resize(sector);
    journal += number((1 << 30) / page + 1) + letter + number(letter.size())
        + number(std::accumulate(letter.begin(), letter.end(), size_t(0))) + mark;
    std::ofstream(file + "-journal", std::ios::binary) << journal;

    sqlite3 *reader = nullptr;
    sqlite3_open(file.c_str(), &reader);
    sqlite3_exec(reader, "SELECT count(*) FROM t", nullptr, nullptr, nullptr);
    sqlite3_close(reader);
    EXPECT_TRUE(std::filesystem::exists(letter));
    EXPECT_EQ(Rows(file).text("SELECT count(*) FROM t"), "300");
}

TEST(Journal, APowerCutAtAnyMomentLosesNothingThatWasStored)
{
    const QTemporaryDir folder;
    const std::string file = folder.path().toStdString() + "/rows.db";
    Rows(file).fill();
    std::vector<size_t> ends; // when others could go on after each transaction
    std::vector<size_t> stored; // when it was certain
    const Disk disk(file);
    {
        Rows rows(file);
        std::optional<Journals::SyncedLater> later;
        for (int n = 1; n <= 12; ++n) {
            rows.run("PRAGMA cache_size="
                     + std::to_string(n % 2 ? 20 : 60)); // long transactions write before their end
            rows.run("BEGIN");
            rows.run("UPDATE t SET n=" + std::to_string(n) + (n % 3 ? "" : ", text=hex(randomblob(300))"));
            if (n % 4 == 1) {
                rows.run("ROLLBACK");
                rows.run("BEGIN");
                rows.run("UPDATE t SET n=" + std::to_string(n));
            }
            if (later) { // the next one is written meanwhile, as by another computer
                later.reset();
                stored.push_back(disk.moment());
            }
            later.emplace();
            if (n % 2)
                rows.run("PRAGMA user_version=" + std::to_string(n)); // it has one seal then, and a late sync
            rows.run("COMMIT");
            ends.push_back(disk.moment());
        }
    }
    const QTemporaryDir after;
    std::mt19937 random(3);
    for (int i = 0; i < 300; ++i) {
        const size_t moment = i % 2 ? random() % (disk.moment() + 1)
                                    : std::min(disk.moment(), ends[random() % ends.size()] + random() % 8);
        disk.afterPowerCut(moment, random, after.path().toStdString());
        Rows rows(after.path().toStdString() + "/rows.db");
        rows.run("PRAGMA synchronous=OFF");
        ASSERT_EQ(rows.text("PRAGMA integrity_check"), "ok") << moment;
        ASSERT_EQ(rows.text("SELECT count(DISTINCT n)||' '||count(*) FROM t"), "1 300") << moment;
        const auto certain = std::ranges::count_if(stored, [&](size_t end) { return end <= moment; });
        ASSERT_GE(std::stoi(rows.text("SELECT n FROM t")), certain) << moment;
    }
}

TEST(Journal, IsCertainlyOverOnANetworkWhenACommitReturns)
{
    const QTemporaryDir folder, after;
    const std::string file = folder.path().toStdString() + "/rows.db";
    Journals::makeFor(file.c_str());
    Rows rows(file);
    rows.fill();
    const Disk disk(file);
    const Journals::SyncedLater later;
    rows.run("BEGIN; UPDATE t SET n=1 WHERE id=1; PRAGMA user_version=1; COMMIT"); // as the database does
    std::mt19937 random(3);
    for (int i = 0; i < 20; ++i) {
        disk.afterPowerCut(disk.moment(), random, after.path().toStdString());
        ASSERT_EQ(Rows(after.path().toStdString() + "/rows.db").text("SELECT max(n) FROM t"), "1");
    }
}

/// A server that gave our locks to others still takes what we write to a file on which we held none.
class LostLocks {
public:
    explicit LostLocks(bool lost)
    {
        areLost = lost;
        journalWrites = uncovered = 0;
        for (const char *name : {"pwrite", "pwrite64"})
            replaceCall(name, reinterpret_cast<sqlite3_syscall_ptr>(writeAt));
    }
    ~LostLocks()
    {
        for (const char *name : {"pwrite", "pwrite64"})
            replaceCall(name, nullptr);
    }
    LostLocks(const LostLocks &) = delete;

    inline static bool areLost = false; ///< those on the database
    inline static int journalWrites = 0;
    inline static int uncovered = 0; ///< of them: without a lock of the file that they went through

private:
    static ssize_t writeAt(int file, const void *bytes, size_t count, off_t place)
    {
        const std::string name = std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(file));
        if (name.ends_with("-journal")) {
            ++journalWrites;
            const int other = ::open(name.c_str(), O_RDWR);
            uncovered += isFree(other) || !isFree(file);
            ::close(other);
        } else if (areLost) {
            errno = EIO;
            return -1;
        }
        return ::pwrite(file, bytes, count, place);
    }
    static bool isFree(int file) ///< but for its own locks
    {
        struct flock range = {};
        range.l_type = F_WRLCK;
        return ::fcntl(file, F_OFD_GETLK, &range) == 0 && range.l_type == F_UNLCK;
    }
};

TEST(Journal, IsWrittenOnlyUnderLocksThatAreHeld)
{
    const QTemporaryDir folder;
    Rows rows(folder.path().toStdString() + "/rows.db");
    rows.fill();
    {
        const LostLocks none(false);
        rows.run("UPDATE t SET n=1");
        EXPECT_GT(LostLocks::journalWrites, 0);
        EXPECT_EQ(LostLocks::uncovered, 0);
    }
    const LostLocks lost(true);
    rows.run("BEGIN; SELECT count(*) FROM t");
    EXPECT_FALSE(rows.mayReadHaveBroken());
    sleptSeconds += 3'600;
    EXPECT_TRUE(rows.mayReadHaveBroken());
    EXPECT_EQ(rows.result("UPDATE t SET n=2"), SQLITE_IOERR);
    EXPECT_EQ(LostLocks::journalWrites, 0) << "it would take back what others stored meanwhile";
    EXPECT_TRUE(rows.mayReadHaveBroken()) << "the error ended the transaction";
    rows.run("SELECT count(*) FROM t");
    EXPECT_FALSE(rows.mayReadHaveBroken());
}

} // namespace

// SQLite and the journals call these; the linker lets a program have its own.
extern "C" int fdatasync(int file)
{
    if (!Disk::now)
        return int(::syscall(SYS_fdatasync, file));
    Disk::now->noteSync(file);
    return 0;
}
extern "C" int clock_gettime(clockid_t clock, timespec *time) noexcept
{
    const auto result = int(::syscall(SYS_clock_gettime, clock, time));
    if (clock == CLOCK_BOOTTIME) {
        time->tv_sec += sleptSeconds;
        sleptSeconds += std::exchange(fallsAsleepFor, 0);
    }
    return result;
}
