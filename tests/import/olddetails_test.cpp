/*
 * Checks how shareOldDetails divides detail rows among documents that they could equally belong
 * to, by amounts that add up and by the owners each row may have. The helper turns the answer into
 * a short text, one letter for each detail, which the table of cases compares.
 */
#include "import/olddetails.h"
#include <gtest/gtest.h>

namespace {

std::string shared(const QList<OldAmounts> &documents, const QList<OldAmounts> &details,
                   const QList<QList<int>> &owners = {})
{
    // A detail without an entry in owners may belong to any document. In the result A is the first
    // document, and \"?\" means that no division was found, unlike the empty text for no details.
    QList<int> all;
    for (int i = 0; i < documents.size(); ++i)
        all << i;
    QList<OldDetail> rows;
    for (qsizetype i = 0; i < details.size(); ++i)
        rows.append({details[i], owners.value(i, all)});
    const auto found = shareOldDetails(documents, rows);
    std::string text = found ? "" : "?";
    for (const int owner : found.value_or(QList<int>()))
        text += char('A' + owner);
    return text;
}

} // namespace

TEST(OldDetails, BelongToTheDocumentWhoseAmountsTheyAddUpTo)
{
    // \"in rows\" gives AABB because 100 + 200 make the 300 of A and 150 + 50 the 200 of B. \"of
    // three\" gives ABCC because 3 + 1 make 4. A sign doesn't matter, so 100 fits -100, and either
    // of the two amounts may be the one that fits.
    const struct {
        const char *name;
        QList<OldAmounts> documents;
        QList<OldAmounts> details;
        QList<QList<int>> owners;
        const char *expected;
    } cases[]{
        {"one each", {{100}, {200}}, {{100}, {200}}, {}, "AB"},
        {"in rows", {{300}, {200}}, {{100}, {200}, {150}, {50}}, {}, "AABB"},
        {"typed in another order", {{300}, {200}}, {{200}, {100}, {200}}, {}, "AAB"},
        {"mixed", {{110}, {220}}, {{200}, {100}, {20}, {10}}, {}, "BABA"},
        {"costs are below zero", {{-100}, {200}}, {{100}, {200}}, {}, "AB"},
        {"gross or net", {{0, 122}, {244, 0}}, {{100, 122}, {200, 244}}, {}, "AB"},
        {"of three", {{1}, {2}, {4}}, {{1}, {2}, {3}, {1}}, {}, "ABCC"},
        {"the second lost its own", {{100}, {200}}, {{100}}, {}, "A"},
        {"the first lost its own", {{100}, {200}}, {{200}}, {}, "B"},
        {"both alike: the first has them", {{100}, {100}}, {{100}}, {}, "A"},
        {"one is missing", {{100}, {200}}, {{100}, {150}}, {}, "?"},
        {"amounts tell nothing, dates do", {{100}, {200}}, {{7}, {8}}, {{1}, {0}}, "BA"},
        {"amounts and one date", {{100}, {100}}, {{100}, {100}}, {{1}, {0, 1}}, "BA"},
        {"none", {{100}, {200}}, {}, {}, ""},
    };
    for (const auto &[name, documents, details, owners, expected] : cases)
        EXPECT_EQ(shared(documents, details, owners), expected) << name;
}

/// Many that fit nowhere hold nobody up.
TEST(OldDetails, AreGivenUpInTime)
{
    // The details make 3000 × 7 = 21,000 together, the documents ask for 344,850. All rows are
    // alike, so trying every way to divide them would take practically for ever.
    QList<OldAmounts> documents, details;
    for (int i = 0; i < 300; ++i)
        documents << OldAmounts{1000 + i};
    for (int i = 0; i < 3000; ++i)
        details << OldAmounts{7};
    EXPECT_EQ(shared(documents, details), "?");
}
