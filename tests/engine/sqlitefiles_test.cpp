#include "engine/files/fileconnection.h"
#include <QTemporaryDir>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <numeric>
#include <sqlite3.h>

/// After taking a transaction back, SQLite deletes the common journal that the last record names.
TEST(SqliteFiles, AJournalThatSomebodySentDeletesNothing)
{
    const QTemporaryDir folder;
    const std::string file = folder.path().toStdString() + "/rows.db";
    const std::string letter = folder.path().toStdString() + "/list.txt";
    std::ofstream(letter) << "Drogi Janie!";
    {
        FileConnection rows(QString::fromStdString(file), FileConnection::Create);
        rows.exec("CREATE TABLE t(n INTEGER)");
        rows.exec("INSERT INTO t VALUES(300)");
    }
    const auto number = [](size_t value) {
        return std::string{char(value >> 24), char(value >> 16), char(value >> 8), char(value)};
    };
    constexpr size_t sector = 512;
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
    EXPECT_EQ(FileConnection(QString::fromStdString(file)).texts("SELECT n FROM t").value(0).value(0), "300");
}
