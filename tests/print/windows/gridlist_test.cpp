/*
 * Takes a grid of 601 banks through its three ways out: the print preview, an HTML file and a DBF
 * file. A viewer of the test's own replaces the real one and collects the pages. The row count is
 * just large enough to show that long lists continue on a second page, and the names hold angle
 * brackets to show where text is escaped.
 */
#include "print/windows/gridlist.h"

#include "base/files.h"
#include "core/qztable.h"
#include "print/printout.h"
#include "support/impatient.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include "ui/dialogs/listtitle.h"
#include "ui/files/exportfile.h"
#include "ui/windows/gridwindow.h"
#include <QFile>
#include <gtest/gtest.h>

namespace {

/// Keeps what would be shown.
struct Shown : PrintoutViewer {
    // The Printout is passed by value, so its pages are read here and added to those of earlier
    // calls.
    void show(Printout printout) override
    {
        for (const PrintoutPage &page : printout.documents()[0].pages) {
            QFile file(page.written());
            EXPECT_TRUE(file.open(QIODevice::ReadOnly));
            pages += file.readAll();
        }
        landscape = printout.settings.landscape;
    }
    void print(Printout) override { }
    QByteArrayList pages;
    bool landscape = false;
};

/// Names the file in the next dialog and starts the export.
void saveInto(const QString &file)
{
    // The name is captured by value, because the answer runs after this function has returned.
    inDialog<ExportFileDialog>([file](ExportFileDialog &dialog) {
        dialog.setFileName(file);
        click(dialog, "&Start");
    });
}

} // namespace

TEST(GridList, PrintsTheRowsAsTheyShow)
{
    const OpenDatabase open;
    ScriptedMessages user;
    database().exec(R"(WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i+1 FROM n WHERE i<601)
                       INSERT INTO bin."BANK" ("@I","Nazwa") SELECT i, 'Bank <' || i || '>' FROM n)");
    QzTable banks("BANK");
    banks.EnsureOpen();
    GridWindow window;
    window.setWindowTitle("BANKI & KASY");
    window.Source.setDataset(&banks);
    window.grid().setColumns({"@I", {"Nazwa", 300, "Nazwa banku"}});

    SavePrintSettings(761, {.landscape = true}); // of an earlier list
    Shown shown;
    // The viewer is a pointer to a local object, so the earlier one is put back before the test
    // ends.
    PrintoutViewer *before = setPrintoutViewer(&shown);
    inDialog<QDialog>([](QDialog &) { press(Qt::Key_PageDown); }); // in the title: OK
    printGridList(window);
    // Given up in the title dialog, this second print must add no pages to the two of the first.
    inDialog<QDialog>([](QDialog &) { press(Qt::Key_Escape); });
    printGridList(window);
    // Sets the complete list aside, so that the one broken off below is collected alone.
    const QByteArrayList whole = std::exchange(shown.pages, {});
    {
        // The impatience lasts for this block; the exports further down have to run to their end.
        const ImpatientUser user;
        showGridList(window, {.title = {"BANKI"}});
    }
    setPrintoutViewer(before);
    const QByteArrayList begun = std::exchange(shown.pages, whole);
    ASSERT_EQ(begun.size(), 1);
    EXPECT_TRUE(begun[0].contains(">Bank &lt;1&gt;</TD>") && !begun[0].contains(">Bank &lt;601&gt;</TD>"))
        << "broken off, it has the rows that were read";

    const QString file = open.folder() + "/banki.htm";
    saveInto(file);
    exportGridHtml(window);
    // 601 rows and one row of headings.
    EXPECT_EQ(readFile(file).count("<TR>"), 602) << "a file holds all rows";
    EXPECT_TRUE(readFile(file).contains("Bank &lt;601&gt;"));
    saveInto(file);
    exportDbf(window);
    const QByteArray dbf = readFile(file);
    // A DBF file starts with 32 bytes, has 32 more for each of the two fields and then one closing
    // byte: 97 in all.
    const int head = 32 + 2 * 32 + 1;
    // One byte for the deletion mark, 11 for the number and then the text.
    const int row = 1 + 11 + banks["Nazwa"].size();
    EXPECT_EQ(dbf.size(), head + 601 * row + 1);
    // A field name takes 11 bytes, padded with zeros, and its type follows. The length is given
    // because the literal contains zeros.
    EXPECT_EQ(dbf.mid(32, 12), QByteArray("_I\0\0\0\0\0\0\0\0\0N", 12));
    // The last row starts after 600 others: a blank mark, 601 set to the right in 11 places, and
    // the name without HTML escapes.
    EXPECT_EQ(dbf.mid(head + 600 * row, 22), "         601Bank <601>");

    ASSERT_EQ(shown.pages.size(), 2); // long lists go on in another file
    EXPECT_TRUE(shown.pages[0].contains("BANKI &amp; KASY"));
    EXPECT_FALSE(shown.landscape);
    for (const QByteArray &page : shown.pages)
        EXPECT_TRUE(page.contains(">Nazwa banku</TD>"));
    EXPECT_TRUE(shown.pages[0].contains(">Bank &lt;1&gt;</TD>"));
    // The heading row is repeated on the second page, hence the 2.
    EXPECT_EQ(shown.pages[0].count("<TR>") + shown.pages[1].count("<TR>"), 601 + 2);
    EXPECT_TRUE(shown.pages[1].contains(">Bank &lt;601&gt;</TD>"));
}
