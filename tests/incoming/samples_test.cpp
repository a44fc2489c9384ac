// What must come of files of other programs.

#include "incoming/entries.h"
#include "incoming/incomingfixture.h"
#include "incoming/samples.h"
#include "incoming/sources/sources.h"
#include "ui/files/dbftable.h"
#include <QRegularExpression>
#include <gmock/gmock.h>

namespace {

/// A firm that imports one of them.
struct SampleImport : IncomingTest {
    // GoogleTest asks for a body; an empty one lets a test create the firm as a plain object, new
    // for each sample, so that no entries carry over. Only constructor and destructor run then,
    // not SetUp.
    void TestBody() override { }

    /// Everything that the import left, as the samples write it.
    QStringList written() const
    {
        QStringList lines;
        int document = 0;
        QSet<int> known{21, 22};
        for (const DocumentOutcome &outcome : intake.results.outcomes) {
            // Skipped and refused documents count too, so the number is the place in the results,
            // from 1, and not the count of entries made.
            ++document;
            if (outcome.what == DocumentOutcome::Imported)
                lines += WrittenEntry(outcome.entry, known).lines(document, listsOf(outcome));
            else if (outcome.what == DocumentOutcome::Skipped)
                lines << QString("%1\tskipped").arg(document);
            else
                lines << QString("%1\trefused\t%2\t%3").arg(document).arg(outcome.reason).arg(outcome.line);
        }
        return lines;
    }

    /// "a || b": either will do. Of a refusal the message may say more, and a contractor keeps his number as it was
    /// written before.
    static bool fits(const QString &line, const QString &expected)
    {
        // Only if the hyphens differ in number are they taken out of both lines, so 521-000-01-09
        // fits 5210000109. Afterwards neither has one, so this calls itself no more than once.
        if (line.section('\t', 1, 1) == "contractor" && line.count('-') != expected.count('-'))
            return fits(QString(line).remove('-'), QString(expected).remove('-'));
        // A refusal has the document's number, the word, the reason and the line. Number and line
        // must be equal, while the reason need only contain the expected one; an expected reason
        // left empty fits any.
        for (const QString &one : expected.split(" || "))
            if (line == one
                || (line.contains("\trefused\t") && line.section('\t', 0, 1) == one.section('\t', 0, 1)
                    && line.section('\t', 2, 2).contains(one.section('\t', 2, 2))
                    && line.section('\t', 3) == one.section('\t', 3)))
                return true;
        return false;
    }

    void compare(const QString &sample) const
    {
        const QStringList lines = written(), expected = sampleLines(sample + ".expected.tsv");
        // Runs to the longer of the two: value() gives an empty string past the end, so a missing
        // line and one too many are each reported.
        for (qsizetype i = 0; i < std::max(lines.size(), expected.size()); ++i)
            EXPECT_TRUE(fits(lines.value(i), expected.value(i)))
                << sample.toStdString() << "\n  is     " << lines.value(i).toStdString() << "\n  not    "
                << expected.value(i).toStdString();
    }

private:
    QStringList listsOf(const DocumentOutcome &outcome) const
    {
        QStringList names;
        const auto add = [&](const std::vector<ImportResults::Noted> &list, const char *name) {
            if (std::ranges::find(list, outcome.number, &ImportResults::Noted::number) != list.end())
                names << name;
        };
        add(intake.results.advances, "zaliczkowe");
        add(intake.results.finals, "końcowe");
        add(intake.results.empty, "zerowe");
        return names;
    }
};

} // namespace

TEST(IncomingSamples, ImportText)
{
    for (const QString &sample : samplesWith("import-text", ".expected.tsv")) {
        SampleImport firm;
        firm.read(sampleFile(sample + ".txt"));
        firm.compare(sample);
    }
}

// --- Converters

