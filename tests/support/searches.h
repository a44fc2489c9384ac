/*
 * Checks the engine's column search against a plain comparison of texts. For each field it
 * collects the text of every row, then draws 30 pieces by chance, mostly from those texts, and
 * asks the engine for the rows that may contain them. The engine may name too many rows but must
 * not leave one out. The dataset needs at least one row to draw from.
 */
#pragma once

#include "base/polish.h"
#include "engine/columnsearch.h"
#include "engine/dataset.h"
#include "engine/values.h"
#include <array>
#include <gtest/gtest.h>
#include <random>

/// As a search compares it: numbers and dates plain, but for what has a text of its own.
inline QString searchedText(const Field &field)
{
    const bool hasText = field.kind() == Field::Kind::Lookup || !field.codedValues.isEmpty()
        || (field.kind() == Field::Kind::Calculated && field.onGetText);
    // A line break of "\r\n" becomes one space, as the '\n' is dropped.
    return PolishUpperCase((hasText ? field.displayText() : plainText(field.value())).replace('\r', ' ').remove('\n'));
}

/// Searches every field for pieces of what some of its rows show. Answers how many fields the engine could search.
inline int searchAllFields(const Dataset &rows)
{
    std::mt19937 random; // always the same
    // Both ends can come up: upTo(3) gives 0, 1, 2 or 3.
    const auto upTo = [&](qsizetype most) { return qsizetype(random() % unsigned(most + 1)); };
    int searched = 0;
    for (const auto &field : rows.fields()) {
        QStringList texts;
        for (int row = 0; row < rows.recordCount(); ++row) {
            const RowPeek peek(rows, row);
            texts << searchedText(*field);
        }
        bool isSearched = false;
        for (int i = 0; i < 30; ++i) {
            const QString &text = texts[upTo(texts.size() - 1)];
            const auto part = std::array{TextPart::Beginning, TextPart::Fragment, TextPart::Whole}[size_t(i % 3)];
            const qsizetype first = part == TextPart::Fragment ? upTo(text.size()) : 0;
            // The last turn, 29, looks for "QX" as a whole text, for 29 % 3 is 2. Other whole
            // searches take the full text three times in four, else its first 1 to 21 characters,
            // which often match no row. Beginnings and fragments have 1 to 8 characters, fewer
            // where the text ends.
            const QString piece = i == 29                ? "QX"
                : part == TextPart::Whole && upTo(3) > 0 ? text
                                                         : text.mid(first, 1 + upTo(part == TextPart::Whole ? 20 : 7));
            const auto places = rowsThatMayContain(rows, *field, piece, part);
            if (!places)
                continue;
            isSearched = true;
            for (int row = 0; row < texts.size(); ++row) {
                const bool isThere = part == TextPart::Fragment ? texts[row].contains(piece)
                    : part == TextPart::Beginning               ? texts[row].startsWith(piece)
                                                                : texts[row] == piece;
                // Only a missing row is an error. The binary search relies on places being in
                // ascending order.
                EXPECT_TRUE(!isThere || std::ranges::binary_search(*places, row))
                    << field->name() << " '" << piece << "' in '" << texts[row] << '\'';
            }
            // No row of the test's data may hold just "QX": except for a calculated field, the
            // engine has to find out that there is none.
            EXPECT_TRUE(piece != "QX" || places->empty() || field->kind() == Field::Kind::Calculated) << field->name();
        }
        searched += isSearched;
    }
    return searched;
}
