// Damaged and hostile files: whatever stands in them, a reader answers documents or an error. LIDVAR_MUTATIONS says how
// many files each reader gets; for a run under the address sanitizer.

#include "base/errors.h"
#include "incoming/entryofdocument.h"
#include "incoming/samples.h"
#include "incoming/sources/sources.h"
#include "ui/files/dbftable.h"
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <random>

namespace {

/// Changes of a file, the same in each run.
class Mutations {
public:
    // Keeps the whole sample, as each damaged file starts from it again and damage doesn't pile
    // up.
    explicit Mutations(const QByteArray &whole) : m_whole(whole) { }

    // Makes 1 to 8 changes to a fresh copy. It stops early when nothing is left, because below(0)
    // would divide by zero.
    QByteArray next()
    {
        QByteArray file = m_whole;
        for (int changes = below(8) + 1; changes > 0 && !file.isEmpty(); --changes) {
            const int at = below(int(file.size())), length = below(40);
            switch (below(6)) {
            case 0:
                file[at] = char(below(256));
                break;
            case 1:
                // The length may reach past the end; QByteArray then removes just what is there.
                file.remove(at, length);
                break;
            case 2:
                // Repeats a piece of the file somewhere else, so lines or fields may stand there
                // twice.
                file.insert(at, file.mid(below(int(file.size())), length));
                break;
            case 3: {
                static const QByteArrayList odd{"\t", "\r\n", "\"",   ",",        "|",
                                                "-",  "..",   "\x1a", "99999999", "\0",
                                                "Y",  "A\t",  "@$%",  "1e9",      "-922337203685477.5808"};
                file.insert(at, odd[below(int(odd.size()))]);
                break;
            }
            case 4:
                // Flips one bit, so this byte surely changes, while the first case may happen to
                // write the same one again.
                file[at] = char(file[at] ^ (1 << below(8)));
                break;
            default:
                // Cuts come in about one change of 60, since each throws away everything after it
                // and leaves the reader less to stumble over.
                if (below(10) == 0)
                    file.truncate(at);
            }
        }
        return file;
    }

private:
    int below(int limit) { return int(m_random() % unsigned(limit)); }

    QByteArray m_whole;
    // The fixed seed gives each sample the same series of files. A greater count only makes the
    // series longer, so a failure found with it comes back.
    std::mt19937 m_random{7};
};

// Without the variable, or with zero, a negative number or text that is no number, each sample
// gets 300 files.
int mutationCount()
{
    return qEnvironmentVariableIntValue("LIDVAR_MUTATIONS") > 0 ? qEnvironmentVariableIntValue("LIDVAR_MUTATIONS")
                                                                : 300;
}

// An Error is a fair answer to a damaged file and the loop goes on. Exceptions of other types get
// through and fail the test.
void readMutated(const QString &sample, const std::function<void(const QByteArray &file)> &read)
{
    Mutations mutations(sampleFile(sample));
    for (int i = mutationCount(); i > 0; --i)
        try {
            read(mutations.next());
        } catch (const Error &) { // what is wrong with the file
        }
}

/// What a converter found can always be written and read again.
void write(const Conversion &conversion)
{
    const auto read = readImportText(writeImportText(conversion.documents, conversion.style));
    EXPECT_EQ(read.size(), conversion.documents.size());
}

} // namespace

TEST(DamagedFiles, ImportText)
{
    for (const char *sample : {"import-text/documents.txt", "import-text/damaged.txt"})
        readMutated(sample, [](const QByteArray &file) {
            std::vector<TextDocument> documents;
            // This reader must not throw at all: what is wrong stands as a fault in the document
            // concerned, and the others remain.
            EXPECT_NO_THROW(documents = readImportText(file));
            int line = 1;
            for (const TextDocument &found : documents) {
                // Documents come in the order of their lines and share none, though there may be
                // gaps between them. After the loop, line - 1 is the last line of the last
                // document.
                EXPECT_GE(found.firstLine, line);
                line = found.lastLine + 1;
                if (found.fault) {
                    EXPECT_TRUE(found.fault->line >= found.firstLine && found.fault->line <= found.lastLine);
                    continue;
                }
                try {
                    // ImportFault is the expected way to turn a document down at this step.
                    entryOf(found, {.sales = EntryKind::Sale, .purchases = EntryKind::Purchase}, {});
                } catch (const ImportFault &) {
                }
            }
            // Takes out everything up to the last document; without documents the range is 1 to 0.
            // The result isn't looked at, the call just has to get through.
            withoutLines(file, {{1, line - 1}});
        });
}

TEST(DamagedFiles, Subiekt)
{
    for (const char *sample : {"subiekt/es4-852.txt", "subiekt/epp-0-1250.txt"})
        readMutated(sample, [](const QByteArray &file) {
            write(convertSubiekt(file, {}, [](const QString &) { return true; }));
        });
}

TEST(DamagedFiles, ProfiPiek)
{
    // Only one of the two files is damaged at a time, so that the other still has documents or
    // positions to match.
    const QByteArray positions = sampleFile("profipiek/dokumenty-pozycje.txt");
    readMutated("profipiek/dokumenty.txt", [&](const QByteArray &file) { write(convertProfiPiek(file, positions)); });
    const QByteArray documents = sampleFile("profipiek/dokumenty.txt");
    readMutated("profipiek/dokumenty-pozycje.txt",
                [&](const QByteArray &file) { write(convertProfiPiek(documents, file)); });
}

TEST(DamagedFiles, Comarch)
{
    readMutated("comarch/dokumenty.txt", [](const QByteArray &file) { write(convertComarch(file)); });
}

TEST(DamagedFiles, Pharmacy)
{
    const QTemporaryDir folder;
    readMutated("pharmacy/apteka.dbf", [&](const QByteArray &file) {
        // WriteOnly empties the file first, so nothing of a longer one before it remains.
        QFile mutated(folder.filePath("a.dbf"));
        ASSERT_TRUE(mutated.open(QFile::WriteOnly));
        mutated.write(file);
        mutated.close();
        DbfTable records(mutated.fileName(), CodePage::Mazovia);
        records.open();
        write(convertPharmacy(records, [](const QString &) { return true; }));
    });
}
