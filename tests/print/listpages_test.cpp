#include "print/listpages.h"

#include "support/open_database.h"
#include <QFile>
#include <gtest/gtest.h>

namespace {

/// The numbers from 1 on, a row each, and their sum.
Printout numbers(int last)
{
    Printout printout(405);
    const auto write = [last, sum = 0](ListPages &pages, size_t row) mutable {
        const bool isSum = int(row) == last;
        sum += int(row) + 1;
        pages.row({{.text = isSum ? QString("sum %1").arg(sum - last - 1) : QString("no %1").arg(row + 1)}});
    };
    GradualList{"Numbers", {{"Number", 1}}, "The header", size_t(last), write}.putInto(printout);
    return printout;
}

QByteArray contentsOf(const Printout &printout)
{
    QByteArray all;
    for (const PrintoutPage &page : printout.documents().front().pages) {
        QFile file(page.written());
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        all += file.readAll();
    }
    return all;
}

TEST(GradualList, IsWholeInTheEnd)
{
    const OpenDatabase db;
    const Printout few = numbers(20);
    EXPECT_TRUE(few.isWhole());
    EXPECT_TRUE(contentsOf(few).contains("sum 210"));

    for (const ReadOn extent : {ReadOn::Some, ReadOn::ToTheEnd}) {
        Printout many = numbers(1200);
        ASSERT_FALSE(many.isWhole());
        const QByteArray first = contentsOf(many);
        EXPECT_TRUE(first.contains("The header") && first.contains("no 60<") && !first.contains("sum"));
        while (many.readOn(extent))
            EXPECT_EQ(contentsOf(many), first) << "it stays until all are there";
        const QByteArray all = contentsOf(many);
        EXPECT_EQ(many.documents().front().pages.size(), 3u);
        EXPECT_EQ(all.count("The header"), 1);
        EXPECT_EQ(all.count("no "), 1200);
        EXPECT_TRUE(all.contains("sum 720600"));
    }
}

TEST(GradualList, EndsWithItsFirm)
{
    OpenDatabase db;
    Printout printout = numbers(1200);
    db.setFirm(2);
    EXPECT_THROW(printout.readOn(), AbortError);
}

} // namespace
