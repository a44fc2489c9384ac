/*
 * Keeps a station's journal as lines of words separated by tabs, and reads such a file back into a
 * StationsStory. The first word of a line says what happened, the second is a time of now().
 * Writing appends, so one file goes on over several runs of a station. Reading relies on the order
 * of the lines: an answer belongs to the last attempt before it, so tries() has to be written
 * before isStored() or isRefused().
 */
#include "journal.h"

#include <chrono>
#include <stdexcept>
#include <unistd.h>
#include <utility>

double now()
{
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

/// Seconds since its start in which this process could have worked, had there been a processor for it.
static double starved()
{
    QFile scheduler("/proc/self/schedstat");
    // The second number of this file is the time spent waiting for a processor, in nanoseconds.
    // Without the file the answer is 0.
    return scheduler.open(QIODevice::ReadOnly) ? scheduler.readAll().split(' ').value(1).toDouble() / 1e9 : 0;
}

Journal::Journal(const QString &file) : m_file(file)
{
    // Append leaves the lines of an earlier run in place and puts each new one at the end.
    if (!m_file.open(QIODevice::ReadWrite | QIODevice::Append | QIODevice::Unbuffered))
        throw std::runtime_error("No journal " + file.toStdString());
    // Opening for appending stands at the end, so reading has to go back first.
    m_file.seek(0);
    m_lines = m_marks = int(m_file.readAll().count('\n')); // no mark comes twice, also after a kill
}

void Journal::write(const QStringList &words, bool isDurable)
{
    m_file.write(words.join('\t').toUtf8() + '\n');
    // Unbuffered has only handed the line to the system; fsync() waits for the disk.
    if (isDurable)
        ::fsync(m_file.handle());
}

QString Journal::tries(const SeenDocument &document)
{
    // In a file S1 that was opened with 4 lines the first mark is "S1 5". Each mark has a line of
    // its own, so the count of lines is never below the last number given.
    const QString mark = m_file.fileName().section('/', -1) + ' ' + QString::number(++m_marks);
    write({"tries", time(), mark, QString::number(document.firm), QString::number(document.entry), document.number,
           document.positions.join(' '), document.isDeleted ? "deleted" : ""});
    return mark;
}

void Journal::paid(int firm, int cashItem)
{
    write({"paid", time(), QString::number(firm), QString::number(cashItem)});
}

void Journal::told(const QString &text)
{
    // A tab or a line end within the text would be read back as another word or another line.
    write({"told", time(), QString(text).replace('\r', ' ').replace('\n', ' ').replace('\t', ' ').simplified()});
}

void Journal::waited(const QString &click, double begun, double ended)
{
    const double before = std::exchange(m_starved, starved());
    // The waiting counted since the last call may lie partly between the clicks, so no more than
    // the click's own length is written: 0.5 s of it and a click of 0.2 s give 0.2.
    write({"waited", QString::number(begun, 'f', 3), QString::number(ended, 'f', 3), click,
           QString::number(std::min(m_starved - before, ended - begun), 'f', 3)},
          false);
}

StationsStory::StationsStory(const QString &file)
{
    QFile journal(file);
    if (!journal.open(QIODevice::ReadOnly))
        return; // it never came that far
    for (const QByteArray &line : journal.readAll().split('\n')) {
        const QStringList words = QString::fromUtf8(line).split('\t');
        // Splitting gives at least one word, also for the empty piece after the last line end,
        // which then matches nothing below.
        const QString &what = words[0];
        const double when = words.value(1).toDouble();
        if (what == "tries") {
            const SeenDocument document{words.value(3).toInt(), words.value(4).toInt(), words.value(5),
                                        words.value(6).split(' ', Qt::SkipEmptyParts), words.value(7) == "deleted"};
            attempts.push_back({document, words.value(2), when});
        } else if (what == "stored" || what == "refused") {
            attempts.back().outcome = what == "stored" ? Attempt::Stored : Attempt::Refused;
            attempts.back().ended = when;
        } else if (what == "paid") {
            cashItems.emplace_back(words.value(2).toInt(), words.value(3).toInt());
        } else if (what == "told") {
            texts.push_back({words.value(2), when});
        } else if (what == "waited") {
            // Here the second word is the click's begin, not the time of writing, and its end
            // comes third.
            waits.push_back({words.value(3), when, words.value(2).toDouble(), words.value(4).toDouble()});
        }
    }
}