namespace {

/// As the samples compare import texts: zeros and tabs at the end don't matter.
QString bare(const QString &line)
{
    // The zeros go first, since the point can only be dropped once it ends its field: 12.50
    // becomes 12.5, while 12.00 first keeps its point and then becomes 12. A number without a
    // point, such as 100, keeps its zeros.
    static const QRegularExpression zeros(R"((?<=\d)(\.\d*?)0+(?=\t|$))"), point(R"(\.(?=\t|$))"), tabs(R"(\t+$)");
    return QString(line).replace(zeros, "\\1").remove(point).remove(tabs);
}

struct Source {
    const char *folder;
    const char *ending; ///< of its files
    // Gets the sample as samplesWith() names it, with its folder and without the ending, and adds
    // the endings itself.
    std::function<Conversion(const QString &sample)> convert;
    bool kindsAreChosen;
};

const Source sources[]{
    {"subiekt", ".txt",
     [](const QString &sample) {
         return convertSubiekt(sampleFile(sample + ".txt"), {}, [](const QString &) { return true; });
     },
     true},
    {"pharmacy", ".dbf",
     [](const QString &sample) {
         DbfTable records(samplesFolder() + sample + ".dbf", CodePage::Mazovia);
         records.open();
         return convertPharmacy(records, [](const QString &name) { return name == "Gotówka" || name == "Przelew"; });
     },
     true},
    {"profipiek", ".txt",
     [](const QString &sample) {
         return convertProfiPiek(sampleFile(sample + ".txt"), sampleFile(sample + "-pozycje.txt"));
     },
     false},
    {"comarch", ".txt", [](const QString &sample) { return convertComarch(sampleFile(sample + ".txt")); }, false},
};

} // namespace

TEST(IncomingSamples, Converters)
{
    for (const Source &source : sources)
        for (const QString &sample : samplesWith(source.folder, ".lines.tsv")) {
            // First the converted text is compared with the expected lines, then the same text is
            // imported and the books are compared, so a failure shows which of the two steps went
            // wrong.
            const Conversion conversion = source.convert(sample);
            const QByteArray text = writeImportText(conversion.documents, conversion.style);
            const QStringList lines = decode(text, CodePage::Cp852).split("\r\n"),
                              expected = sampleLines(sample + ".lines.tsv");
            for (qsizetype i = 0; i < expected.size(); ++i)
                EXPECT_EQ(bare(lines.value(i)).toStdString(), bare(expected[i]).toStdString())
                    << sample.toStdString() << ' ' << i + 1;
            // The text ends in CR LF, so split() leaves an empty string after it: 17 lines give
            // 18. The loop above stops at the last expected line; only this finds lines too many.
            EXPECT_EQ(lines.size(), expected.size() + 1) << sample.toStdString();

            SampleImport firm;
            if (source.kindsAreChosen)
                firm.intake.choices = {.sales = EntryKind::Sale, .purchases = EntryKind::Purchase};
            firm.read(text);
            firm.compare(sample);
        }
}

/// What the user is told, or why nothing of the file is converted.
TEST(IncomingSamples, Messages)
{
    for (const Source &source : sources) {
        QStringList expected = sampleLines(QString(source.folder) + "/messages.tsv");
        for (const QString &line : expected) {
            const QString sample = QString(source.folder) + '/' + line.section('\t', 0, 0);
            // The table writes a line break as a backslash and n; the messages are joined with CR.
            QString text = QString(line.section('\t', 1)).replace("\\n", "\r");
            QString told;
            try {
                const Conversion conversion = source.convert(sample);
                told = (conversion.warnings + conversion.errors + conversion.notes).join('\r');
            } catch (const Error &error) {
                told = "stopped: " + error.message;
            }
            const QString stopped = "stopped: ";
            // The prefix keeps a conversion that stopped apart from one that only warns: both
            // sides must have it or neither. After that the message need only contain the expected
            // text, so an empty text just asks that nothing stopped it.
            EXPECT_EQ(told.startsWith(stopped), text.startsWith(stopped)) << sample.toStdString();
            EXPECT_TRUE(told.contains(text.startsWith(stopped) ? text.mid(stopped.size()) : text))
                << sample.toStdString() << ": " << told.toStdString();
        }
    }
}
